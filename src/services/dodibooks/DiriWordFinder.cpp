/*
 * Turns a search term into hits in one book. The term's kind picks a language of the word index,
 * the index gives the numbers of the words that match, and GetHits() joins their places and limits
 * them to the search range. CheckText() then looks at the page for what the index can't tell, and
 * keeps the words of the block it read last so that neighbouring hits share one conversion. Titles
 * and links are found without the index, by going through the sections in order.
 */
#include "dodibooks/DiriWordFinder.h"

#include "markupconv/Converter.h"
#include "words/MorphTags.h"
#include "words/PageSections.h"
#include "words/Words.h"

using lm::BookLanguage;

namespace
{

// Empty for a kind that isn't looked up by word here. Morphological tags are among these, as they
// go through matchTag() instead.
std::optional<BookLanguage> languageOf(CLMSearchTerm::Kind kind)
{
    switch (kind) {
    case CLMSearchTerm::Kind::Word:
        return BookLanguage::English;
    case CLMSearchTerm::Kind::GreekWord:
        return BookLanguage::Greek;
    case CLMSearchTerm::Kind::GreekLemma:
        return BookLanguage::Lemma;
    case CLMSearchTerm::Kind::HebrewWord:
        return BookLanguage::Hebrew;
    default:
        return {};
    }
}

/// Each place once.
void sortOnce(PositionTable& places)
{
    // std::ranges::unique drops only equal neighbours, so the places have to be sorted first.
    std::ranges::sort(places);
    places.erase(std::ranges::unique(places).begin(), places.end());
}

/// Words that a maqaf joins, which has a place of its own between them.
template <class Find>
PositionTable findJoined(const QString& words, Find find)
{
    // Parts stand two places apart, with the maqaf between them. Each part's places are moved back
    // by its offset, so that all of them name the start of the joined word, and only starts common
    // to all parts stay. With parts at 5 and 7, the second becomes 5 as well; length ends at 4, so
    // 5, 6 and 7 are hits.
    PositionTable starts;
    int length = 0;
    for (const QString& word : words.split(lm::maqaf, Qt::SkipEmptyParts)) {
        PositionTable places = find(word);
        // All places move by the same amount, which keeps them in the order that IntersectSorted()
        // relies on.
        for (WordHit& place : places)
            place.position -= length;
        // The length is 0 only for the first part, which has nothing before it to be intersected
        // with.
        starts = length == 0 ? std::move(places) : IntersectSorted(starts, places);
        length += 2;
    }
    PositionTable all;
    for (const WordHit& start : starts) {
        for (int place = 0; place < length - 1; ++place)
            all.push_back({start.section, start.position + place});
    }
    // Equal parts in a row can give starts two places apart, such as 5 and 7, whose ranges both
    // hold 7.
    sortOnce(all);
    return all;
}

} // namespace

CLMSearchWordFinderDIRI::CLMSearchWordFinderDIRI(DIRIDocument document, std::shared_ptr<const lm::WordIndex> index,
                                                 std::shared_ptr<const CLMBookInformation> information,
                                                 std::shared_ptr<const CLMBookStructure> structure)
    : CLMSearchWordFinder(std::move(information), std::move(structure))
    , m_document(std::move(document))
    , m_index(std::move(index))
{
}

WordHits CLMSearchWordFinderDIRI::FindWord(const QString& word, CLMSearchTerm::Kind kind)
{
    return kind == CLMSearchTerm::Kind::MorphTag ? FindWordPattern(word, kind)
                                                 : FindInIndex(word, kind, &lm::WordIndex::find);
}

WordHits CLMSearchWordFinderDIRI::FindWordPattern(const QString& pattern, CLMSearchTerm::Kind kind)
{
    if (kind == CLMSearchTerm::Kind::MorphTag) {
        // The tag is padded first because matchTag() compares it with whole tags of the index. An
        // empty result finds nothing.
        const QString tag = PadMorphTag(pattern);
        WordHits hits = tag.isEmpty() ? WordHits() : GetHits(BookLanguage::Morphology, m_index->matchTag(tag));
        CheckText(hits);
        return hits;
    }
    return FindInIndex(pattern, kind, &lm::WordIndex::match);
}

