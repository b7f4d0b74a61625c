/*
 * Works out what a link address leads to and takes the reader there. CreateLocationFromUrl() makes
 * a location of the address, and the class of that location decides between windows of books,
 * panes and programs of the desktop. GetLinkPolicyForUrl() picks the user's policy, first by the
 * written form of the link, then by its location, and fits it to the window clicked in. A click in
 * a document goes to followPlace() with that policy, while OpenUrl() has a fixed policy and no
 * source window. Both return whether the calling page is to go there itself.
 */
#include "views/Links.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "kit/ShellOpen.h"
#include "kit/TaskDialog.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "locations/MediaLocation.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "views/Menus.h"

using Kind = CLMBookReference::Kind;
using lm::MainWindow;
using LM::services;

namespace
{

// The result points into the settings, so it holds only as long as they do. Null means that the
// form settles nothing; the caller then asks policyOfPlace().
const CLMLinkPolicy* policyOfForm(const CLMSettings& settings, ELinkKind form)
{
    switch (form) {
    case ELinkKind::Section:
        return &settings.m_InternalLinkPolicy;
    case ELinkKind::Glossary:
    case ELinkKind::SyncGlossary:
        return &settings.m_GlossaryLinkPolicy;
    case ELinkKind::Media:
    case ELinkKind::ZidMedia:
        return &settings.m_MediaLinkPolicy;
    case ELinkKind::Strong:
    case ELinkKind::ZidStrong:
        return &settings.m_StrongsLinkPolicy;
    case ELinkKind::Verses:
    case ELinkKind::SyncVerses:
    case ELinkKind::ZidVerse:
        return &settings.m_VerseLinkPolicy;
    case ELinkKind::SyncWord:
    case ELinkKind::ZidWord:
        return &settings.m_DictionaryLinkPolicy;
    default:
        return nullptr;
    }
}

// A section number of 0 or more settles it. Below that the reference is read without a check, so a
// place without a section must have one.
const CLMLinkPolicy* policyOfBookPlace(const CLMSettings& settings, const CLMBookLocation& place)
{
    if (place.GetSection() >= 0)
        return &settings.m_InternalLinkPolicy;
    const CLMBookReference& reference = *place.GetReference();
    switch (reference.GetKind()) {
    case Kind::Verses:
        // An empty range goes by the policy for internal links, though its kind is Verses.
        return reference.GetRange().IsEmpty() ? &settings.m_InternalLinkPolicy : &settings.m_VerseLinkPolicy;
    case Kind::Word:
        return &settings.m_DictionaryLinkPolicy;
    // Paths share the policy of Strong's numbers, although openDefaultBook() takes them to the
    // dictionaries, as it does words.
    case Kind::Path:
    case Kind::Strong:
        return &settings.m_StrongsLinkPolicy;
    default:
        return &settings.m_InternalLinkPolicy;
    }
}

// A null location fails every cast and so ends in null, as does a class that has no policy here,
// and the caller falls back on a default one.
const CLMLinkPolicy* policyOfPlace(const CLMSettings& settings, const CLMLocation* location)
{
    if (dynamic_cast<const CLMGlossaryLocation*>(location))
        return &settings.m_GlossaryLinkPolicy;
    if (dynamic_cast<const CLMFileLocation*>(location) || dynamic_cast<const CLMInternetLocation*>(location))
        return &settings.m_MediaLinkPolicy;
    if (dynamic_cast<const CLMGospelLocation*>(location))
        return &settings.m_InternalLinkPolicy;
    const auto* place = dynamic_cast<const CLMBookLocation*>(location);
    return place ? policyOfBookPlace(settings, *place) : nullptr;
}

/// Whether a book of that category has what such links lead to.
bool isHomeOf(_EBookCategory category, CLMLinkPolicy::Kind kind)
{
    // For kinds other than these two the answer is no, so such a link stays in the current book
    // only when it names that very book.
    return kind == CLMLinkPolicy::Verse        ? category == ebcBibles || category == ebcCommentaries
           : kind == CLMLinkPolicy::Dictionary ? category == ebcDictionaries
                                               : false;
}

/// The window that the user has for what the reference names, opened if need be; none for a passage that his Bible
/// lacks, which GoToPlace() finds in another one.
CLMDocBase* openDefaultBook(const CLMBookReference& reference, bool activate)
{
    switch (reference.GetKind()) {
    case Kind::Verses: {
        const CLMBookPtr bible = services().m_bookCache->GetDefaultBible();
        // Without a default Bible nothing counts as lacking, and OpenDefaultBook() is still asked.
        // Null is returned only where there is a Bible and its structure has no key for the
        // passage.
        const bool isLacking = bible && !bible->GetStructure()->FindKey(reference, false);
        return isLacking ? nullptr : OpenDefaultBook(ebcBibles, activate);
    }
    case Kind::Word:
    case Kind::Path:
        return OpenDefaultBook(ebcDictionaries, activate);
    case Kind::Strong: {
        // Which book is right depends on the reference itself, so the library is searched with it
        // instead of asking for a category.
        const LMLibrary::BookPtr book = FindDefaultBookFor(*services().m_library, reference);
        return book ? OpenBookById(book->BOOKID, activate) : nullptr;
    }
    default:
        return nullptr;
    }
}

/// In the program that the desktop has for it.
void openOnDesktop(const QString& pathOrUrl)
{
    // The lambdas hold copies of the address and of each other, so they stay valid even when the
    // desktop answers after this function has returned.
    const auto tell = [pathOrUrl](const QString& reason) {
        ShowMessageTaskDialog(MainWindow::get(), reason, MainWindow::tr("%1 can't be opened").arg(pathOrUrl), OkButton,
                              lm::TaskIcon::warning);
    };
    const auto tellOfDesktop = [tell] {
        tell(MainWindow::tr("Your desktop has no program for it. Install one, or choose one in the settings of the "
                            "desktop, and click the link again."));
    };
    // There are two ways to fail: a false result is told here at once, while a desktop without a
    // fitting program is reported through the callback.
    if (!ShellOpen(pathOrUrl, tellOfDesktop))
        tell(MainWindow::tr("Your desktop has no program for it, or it is a program itself. Those aren't started from "
                            "here."));
}

/// Pictures and maps have panes, which say themselves when there is none.
void openMedia(const CLMMediaLocation& media, const std::string& url)
{
    // Panes for pictures and maps get the address as it is. For the other types the file is looked
    // up first, and the branches below share that result.
    const _EMediaType type = media.GetMediaType();
    if (type == emtImage) {
        MainWindow::get()->ShowImageUrl(url);
    } else if (type == emtMap) {
        MainWindow::get()->ShowMediaUrl(url);
    } else if (const QString file = media.FindFile(); file.isEmpty()) {
        const QString path = QString::fromStdString(media.GetPath());
        // Only an absolute path is named in the message; for a relative one the general text has
        // to do.
        if (QFileInfo(path).isAbsolute()) // one of the reader's own
            ShowAppTaskDialogWithContent(
                MainWindow::get(), QStringLiteral("MediaNotExists"),
                MainWindow::tr("%1 isn't there any more. If it has another name or place now, choose it anew: mark the "
                               "link's words and take \"Create Link to Media file\".")
                    .arg(path));
        else
            ShowAppTaskDialog(MainWindow::get(), QStringLiteral("MediaNotExists"));
    } else if (type == emtWorkbook) {
        // The caption carries a number for the workbook: "12" gives 12, and a caption that doesn't
        // begin with a number gives 0.
        MainWindow::get()->ShowWorkbook(file, std::atoi(media.GetCaption().c_str()));
    } else {
        openOnDesktop(file);
    }
}

/// False for what is no file, no medium and nothing outside the program.
bool openOutside(const CLMLocation& location, const std::string& url)
{
    // Media are asked for before plain files, so that a location which is both would get its pane
    // and not go straight to the desktop.
    if (const auto* media = dynamic_cast<const CLMMediaLocation*>(&location))
        openMedia(*media, url);
    else if (const auto* file = dynamic_cast<const CLMFileLocation*>(&location))
        openOnDesktop(QString::fromStdString(file->GetPath()));
    else if (dynamic_cast<const CLMInternetLocation*>(&location))
        OpenWebPage(QString::fromStdString(url));
    else if (dynamic_cast<const CLMMapLocation*>(&location))
        MainWindow::get()->ShowGlossary(QCursor::pos(), url);
    else
        return false;
    return true;
}

/// An address of mail is no location.
void openMail(const std::string& url)
{
    // Whatever made no location ends up here. Only the schemes that isOutsideAddress() knows go
    // on; other text is dropped without a message.
    if (const QString address = QString::fromStdString(url); lm::isOutsideAddress(address))
        openOnDesktop(address);
}

// A section belongs to one book, so that branch moves one window and returns. A reference can
// reach several: the default book, the source, and the windows that GoToPlace() serves.
void goToLinkedPlace(const std::shared_ptr<CLMBookLocation>& place, const CLMLinkPolicy& policy, CLMDocBase* source)
{
    if (place->GetSection() >= 0) {
        // Of one that only lies elsewhere now, the reader is told when it's opened.
        if (!policy.m_bInCurrentBook && !services().m_library->FindBook(place->GetBookId()) &&
            !FindOpenBookDocument(place->GetBookId())) {
            // This comes only when the book is neither in the library nor open in a window, and
            // the link isn't to stay in the current book.
            ShowMessageTaskDialog(MainWindow::get(), MainWindow::tr("It may have been removed since."),
                                  MainWindow::tr("The book that this link leads to isn't in your library"), OkButton,
                                  lm::TaskIcon::information);
            return;
        }
        // With m_bInCurrentBook the source itself is moved. It may be null, as may the result of
        // opening, hence the check before anything is synced or entered in the history.
        CLMDocBase* const book = policy.m_bInCurrentBook ? source : OpenBookById(place->GetBookId());
        if (!book)
            return;
        book->OnSync(place, true);
        // A link within books is for the one that it leads to; one in a note means the passage.
        if (!source || source->GetDocumentKind() == dtAnnotationLibrary)
            services().m_syncObject->SyncLocation(place, book);
        services().m_history->AddEvent({.m_lType = htSection, .m_location = place});
        return;
    }
    // The default book takes the focus only if the current one isn't to be synced; otherwise the
    // reader stays in the window where he clicked.
    CLMDocBase* const opened =
        policy.m_bOpenDefaultBook ? openDefaultBook(*place->GetReference(), !policy.m_bSyncCurrentBook) : nullptr;
    // When the default book is the source itself, it is left to the next step, so that one window
    // isn't moved twice.
    if (opened && opened != source)
        opened->OnSync(place, true);
    if (policy.m_bInCurrentBook && source)
        source->OnSync(place, true);
    // This also stands in for a default book that couldn't be opened, such as a Bible that lacks
    // the passage. The source is handed on only if it hasn't gone to the place itself.
    if (policy.m_bSyncWindows || (policy.m_bOpenDefaultBook && !opened))
        GoToPlace(place, policy.m_bInCurrentBook ? nullptr : source);
}

void followPlace(const std::shared_ptr<CLMBookLocation>& place, const CLMLinkPolicy& policy, CLMDocBase* source)
{
    goToLinkedPlace(place, policy, source);
    // Asked after the move, because opening a book may have changed the active window. Only
    // another book window than the source is told where the reader came from; without a source
    // none is.
    auto* const window = dynamic_cast<CLMBookDoc*>(GetActiveDocument());
    if (window && source && window != source)
        window->ComeFrom(source);
}

} // namespace

