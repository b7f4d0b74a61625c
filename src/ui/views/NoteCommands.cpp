// The notes of a window in which a book is read.

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/WritersClicks.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/BookLocation.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "views/BookWindow.h"
#include "views/HtmlEditorPane.h"

using LM::services;
using namespace lm;

void CLMBookDoc::AddNoteCommands()
{
    const auto write = [this] {
        const bool isAsBefore = m_closedNote && !m_view->HasClicked();
        GetPage() == m_view ? WriteNoteAbout(isAsBefore ? *m_closedNote : m_view->GetClickedSection()) : WriteNote();
    };
    // Behind quick arrows and clicks it means the verse to which they lead.
    const auto writeNote = [this, write] { GetPage() == m_view ? m_view->AfterKeys(write) : write(); };
    AddCommand(addNoteCommand, {writeNote});
    AddCommand(noteBarCommand, {.run =
                                    [this, writeNote] {
                                        if (m_window->AreNotesInSight())
                                            ShowNotes(false);
                                        else
                                            writeNote();
                                    },
                                .isChecked = [this] { return m_window->AreNotesInSight(); }});
    connect(m_view, &CLMView::noteWanted, this, [this](std::int32_t section) {
        WriteNoteAbout(section);
        if (m_window->notes())
            m_window->notes()->GetEditor()->TakeReader();
    });
    connect(m_window, &BookWindow::notesMade, this, &CLMBookDoc::FollowNotes);
    connect(m_window, &BookWindow::notesLeft, this, [this] { ShowNotes(false); });
    // Each new window begins as the last one was. What he only looks up while he writes a note would have another pane
    // at the same place, and he would go on in that.
    const auto* const writer = dynamic_cast<const CLMBookDoc*>(GetActiveDocument());
    const CLMHtmlEditorPane* const begun =
        writer && writer->m_window->AreNotesInSight() ? writer->m_window->notes() : nullptr;
    m_window->SetNotesVisible(CLMSettings::Instance()->m_showinlinenotes && !(begun && begun->IsBegun()));
}

/// Who looked something up in the midst of a note goes on there, else he begins one here.
QString CLMBookDoc::FindWhereToWrite(CLMDocBase* reader)
{
    auto* const book = dynamic_cast<CLMBookDoc*>(reader);
    for (const CLMDocBase* const document : MainWindow::get()->documents().recent()) {
        const auto* const other = dynamic_cast<const CLMBookDoc*>(document);
        const CLMHtmlEditorPane* const note = other && other != reader ? other->m_window->notes() : nullptr;
        if (note && other->m_window->AreNotesInSight() && note->IsBegun() &&
            note->GetEditor()->GetEditing().IsWrittenLast())
            return tr("The note that you have begun is in \"%1\".").arg(other->GetTitle());
    }
    const QAction& note = *MainWindow::get()->commands().action(addNoteCommand);
    const QString key = note.shortcut().toString(QKeySequence::NativeText);
    if (!note.isEnabled())
        return {};
    const bool isBegun = book && book->LeadsBackToNote();
    return (isBegun ? tr("To go on with your note on %1: ").arg(book->GetNotedName(*book->m_closedNote))
                    : tr("To write a note on it: ")) +
           (key.isEmpty() ? note.text() : key);
}

bool CLMBookDoc::LeadsBackToNote()
{
    const CLMHtmlEditorPane* const notes = m_window->notes();
    if (notes && notes->IsBegun())
        m_closedNote = notes->GetLocation()->GetSection();
    if (m_closedNote)
        m_view->ForgetClick();
    return m_closedNote.has_value();
}

QString CLMBookDoc::TellOfClosedText(CLMDocBase* reader)
{
    if (!s_closedText.place)
        return tr("The text in which you were is gone. To write in another one, click there.");
    if (auto* const book = dynamic_cast<CLMBookDoc*>(reader)) {
        book->m_missedPlace = s_closedText.place;
        book->m_window->OfferPlace(s_closedText.name, tr("You were writing there."));
    }
    return tr("You have closed \"%1\" while you were writing. To write in another text, click there.")
        .arg(s_closedText.name);
}

