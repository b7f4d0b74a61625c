#include "views/BookDoc.h"

#include "books/Subjects.h"
#include "books/user/BookStates.h"
#include "books/user/UserBook.h"
#include "core/GlobalObjects.h"
#include "kit/NewDay.h"
#include "libraryui/BookNames.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/BookWindow.h"
#include "views/HtmlEditorPane.h"
#include "views/Links.h"
#include "views/Menus.h"

#include <QTimer>
#include <QToolBar>

using LM::services;
using namespace lm;

/// For other books. What somebody has written on a day is about that day.
static CLMBookReference referenceOf(const CLMLocation& location)
{
    if (const auto* const parallel = dynamic_cast<const CLMParallelLocation*>(&location))
        return CLMBookReference(parallel->GetBCV());
    const auto* const place = dynamic_cast<const CLMBookLocation*>(&location);
    if (!place)
        return {};
    const CLMBookReference reference = *place->GetReference();
    if (reference.GetKind() != CLMBookReference::Kind::None || place->GetSection() < 0)
        return reference;
    const auto diary = std::dynamic_pointer_cast<CLMUserBook>(services().m_bookCache->GetBook(place->GetBookId()));
    const bool isOfDays = diary && diary->GetInformation()->GetSyncType() == SyncType::Date;
    return isOfDays ? *diary->GetStructure()->GetReference(diary->GetItem(*place).parent) : reference;
}

static BCV verseOf(const CLMLocation& location)
{
    return referenceOf(location).GetRange().start;
}

CLMBookDoc::CLMBookDoc(CLMBookCache& books)
    : CLMBookDoc(new BookWindow(books))
{
}

CLMBookDoc::CLMBookDoc(BookWindow* window)
    : PageDocument(window, window->view())
    , m_window(window)
    , m_view(window->view())
{
    AddMoveCommands();
    AddMarkCommands();
    AddPassageCommands();
    AddNoteCommands();
    fillToolBar(*window->toolBar(), *this,
                {backCommand, forwardCommand, 0, previousChapterCommand, previousSectionCommand, nextSectionCommand,
                 nextChapterCommand, 0, toggleContentsCommand, toggleSyncCommand, noteBarCommand});

    connect(m_view, &CLMView::bookChanged, this, [this] {
        if (GetBook())
            emit services().m_events->bookShown(GetBook()->GetInformation()->GetBookId());
    });
    connect(m_view, &CLMView::sectionChanged, this, &CLMBookDoc::UpdateTitle);
    connect(m_view, &CLMView::sectionChanged, this, [this] { m_begun = 0; });
    connect(m_view, &CLMView::scrolled, this, &CLMBookDoc::RefreshCommands);
    connect(m_view, &CLMView::readerMoved, this, &CLMBookDoc::TakeOthersAlong);
    connect(m_view, &CLMView::verseMenuRequested, this, &CLMBookDoc::ShowVerseMenu);
    connect(m_view, &CLMView::linkClicked, this, &CLMBookDoc::FollowLink);
    connect(m_view, &CLMView::linkRested, this,
            [this](const QString& address) { ShowLinkHoverInfo(this, m_view->GetLinkTarget(address.toStdString())); });
    connect(window, &BookWindow::offeredPlaceWanted, this, [this] {
        if (m_missedPlace == s_closedText.place)
            return GoOnInClosedText();
        GoTo(*m_missedPlace);
        m_placeLeft.reset();
        if (!m_window->isAncestorOf(QApplication::focusWidget())) // he goes on here
            giveKeys(*m_window);
    });
    connect(&MainWindow::get()->documents(), &Documents::activated, this, [this](const CLMDocBase* document) {
        if (document != this && !HasSelection())
            m_view->ForgetClick(); // when he comes back, he goes by the mark and the title
        if (document != this && m_missedPlace && m_missedPlace == s_closedText.place)
            m_window->OfferPlace({}); // he knows where he is
    });
    connect(window->contents(), &CLMTOCTree::sectionSelected, this, &CLMBookDoc::ChooseInContents);
    const auto isWritingNotes = [this] {
        return s_lastNoted == this && m_window->AreNotesInSight() && GetBookType() != ebcUserBooks;
    };
    window->contents()->SetWriter(isWritingNotes);
    connect(window->contents(), &CLMTOCTree::writingWanted, this, [this, isWritingNotes] {
        if (isWritingNotes())
            giveKeys(*m_window->notes());
    });
    connect(window->contents(), &CLMTOCTree::typedInVain, m_view, &CLMView::AnswerTypist);
    connect(m_view, &CLMView::clicked, this, [this] { TellVerse(true); });
    constexpr int pause = 300; // in milliseconds: the wheel goes over many verses
    auto* const reading = new QTimer(this);
    reading->setSingleShot(true);
    reading->setInterval(pause);
    connect(reading, &QTimer::timeout, this, [this] { TellVerse(false); });
    connect(m_view, &CLMView::sectionChanged, reading, [this, reading] {
        if (m_view->IsScrolling())
            reading->start();
    });
    connect(services().m_events.get(), &LMUI::CEventsManager::verseRead, this,
            [this](const BCV& verse, const CLMDocBase* window) {
                if (window != this && GetBook())
                    OnVerseRead(verse);
            });
    connect(&NewDay::watch(), &NewDay::begun, this, [this](QDate before, QDate today) {
        if (GetBook() && isLeftForToday(*GetBook(), FindPlaceLeft(), before))
            BeginDay(today);
    });
    // Who closes it by accident finds it in the history, where he was, or wrote.
    connect(&MainWindow::get()->documents(), &Documents::closed, this, [this](const CLMDocBase* document) {
        if (document != this || !GetBook())
            return;
        const auto place = m_isLeftInNote ? m_window->notes()->GetLocation() : GetLocation();
        services().m_history->AddEvent({.m_lType = htBook, .m_location = place, .m_isClosed = true});
        const bool isNote = m_window->notes() && m_window->notes()->GetEditor()->IsLeftWriting();
        if (isNote || IsLeftWriting())
            s_closedText = {
                .place = place, .name = m_name + " - " + GetNotedName(place->GetSection()), .isNote = isNote};
    });
}

