/*
 * Makes a page for each day of a year, with the chapter of Proverbs that has the number of the
 * day. The verses are sorted by chapter first, since a chapter returns in several months.
 */
#include "starterlibrary/ProverbsMaker.h"

#include "starterlibrary/TagReader.h"
#include "starterlibrary/VerseModule.h"

#include <QDate>
#include <QLocale>

namespace lm
{

namespace
{

// A leap year, so that 29 February has a page too.
constexpr int yearWithAllDays = 2008;

/// The verse number stands out.
const Placement hanging{.left = 240, .first = -240, .before = 60};

void addVerse(DodiWriter& book, const VerseModule::Passage& passage)
{
    book.text(QString::number(passage.verse), {.raised = true});
    Run style;
    // Holds back the blanks between the number and the first word; once there is text, blanks are
    // kept.
    bool hasText = false;
    // Counts how deep the notes are nested; text is written at depth 0.
    int notes = 0;
    TagReader reader(passage.text);
    while (reader.next()) {
        if (reader.isText() && notes == 0) {
            const QString words = reader.text().remove(u'¶');
            hasText |= !words.trimmed().isEmpty();
            if (hasText)
                book.text(words, style);
        } else if (reader.name() == "transChange" || reader.name() == "/transChange") {
            style.italic = reader.name() == "transChange"; // words that the translators added
        } else if (reader.name() == "note" || reader.name() == "/note") {
            notes += reader.name() == "note" ? 1 : -1;
        }
    }
    book.newParagraph(hanging);
}

} // namespace

DodiWriter makeDailyProverbs(const DodiWriter::About& about, const VerseModule& text)
{
    std::map<int, std::vector<VerseModule::Passage>> chapters;
    for (const VerseModule::Passage& passage : text.passages()) {
        // What comes before the first verse has number 0 and is left out.
        if (passage.book == "Prov" && passage.verse > 0)
            chapters[passage.chapter].push_back(passage);
    }
    DodiWriter book(about);
    for (QDate day(yearWithAllDays, 1, 1); day.year() == yearWithAllDays; day = day.addDays(1)) {
        const QString month = QLocale::c().monthName(day.month());
        const QString name = month + u' ' + QString::number(day.day());
        book.beginPage();
        if (day.day() == 1)
            book.beginSection(1, month);
        // The key has no year, so it serves every year: 29 February is "0229".
        book.beginSection(2, name, {}, day.toString("MMdd"));
        book.text(name, {.halfPoints = 32, .bold = true});
        book.newParagraph();
        // Proverbs is book 20, so the fifth of a month links to "20 5:1".
        book.link(4, QStringLiteral("20 %1:1").arg(day.day()), QStringLiteral("Proverbs %1").arg(day.day()));
        book.newParagraph(hanging);
        // A chapter that the text lacks gives an empty list, and the page keeps just its heading
        // and link.
        for (const VerseModule::Passage& verse : chapters[day.day()])
            addVerse(book, verse);
    }
    return book;
}

} // namespace lm
