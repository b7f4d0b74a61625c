/*
 * Reads ranges of verses from links, orders their ends and steps through them by verse, chapter or
 * book. Within a book the numbers decide; between books the translation's order does, by way of
 * Compare. The stepping methods return nothing once the end is reached, and the smaller steps turn
 * to GetNextBook where a book ends.
 */
#include "richtext/Range.h"

#include <QRegularExpression>

namespace
{

const lm::BibleVerses& verses()
{
    return lm::BibleData::ofProgram().verses;
}

cBibleReference lastVerse(int book, int chapter)
{
    return {book, chapter, verses().VersesInChapter(book, chapter)};
}

} // namespace

int Compare(const cBibleReference& a, const cBibleReference& b, int translation)
{
    const cTranslation* order = lm::BibleData::ofProgram().translation(translation);
    // One book needs no translation, so this also works for translation 0.
    if (a.book == b.book)
        return a < b ? -1 : a > b ? 1 : 0;
    const int placeOfA = order ? order->GetBookPosition(a.book) : 0;
    const int placeOfB = order ? order->GetBookPosition(b.book) : 0;
    return placeOfA == 0 || placeOfB == 0 ? 0 : placeOfA - placeOfB;
}

std::optional<Range> Range::fromString(const QString& text)
{
    // Groups 1 to 3 are the start and 4 to 6 the end. Without the second half the start serves as
    // both: "43 3:16" runs from 43 3:16 to 43 3:16.
    static const QRegularExpression form(
        QStringLiteral("^\\s*(\\d+)\\s+(\\d+)\\s*:\\s*(\\d+)(?:\\s*-\\s*(\\d+)\\s+(\\d+)\\s*:\\s*(\\d+))?"));
    const QRegularExpressionMatch parts = form.match(text);
    if (!parts.hasMatch())
        return {};
    const auto reference = [&parts](int first) {
        return cBibleReference{parts.captured(first).toInt(), parts.captured(first + 1).toInt(),
                               parts.captured(first + 2).toInt()};
    };
    return Range(reference(1), reference(parts.hasCaptured(4) ? 4 : 1));
}

Range::RangeType Range::GetRangeType() const
{
    // To be more than verses, a range has to begin with a verse 1 and end with the last verse of a
    // chapter.
    if (start.verse != 1 || end != lastVerse(end.book, end.chapter))
        return RangeType::Verse;
    const bool isBook = start.chapter == 1 && end.chapter == verses().ChaptersInBook(end.book);
    // The minimum relies on the order of RangeType, from Verse up to Book. 43 3:1 to 43 3:36 is a
    // Chapter, or a Verse if m_most says so.
    return std::min(m_most, isBook ? RangeType::Book : RangeType::Chapter);
}

bool Range::IsBackward() const
{
    return Compare(end, start, translation) < 0;
}

std::optional<cBibleReference> Range::GetNextVerse(const cBibleReference& verse) const
{
    // Books without a known order compare as 0, which ends the walk as well.
    if (Compare(verse, end, translation) >= 0)
        return {};
    const auto next = verses().GetNextVerse(verse);
    return next ? next : GetNextBook(verse);
}

std::optional<cBibleReference> Range::GetNextChapter(const cBibleReference& verse) const
{
    // The last verse of the chapter is compared, not the given one, so the chapter that holds the
    // end is the last. In 43 3:16 to 43 4:1, chapter 3 leads to 43 4:1, and chapter 4 to nothing.
    if (Compare(lastVerse(verse.book, verse.chapter), end, translation) >= 0)
        return {};
    if (verse.chapter < verses().ChaptersInBook(verse.book))
        return cBibleReference{verse.book, verse.chapter + 1, 1};
    return GetNextBook(verse);
}

std::optional<cBibleReference> Range::GetNextBook(const cBibleReference& verse) const
{
    const cTranslation* order = lm::BibleData::ofProgram().translation(translation);
    // Without a translation there is no order of books, so nothing follows.
    if (!order || Compare(lastVerse(verse.book, verses().ChaptersInBook(verse.book)), end, translation) >= 0)
        return {};
    const int next = order->GetNextBook(verse.book);
    return next == 0 ? std::nullopt : std::optional(cBibleReference{next, 1, 1});
}