// The last parameter is WordIndex::find or WordIndex::match, so plain words and patterns share the
// steps below.
WordHits CLMSearchWordFinderDIRI::FindInIndex(const QString& word, CLMSearchTerm::Kind kind, Look look)
{
    const auto language = languageOf(kind);
    if (!language)
        return {};
    const auto find = [&](const QString& one) {
        return GetHits(*language, (*m_index.*look)(*language, one, Matching()));
    };
    // An index that counts joined Hebrew words as one has the whole word in its list and can look
    // it up as it stands. Otherwise the list holds only the parts.
    if (word.contains(lm::maqaf) && !m_index->joinsHebrew())
        return WordHits::Of(findJoined(word, [&find](const QString& one) { return find(one).words; }));
    WordHits hits = find(word);
    // Only English words are compared again. For the other languages, the index has already minded
    // letter case.
    CheckText(hits, language == BookLanguage::English ? word : QString());
    return hits;
}

WordHits CLMSearchWordFinderDIRI::GetHits(BookLanguage language, const std::vector<int>& words) const
{
    PositionTable all;
    for (const int word : words) {
        const PositionTable places = m_index->places(language, word);
        all.insert(all.end(), places.begin(), places.end());
    }
    // Each word brings its own run of places, so the joined list is out of order until it is
    // sorted.
    sortOnce(all);
    return LimitToRange(WordHits::Of(std::move(all)));
}

// Finds each hit's word on the converted page. Words are kept under the section's offset in its
// block, so section 4 of a block that starts at 1 has its words under 3, and the hit's position
// counts within them.
void CLMSearchWordFinderDIRI::CheckText(WordHits& hits, const QString& pattern)
{
    const bool isCaseMeant = m_params.caseSensitive && !pattern.isEmpty();
    // Leaves before a page is converted when the index has told enough.
    if (!isCaseMeant && !m_params.jesusWords)
        return;
    const QString key = lm::wordKey(pattern, Matching());
    std::erase_if(hits.words, [&](const WordHit& hit) {
        const auto section = m_document.SectionByKey(hit.section);
        // The exchange notes the new block and compares with the former one in a single step, so a
        // run of hits in one block converts it once.
        if (section && section->block != std::exchange(m_block, section->block))
            m_words = lm::wordsOfPage(lm::ConvertData(m_document.SectionData(*section)), m_index->joinsHebrew());
        const auto words = m_words.find(section ? hit.section - section->firstOfBlock : -1);
        // A hit whose place has no counted word on the page can't be confirmed, so it is dropped.
        if (words == m_words.end() || hit.position >= std::ssize(words->second))
            return true;
        const lm::PageWord& word = words->second[hit.position];
        return (m_params.jesusWords && !word.isRed) ||
               (!pattern.isEmpty() && !MatchWildcard(key, lm::wordKey(word.text, Matching()), true));
    });
    // Only the list of words was thinned out above, so the hits are built anew from it.
    hits = WordHits::Of(std::move(hits.words));
}

SectionList CLMSearchWordFinderDIRI::FindInTitles(const QString& word)
{
    SectionList found;
    for (int key = 0; key < GetSectionCount(); ++key) {
        if (ContainsWord(m_document.SectionByKey(key)->name, word, Matching()))
            found.push_back(key);
    }
    return KeepInRange(found);
}

SectionList CLMSearchWordFinderDIRI::FindLinks(const std::vector<BCVRange>& passages)
{
    const auto hasLink = [&](const QString& text) {
        return std::ranges::any_of(lm::referenceLinks(text), [&](const lm::ReferenceLink& link) {
            return std::ranges::any_of(passages, [&](const BCVRange& range) { return range.Overlaps(link.range); });
        });
    };
    SectionList found;
    int block = -1;
    lm::RichPage page; // of the block, converted only when a link in it leads there
    bool isLinked = false;
    for (int key = 0; key < GetSectionCount(); ++key) {
        const auto section = m_document.SectionByKey(key);
        if (!section)
            continue;
        if (section->block != std::exchange(block, section->block)) {
            const QByteArray data = m_document.SectionData(*section);
            // A first look at the raw data spares most of the work when nothing in the block fits.
            // Latin-1 turns each byte into one character, so no byte can fail to decode.
            isLinked = hasLink(QString::fromLatin1(data));
            if (isLinked)
                page = lm::ConvertData(data);
        }
        if (!isLinked)
            continue;
        const int offset = key - section->firstOfBlock;
        // The fitting link may stand in another section of the block, so each section is cut out
        // by its offset and looked at alone. Pictures don't matter for that and are left out.
        const lm::RichPage text = lm::ExtractVerses(page, offset, offset + 1);
        if (hasLink(QString::fromUtf8(lm::ApplyTransform(text, {.hasPictures = false}))))
            found.push_back(key);
    }
    return KeepInRange(found);
}