void CLMBookDoc::GoOnInClosedText()
{
    const ClosedText closed = s_closedText;
    ForgetClosedText();
    lm::SlippedKeys::findText();
    CLMDocBase* const book = OpenBookById(closed.place->GetBookId());
    if (!book)
        return;
    // Else it has opened at the very letter.
    if (const auto shown = ParseBookLocationUrl(book->GetURL());
        !shown || shown->GetSection() != closed.place->GetSection())
        book->ShowLocation(closed.place);
    if (closed.isNote)
        MainWindow::get()->commands().run(addNoteCommand);
}

void CLMBookDoc::ForgetClosedText()
{
    const auto place = std::exchange(s_closedText, {}).place;
    if (!place || m_missedPlace != place)
        return;
    m_window->OfferPlace({});
    m_window->TellOfPlace({});
}

/// Who comes to a chapter, or to a heading, is at the verse below it, and looks for what he writes there. A bookmark
/// stands there, too.
std::int32_t CLMBookDoc::FindNotedSection() const
{
    const std::int32_t section = m_view->GetSection();
    const auto structure = GetBook()->GetStructure();
    const std::int32_t last = structure->GetPageRange(section).last;
    std::int32_t verse = section;
    while (GetBookType() == ebcBibles && verse < last && structure->IsHeading(verse))
        ++verse;
    const bool hasOwn = verse != section && services().m_annotations->GetSectionNotesAt(*GetLocation());
    return hasOwn ? section : verse;
}

/// The notes are about the verse that the text names.
void CLMBookDoc::FollowText()
{
    const std::int32_t section = FindNotedSection();
    m_window->notes()->SetLocation(std::make_shared<CLMBookLocation>(*GetBookId(), section), GetNotedName(section));
}

QString CLMBookDoc::GetNotedName(std::int32_t section) const
{
    const QString verse = GetVerseName(section);
    return verse.isEmpty() ? GetBook()->GetStructure()->GetTitle(section) : verse;
}