static bool isWithin(const CLMBookStructure& structure, std::int32_t page, std::int32_t key)
{
    return key == page || std::ranges::any_of(structure.GetChildKeys(page), [&](const CLMBookStructure::Child& child) {
               return isWithin(structure, child.key, key);
           });
}

/// What is being written stays in sight, and is still of the day before, unless he has gone to the new one himself.
void CLMBookDoc::BeginDay(QDate today)
{
    const std::optional<std::int32_t> section = FindDay(today);
    if (!section)
        return;
    m_placeLeft.reset();
    if (isWithin(*GetBook()->GetStructure(), *section, m_view->GetSection()))
        return;
    if (!IsBeingWritten())
        return m_view->GoToSection(*section);
    m_missedPlace = std::make_shared<CLMBookLocation>(*GetBookId(), *section);
    m_window->OfferPlace(GetPlaceName(CLMBookReference(today)),
                         tr("Another day has begun while you were writing here."));
}

void CLMBookDoc::OnOpenDocument(const QString& path)
{
    std::string reason;
    const CLMBookPtr book = services().m_bookCache->OpenBook(CLMLibraryLocation(path.toStdString()), &reason);
    if (!book)
        throw std::runtime_error(reason);
    SetBookId(book->GetInformation()->GetBookId());
    TakeName(*book->GetInformation());
    m_view->SetBook(book);
    m_view->GoToSection(FindStart());
    m_shared = m_view->GetSection();
    if (m_view->GetSection() != 0)
        TellIfLacking(GetReadersPassage());
    services().m_history->AddEvent({.m_lType = htOpenBook, .m_location = GetLocation()});
}

/// A book of days opens at today, others where the reader is, if they follow him.
std::int32_t CLMBookDoc::FindStart() const
{
    if (GetBook()->GetInformation()->GetSyncType() == SyncType::Date)
        return FindDay(QDate::currentDate()).value_or(0);
    const BCV passage = Follows(false) ? GetReadersPassage() : BCV();
    return passage.b ? GetBook()->GetStructure()->FindKey(CLMBookReference(passage), false).value_or(0) : 0;
}

std::optional<std::int32_t> CLMBookDoc::FindDay(QDate date) const
{
    return GetBook()->GetStructure()->FindKey(CLMBookReference(date), true);
}

std::string CLMBookDoc::GetMeantURL() const
{
    const std::int32_t section = m_view->GetClickedSection();
    return m_view->HasClicked()
               ? MakeBookUrl(*GetBookId(), section, GetBook()->GetStructure()->GetTitle(section).toStdString())
               : GetURL();
}

std::shared_ptr<CLMBookLocation> CLMBookDoc::GetLocation() const
{
    return std::make_shared<CLMBookLocation>(GetBook()->GetInformation()->GetBookId(), m_view->GetSection());
}

