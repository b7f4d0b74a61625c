/*
 * Brings the many ways of punctuating a reference into one form, with colons before verses and
 * commas between them. The text passes through regular expressions in a fixed order: words such as
 * "Vers" and "und" become signs, a semicolon typed for a colon is put right, and the rest is split
 * into passages that are judged one by one. Where a comma can mean two things, the caller's
 * `isThere` is asked, and when both readings exist the result is empty. The book's name and the
 * finding that commas precede verses carry over to later passages, so these must be handled in
 * order.
 */
#include "locations/ReferencePunctuation.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

namespace
{

/// What is written between numbers and behind them, in several languages: "Joh Kap. 3 Vers 16", "Mt 5,3 ss. y 7,1",
/// "1. Joh 1,9 f. und 2,1 bis 6".
QString withUsualSigns(QString references)
{
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    // Without this condition the S of "1 Samuel" would be taken for the sign of a following verse.
    static const QString end = "\\.?(?= ?(?:[;,(]|$)| (?:and|&|und|u\\.|y|et) )";
    struct Habit {
        QRegularExpression written;
        const char* meant;
    };
    // The order matters. "3 v 16 and 18" needs its colon first, or "v 16 and 18" would look like
    // two chapters. "9 f. und 2,1" must be "9f und 2,1" before the last pattern can see the "und".
    // What stands before \K or in a lookaround is kept.
    static const Habit habits[] = {
        {QRegularExpression("(?<=\\pL) (?:chapter|kapitel|chapitre|cap[ií]tulo|(?:ch|chap|kap|cap)\\.) ?(?=\\d)",
                            anyCase),
         " "},
        {QRegularExpression("(?<=\\pL) (?:verse?|verset|vers[ií]culo) (?=\\d)", anyCase), " "},
        {QRegularExpression("(?<=\\d),? ?(?:verse?s?|versets?|vers[ií]culos?|vv?)\\.? ?(?=\\d)", anyCase), ":"},
        {QRegularExpression("\\d\\K (?:to|bis|al?|à) (?=\\d)", anyCase), "-"},
        {QRegularExpression("\\d\\K ?(?:(?:y|et) )?(?:ff|ss|sqq)" + end, anyCase), "ff"},
        {QRegularExpression("\\d\\K ?(?:(?:y|et) )?(?:f|s|sq)" + end, anyCase), "f"},
        {QRegularExpression("\\pL\\.? ?\\d+\\K,? (?:and|&|und|u\\.|y|et) (?=\\d)", anyCase), "; "}, // two chapters
        {QRegularExpression("\\d(?:[a-c]|ff?)?\\K,? (?:and|&|und|u\\.|y|et) (?=[0-9A-Z])", anyCase), ", "},
    };
    for (const Habit& habit : habits)
        references.replace(habit.written, QLatin1String(habit.meant));
    return references;
}

/// Such as "16", "16-18a" or "35-4,2".
const char* const verses = "[1-9]\\d*(?:[a-c]|ff?)?"
                           "(?:\\s*[-\u2010-\u2015\u2212]\\s*(?:\\d+,)?[1-9]\\d*(?:[a-c]|ff?)?)?";

/// A passage such as "Johannes 3,16.18f", "3, 35 - 4,2" or "John 3:16.18".
struct Passage {
    explicit Passage(const QString& text);

    bool isWithVerses() const { return !chapter.isEmpty(); }
    bool hasColon() const { return separator.contains(u':'); }
    // Only for a passage with verses; otherwise the parts are empty and this is a lone colon.
    QString withColon() const { return chapter + u':' + verses; }
    /// "5,6,7" may be chapters, and if there are no such verses, so may "5,7".
    bool mayBeChapters(bool withGaps) const;