void CLMBookDoc::FollowNotes()
{
    CLMHtmlEditorPane* const notes = m_window->notes();
    for (const auto& [id, command] : notes->GetEditor()->GetCommands())
        AddCommand(id, command);
    const auto follow = [this] { FollowText(); };
    connect(m_window->contents(), &CLMUserBookTOCView::contentsChanged, notes, [this, notes, follow] {
        if (notes->GetLocation() && notes->GetLocation()->GetSection() == m_view->GetSection())
            follow(); // it may be called otherwise now
    });
    // Of a text that is gone no other page can be shown, and its note has no place beside the new one.
    const auto leaveLostText = [this, notes] {
        const auto pageOf = [this](std::int32_t section) { return GetBook()->GetStructure()->GetPageRange(section); };
        const bool isScrolling = m_view->IsScrolling();
        if (!m_isTextGone ||
            (isScrolling && pageOf(m_view->GetSection()) == pageOf(notes->GetLocation()->GetSection())))
            return;
        notes->GetEditor()->GetEditing().ReadOn();
        Refresh();
        if (isScrolling && notes->GetEditor()->HasKeys())
            m_view->setFocus(); // else he would write on in another note
    };
    connect(&notes->GetEditor()->GetEditing(), &HtmlEditing::textTouched, notes, [this] { ForgetClosedText(); });
    connect(notes->GetPage(), &CLMHtmlView::typedInVain, m_view, &CLMView::AnswerTypist);
    // Once it's emptied there is none, and what he writes next would belong to another text.
    connect(&notes->GetEditor()->GetEditing(), &HtmlEditing::textStored, notes, [this, notes, leaveLostText] {
        if (!m_isTextGone || !notes->GetEditor()->GetEditing().IsEmpty())
            return;
        leaveLostText();
        m_view->setFocus();
    });
    // Who only looks round in the text, or in other windows, goes on with the note that he has begun.
    connect(m_view, &CLMView::sectionChanged, notes, [this, notes, follow, leaveLostText] {
        leaveLostText();
        m_closedNote.reset(); // he has read on since
        if (!m_view->IsScrolling() || !(notes->GetEditor()->HasKeys() || notes->IsBegun()))
            follow();
        else if (m_window->IsNoteBegun())
            m_view->KeepOnWay(notes->GetLocation()->GetSection());
    });
    // Where he has scrolled on while he wrote, the note that he has begun stays until he goes to another verse.
    const auto readOn = [this, notes, follow, leaveLostText] {
        leaveLostText();
        if (notes->IsBegun())
            m_view->LeadBack(notes->GetLocation()->GetSection());
        else
            follow();
    };
    connect(notes->GetEditor(), &HtmlEditor::textLeft, notes, [this, notes, readOn, step = quint64()]() mutable {
        const quint64 now = notes->GetEditor()->GetEditing().GetStep();
        if (std::exchange(step, now) != now)
            s_lastNoted = this;
        if (!m_window->IsNoteBegun())
            readOn();
    });
    connect(m_window, &BookWindow::writingEnded, notes, readOn);
    connect(m_window, &BookWindow::writingEnded, notes, [this] { m_isNoteOfOrigin = false; }); // he reads on here
    connect(m_window, &BookWindow::writingBegun, notes, [this] {
        m_window->TellOfPlace({}); // he has done what it advised
        m_view->AfterKeys([this] { BeginClickedNote(); });
    });
    notes->SetClosable([this] { ShowNotes(false); });
    connect(notes->GetEditor(), &HtmlEditor::escaped, this, &CLMBookDoc::LeaveNote);
    connect(notes->GetPage(), &CLMHtmlView::linkClicked, this, [this](const QString& address) {
        const std::int32_t section = m_view->GetSection();
        FollowLink(address);
        // Unlike a link of the book, his own to a section means the passage, for all windows that follow.
        const auto place = ParseBookLocationUrl(m_view->GetLinkTarget(address.toStdString()));
        if (place && place->GetSection() >= 0)
            services().m_syncObject->SyncLocation(place, this);
        // What another window shows, he sees while he goes on writing.
        if (m_view->GetSection() != section) {
            m_view->setFocus();
            ComeFrom(this);
        }
    });
    connect(notes->GetPage(), &CLMHtmlView::selectionSettled, this, &CLMBookDoc::RefreshCommands);
    notes->GetEditor()->SetBook(GetBook());
    follow();
}

void CLMBookDoc::ShowNotes(bool isShown)
{
    const CLMHtmlEditorPane* const notes = m_window->notes();
    m_closedNote.reset();
    if (!isShown && notes && notes->IsBegun())
        m_closedNote = notes->GetLocation()->GetSection();
    CLMSettings::Instance()->m_showinlinenotes = isShown;
    m_window->SetNotesVisible(isShown);
    if (!isShown)
        m_view->setFocus();
    RefreshCommands();
}

/// Where he has clicked before he came to an empty note, he means that verse.
void CLMBookDoc::BeginClickedNote()
{
    const CLMHtmlEditorPane* const notes = m_window->notes();
    const std::int32_t clicked = m_view->GetClickedSection();
    if (clicked != m_view->GetSection() && notes->GetLocation() && !notes->IsBegun() &&
        !services().m_annotations->GetSectionNotesAt(*notes->GetLocation()))
        GoToSection(clicked);
}

/// The pane may still have the note that he has begun, on a verse that is out of sight. Other windows follow to where
/// he writes, though not while he only scrolls.
void CLMBookDoc::WriteNoteAbout(std::int32_t section)
{
    if (section != m_view->GetSection())
        m_view->GoToSection(section);
    else if (m_window->notes())
        FollowText();
    if (section != m_shared)
        TakeOthersAlong();
    WriteNote();
}

