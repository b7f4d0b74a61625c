/*
 * Turns the hits of a result model into one HTML page. makeResultsPage walks the model's two
 * levels, books and the hits below them, and appends each piece to a single string. For a hit,
 * textOf fetches the words, makeHeading builds the title and makeHit decides whether that title is
 * needed at all. Plain text travels as QString and is escaped where it enters the page; what the
 * helpers hand on as std::string is already markup and must not be escaped again.
 */
#include "searchui/ResultPage.h"

#include "books/ContentFormat.h"
#include "core/GlobalObjects.h"
#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "locations/BookLocation.h"
#include "markup/NoteLetters.h"
#include "markup/PageFrames.h"
#include "markup/PassageText.h"
#include "searchui/ResultModel.h"
#include "userdata/AnnotationStore.h"
#include "views/TypedReference.h"
#include "web/OfflineDocument.h"

#include <QRegularExpression>

namespace lm
{

namespace
{

// Counted in hits over all books together: with 20, the window gets its turn after hits 20, 40, 60
// and so on, wherever a book begins.
constexpr int stepsBetweenBreaths = 20;

std::string escaped(const QString& text)
{
    return toHtml(text.toStdString());
}

/// The printer's window is called by the title: there may be hundreds of sheets.
std::string makeHead(const QString& search, int hits)
{
    CLMContentFormat format;
    format.LoadFromSettings();
    // Escaped once here and used twice: with the count in the head, as in "Search results for
    // grace, 1 hit", and with a colon as the heading on the page.
    const std::string title = "Search results for " + escaped(search);
    return "<html><head><meta http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\">"
           "<title>" +
           title + ", " + std::to_string(hits) + (hits == 1 ? " hit" : " hits") +
           "</title><style>h3 { margin: 14px 0 2px }</style></head>"
           "<body style=\"font-family: '" +
           toHtml(format.GetFontFace()) + "'; font-size: " +
           std::to_string(usualPoints - 1 + morePoints(CLMSettings::Instance()->m_bookfontsize.m_value)) +
           "pt;\"><h1>" + title + ":</h1>\n";
}

// An empty string stands for a note that is gone, a book that couldn't be opened or a section
// without content; the hit then still gets its heading. The note is tried first, so its text is
// found even when the book is null.
std::string textOf(const ResultHit& hit, const CLMBookPtr& book, const CLMAnnotationStore& notes)
{
    if (hit.note) {
        const std::optional<CLMNote> note = notes.GetNote(hit.note);
        return note ? CleanPassageText(markOwnLinks(fitLetters(note->GetText()))) : std::string();
    }
    const CLMMemBufPtr text = book ? book->GetContent(CLMBookLocation(hit.book, hit.section), {}) : nullptr;
    if (!text)
        return {};
    // Bibles are cleaned by a function of their own. In the user's own books, as in notes, the
    // links are marked before the cleaning.
    const int category = book->GetInformation()->GetCategory();
    if (category == ebcBibles)
        return CleanPassageHtml(text->ToString());
    return CleanPassageText(category == ebcUserBooks ? markOwnLinks(text->ToString()) : text->ToString());
}

/// Verses, and notes on them, that are pasted into the reader's own text lead to their own places there, however the
/// default Bible counts.
std::string makeHeading(const QString& title, const ResultHit& hit, const CLMBookPtr& book)
{
    if (!book || book->GetInformation()->GetCategory() != ebcBibles)
        return escaped(title);
    // A Bible may also have sections that aren't verses; these keep the plain title.
    const std::shared_ptr<CLMBookReference> verse = book->GetStructure()->GetReference(hit.section);
    if (verse->GetKind() != CLMBookReference::Kind::Verses)
        return escaped(title);
    const std::string url = makeLastingUrl(*LM::services().m_bookMap, BookId(), verse->GetRange(), title.toStdString());
    return "<span data-lm-verse=\"" + toHtml(url) + "\">" + escaped(title) + "</span>";
}

/// Most articles have a heading of their own. What the reader wrote may only begin with the same word.
std::string makeHit(const QString& title, const std::string& heading, const std::string& text, bool isOwn)
{
    static const QRegularExpression tag(QStringLiteral("<[^>]*>"));
    // Without its tags, "<p><b>Grace</b>, favour" begins with the title "Grace", so that article
    // gets no second heading.
    const QString words = QString::fromStdString(text).remove(tag).trimmed();
    if (!isOwn && words.startsWith(title, Qt::CaseInsensitive))
        return "<div>" + text + "</div>\n";
    return "<h3>" + heading + "</h3>\n<div>" + text + "</div>\n";
}

std::string makeBookHeading(const ResultModel& results, const QModelIndex& book)
{
    const int count = results.rowCount(book);
    // The first hit decides for the whole group. The count is tested before it, because a book
    // without rows has no hit to dereference.
    const bool hasNotes = count && results.hitAt(results.index(0, 0, book))->note;
    const std::string title = "<h2><b>" + escaped(book.data(ResultModel::titleRole).toString()) + "</b> - ";
    // A problem with the book doesn't matter for notes, whose texts come from the store.
    if (!hasNotes && !results.problemAt(book).isEmpty())
        return title + "not searched</h2><div>" + escaped(results.problemAt(book)) + "</div>\n";
    return title + std::to_string(count) + (hasNotes ? " matching annotations" : " matching articles") + "</h2>\n";
}

} // namespace

CLMMemBufPtr makeResultsPage(const ResultModel& results, const QString& search, const CLMAnnotationStore& notes,
                             CProgressWnd& progress)
{
    if (!results.hitCount())
        return nullptr;
    progress.SetRange(0, results.hitCount());
    std::string html = makeHead(search, results.hitCount());
    int done = 0;
    for (int row = 0; row < results.rowCount(); ++row) {
        const QModelIndex book = results.index(row, 0);
        if (!results.rowCount(book) && results.problemAt(book).isEmpty())
            continue; // there may be hundreds without hits
        html += makeBookHeading(results, book);
        for (int i = 0; i < results.rowCount(book); ++i) {
            const QModelIndex hit = results.index(i, 0, book);
            const std::string text = textOf(*results.hitAt(hit), results.bookAt(book), notes);
            const QString title = hit.data().toString();
            // bookAt returns by value; the reference keeps that pointer alive to the end of the
            // loop's body. It may be null.
            const CLMBookPtr& source = results.bookAt(book);
            const bool isOwn =
                results.hitAt(hit)->note || (source && source->GetInformation()->GetCategory() == ebcUserBooks);
            html += makeHit(title, makeHeading(title, *results.hitAt(hit), source), text, isOwn);
            progress.Advance();
            if (++done % stepsBetweenBreaths == 0)
                progress.PeekAndPump();
            if (progress.cancelled())
                return nullptr;
            // Tested after the hit is appended, so the page returned here is longer than the limit
            // and lacks the remaining hits and the closing tags.
            if (html.size() > CLMMSHtmlTask::mostBytes) // nobody can use it
                return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(html));
        }
    }
    html += "</body></html>";
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(html));
}

} // namespace lm