    QString chapter; ///< with the name, if there is one
    QString separator;
    QString verses; ///< "16,18f", "35-4:2"
};

Passage::Passage(const QString& text)
{
    static const QRegularExpression written(
        QStringLiteral("^((?:[^,:]*\\pL\\.?)?\\s*\\d+)(\\s*[,:]\\s*)(%1(?:(?:\\.|,\\s*)%1)*)[.,]?\\s*$").arg(::verses));
    // Finds the second number of a range when a dot or comma and another digit follow, since that
    // number may be a chapter.
    static const QRegularExpression end("(\\d+)[a-c]?\\s*[-\u2010-\u2015\u2212]\\s*(\\d+)([.,])(?=\\d)");
    const QRegularExpressionMatch found = written.match(text);
    chapter = found.captured(1);
    separator = found.captured(2);
    verses = found.captured(3);
    // "35-4,2" ends in another chapter, as "35-4.2" does; but "16-18.20" are verses.
    for (auto ends = end.globalMatch(QString(verses)); ends.hasNext();) {
        const QRegularExpressionMatch last = ends.next();
        const bool isBackwards = last.captured(2).toInt() < last.captured(1).toInt();
        // After a dot it is a chapter only if the numbers run backwards, as 4 after 35 in
        // "35-4.2". After a comma it depends on the separator: "3,16-18,20" ends in 18:20, but
        // "3:16-18,20" goes on with verse 20. One character replaces another, so positions found
        // in the copy still hold.
        if (last.captured(3) == "." ? isBackwards : !hasColon())
            verses[last.capturedStart(3)] = u':';
    }
    // Not before the loop, which has to tell dots from commas.
    verses.replace(u'.', u',');
}

// Chapters must rise: after "John 5", "6,7" passes, "7" passes only with gaps, and "4" or "5"
// never does.
bool Passage::mayBeChapters(bool withGaps) const
{
    static const QRegularExpression number("\\d+(?!.*\\d)"), first("^\\s*\\d+");
    int before = number.match(chapter).captured().toInt();
    for (const QString& verse : verses.split(u',')) {
        const int next = first.match(verse).captured().toInt();
        if (next <= before || (next > before + 1 && !withGaps))
            return false;
        before = next;
    }
    return true;
}

using IsThere = std::function<bool(const QString&)>;

/// "Gen 1-2,4", the first account of the creation, ends with a verse where numbers have a comma.
QString withFirstVerse(const QString& passage, const QString& book, const IsThere& isThere)
{
    static const QRegularExpression written(
        "^((?:.*\\pL\\.?)?\\s*\\d+)\\s*[-\u2010-\u2015\u2212]\\s*(\\d+),([1-9]\\d*)[a-c]?\\s*$");
    const QRegularExpressionMatch found = written.match(passage);
    const QString end = found.captured(2) + u':' + found.captured(3);
    // "Gen 1-2,4" becomes "Gen 1:1-2:4" if 2:4 exists in that book, and otherwise stays as it was.
    return found.hasMatch() && isThere(book + end) ? found.captured(1) + ":1-" + end : passage;
}

/// "Joh 3,16.18; 4,2, Mk 1,1" are three.
QStringList splitPassages(const QString& references)
{
    // A comma parts passages only before a name of two letters or more, so "8a" remains a verse.
    // "8ff" has two letters as well and is excluded by itself.
    static const QRegularExpression next(";|,\\s+(?!\\d+ff)(?=(?:\\d\\.?\\s*)?\\pL{2})");
    static const QRegularExpression nextChapter(",\\s+(?=\\d+,\\d)");
    QStringList passages;
    // Once there is a colon, commas stand between verses, so "3:16, 18,20" must stay in one piece.
    for (const QString& passage : references.split(next))
        passages += passage.contains(u':') ? QStringList(passage) : passage.split(nextChapter);
    return passages;
}

/// "John 3;36", where Shift was missed, has its colon. Nothing when "John 3;16" may also be two chapters.
std::optional<QString> withMissedShift(QString references, const IsThere& isThere)
{
    static const QRegularExpression written(
        QStringLiteral("(?:^|[;,] ?)([^;,:]*\\pL\\.? ?\\d+);(%1)(?=$|; )").arg(verses));
    for (auto pairs = written.globalMatch(QString(references)); pairs.hasNext();) {
        const QRegularExpressionMatch pair = pairs.next();
        // No such verse, so the semicolon does part two passages and is left alone.
        if (!isThere(pair.captured(1) + u':' + pair.captured(2)))
            continue;
        if (isThere(pair.captured(1) + u';' + pair.captured(2)))
            return std::nullopt;
        references[pair.capturedEnd(1)] = u':';
    }
    return references;
}

enum class Meaning { verses, chapters, unclear };

/// What numbers with a comma are, behind that book's name.
Meaning findMeaning(const Passage& passage, const QString& book, bool hasCommas, const IsThere& isThere)
{
    static const QRegularExpression letter("\\pL"); // "16f"
    const bool isClear = hasCommas || passage.verses.contains(letter);
    // A blank beside the comma speaks for chapters, and rising numbers are enough here, without
    // asking `isThere`.
    if (!isClear && passage.separator != "," && passage.mayBeChapters(true))
        return Meaning::chapters; // "John 3, 16"
    const bool hasVerses = isThere(book + passage.withColon());
    // Outside the countries with commas, "John 3,16" is a verse, as it exists and 16 doesn't
    // follow 3 directly. "Ps 23,24" has no such verse, so gaps are allowed and both chapters are
    // found. What exists in neither way counts as verses.
    if ((hasVerses && isClear) || !passage.mayBeChapters(!hasVerses) ||
        !isThere(book + passage.chapter + passage.separator + passage.verses))
        return Meaning::verses;
    return hasVerses ? Meaning::unclear : Meaning::chapters; // "Gen 1,2" or "Ps 23,24"
}

} // namespace

