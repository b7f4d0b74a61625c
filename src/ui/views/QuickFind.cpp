#include "views/QuickFind.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/ForeignWords.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "locations/ReferenceGrammar.h"
#include "locations/ReferencePunctuation.h"
#include "locations/Versification.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/BookDoc.h"
#include "words/HtmlWords.h"

#include <QLocale>
#include <QRegularExpression>

namespace
{

/// The messages offer to search for the text.
bool refuse(const QString& message, const QString& text)
{
    ShowAppTaskDialog(lm::MainWindow::get(), message,
                      [text](const QString&) { LM::services().m_query->AskForSearch(text); });
    return false;
}

/// In English or in the reader's own language, where three letters are enough; 0 for anything else.
int findMonth(const QString& name)
{
    for (const QLocale& language : {QLocale::c(), QLocale()})
        for (int month = 1; month <= 12; ++month)
            if (name.size() >= 3 && language.monthName(month).startsWith(name, Qt::CaseInsensitive))
                return month;
    return 0;
}

/// Where the reader's system writes dates in numbers, as "31/12/2026".
bool writesDayBeforeMonth()
{
    const QString format = QLocale().dateFormat(QLocale::ShortFormat);
    return format.indexOf(u'd') < format.indexOf(u'M') && !format.contains(QStringLiteral("MMM"));
}

/// Such as "Jan. 7", "January 7th, 2010", "7 January", "1/7 2010", "1/7/10" or, as most of Europe writes it, "7.1." and
/// "7.1.2010"; an invalid day for anything else. The year doesn't matter to books of days, but February has 29 days in
/// this one.
QDate parseDay(const QString& text)
{
    constexpr int anyYear = 2008;
    static const QRegularExpression named(
        "^(?:(\\d+)(?:(?:er|st|nd|rd|th)\\b|\\.)?\\s*(?:(?:de|of)\\s+)?)?(\\pL+)\\.*\\s*"
        "(\\d*)(?:st|nd|rd|th)?(?:,?\\s+(?:de\\s+)?(\\d{4}))?$");
    static const QRegularExpression numbers("^(\\d+)([-/.])\\s*(\\d+)[-/.]?\\s*(\\d*)$");

    if (const QDate day = QDate::fromString(text, Qt::ISODate); day.isValid())
        return day;
    if (const QRegularExpressionMatch day = named.match(text); day.hasMatch())
        return QDate(day.hasCaptured(4) ? day.captured(4).toInt() : anyYear, findMonth(day.captured(2)),
                     day.captured(day.capturedLength(1) ? 1 : 3).toInt());
    const QRegularExpressionMatch day = numbers.match(text);
    int month = day.captured(1).toInt(), date = day.captured(3).toInt();
    const int typed = day.captured(4).toInt();
    const int year = day.captured(4).isEmpty() ? anyYear : typed < 100 ? typed + 2000 : typed;
    if (year < 1400 || year > 10000)
        return {};
    if (day.captured(2) == u"." || writesDayBeforeMonth())
        std::swap(month, date);
    const QDate usual(year, month, date);
    return usual.isValid() ? usual : QDate(year, date, month);
}

/// What the text names in the book's own terms; an empty reference for what the book lacks.
CLMBookReference readInBook(const QString& text, const CLMBook& book)
{
    CLMBookReference place;
    switch (book.GetInformation()->GetSyncType()) {
    case SyncType::Word:
        place = CLMBookReference(text);
        break;
    case SyncType::Strong:
        place.SetStrongReference(text.toUpper().toStdString(), {});
        break;
    case SyncType::Date:
        if (const QDate day = parseDay(text); day.isValid())
            place = CLMBookReference(day);
        break;
    default:
        break;
    }
    return book.GetStructure()->FindKey(place, true) ? place : CLMBookReference();
}

/// The first heading that begins so, for those who don't type long ones out.
QString findHeading(const QString& start, const CLMBookStructure& contents, std::int32_t parent = 0)
{
    for (const auto& [key, title] : contents.GetChildKeys(parent)) {
        if (lm::wordKey(title, {}).startsWith(lm::wordKey(start, {})) &&
            contents.FindKey(CLMBookReference(title), true))
            return title;
        if (const QString below = findHeading(start, contents, key); !below.isEmpty())
            return below;
    }
    return {};
}

/// How far the chapter of the verse goes that the text names, or the book whose chapter it names; empty when it names
/// none.
QString describeEnd(const QString& text)
{
    const CLMBookMap& map = *LM::services().m_bookMap;
    const auto passages = lm::readTypedReferences(lm::withVerse(text), map, GetReadersNumbering());
    const BCV verse = passages && !passages->empty() ? passages->front().start : BCV();
    const auto findLast = [&](std::uint32_t chapter) {
        for (const std::string& numbering : {verse.translation, std::string(CLMBookMap::allBooks)}) {
            const BCV whole(verse.b, chapter, 0, numbering);
            if (BCVRange verses{whole, whole}; verse.c != 0 && map.ResolveRange(verses))
                return verses.end;
        }
        return BCV();
    };
    if (const BCV last = findLast(verse.c); last.v != 0)
        return lm::MainWindow::tr("The chapter ends with verse %1.").arg(last.v);
    const BCV last = findLast(0);
    return last.c != 0 ? lm::MainWindow::tr("The book ends with chapter %1.").arg(last.c) : QString();
}

/// So many letters were changed, left out, added or swapped with the next one.
int countMistakes(const QString& typed, const QString& name)
{
    std::vector counts(typed.size() + 1, std::vector<int>(name.size() + 1));
    for (qsizetype i = 0; i <= typed.size(); ++i)
        for (qsizetype j = 0; j <= name.size(); ++j) {
            int& count = counts[i][j] = int(i + j);
            if (i == 0 || j == 0)
                continue;
            count = std::min(
                {counts[i - 1][j] + 1, counts[i][j - 1] + 1, counts[i - 1][j - 1] + (typed[i - 1] != name[j - 1])});
            if (i > 1 && j > 1 && typed[i - 1] == name[j - 2] && typed[i - 2] == name[j - 1])
                count = std::min(count, counts[i - 2][j - 2] + 1);
        }
    return counts.back().back();
}

bool isThere(const QString& place)
{
    return !lm::readTypedPlace(place, *LM::services().m_bookMap, GetReadersNumbering()).IsEmpty();
}

/// The text with the one book's name that is nearly what was typed; empty when there is none, or several. "Jonh 3:16"
/// may be in John only: Jonah has no such verse.
QString correctBook(const QString& text)
{
    static const QRegularExpression written("^((?:\\d\\.?\\s*)?\\pL[\\pL\\s]*?)(\\.?\\s*\\d.*)?$");
    const QRegularExpressionMatch parts = written.match(text);
    const QString typed = parts.captured(1).toLower();
    int fewest = typed.size() < 6 ? 1 : 2;
    QStringList nearest;
    for (const CLMBookMap::Book& book : LM::services().m_bookMap->GetBookList(GetReadersNumbering())) {
        const QString name = QString::fromStdString(book.name);
        const int mistakes = countMistakes(typed, name.toLower());
        if (mistakes < fewest)
            nearest.clear();
        if (mistakes <= fewest)
            nearest += name + parts.captured(2);
        fewest = std::min(fewest, mistakes);
    }
    if (nearest.size() > 1)
        nearest.removeIf([](const QString& place) { return !isThere(place); });
    return nearest.size() == 1 ? nearest[0] : QString();
}

bool offer(const QString& meant, const QString& problem)
{
    return ShowMessageTaskDialog(lm::MainWindow::get(), lm::MainWindow::tr("Did you mean \"%1\"?").arg(meant), problem,
                                 YesButton | NoButton, lm::TaskIcon::information) == lm::idYes &&
           QuickFind(meant);
}

/// Says what the window in front would have taken. False, unless the reader goes where he meant.
bool refuse(const QString& text, const CLMBookDoc* window)
{
    const auto information = window ? window->GetBook()->GetInformation() : nullptr;
    const SyncType type = information ? information->GetSyncType() : SyncType::Verse;
    const bool isWord = text.contains(QRegularExpression("\\pL"));
    if (const QString chapter = text + QStringLiteral(" 1");
        type == SyncType::Verse && !text.back().isDigit() && isThere(chapter)) // "Röm"
        return QuickFind(chapter);
    // In another book than a Bible, a name alone is a word.
    const bool isPlace = type == SyncType::Verse || text.contains(QRegularExpression("\\pL.*\\d"));
    const QString meant = isPlace ? correctBook(text) : QString();
    if (describeEnd(text).isEmpty() && isThere(meant))
        return offer(meant, lm::MainWindow::tr("There is no passage \"%1\"").arg(text));
    for (const QString& place : {text, meant})
        if (const QString end = describeEnd(place); !end.isEmpty()) {
            ShowMessageTaskDialog(lm::MainWindow::get(), end,
                                  lm::MainWindow::tr("There is no passage \"%1\"").arg(place), OkButton,
                                  lm::TaskIcon::information);
            return false;
        }
    if ((type == SyncType::Word || type == SyncType::Strong) && isWord) {
        const QString title = QString::fromStdString(information->GetTitle());
        const QString problem = lm::MainWindow::tr("%2 has no entry \"%1\"").arg(text, title);
        if (const QString heading = findHeading(text, *window->GetBook()->GetStructure()); !heading.isEmpty()) {
            const bool isSameWord = heading != text && lm::wordKey(heading, {}) == lm::wordKey(text, {});
            return isSameWord ? QuickFind(heading) : offer(heading, problem);
        }
        const LMLibrary::BookPtr lexicon = FindGreekMorphologyText(*LM::services().m_library);
        const bool isInLatin = text.contains(QRegularExpression("\\p{Latin}"));
        ShowMessageTaskDialog(lm::MainWindow::get(),
                              isInLatin && lexicon && lexicon->BOOKID == information->GetBookId()
                                  ? lm::MainWindow::tr("Greek words are written with Greek letters, such as λόγος.")
                                  : lm::MainWindow::tr("Try another form of the word, or search your books for it."),
                              problem, OkButton, lm::TaskIcon::information);
        return false;
    }
    return refuse(type == SyncType::Verse  ? "QuickFindErrorBCV"
                  : type == SyncType::Word ? "QuickFindErrorWord"
                  : type == SyncType::Date ? writesDayBeforeMonth() ? "QuickFindErrorDayFirst" : "QuickFindErrorDate"
                                           : "QuickFindNotActive",
                  text);
}

/// Back leads from there to the window that lies behind it now, such as an article, and to what he was writing.
bool goTo(const CLMBookReference& place)
{
    CLMDocBase* const window = GetActiveDocument();
    const auto* const view = FindDocView<CLMLanternistView>(window);
    const bool isInNote = view && view->IsReaderInNotes();
    if (!GoToReference(place))
        return false;
    auto* const book = dynamic_cast<CLMBookDoc*>(GetActiveDocument());
    // Of two books that are only read, side by side, the one here goes back by itself.
    const auto* const text = dynamic_cast<const CLMBookDoc*>(window);
    const bool isLeft =
        window && book != window && ((text && text->IsBeingWritten()) || !lm::isInSight(*window->GetMainView()));
    if (book && (isInNote || isLeft))
        book->ComeFrom(window);
    return true;
}

} // namespace