CLMLinkPolicy GetLinkPolicyForUrl(const CLMDocBase* document, const std::string& url)
{
    // Held for the whole function, since the pointer found below leads into these settings.
    const std::shared_ptr<CLMSettings> settings = CLMSettings::Instance();
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    CLMLinkInfo link;
    // A link that can't be parsed and one whose form has no policy both give null, and then the
    // location decides.
    const CLMLinkPolicy* found = link.Parse(url) ? policyOfForm(*settings, link.GetKind()) : nullptr;
    if (!found)
        found = policyOfPlace(*settings, location.get());
    // A copy, so that what is worked out below for this one click doesn't change the user's
    // settings.
    CLMLinkPolicy policy = found ? *found : CLMLinkPolicy();

    const auto* book = dynamic_cast<const CLMBookDoc*>(document);
    const auto* place = dynamic_cast<const CLMBookLocation*>(location.get());
    if (book && place && policy.m_bSyncCurrentBook) {
        // A link of kind Verse clicked in a Bible stays there even if it names another book. In a
        // dictionary it stays only if the book is the same; otherwise both flags are cleared, and
        // goToLinkedPlace() may then give the default book the focus.
        policy.m_bInCurrentBook =
            place->GetBookId() == book->GetBookId() || isHomeOf(book->GetBookType(), policy.m_lLinkKind);
        policy.m_bSyncCurrentBook = policy.m_bInCurrentBook;
    }
    return policy;
}

