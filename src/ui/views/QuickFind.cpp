#include "views/QuickFind.h"

#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "locations/BookLookup.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"

#include <QRegularExpression>

namespace
{

constexpr int searchCommand = 112;

/// The messages offer the search dialog.
bool refuse(const QString& message)
{
    lm::MainWindow* const window = lm::MainWindow::get();
    ShowAppTaskDialog(window, message, [window](const QString&) { window->commands().run(searchCommand); });
    return false;
}

bool goTo(const CLMBookReference& place)
{
    GoToReference(place);
    return true;
}

/// The first passage that the text names; empty when it names none, or one that the Bible doesn't have.
BCVRange readPassage(const QString& text)
{
    const std::string translation = lm::BookLookup::current().defaultTranslation();
    const CLMBookMap& map = *LM::CLMGlobalObjects::Get()->m_bookMap;
    const auto passages = lm::readTypedReferences(text, map, translation);
    const bool isThere = passages && !passages->empty() && !map.ClipRange(translation, passages->front()).IsEmpty();
    return isThere ? passages->front() : BCVRange();
}

bool QuickFindBCV(const QString& text)
{
    const BCVRange passage = readPassage(text);
    return passage.IsEmpty() ? refuse("QuickFindErrorBCV") : goTo(CLMBookReference(passage));
}

bool QuickFindWord(const QString& text, const CLMBook& book)
{
    const CLMBookReference word(text);
    return book.GetStructure()->FindKey(word, true) ? goTo(word) : refuse("QuickFindErrorWord");
}

/// Such as "Jan. 7" or "1/7 2010"; an invalid day for anything else. The year doesn't matter to books of days, but
/// February has 29 days in this one.
QDate parseDay(const QString& text)
{
    constexpr int anyYear = 2008;
    static const QStringList months{"jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"};
    static const QRegularExpression named(
        "^(jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sep(?:tember)?|oct(?:ober)?|"
        "nov(?:ember)?|dec(?:ember)?)\\.*\\s*(\\d+)$",
        QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression numbers("^(\\d+)[-/](\\d+)\\s*(\\d*)$");

    if (const QRegularExpressionMatch day = named.match(text); day.hasMatch())
        return QDate(anyYear, months.indexOf(day.captured(1).left(3).toLower()) + 1, day.captured(2).toInt());
    const QRegularExpressionMatch day = numbers.match(text);
    const int year = day.captured(3).isEmpty() ? anyYear : day.captured(3).toInt();
    return year < 1400 || year > 10000 ? QDate() : QDate(year, day.captured(1).toInt(), day.captured(2).toInt());
}

bool QuickFindDate(const QString& text)
{
    const QDate day = parseDay(text);
    return day.isValid() ? goTo(CLMBookReference(day)) : refuse("QuickFindErrorDate");
}

/// The first open book that goes by verses.
CLMDocBase* findVerseBook()
{
    for (CLMDocBase* const document : lm::MainWindow::get()->documents().all())
        if (const auto* const book = dynamic_cast<const CLMBookDoc*>(document);
            book && book->GetBook()->GetInformation()->GetSyncType() == SyncType::Verse)
            return document;
    return nullptr;
}

/// From a window without verses, such as results of a search, the reader comes back to his books.
bool QuickFindBehind(const QString& text)
{
    CLMDocBase* const book = findVerseBook();
    if (!book)
        return refuse("QuickFindRequiresBook");
    if (!readPassage(text).IsEmpty())
        lm::MainWindow::get()->documents().activate(book);
    return QuickFindBCV(text);
}

} // namespace

bool QuickFind(const QString& text)
{
    const CLMDocBase* const document = lm::MainWindow::get()->documents().active();
    const _DocType kind = document ? document->GetDocumentKind() : dtNone;
    if (kind == dtParallel || kind == dtGospels || kind == dtOnlineBible)
        return QuickFindBCV(text);
    const auto* const book = dynamic_cast<const CLMBookDoc*>(document);
    if (!book)
        return QuickFindBehind(text);
    switch (book->GetBook()->GetInformation()->GetSyncType()) {
    case SyncType::Verse:
        return QuickFindBCV(text);
    case SyncType::Word:
        return QuickFindWord(text, *book->GetBook());
    case SyncType::Date:
        return QuickFindDate(text);
    default:
        return refuse("QuickFindNotActive");
    }
}
