#include "userdata/NewPrinting.h"

#include "books/Book.h"
#include "books/Subjects.h"
#include "userdata/AnnotationStore.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <unordered_map>

using Mark = CLMAnnotationStore::Mark;

namespace lm
{

namespace
{

/// The words of a page. A place among them is known by the word there and those beside it.
class PageWords
{
public:
    static constexpr std::int32_t reach = 4; ///< how many words on either side

    struct Section {
        std::string anchor;
        std::int32_t word; ///< its first one
    };

    explicit PageWords(const CLMMemBufPtr& page)
        : m_page(page ? QString::fromStdString(page->ToString()) : QString())
        , m_words(countedWords(m_page))
    {
    }

    std::string around(std::int32_t word) const
    {
        QStringList words;
        for (std::int32_t i = word - reach; i <= word + reach; ++i)
            words += at(i);
        return words.join(u' ').toStdString();
    }

    /// Where most of these words stand, nearest to the old place; -1 when no place has more than half of them.
    std::int32_t find(const QString& around, std::int32_t old) const
    {
        const QStringList words = around.split(u' ');
        const qsizetype count = words.size() - words.count(QString());
        std::tuple best{count / 2, 0, -1};
        for (std::int32_t word = 1; word <= m_words.size(); ++word) {
            qsizetype same = 0;
            for (std::int32_t i = 0; i < words.size(); ++i)
                same += !words[i].isEmpty() && words[i] == at(word - reach + i);
            if (same > count / 2)
                best = std::max(best, std::tuple(same, -std::abs(word - old), word));
        }
        return std::get<2>(best);
    }

    /// In the order of the page.
    std::vector<Section> sections() const
    {
        static const QRegularExpression anchor("<a name=(?:'SyncTree' id=)?['\"]([^'\"]+)['\"]>");
        std::vector<Section> sections;
        qsizetype end = 0;
        qsizetype words = 0;
        for (const QRegularExpressionMatch& found : anchor.globalMatch(m_page)) {
            words += countedWords(QStringView(m_page).sliced(end, found.capturedStart() - end)).size();
            end = found.capturedStart();
            sections.push_back({found.captured(1).toStdString(), std::int32_t(words + 1)});
        }
        return sections;
    }

private:
    QString at(std::int32_t word) const { return m_words.value(word - 1); }

    QString m_page;
    QStringList m_words;
};

class Printing
{
public:
    explicit Printing(const CLMBook& book)
        : m_book(book)
        , m_structure(book.GetStructure())
    {
    }

    /// Keeps in mind what the mark stands at.
    void describe(Mark& mark)
    {
        mark.subject = subjectOf(*m_structure, mark.section);
        if (mark.kind == Mark::Kind::Note)
            return;
        const PageWords& words = page(mark.section);
        mark.around = words.around(mark.words.first) + '\n' + words.around(mark.words.last);
        if (mark.kind == Mark::Kind::Bookmark)
            mark.around += '\n' + subjectOf(*m_structure, sectionAt(mark.section, mark.words.first));
    }

    void find(Mark& mark)
    {
        const std::int32_t old = mark.section;
        mark.section = findSection(mark);
        if (mark.kind == Mark::Kind::Note || findWords(mark))
            return;
        mark.section = -1;
        if (mark.kind == Mark::Kind::Bookmark)
            findVerse(mark, old);
    }

private:
    /// Several may be about the same: then the one that has moved as far as those before it.
    std::int32_t findSection(const Mark& mark)
    {
        const auto found = sections().find(mark.subject);
        if (found == sections().end())
            return -1;
        const std::vector<std::int32_t>& keys = found->second;
        if (keys.size() == 1 && mark.section >= 0)
            m_shift = keys.front() - mark.section;
        return *std::ranges::min_element(keys, {},
                                         [&](std::int32_t key) { return std::abs(key - mark.section - m_shift); });
    }

    bool findWords(Mark& mark)
    {
        if (mark.section < 0)
            return false;
        mark.section = m_structure->GetPageRange(mark.section).first;
        const QStringList around = QString::fromStdString(mark.around).split(u'\n');
        const PageWords& words = page(mark.section);
        const WordRange found{words.find(around.value(0), mark.words.first),
                              words.find(around.value(1), mark.words.last)};
        // Its end may have found the same words in another verse.
        const std::int32_t longest = 2 * (mark.words.last - mark.words.first) + PageWords::reach;
        if (found.first <= 0 || found.first > found.last || found.last - found.first > longest)
            return false;
        mark.words = found;
        return true;
    }

    /// A bookmark stays at its verse also when this has quite other words.
    void findVerse(Mark& mark, std::int32_t old)
    {
        const std::string verse = QString::fromStdString(mark.around).section(u'\n', 2, 2).toStdString();
        const std::optional<std::int32_t> key = findSubject(sections(), verse, old);
        if (!key)
            return;
        for (const PageWords::Section& section : page(*key).sections()) {
            if (m_structure->ParseAnchor(section.anchor, *key) == key) {
                mark.section = m_structure->GetPageRange(*key).first;
                mark.words = {section.word, section.word};
            }
        }
    }

    std::int32_t sectionAt(std::int32_t key, std::int32_t word)
    {
        std::int32_t found = key;
        for (const PageWords::Section& section : page(key).sections()) {
            if (section.word <= word)
                found = m_structure->ParseAnchor(section.anchor, key).value_or(found);
        }
        return found;
    }

    const SectionsBySubject& sections()
    {
        if (m_sections.empty())
            m_sections = sectionsBySubject(*m_structure);
        return m_sections;
    }

    const PageWords& page(std::int32_t section)
    {
        section = m_structure->GetPageRange(section).first;
        const auto known = m_pages.find(section);
        if (known != m_pages.end())
            return known->second;
        const CLMBookLocation place(m_book.GetInformation()->GetBookId(), section);
        return m_pages.emplace(section, m_book.GetContent(place, {.wholePage = true})).first->second;
    }

    const CLMBook& m_book;
    const std::shared_ptr<CLMBookStructure> m_structure;
    SectionsBySubject m_sections;
    std::unordered_map<std::int32_t, PageWords> m_pages;
    std::int32_t m_shift = 0;
};

} // namespace

void followNewPrinting(CLMAnnotationStore& store, const CLMBook& book, const std::string& name)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he makes of a section.
    if (information->GetCategory() == ebcUserBooks || information->GetCategory() == ebcParallelBooks)
        return;
    std::vector<Mark> marks = store.GetMarksOfOtherPrintings(information->GetBookId(), name);
    Printing printing(book);
    for (Mark& mark : marks)
        mark.isKnown ? printing.find(mark) : printing.describe(mark);
    if (!marks.empty())
        store.PlaceMarks(marks, name);
}

} // namespace lm