std::string GetLinkTarget(const QString& link)
{
    // What isn't one of the books' link forms comes back unchanged.
    return ConvertBookLinkToUrl(link.toStdString(), {}).value_or(link.toStdString());
}

bool OpenUrl(const std::string& url)
{
    // Scripts are left to the page, whatever the case of their prefix. This is the one address for
    // which the result is true.
    if (QString::fromStdString(url).startsWith("javascript:", Qt::CaseInsensitive))
        return true;
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    // There is no source window here, so the policy asks for the default book and for the windows
    // that follow along.
    if (const auto place = std::dynamic_pointer_cast<CLMBookLocation>(location))
        followPlace(place, {.m_bOpenDefaultBook = true, .m_bSyncWindows = true}, nullptr);
    else if (dynamic_cast<const CLMGlossaryLocation*>(location.get()))
        MainWindow::get()->ShowGlossary(QCursor::pos(), url);
    else if (location)
        openOutside(*location, url);
    else
        openMail(url);
    return false;
}

void FollowLinkFromOutside(const QString& address)
{
    // Outside addresses are tested first. Of the rest only places in books are opened, so a path
    // to a file or a medium does nothing.
    if (lm::isOutsideAddress(address))
        OpenWebPage(address);
    else if (const std::string url = GetLinkTarget(address); IsPlaceInBooks(url))
        OpenUrl(url);
}

