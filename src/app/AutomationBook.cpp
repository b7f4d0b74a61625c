/*
 * Answers other programs' calls for Bible passages with HTML. A reference in words goes through
 * the parser, one in numbers is checked against the translation's verses, and both end in
 * passageHtml, which takes either the bare text of the book or a built page, as the settings say.
 * What can't be answered leaves as a thrown RemoteError, so the helpers whose names begin with
 * "require" give back only usable values. The functions in lm at the end serve the calls that open
 * dialogs, too.
 */
#include "app/AutomationBook.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/BookLookup.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "markup/NoteLetters.h"
#include "markup/PassageText.h"
#include "pages/PassagePages.h"
#include "userdata/AnnotationStore.h"

#include <QRegularExpression>

using LM::services;
using namespace lm;

namespace
{

/// Nobody writes a longer one, and reading it takes time.
constexpr int longestReference = 1000;
/// The longest book of the Bible has fewer.
constexpr std::size_t mostVerses = 2500;

// Reads the text with the book's abbreviation as the translation. When it names several passages,
// only the first one counts.
std::optional<BCVRange> findPassage(const QString& text, const CLMBook& book)
{
    if (text.size() > longestReference)
        return std::nullopt;
    std::vector<BCVRange> ranges;
    CLMReferenceParser parser(*services().m_bookMap, book.GetInformation()->GetAbbreviation());
    return parser.Parse(text.toStdString(), ranges) && !ranges.empty() ? std::optional(ranges.front()) : std::nullopt;
}

BCVRange requirePassage(const QString& text, const CLMBook& book)
{
    const std::optional<BCVRange> passage = findPassage(text, book);
    if (!passage)
        throw RemoteError(QDBusError::InvalidArgs, "The text is no passage of the Bible.");
    return *passage;
}

/// Another program's text has its own, unless the user wants these along.
QString removeLooks(QString html)
{
    // In a style attribute, "color: red; margin: 0" becomes "margin: 0". The lookahead wants a
    // closing angle bracket before the next opening one, so the same words in the running text
    // stay. The lookbehind spares "border-color", and quotes written as entities are taken whole,
    // as their semicolon would otherwise end the value too early.
    static const QRegularExpression looks(
        QStringLiteral("</?font[^>]*>|<style>[^<]*</style>|"
                       "(?:\\bbackground-|(?<!-))color: ?[^;\"'>]*;? ?(?=[^<>]*>)|\\bfont-(?:family|size): "
                       "?(?:&quot;|[^;\"'>])*;? ?(?=[^<>]*>)"));
    return CLMSettings::Instance()->m_stretainformat ? html : html.remove(looks);
}

/// As it stands in the book; empty when the book lacks it.
QString plainPassage(const CLMBook& book, BCVRange passage)
{
    const CLMMemBufPtr text = book.GetRangeContent(passage);
    if (!text || text->GetSize() == 0)
        return {};
    // A single verse may come without an end. Both ends are needed below to find the first and the
    // last section.
    if (passage.end.IsEmpty())
        passage.end = passage.start;
    services().m_bookMap->ResolveRange(passage);
    const auto structure = book.GetStructure();
    // A start that isn't found becomes -1, at which makeAnswer leaves out the notes.
    const auto first = structure->FindKey(CLMBookReference(passage.start), true);
    const auto last = structure->FindKey(CLMBookReference(passage.end), true);
    return makeAnswer(text->ToString(), book, QString::fromStdString(FormatBCVRange(*services().m_bookMap, passage)),
                      first.value_or(-1), last.value_or(-1));
}

// The page is complete as it is built, so it doesn't go through makeAnswer. Only its looks are
// removed here.
QString enhancedPassage(const CLMBook& book, const BCVRange& passage)
{
    const CLMPassagePages pages(*services().m_library, *services().m_bookCache, *services().m_bookMap,
                                *services().m_annotations);
    const CLMMemBufPtr page = pages.BuildPassageHtml(passage, book.GetInformation()->GetBookId());
    return page ? removeLooks(QString::fromUtf8(page->bytes())) : QString();
}

QVariantList passageHtml(const CLMBook& book, const BCVRange& passage)
{
    const std::string& translation = book.GetInformation()->GetAbbreviation();
    // Counted before any text is fetched, so that a huge range costs little: 2500 verses still
    // pass, 2501 are refused.
    if (services().m_bookMap->GetVerses(translation, passage).size() > mostVerses)
        throw RemoteError(QDBusError::LimitsExceeded, "The passage is too long. Ask for a book of the Bible at most.");
    const bool isPlain = CLMSettings::Instance()->m_stinserttype == 0;
    const QString html = isPlain ? plainPassage(book, passage) : enhancedPassage(book, passage);
    // Both ways give an empty string for a passage that the book lacks, so one check serves them.
    if (html.isEmpty())
        throw RemoteError(QDBusError::Failed, "The book has no such passage.");
    return {html};
}

} // namespace