/// Where a start brings the book back. Other windows may have led one of days away from where its reader had it.
std::int32_t CLMBookDoc::FindPlaceLeft() const
{
    const bool isOfDays = GetBook()->GetInformation()->GetSyncType() == SyncType::Date;
    return isOfDays ? m_placeLeft.value_or(m_view->GetSection()) : m_view->GetSection();
}

/// An own book has no printings, but states. Empty while somebody writes in it.
static std::string findState(const QString& ownBook)
try {
    return LMUserBook::GetState(ownBook).toStdString();
} catch (const std::exception&) {
    return {};
}

/// Until the view is opened, the book may have been printed anew.
std::optional<CLMStudyViewEntry> CLMBookDoc::CreateStudyViewEntry() const
{
    std::optional<CLMStudyViewEntry> entry = PageDocument::CreateStudyViewEntry();
    if (entry) {
        entry->m_strURL = lm::lastingAddress(*GetBook(), FindPlaceLeft());
        entry->m_strPrinting = m_view->GetPrinting();
        if (GetBook()->GetInformation()->GetCategory() == ebcUserBooks) {
            entry->m_strPrinting = findState(GetPathName());
            entry->m_vecOpenBranches = m_window->contents()->GetOpenBranches();
        }
        entry->m_lSection = m_view->GetSection();
        if (m_window->IsNoteBegun()) { // he may have scrolled on since
            entry->m_lSection = m_window->notes()->GetLocation()->GetSection();
            entry->m_strURL = lm::lastingAddress(*GetBook(), entry->m_lSection);
        }
        entry->m_bBegun = IsBeingWritten();
    }
    return entry;
}

void CLMBookDoc::GoOnFrom(const CLMStudyViewEntry& entry)
{
    m_begun = entry.m_bBegun ? m_view->GetSection() : 0;
    m_window->contents()->OpenBranches(entry.m_vecOpenBranches);
}

std::optional<std::int32_t> CLMBookDoc::FindSection(const CLMLocation& location) const
{
    const auto structure = GetBook()->GetStructure();
    if (const auto* verse = dynamic_cast<const CLMParallelLocation*>(&location))
        return structure->FindKey(CLMBookReference(verse->GetBCV()), false);
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    if (!place)
        return {};
    if (place->GetBookId() == GetBookId() && place->GetSection() >= 0) {
        const bool isThere = place->GetSection() == 0 || GetBook()->CanDisplay(*place);
        return isThere ? std::optional(place->GetSection()) : std::nullopt;
    }
    // An article about "Mark" elsewhere isn't the passage that a Bible calls so.
    if (place->GetBookId() != GetBookId() && GetBook()->GetInformation()->GetSyncType() == SyncType::Verse &&
        place->GetReference()->GetKind() != CLMBookReference::Kind::Verses)
        return {};
    return structure->FindKey(referenceOf(location), false);
}

/// What is being written stays where it was begun, until the reader himself leads this window on, or ends writing: he
/// looks something up elsewhere, comes back and goes on in the same word.
void CLMBookDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    // A place in another book is followed as the user wishes, one in this book always.
    const auto* place = dynamic_cast<const CLMBookLocation*>(location.get());
    if (!location || (place && place->GetBookId() != GetBookId() && !Follows(force)))
        return;
    if (force || !IsBeingWritten()) {
        const std::int32_t before = m_view->GetSection();
        GoTo(*location);
        m_shared = m_view->GetSection();
        if (force)
            m_placeLeft.reset();
        else if (!m_placeLeft && m_view->GetSection() != before)
            m_placeLeft = before;
        return;
    }
    const std::optional<std::int32_t> missed = FindSection(*location);
    if (!missed)
        return;
    m_missedPlace = location;
    // A Bible offers the place as it calls and counts it, whoever led there.
    const CLMBookReference there =
        GetBookType() == ebcBibles ? *GetBook()->GetStructure()->GetReference(*missed) : referenceOf(*location);
    const bool isThere = missed == m_view->GetSection() ||
                         missed == GetBook()->GetStructure()->FindKey(referenceOf(*GetLocation()), false);
    m_window->OfferPlace(isThere ? QString() : GetPlaceName(there), tr("The other windows went there."));
}

bool CLMBookDoc::IsBeingWritten() const
{
    return m_window->IsNoteBegun() || (m_begun && m_begun == m_view->GetSection());
}