std::optional<QString> lm::withColons(const QString& references, const IsThere& isThere)
{
    static const QRegularExpression numberOfBook("(?:^|[-;,\u2013] ?)[1-5]\\K\\. ?(?=\\pL)"); // "1. Johannes"
    static const QRegularExpression endsOfRange(
        "(\\pL\\.? ?\\d+),(?=[1-9]\\d*(?: ?[-\u2010-\u2015\u2212]|$))"); // "Gen 1,1 - Ex 2,3"
    static const QRegularExpression name("^\\s*(?:\\d\\.?\\s*)?\\D*\\pL\\.?(?=\\s*\\d)");

    bool hasCommas = QLocale().decimalPoint() == ",";
    QString text = withUsualSigns(references);
    if (hasCommas)
        text.replace(numberOfBook, " ");
    const std::optional<QString> shifted = withMissedShift(text, isThere);
    if (!shifted)
        return std::nullopt;
    QStringList passages = splitPassages(*shifted);
    QString book;
    for (QString& passage : passages) {
        const QString own = name.match(passage).captured();
        book = own.isEmpty() ? book : own + u' ';
        // Empty when the passage has a name, which is then part of its chapter and would be
        // doubled in the question to `isThere`.
        const QString before = own.isEmpty() ? book : QString();
        const Passage parts(passage);
        if (!parts.isWithVerses()) {
            if (hasCommas)
                passage = withFirstVerse(passage, book, isThere);
            // For ranges with a name at both ends, which `Passage` can't read. The colons stay
            // only if a Bible has the result.
            if (const QString range = QString(passage).replace(endsOfRange, "\\1:"); isThere(range))
                passage = range;
            continue;
        }
        const Meaning meaning = parts.hasColon() ? Meaning::verses : findMeaning(parts, before, hasCommas, isThere);
        if (meaning == Meaning::unclear)
            return std::nullopt;
        if (meaning == Meaning::chapters)
            continue;
        // After "Joh 3,16", the passage "4,5" is a verse; without this it would be unclear, as
        // chapters 4 and 5 exist too, and the whole text would be given up.
        hasCommas |= !parts.hasColon(); // in what follows, too
        passage = parts.withColon();
    }
    return passages.join(u';');
}

QString lm::withVerse(const QString& place)
{
    static const QRegularExpression chapterAndVerse("^([^,;:]*\\pL\\.?\\s*\\d+)(?:\\s*,[,\\s]*|;+)(?=\\d)");
    QStringList passages = splitPassages(place);
    for (QString& passage : passages)
        if (const Passage parts(passage); parts.isWithVerses())
            passage = parts.withColon();
    // A semicolon was a place to split, so "acts 2;38" can get its colon only after the joining.
    return passages.join(u';').replace(chapterAndVerse, "\\1:");
}