bool IsPlaceInBooks(const std::string& url)
{
    return std::dynamic_pointer_cast<CLMBookLocation>(CreateLocationFromUrl(url)) != nullptr;
}

void ShowLinkHoverInfo(const CLMDocBase* document, const std::string& url)
{
    const CLMLinkPolicy policy = GetLinkPolicyForUrl(document, url);
    if (!policy.m_bHoverInformationWindow)
        return;
    // The kind of the policy picks the pane, not the class of the location.
    if (policy.m_lLinkKind == CLMLinkPolicy::Glossary)
        MainWindow::get()->ShowGlossary(QCursor::pos(), url);
    else if (policy.m_lLinkKind == CLMLinkPolicy::Media)
        MainWindow::get()->ShowImageUrl(url);
    else
        MainWindow::get()->ShowHoverInfo(QCursor::pos(), url);
}

QString DescribeLink(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (dynamic_cast<const CLMInternetLocation*>(location.get()))
        return QString::fromStdString(url);
    const auto* const place = dynamic_cast<const CLMBookLocation*>(location.get());
    // Sections get no description. The check also keeps the reference below from being read where
    // the place is a section.
    if (!place || place->GetSection() >= 0)
        return {};
    const CLMBookReference& reference = *place->GetReference();
    if (reference.GetKind() != Kind::Verses)
        return reference.GetWord();
    const CLMBookMap& map = *services().m_bookMap;
    const BCVRange& verses = reference.GetRange();
    // The range is converted to the numbering that the reader uses for the book in which it
    // starts, so the text matches the verse numbers he knows.
    return QString::fromStdString(FormatBCVRanges(map, map.InTranslation(verses, GetReadersNumbering(verses.start.b))));
}

bool OpenLinkFromBookView(CLMDocBase* document, const std::string& url)
{
    const CLMLinkPolicy policy = GetLinkPolicyForUrl(document, url);
    // Places in books are followed whatever the setting for information windows. Other locations
    // need that setting, or have no policy at all; a glossary link with it switched off does
    // nothing.
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (const auto place = std::dynamic_pointer_cast<CLMBookLocation>(location))
        followPlace(place, policy, document);
    else if (location && policy.m_bShowInformationWindow && policy.m_lLinkKind == CLMLinkPolicy::Glossary)
        MainWindow::get()->ShowGlossary(QCursor::pos(), url);
    else if (location && (policy.m_bShowInformationWindow || policy.m_lLinkKind == CLMLinkPolicy::NoPolicy))
        openOutside(*location, url); // also what the reader has no preference for, such as maps
    else if (!location)
        openMail(url);
    // This comes from the policy, not from whether anything could be opened.
    return policy.m_bInCurrentBook;
}
