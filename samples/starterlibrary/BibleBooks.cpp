/*
 * Converts Bible references such as "John.3.16" into the forms that links and texts need.
 * bibleBook numbers the books, firstVerse builds on it to read the beginning of a reference, and
 * dodiVerse renumbers the result for DodiWriter links. verseName works on the text alone and
 * doesn't check the book.
 */
#include "starterlibrary/BibleBooks.h"

#include <QRegularExpression>

namespace lm
{

std::uint8_t bibleBook(QByteArrayView name)
{
    static const QList<QByteArray> names =
        QByteArray("Gen Exod Lev Num Deut Josh Judg Ruth 1Sam 2Sam 1Kgs 2Kgs 1Chr 2Chr Ezra Neh Esth Job Ps "
                   "Prov Eccl Song Isa Jer Lam Ezek Dan Hos Joel Amos Obad Jonah Mic Nah Hab Zeph Hag Zech Mal "
                   "Tob Jdt EsthGr Wis Sir Bar EpJer PrAzar Sus Bel 1Macc 2Macc 1Esd PrMan AddPs 3Macc 2Esd "
                   "4Macc Matt Mark Luke John Acts Rom 1Cor 2Cor Gal Eph Phil Col 1Thess 2Thess 1Tim 2Tim Titus "
                   "Phlm Heb Jas 1Pet 2Pet 1John 2John 3John Jude Rev")
            .split(' ');
    // An unknown name has the index -1 and so becomes 0, which firstVerse takes as no book.
    // Capitals matter.
    return static_cast<std::uint8_t>(names.indexOf(name) + 1);
}

std::optional<ZidSync> firstVerse(QByteArrayView reference)
{
    const QByteArray first = reference.toByteArray().split('-').first();
    const QList<QByteArray> parts = first.split('.');
    // Parts that are missing or no numbers become 0: "Gen.1" gives book 1, chapter 1, verse 0.
    const ZidSync place{bibleBook(parts.value(0)), static_cast<std::uint8_t>(parts.value(1).toInt()),
                        static_cast<std::uint8_t>(parts.value(2).toInt())};
    return place.book > 0 ? std::optional(place) : std::nullopt;
}

QByteArray verseTarget(const ZidSync& verse)
{
    return '[' + QByteArray::number(verse.book) + ',' + QByteArray::number(verse.chapter) + ',' +
           QByteArray::number(verse.verse) + ']';
}

QString dodiVerse(QByteArrayView reference)
{
    constexpr int matthew = 40;
    constexpr int matthewOfZid = 58; // others stand before it
    const auto verse = firstVerse(reference);
    // Books 40 to 57, Tob to 4Macc, have no number in the other count. They give an empty string,
    // as does a reference without a verse.
    if (!verse || verse->verse == 0 || (verse->book >= matthew && verse->book < matthewOfZid))
        return {};
    // John is 61 here and becomes 61 - 58 + 40 = 43, so "John.3.16" gives "43 3:16".
    const int book = verse->book < matthew ? verse->book : verse->book - matthewOfZid + matthew;
    return QStringLiteral("%1 %2:%3").arg(book).arg(verse->chapter).arg(verse->verse);
}

QString verseName(QByteArrayView reference)
{
    static const QRegularExpression parts(QStringLiteral("^(\\d?)(\\w+)\\.(\\d+)\\.(\\d+)$"));
    // "1Sam.3.4" becomes "1 Sam 3:4". Without a leading digit a space is left in front, which
    // trimmed() removes. A range doesn't match and stays as it is.
    return QString::fromUtf8(reference).replace(parts, QStringLiteral("\\1 \\2 \\3:\\4")).trimmed();
}

} // namespace lm
