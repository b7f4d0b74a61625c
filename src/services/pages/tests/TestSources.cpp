/*
 * Provides the page tests with real stores in a temporary folder and with books made of plain text
 * lines. addBook records a book in the library and writes its lines to a file; when the cache
 * opens that file, the factory makes a TestBook, which splits it into sections. The index of a
 * line is the key of its section throughout, in the structure as well as in the content. A book
 * has to be in the library before it is opened, because its title and category are read back from
 * there.
 */
#include "TestSources.h"

#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "books/tests/BookStandIn.h"
#include "locations/BookLocation.h"

#include <QTest>

namespace
{

struct Section {
    QByteArray about;
    QByteArray html;
};

QByteArray nameOf(const BCV& verse)
{
    return QStringLiteral("%1 %2:%3").arg(verse.b).arg(verse.c).arg(verse.v).toUtf8();
}

class TestStructure : public CLMBookStructure
{
public:
    explicit TestStructure(std::vector<Section> sections)
        : sections(std::move(sections))
    {
    }

    /// Of a verse that isn't marked, the chapter.
    std::optional<std::int32_t> FindKey(const CLMBookReference& reference, bool) const override
    {
        // A verse is tried by its own name first and then as verse 0, the mark of its chapter. For
        // a word the second name is empty, so a book's lines must not end with a newline: the
        // empty section this makes would answer for unknown words.
        const BCV& verse = reference.GetRange().start;
        const bool isVerse = reference.GetKind() == CLMBookReference::Kind::Verses;
        for (const QByteArray& about : {isVerse ? nameOf(verse) : reference.GetWord().toUtf8(),
                                        isVerse ? nameOf({verse.b, verse.c, 0}) : QByteArray()})
            if (const auto found = std::ranges::find(sections, about, &Section::about); found != sections.end())
                return found - sections.begin();
        return std::nullopt;
    }

    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override
    {
        // "43 3:16" becomes the numbers 43, 3 and 16. What is missing or no number becomes 0, so a
        // section about a word gives 0 0:0. The key isn't checked and has to be a valid index.
        const QList<QByteArray> numbers = QByteArray(sections[key].about).replace(':', ' ').split(' ');
        return std::make_shared<CLMBookReference>(
            BCV(numbers.value(0).toUInt(), numbers.value(1).toUInt(), numbers.value(2).toUInt()));
    }

    std::int32_t GetPageKey(std::int32_t key) const override { return key; }

    const std::vector<Section> sections;
};

class TestBook : public BookStandIn
{
public:
    explicit TestBook(LMLibrary::CLibrary& library)
        : m_library(library)
    {
    }

    void Open(const CLMLibraryLocation& location) override
    {
        std::vector<Section> sections;
        // In a line without a tab indexOf gives -1, and then the whole line serves both as the
        // name and as the HTML.
        for (const QByteArray& line : lm::readFile(QString::fromStdString(location.BookPath())).split('\n'))
            sections.push_back({line.left(line.indexOf('\t')), line.mid(line.indexOf('\t') + 1)});
        m_structure = std::make_shared<TestStructure>(std::move(sections));
        // The record is used without a check, so the file must belong to a book that addBook has
        // registered under this very path.
        const auto record = m_library.FindBookByLocation(QString::fromStdString(location.BookPath()));
        SetFacts({.id = record->BOOKID,
                  .syncType = SyncType::Verse,
                  .category = static_cast<_EBookCategory>(record->CATEGORY),
                  .title = record->TITLE.toStdString(),
                  .abbreviation = record->TRANSLATION.toStdString(),
                  .author = "A. Writer"});
    }

    /// Has nothing for a place that is given by a reference.
    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest) const override
    {
        const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
        // The -1 turns into the largest std::size_t and fails the comparison below, just as a
        // section past the end does; both give null.
        const std::size_t section = place ? place->GetSection() : -1;
        return section < m_structure->sections.size() ? std::make_shared<CLMMemBuf>(m_structure->sections[section].html)
                                                      : nullptr;
    }
    bool CanDisplay(const CLMLocation&) const override { return true; }
    CLMMemBufPtr GetRangeContent(const BCVRange& range) const override
    {
        auto text = std::make_shared<CLMMemBuf>();
        const auto first = m_structure->FindKey(CLMBookReference(range.start), true);
        const auto last = m_structure->FindKey(CLMBookReference(range.end), true);
        // FindKey may have fallen back to the chapter's mark, which shows in verse 0. With only
        // "43 3:0" marked, asking from 3:1 gives the chapter's text, while asking from 3:5 gives
        // nothing, so that it isn't repeated for later verses.
        const bool isMarked = first && m_structure->GetReference(*first)->GetRange().start.v != 0;
        if (range.start.v > 1 && !isMarked)
            return text; // the chapter's text stands at its first verse
        // The 0 is a mere placeholder: if either end is missing, the condition stops the loop
        // before its first round.
        for (std::int32_t i = first.value_or(0); first && last && i <= *last; ++i)
            text->Append(std::make_shared<CLMMemBuf>(m_structure->sections[i].html));
        return text;
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return m_structure; }

private:
    LMLibrary::CLibrary& m_library;
    std::shared_ptr<TestStructure> m_structure;
};

} // namespace

TestSources::TestSources()
    : books(m_factory, library)
{
    // The ending has to match the one that addBook gives its files. The function runs when a book
    // is opened and uses this object, which must therefore stay where it is.
    m_factory.AddKind(".text", [this] { return std::make_shared<TestBook>(library); });
    // The library and the user data lie in the temporary folder, where tests may write; the book
    // map and the gospel list are the program's own data.
    library.Open(path("lib.db3"));
    map.Open(lm::programDataFile("bookmap.db3"));
    gospels.Load(lm::programDataFile("gospel.db3"));
    notes.Open(path("userdata.db3"));
}

void TestSources::addBook(std::int32_t id, const char* title, const QByteArray& lines, const char* translation,
                          _EBookCategory category)
{
    // The name holds the id in decimal: 0x00128001 becomes 1212417.text, which a test expects on
    // the properties page.
    const QString file = path(QString::number(id) + ".text");
    LMLibrary::_sBook record;
    record.BOOKID = lm::BookId(id);
    record.TITLE = title;
    record.TRANSLATION = translation;
    record.LOCATION = file;
    record.CATEGORY = category;
    record.PARENTID = library.CategoryFolder(category);
    library.AddBook(record);
    if (!lines.isEmpty())
        lm::writeFile(file, lines);
}