void CLMBookDoc::GoTo(const CLMLocation& location)
{
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    if (const std::optional<std::int32_t> key = FindSection(location)) {
        m_view->GoToSection(*key);
        TellIfLacking(verseOf(location));
    } else if (place && place->GetBookId() == GetBookId() && place->GetSection() > 0) {
        m_window->TellOfPlace(tr("The place that this leads to isn't in the book any more."));
    }
}

/// For a verse that a Bible leaves out, the reader is at the one before it.
void CLMBookDoc::TellIfLacking(const BCV& verse)
{
    const BCV shown = m_view->GetVerseRange(m_view->GetSection()).start;
    if (GetBookType() == ebcBibles && verse.v != 0 &&
        services().m_bookMap->InTranslation(verse, shown.translation).ToString() != shown.ToString())
        m_window->TellOfPlace(tr("This Bible has no verse \"%1\".").arg(GetPlaceName(CLMBookReference(verse))));
}

bool CLMBookDoc::IsAt(const CLMLocation& location) const
{
    return FindSection(location) == m_view->GetSection();
}

void CLMBookDoc::GoToSection(std::int32_t key)
{
    m_view->GoToSection(key);
    TakeOthersAlong();
}

void CLMBookDoc::TakeOthersAlong()
{
    m_placeLeft.reset();
    m_shared = m_view->GetSection();
    services().m_syncObject->SyncLocation(GetLocation(), this);
}

void CLMBookDoc::TellVerse(bool isClicked)
{
    const BCV verse = m_view->GetVerseRange(m_view->GetClickedSection()).start;
    if (verse.v)
        emit services().m_events->verseRead(verse, this, isClicked);
}

/// Books side by side stay as he has them. A Bible or commentary that he comes to later shows the verse that he reads,
/// unless he has left it in another chapter, by a link, or has begun a note in it: he goes on with that when he comes
/// back.
void CLMBookDoc::OnVerseRead(const BCV& verse)
{
    const auto* const reader = dynamic_cast<const CLMBookDoc*>(GetActiveDocument());
    const bool isLeftByLink = reader && reader->m_origin == this && reader->IsWhereLinkLed();
    const CLMHtmlEditorPane* const notes = m_window->notes();
    const bool isNoteBegun = m_closedNote || (notes && notes->IsBegun());
    const bool isOnVerses = GetBookType() == ebcBibles || GetBookType() == ebcCommentaries;
    if (!isOnVerses || isLeftByLink || m_view->isVisible() || IsBeingWritten() || isNoteBegun)
        return;
    const auto place = std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(verse));
    const std::int32_t here = m_view->GetSection();
    const std::int32_t there = FindSection(*place).value_or(here);
    const BCV left = m_view->GetVerseRange(here).start;
    const BCV read = m_view->GetVerseRange(there).start;
    if (there != here && read.b == left.b && read.c == left.c)
        OnSync(place, false);
}

void CLMBookDoc::ChooseInContents(std::int32_t key)
{
    GoToSection(key);
    services().m_history->AddEvent({.m_lType = htBook, .m_location = GetLocation()});
}

void CLMBookDoc::FollowLink(const QString& address)
{
    const std::string url = m_view->GetLinkTarget(address.toStdString());
    if (const CLMLocationPtr location = OpenLinkFromBookView(this, url) ? CreateLocationFromUrl(url) : nullptr)
        GoTo(*location);
}

/// A Bible is called by its short name.
void CLMBookDoc::TakeName(const CLMBookInformation& book)
{
    const bool isBible = book.GetCategory() == ebcBibles;
    m_name = QString::fromStdString(isBible ? book.GetAbbreviation() : book.GetTitle());
    if (const LMLibrary::BookPtr record = services().m_library->FindBook(book.GetBookId()))
        m_name = uniqueName(m_name, *record, *services().m_library);
    SetTitle(m_name);
}

/// The tab of a Bible says where it is.
void CLMBookDoc::UpdateTitle()
{
    RefreshCommands();
    if (GetBookType() != ebcBibles)
        return;
    AddToTitle(GetVerseName(m_view->GetSection()));
}

void CLMBookDoc::AddToTitle(const QString& place)
{
    SetTitle(place.isEmpty() ? m_name : m_name + " - " + place);
}

/// Such as "Jn 3:16"; empty beside the text of the Bible.
QString CLMBookDoc::GetVerseName(std::int32_t section) const
{
    const std::shared_ptr<CLMBookReference> reference = GetBook()->GetStructure()->GetReference(section);
    const BCV& verse = reference->GetRange().start;
    return verse.b && services().m_bookMap ? QString::fromStdString(FormatBCVEx(*services().m_bookMap, verse, true))
                                           : QString();
}
