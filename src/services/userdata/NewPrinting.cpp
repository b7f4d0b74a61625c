#include "userdata/NewPrinting.h"

#include "books/Book.h"
#include "books/Subjects.h"
#include "userdata/AnnotationStore.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <map>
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
        : PageWords(page ? QString::fromStdString(page->ToString()) : QString())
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

std::string subjectIn(const std::string& place)
{
    return place.substr(0, place.find('\t'));
}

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
        mark.around = words.around(mark.words.first) + '\n' + words.around(mark.words.last) + '\n' +
                      placeOf(sectionAt(mark.section, mark.words.first));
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
            mark.section =
                findBetween(verse).value_or(findSubject(sections(), subjectIn(verse), old).value_or(-1));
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
    /// What the section is about. Where each sermon has an introduction, this goes on with the nearest titles before and
    /// behind it that no other section has, and how many introductions stand between them before this one.
    std::string placeOf(std::int32_t key)
    {
        const std::string subject = subjectOf(*m_structure, key);
        if (m_structure->GetReference(key)->GetKind() != CLMBookReference::Kind::None)
            return subject;
        const std::vector<std::int32_t>& same = sections()[subject];
        const auto after = m_landmarks.upper_bound(key);
        if (same.size() < 2 || after == m_landmarks.begin())
            return subject;
        const auto& [before, title] = *std::prev(after);
        const auto number = std::ranges::count_if(same, [&](std::int32_t other) { return other > before && other < key; });
        return subject + '\t' + title + '\t' + (after == m_landmarks.end() ? std::string() : after->second) + '\t' +
               std::to_string(number);
    }

    /// Nothing where only the subject is known, or the titles beside it are gone.
    std::optional<std::int32_t> findBetween(const std::string& place)
    {
        const QStringList parts = QString::fromStdString(place).split(u'\t');
        const std::int32_t before = findLandmark(parts.value(1));
        if (before < 0)
            return std::nullopt;
        const std::int32_t after = findLandmark(parts.value(2));
        std::vector<std::int32_t> between;
        std::ranges::copy_if(sections()[parts[0].toStdString()], std::back_inserter(between),
                             [&](std::int32_t key) { return key > before && (after < 0 || key < after); });
        const auto number = std::size_t(parts.value(3).toInt());
        return between.empty() ? -1 : between[std::min(number, between.size() - 1)];
    }

    /// Several may be about the same: then the one that has moved as far as those before it.
    std::int32_t findSection(const Mark& mark)
    {
        if (const std::optional<std::int32_t> found = findBetween(mark.subject))
            return *found;
        const auto found = sections().find(subjectIn(mark.subject));
        if (found == sections().end())
            return -1;
        const std::vector<std::int32_t>& keys = found->second;
        if (keys.size() == 1 && mark.section >= 0)
            m_shift = keys.front() - mark.section;
        return *std::ranges::min_element(keys, {},
                                         [&](std::int32_t key) { return std::abs(key - mark.section - m_shift); });
    }

    /// -1 when there is none any more, or several.
    std::int32_t findLandmark(const QString& title)
    {
        const auto found = sections().find(title.toStdString());
        return found != sections().end() && found->second.size() == 1 ? found->second.front() : -1;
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

    SectionsBySubject& sections()
    {
        if (m_sections.empty()) {
            m_sections = sectionsBySubject(*m_structure);
            for (const auto& [subject, keys] : m_sections)
                if (keys.size() == 1)
                    m_landmarks[keys.front()] = subject;
        }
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
    std::map<std::int32_t, std::string> m_landmarks; ///< the sections that are alone with their subject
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