// The handlers keep the id and not the book, which is looked up anew at each call.
CLM12Book::CLM12Book(BookId id)
    : RemoteObject(QStringLiteral("lanternist.ILM12Book"))
{
    addMethod(QStringLiteral("ContentByRef"), [id](const RemoteCall& call) {
        const CLMBookPtr book = requireBook(id);
        return passageHtml(*book, requirePassage(call.text(0), *book));
    });
    addMethod(QStringLiteral("ContentByRefBCV"), [id](const RemoteCall& call) {
        const CLMBookPtr book = requireBook(id);
        // The three numbers are arguments 0 to 2, counted as this book's translation does. The
        // verse is then both start and end of the range.
        const BCV verse = requireVerse(call, 0, book->GetInformation()->GetAbbreviation());
        return passageHtml(*book, {verse, verse});
    });
}

// For a text without a passage, Parsed answers false, while GetBCV throws. Both throw when the
// default Bible can't be opened. Of a longer passage, GetBCV gives only the start.
CLM12RefRecognizer::CLM12RefRecognizer()
    : RemoteObject(QStringLiteral("lanternist.ILM12RefRecognizer"))
{
    addMethod(QStringLiteral("Parsed"), [](const RemoteCall& call) {
        return QVariantList{findPassage(call.text(0), *requireBook({})).has_value()};
    });
    addMethod(QStringLiteral("GetBCV"), [](const RemoteCall& call) {
        const BCV verse = readPassage(call.text(0)).start;
        return QVariantList{int(verse.b), int(verse.c), int(verse.v)};
    });
}

CLMBookPtr lm::requireBook(BookId id)
{
    const CLMBookPtr book = id ? services().m_bookCache->GetBook(id) : services().m_bookCache->GetDefaultBible();
    if (!book)
        throw RemoteError(QDBusError::Failed, "The library has no such book, or it can't be opened.");
    return book;
}

BCVRange lm::readPassage(const QString& text)
{
    return requirePassage(text, *requireBook({}));
}

BCV lm::requireVerse(const RemoteCall& call, int first, std::string translation)
{
    // This also catches a book without an abbreviation, whose verses are then counted as in the
    // default translation.
    if (translation.empty())
        translation = BookLookup::current().defaultTranslation();
    const BCV verse(call.number(first), call.number(first + 1), call.number(first + 2), translation);
    // BCV holds unsigned numbers, so a negative verse must be caught in the argument itself. A
    // verse that the translation lacks shows by an empty list.
    if (call.number(first + 2) < 0 || services().m_bookMap->GetVerses(translation, {verse, verse}).empty())
        throw RemoteError(QDBusError::InvalidArgs, "The Bible has no such verse.");
    return verse;
}

// Puts together the text, then the citation, then the notes. Looks are removed from the text only,
// before the rest is added, so the notes keep theirs.
QString lm::makeAnswer(const std::string& text, const CLMBook& book, const QString& place, std::int32_t first,
                       std::int32_t last)
{
    const auto information = book.GetInformation();
    QString html =
        QStringLiteral(
            "<html><head><meta http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\"></head><body>") +
        removeLooks(QString::fromStdString(CleanPassageText(text)));
    if (CLMSettings::Instance()->m_stusecitation) {
        const std::string& abbreviation = information->GetAbbreviation();
        const QString title = QString::fromStdString(abbreviation.empty() ? information->GetTitle() : abbreviation);
        // Place and title are plain text and need escaping, unlike the passage, which is HTML
        // already. Both go into one arg call, so a "%2" within the place would not be replaced by
        // the title.
        html += QStringLiteral("<p>%1 (%2)</p>").arg(place.toHtmlEscaped(), title.toHtmlEscaped());
    }
    // A negative first section means that the place is unknown, and no notes are looked for.
    if (CLMSettings::Instance()->m_stinsertnotes && first >= 0)
        for (const CLMNote& note : services().m_annotations->GetNotesInRange(information->GetBookId(), first, last))
            html +=
                QStringLiteral("<div>") + QString::fromStdString(fitLetters(note.GetText())) + QStringLiteral("</div>");
    return html + QStringLiteral("</body></html>");
}