/// The reader presses a key, writes, and presses it again to read on.
void CLMBookDoc::WriteNote()
{
    // Out of a pane or another window he comes to write, also when he did so before he went there.
    const bool isJustBack = m_window->notes() && m_window->notes()->GetEditor()->IsJustBack();
    const bool isClicked = WritersClicks::textLeft(); // he asks for the note, and is in it
    const bool isWriting = GetPage() != m_view && !MainWindow::get()->isReaderInPane() && !isJustBack && !isClicked;
    if (isJustBack && m_window->IsReaderInNotes()) // who only listens would take it for the way out
        say(tr("In your note on %1").arg(GetNotedName(m_window->notes()->GetLocation()->GetSection())));
    if (isWriting)
        return LeaveNote();
    ShowNotes(true);
    // His first letters may come before the page of the book is there.
    m_window->MakeNotes();
    // He may have pressed it in a pane, and the book be in another window.
    giveKeys(m_window->notes() ? static_cast<QWidget&>(*m_window->notes()) : *m_view);
}

void CLMBookDoc::LeaveNote()
{
    const CLMHtmlEditorPane& notes = *m_window->notes();
    const bool isOfOrigin = std::exchange(m_isNoteOfOrigin, false) && IsWhereLinkLed();
    std::optional<std::int32_t> left;
    if (notes.IsBegun() && !m_isTextGone)
        left = notes.GetLocation()->GetSection();
    giveKeys(*m_view);
    notes.GetEditor()->GetEditing().ReadOn();
    m_closedNote = left; // the key for notes leads back to it
    if (isOfOrigin)
        GoBack();
}

void CLMBookDoc::WriteNoteFrom(const CLMDocBase* window)
{
    CLMDocBase* const active = GetActiveDocument();
    if (active == window)
        return;
    if (auto* const book = dynamic_cast<CLMBookDoc*>(active))
        book->m_isNoteOfOrigin = true;
    MainWindow::get()->commands().run(addNoteCommand);
}

/// Who has begun a note goes on with it in a new edition, wherever he has scrolled. Where that lacks what the note is
/// about, the text stays as it is until he leaves the note.
void CLMBookDoc::Refresh()
{
    const CLMBookPtr book = GetBook() ? services().m_bookCache->GetBook(*GetBookId()) : nullptr;
    const bool isBegun = m_window->IsNoteBegun() && !m_window->notes()->GetEditor()->GetEditing().IsEmpty();
    const auto noted = m_window->IsReaderInNotes() && !isBegun ? m_window->notes()->GetLocation() : nullptr;
    const bool isLost = noted && book && book != GetBook() && !m_view->IsIn(*book, noted->GetSection());
    if (book && book != GetBook()) {
        const std::int32_t place = isBegun ? m_window->notes()->GetLocation()->GetSection() : m_view->GetSection();
        m_isTextGone = isBegun && !m_view->IsIn(*book, place);
        if (m_isTextGone)
            return m_window->TellOfPlace(tr("The new edition of this book doesn't have this text. Your note on it "
                                            "stays in the Annotation Library."),
                                         false);
        if (place != m_view->GetSection())
            m_view->GoToSection(place);
        SetBookId(book->GetInformation()->GetBookId()); // another edition has another one
        TakeName(*book->GetInformation());
        m_view->SetPrinting(book);
    } else {
        m_view->Refresh();
    }
    if (!m_window->notes())
        return;
    m_window->notes()->GetEditor()->SetBook(GetBook());
    m_window->notes()->TakeNewStyles();
    if (isBegun)
        m_window->notes()->GetEditor()->GetEditing().WriteOn();
    if (isLost) { // he would begin a note on what stands there now
        m_view->setFocus();
        m_window->TellOfPlace(tr("The new edition of this book doesn't have the text that stood here."), false);
    }
}

CLMHtmlView* CLMBookDoc::GetPage() const
{
    const CLMHtmlEditorPane* const notes = m_window->notes();
    return notes && notes->GetEditor()->IsWriting() ? notes->GetPage() : m_view;
}

/// Who has come to an empty note means the text above it.
CLMHtmlView* CLMBookDoc::GetPageToPrint() const
{
    CLMHtmlView* const page = GetPage();
    if (page == m_view)
        return page;
    const HtmlEditing& note = m_window->notes()->GetEditor()->GetEditing();
    return note.IsEmpty() && !note.IsBegun() ? m_view : page;
}

bool CLMBookDoc::CanClose()
{
    m_isLeftInNote = m_window->IsNoteBegun(); // the keys go before the window does
    return !m_window->notes() || m_window->notes()->GetEditor()->CanClose();
}
