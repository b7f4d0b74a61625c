#include "app/AutomationBook.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "pages/PassagePages.h"
#include "userdata/AnnotationStore.h"

using LM::services;
using namespace lm;

namespace
{

/// Nobody writes a longer one, and reading it takes time.
constexpr int longestReference = 1000;
/// The longest book of the Bible has fewer.
constexpr std::size_t mostVerses = 2500;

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

QString plainPage(const CLMBook& book, const BCVRange& passage)
{
    CLMBookLocation place(book.GetInformation()->GetBookId(), std::make_shared<CLMBookReference>(passage));
    place.SetContent(std::make_shared<CLMSimpleContent>());
    const CLMMemBufPtr content = book.GetContent(place, {});
    return QStringLiteral("<html><head><meta http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\"></head>"
                          "<body>") +
           (content ? QString::fromUtf8(content->bytes()) : QString()) + QStringLiteral("</body></html>");
}

/// As people read it, with what the user wants along.
QString withPassageExtras(const QString& html, const CLMBook& book, BCVRange passage)
{
    if (passage.end.IsEmpty())
        passage.end = passage.start;
    services().m_bookMap->ResolveRange(passage);
    const auto structure = book.GetStructure();
    const auto first = structure->FindKey(CLMBookReference(passage.start), true);
    const auto last = structure->FindKey(CLMBookReference(passage.end), true);
    return addExtras(html, book, QString::fromStdString(FormatBCVRange(*services().m_bookMap, passage)),
                     first.value_or(-1), last.value_or(-1));
}

QVariantList passageHtml(const CLMBook& book, const BCVRange& passage)
{
    const std::string& translation = book.GetInformation()->GetAbbreviation();
    if (services().m_bookMap->GetVerses(translation, passage).size() > mostVerses)
        throw RemoteError(QDBusError::LimitsExceeded, "The passage is too long. Ask for a book of the Bible at most.");
    if (CLMSettings::Instance()->m_stinserttype.m_value == 0)
        return {withPassageExtras(plainPage(book, passage), book, passage)};
    const CLMPassagePages pages(*services().m_library, *services().m_bookCache, *services().m_bookMap,
                                *services().m_annotations);
    const CLMMemBufPtr page = pages.BuildPassageHtml(passage, book.GetInformation()->GetBookId());
    return {page ? QString::fromUtf8(page->bytes()) : QString()};
}

} // namespace

CLM12Book::CLM12Book(BookId id)
    : RemoteObject(QStringLiteral("lanternist.ILM12Book"))
{
    addMethod(QStringLiteral("ContentByRef"), [id](const RemoteCall& call) {
        const CLMBookPtr book = requireBook(id);
        return passageHtml(*book, requirePassage(call.text(0), *book));
    });
    addMethod(QStringLiteral("ContentByRefBCV"), [id](const RemoteCall& call) {
        const CLMBookPtr book = requireBook(id);
        const BCV verse = requireVerse(call, 0, book->GetInformation()->GetAbbreviation());
        return passageHtml(*book, {verse, verse});
    });
}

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
    if (translation.empty())
        translation = BookLookup::current().defaultTranslation();
    const BCV verse(call.number(first), call.number(first + 1), call.number(first + 2), translation);
    if (call.number(first + 2) < 0 || services().m_bookMap->GetVerses(translation, {verse, verse}).empty())
        throw RemoteError(QDBusError::InvalidArgs, "The Bible has no such verse.");
    return verse;
}

QString lm::addExtras(QString html, const CLMBook& book, const QString& place, std::int32_t first, std::int32_t last)
{
    const auto information = book.GetInformation();
    QString extras;
    if (CLMSettings::Instance()->m_stusecitation.m_value) {
        const std::string& abbreviation = information->GetAbbreviation();
        const QString title = QString::fromStdString(abbreviation.empty() ? information->GetTitle() : abbreviation);
        extras += QStringLiteral("<p>%1 (%2)</p>").arg(place.toHtmlEscaped(), title.toHtmlEscaped());
    }
    if (CLMSettings::Instance()->m_stinsertnotes.m_value && first >= 0)
        for (const CLMNote& note : services().m_annotations->GetNotesInRange(information->GetBookId(), first, last))
            extras += QStringLiteral("<div>") + QString::fromStdString(note.GetText()) + QStringLiteral("</div>");
    return html.insert(html.lastIndexOf(QStringLiteral("</body>")), extras);
}
