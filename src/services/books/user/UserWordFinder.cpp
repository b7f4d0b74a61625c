/*
 * Answers searches in a user book from what its manager holds: word positions, captions, verse
 * places and the HTML of sections. Word hits come from the manager's lookup and are compared with
 * the section text only when letter case or accents count. Titles and links are tested here, one
 * item after the other.
 */
#include "books/user/UserWordFinder.h"

#include "books/user/UserBookManager.h"
#include "words/HtmlWords.h"
#include "words/PageSections.h"

CLMSearchWordFinderDatabase::CLMSearchWordFinderDatabase(std::shared_ptr<const CLMBookInformation> information,
                                                         std::shared_ptr<const LMUserBook::CLMUserBookManager> book,
                                                         const CLMBookMap* map)
    : CLMSearchWordFinder(std::move(information))
    , m_book(std::move(book))
    , m_map(map)
{
}

std::int32_t CLMSearchWordFinderDatabase::GetSectionCount() const
{
    // This is a bound for section numbers, not a tally: when the last section is 57 it gives 58,
    // so that 57 still lies below it.
    return m_book->GetLastSection() + 1;
}

WordHits CLMSearchWordFinderDatabase::FindWord(const QString& word, CLMSearchTerm::Kind kind)
{
    using Kind = CLMSearchTerm::Kind;
    if (kind != Kind::Word && kind != Kind::GreekWord && kind != Kind::HebrewWord)
        return {};
    PositionTable words = m_book->FindWord(word);
    if (m_params.caseSensitive || m_params.diacritics)
        words = CheckInText(word, std::move(words));
    return WordHits::Of(std::move(words));
}

PositionTable CLMSearchWordFinderDatabase::CheckInText(const QString& word, PositionTable hits) const
{
    PositionTable checked;
    // The inner loop moves the iterator on, by at least one. Neighbouring hits of one section are
    // gathered first, so that its HTML is read once for them: {4, 7}, {4, 9}, {6, 2} need two
    // reads.
    for (auto hit = hits.begin(); hit != hits.end();) {
        const std::int32_t section = hit->section;
        std::vector<std::int32_t> numbers;
        for (; hit != hits.end() && hit->section == section; ++hit)
            numbers.push_back(hit->position);
        const auto html = QString::fromStdString(m_book->GetSectionData(section).value_or(std::string()));
        for (const std::int32_t number : FindWordsInText(html, word, numbers, GetMatching()))
            checked.push_back({section, number});
    }
    return checked;
}

SectionList CLMSearchWordFinderDatabase::FindInTitles(const QString& word)
{
    LMUserBook::CLMUserBookManager::Items items = m_book->GetParentLinks();
    // The reader names the topics of a book of words himself; chapters and days have their names from the program.
    if (m_book->GetSummaryInfo().GetUserBookType() == LMUserBook::Organisation::Words)
        for (const auto& letter : m_book->GetTopics())
            std::ranges::copy(m_book->GetSubtopics(letter.key), std::back_inserter(items));
    SectionList sections;
    for (const auto& [section, caption] : items) {
        if (ContainsWord(caption, word, GetMatching()))
            sections.push_back(section);
    }
    // Subtopics were put behind the other items, so the numbers need sorting.
    std::ranges::sort(sections);
    return sections;
}

SectionList CLMSearchWordFinderDatabase::FindLinks(const std::vector<BCVRange>& passages)
{
    SectionList sections;
    for (const auto& [section, caption] : m_book->GetParentLinks()) {
        const BCV place = m_book->GetVerseSync(section);
        const auto html = m_book->GetSectionData(section);
        // A section without a verse place, where b is 0, can match by the links in its text alone.
        if ((place.b && lm::haveCommonVerse({place, place}, passages, m_map)) ||
            (html && FindReferenceLinksInText(QString::fromStdString(*html), passages, m_map)))
            sections.push_back(section);
    }
    return sections;
}