/// A place in the book in front, else a passage, else a word that another dictionary has, or a Strong's number.
bool QuickFind(const QString& text)
{
    constexpr qsizetype longestPlace = 200;
    if (text.size() > longestPlace) // a whole text pasted by mistake takes seconds to read
        return QuickFind(text.first(longestPlace));
    const CLMDocBase* const window = GetActiveDocument();
    const LM::CLMGlobalObjects& services = LM::services();
    if (!window && !FindDefaultBible(*services.m_library))
        return refuse("QuickFindRequiresBook", text);
    const auto* const book = dynamic_cast<const CLMBookDoc*>(window);
    const auto isNone = [](const CLMBookReference& place) { return place.GetKind() == CLMBookReference::Kind::None; };

    const SyncType type = book ? book->GetBook()->GetInformation()->GetSyncType() : SyncType::Verse;
    const CLMBookMap& map = *services.m_bookMap;
    const std::string numbering = GetReadersNumbering();
    // In another book than a Bible, a Greek word isn't taken for a name typed with the wrong keyboard.
    static const QRegularExpression number("\\d");
    const bool isWord = type != SyncType::Verse && !text.contains(number) && !lm::readReferences(text, map, numbering);

    CLMBookReference place = book ? readInBook(text, *book->GetBook()) : CLMBookReference();
    if (isNone(place) && !isWord) {
        BCVRange passage = lm::readTypedPlace(text, map, numbering);
        // The Bible in front may lack it: then it counts as in the one that shows it.
        if (const std::string other = GetReadersNumbering(passage.start.b); other != numbering)
            if (const BCVRange there = lm::readTypedPlace(text, map, other); !there.IsEmpty())
                passage = there;
        if (!passage.IsEmpty())
            place = CLMBookReference(passage);
    }
    const auto findInDictionaries = [&](const QString& word) {
        for (const auto find : {FindDefaultDictionary, FindGreekMorphologyText}) {
            const LMLibrary::BookPtr record = isNone(place) ? find(*services.m_library) : nullptr;
            if (const CLMBookPtr dictionary = record ? services.m_bookCache->GetBook(record->BOOKID) : nullptr)
                place = readInBook(word, *dictionary);
        }
    };
    if (type == SyncType::Word || type == SyncType::Strong) {
        static const QRegularExpression bareNumber("^[1-9]\\d*$");
        if (const QString number = isNone(place) ? FindStrongsNumber(text, *book->GetBook()) : ""; !number.isEmpty())
            place = readInBook(number, *book->GetBook());
        // The letter that is left out is that of the entry in front.
        const bool isHebrew = book->GetSectionLocation()->GetReference()->GetWord().startsWith(u'H');
        if (isNone(place) && text.contains(bareNumber))
            place = readInBook((isHebrew ? "H" : "G") + text, *book->GetBook());
        findInDictionaries(text);
        if (const QString lemma =
                isNone(place) ? FindLemma(text, *services.m_library, *services.m_bookCache) : QString();
            !lemma.isEmpty())
            findInDictionaries(lemma);
    }
    static const QRegularExpression strongsNumber("^([GH])0*([1-9]\\d*)$", QRegularExpression::CaseInsensitiveOption);
    if (const QRegularExpressionMatch number = strongsNumber.match(text); isNone(place) && number.hasMatch())
        place.SetStrongReference((number.captured(1).toUpper() + number.captured(2)).toStdString(), {});
    if (!isNone(place))
        return goTo(place);
    // What is copied from a PDF file or a Mac may have its accents apart from the letters.
    const QString composed = text.normalized(QString::NormalizationForm_C);
    return composed == text ? refuse(text, book) : QuickFind(composed);
}
