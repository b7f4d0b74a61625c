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
        : PageWords(page ? QString::fromStdString(page->ToString()).section("<p class='damage'>", 0, 0) : QString())
    {
    }
    explicit PageWords(const std::string& text)
        : PageWords(QString::fromStdString(text).toHtmlEscaped())
    {
    }

    /// In the order of the page.
    const std::vector<Section>& sections() const { return m_sections; }

    std::string around(std::int32_t word) const
    {
        QStringList words;
        for (std::int32_t i = word - reach; i <= word + reach; ++i)
            words += at(i);
        return words.join(u' ').toStdString();
    }

    WordRange all() const { return {1, std::int32_t(m_words.size())}; }

    /// Where most of these words stand, nearest to the old place; -1 when no place has more than half of them.
    std::int32_t find(const QString& around, std::int32_t old, WordRange within) const
    {
        const QStringList words = around.split(u' ');
        const qsizetype count = words.size() - words.count(QString());
        std::tuple best{count / 2, 0, -1};
        for (std::int32_t word = within.first; word <= std::min(within.last, all().last); ++word) {
            qsizetype same = 0;
            for (std::int32_t i = 0; i < words.size(); ++i)
                same += !words[i].isEmpty() && words[i] == at(word - reach + i);
            if (same > count / 2)
                best = std::max(best, std::tuple(same, -std::abs(word - old), word));
        }
        return std::get<2>(best);
    }

private:
    explicit PageWords(const QString& page)
        : m_words(countedWords(page))
    {
        static const QRegularExpression anchor("<a name=(?:'SyncTree' id=)?['\"]([^'\"]+)['\"]>");
        qsizetype end = 0;
        qsizetype words = 0;
        for (const QRegularExpressionMatch& found : anchor.globalMatch(page)) {
            words += countedWords(QStringView(page).sliced(end, found.capturedStart() - end)).size();
            end = found.capturedStart();
            m_sections.push_back({found.captured(1).toStdString(), std::int32_t(words + 1)});
        }
    }

    QString at(std::int32_t word) const { return m_words.value(word - 1); }

    QStringList m_words;
    std::vector<Section> m_sections;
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
        mark.subject = placeOf(mark.section);
        if (mark.kind == Mark::Kind::Note)
            return;
        const PageWords& words = page(mark.section);
        if (mark.words.last <= words.all().last) {
            mark.around = words.around(mark.words.first) + '\n' + words.around(mark.words.last) + '\n' +
                          placeOf(sectionAt(mark.section, mark.words.first));
            return;
        }
        // Another file was copied over this one, and the reader marked the page that he still saw.
        const PageWords own(mark.text);
        const std::int32_t verse = QString::fromStdString(mark.around).toInt();
        mark.around =
            own.around(1) + '\n' + own.around(own.all().last) + '\n' + (verse ? placeOf(verse) : std::string());
    }

    void find(Mark& mark)
    {
        const std::int32_t old = mark.section;
        mark.section = findSection(mark);
        if (mark.kind == Mark::Kind::Note)
            return;
        const QStringList around = QString::fromStdString(mark.around).split(u'\n');
        const std::string verse = around.value(2).toStdString(); // older ones don't tell it
        if (!verse.empty())
            mark.section = sections().find(verse, old).value_or(-1);
        if (mark.section < 0)
            return;
        const PageWords& words = page(mark.section);
        // Other verses may have the same words.
        const WordRange there = verse.empty() ? words.all() : wordsOf(mark.section);
        mark.section = m_structure->GetPageRange(mark.section).first;
        const std::int32_t length = mark.words.last - mark.words.first;
        const std::int32_t first = words.find(around.value(0), mark.words.first, there);
        const std::int32_t last =
            words.find(around.value(1), first + length, {first, first + 2 * length + PageWords::reach});
        if (first > 0 && last > 0)
            mark.words = {first, last};
        else if (!verse.empty() && mark.kind == Mark::Kind::Bookmark) // it stays at its verse in whatever words
            mark.words = {there.first, there.first};
        else
            mark.section = -1;
    }

private:
    std::string placeOf(std::int32_t key)
    {
        // A Bible has many verses, and only the title above one may have the same address.
        const std::string subject = subjectOf(*m_structure, key);
        const auto [first, last] = m_structure->GetPageRange(key);
        const bool isAlone = m_book.GetInformation()->GetCategory() == ebcBibles &&
                             m_structure->GetReference(key)->GetKind() == CLMBookReference::Kind::Verses &&
                             (key == first || subjectOf(*m_structure, key - 1) != subject) &&
                             (key == last || subjectOf(*m_structure, key + 1) != subject);
        return isAlone ? subject : sections().placeOf(key);
    }

    /// Several may be about the same: then the one that has moved as far as those before it.
    std::int32_t findSection(const Mark& mark)
    {
        const std::int32_t found = sections().find(mark.subject, mark.section + m_shift).value_or(-1);
        if (mark.section >= 0 && sections().isAlone(mark.subject))
            m_shift = found - mark.section;
        return found;
    }

    /// Those of its page, where a section has none of its own.
    WordRange wordsOf(std::int32_t key)
    {
        WordRange found = page(key).all();
        for (const PageWords::Section& section : page(key).sections()) {
            const std::optional<std::int32_t> other = m_structure->ParseAnchor(section.anchor, key);
            if (other == key)
                found.first = section.word;
            else if (other && *other > key)
                return {found.first, section.word - 1};
        }
        return found;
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

    const Sections& sections()
    {
        if (!m_sections)
            m_sections.emplace(*m_structure);
        return *m_sections;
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
    std::optional<Sections> m_sections;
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
