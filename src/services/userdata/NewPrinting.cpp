#include "userdata/NewPrinting.h"

#include "books/Book.h"
#include "books/Subjects.h"
#include "userdata/AnnotationStore.h"
#include "words/HtmlWords.h"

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

    explicit PageWords(const CLMMemBufPtr& page)
        : m_words(countedWords(page ? QString::fromStdString(page->ToString()) : QString()))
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
    std::int32_t find(const std::string& around, std::int32_t old) const
    {
        const QStringList words = QString::fromStdString(around).split(u' ');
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

private:
    QString at(std::int32_t word) const { return m_words.value(word - 1); }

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
        if (!mark.isNote)
            mark.around =
                page(mark.section).around(mark.words.first) + '\n' + page(mark.section).around(mark.words.last);
    }

    void find(Mark& mark)
    {
        mark.section = findSection(mark);
        if (mark.section < 0 || mark.isNote)
            return;
        mark.section = m_structure->GetPageRange(mark.section).first;
        const std::size_t first = mark.around.find('\n');
        const PageWords& words = page(mark.section);
        const WordRange found{words.find(mark.around.substr(0, first), mark.words.first),
                              words.find(mark.around.substr(first + 1), mark.words.last)};
        // Its end may have found the same words in another verse.
        const std::int32_t longest = 2 * (mark.words.last - mark.words.first) + PageWords::reach;
        if (found.first > 0 && found.first <= found.last && found.last - found.first <= longest)
            mark.words = found;
        else
            mark.section = -1;
    }

private:
    /// Several may be about the same: then the one that has moved as far as those before it.
    std::int32_t findSection(const Mark& mark)
    {
        if (m_sections.empty())
            m_sections = sectionsBySubject(*m_structure);
        const auto found = m_sections.find(mark.subject);
        if (found == m_sections.end())
            return -1;
        const std::vector<std::int32_t>& keys = found->second;
        if (keys.size() == 1 && mark.section >= 0)
            m_shift = keys.front() - mark.section;
        return *std::ranges::min_element(keys, {},
                                         [&](std::int32_t key) { return std::abs(key - mark.section - m_shift); });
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
    std::unordered_map<std::string, std::vector<std::int32_t>> m_sections; ///< by their subjects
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
