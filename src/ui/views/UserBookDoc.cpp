#include "views/UserBookDoc.h"

#include "base/DriveTimer.h"
#include "books/user/UserBook.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "core/GlobalObjects.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "userdata/HighlightColors.h"
#include "userdata/OwnBookNotes.h"
#include "views/BookWindow.h"
#include "views/HtmlEditor.h"
#include "views/Links.h"
#include "views/Menus.h"
#include "web/WebScheme.h"
#include "words/HtmlWords.h"

#include <QMenu>

#include <ranges>
#include <set>

using namespace lm;
using LMUserBook::ItemKind;

static constexpr int leastContentsWidth = 150; ///< without them there is nowhere to write
static constexpr int lookInterval = 2000;

CLMUserBookDoc::CLMUserBookDoc(CLMBookCache& books)
    : CLMBookDoc(books)
    , m_page(GetWindow()->view())
    , m_contents(GetWindow()->contents())
    , m_editor(new HtmlEditor(*m_page))
{
    m_page->GrowAsAWhole();
    m_editor->hide();
    GetWindow()->AddEditor(m_editor);
    GetWindow()->SetLeastContentsWidth(leastContentsWidth);
    GetWindow()->SetNotesVisible(false); // the reader writes in the book itself, and rarely beside it
    AddContentsCommands();
    AddMoves();
    AddEditorCommands();
    RemoveMarkCommands();
    fillToolBar(*GetWindow()->toolBar(), *this, {0, addItemCommand, removeItemCommand, editItemCommand});

    connect(LM::services().m_events.get(), &LMUI::CEventsManager::libraryChanged, this, &CLMUserBookDoc::FollowName);
    connect(&m_editor->GetEditing(), &HtmlEditing::textTouched, m_contents, [this] {
        if (m_editor->HasKeys())
            m_contents->SetVerse({}); // wherever the others went, he has come back to write here
        ForgetClosedText();
    });
    connect(m_page, &CLMView::bookChanged, this, [this] {
        m_editor->SetBook(GetBook());
        m_contents->SetVerse(GetReadersPassage()); // where it opens
        m_othersChanges = CountOthersChanges();
    });
    connect(m_page, &CLMView::loadFinished, this, [this] {
        m_page->CallPageScript("keepInSight");
        ReturnToPlace();
        Place& place = m_places[m_page->GetSection()]; // the same page, loaded anew, doesn't lead back there
        place = {.letter = place.letter, .letters = place.letters};
        m_shownText = 0; // what others write from now on is new here
        NameItem();
        if (m_edited && m_page->hasFocus())
            sayTextOfPage(*m_page);
    });
    connect(m_page, &CLMView::sectionChanged, this, &CLMUserBookDoc::LeaveSection);
    // Whoever writes sees only where a link leads.
    disconnect(m_page, &CLMView::linkRested, this, nullptr);
    connect(m_page, &CLMView::linkRested, this, [this](const QString& address) {
        if (!m_edited)
            ShowLinkHoverInfo(this, m_page->GetLinkTarget(address.toStdString()));
    });
    connect(m_contents, &CLMUserBookTOCView::editWanted, this, [this](std::int32_t section) {
        SlippedKeys::findText();
        EditSection(section);
    });
    connect(m_contents, &CLMUserBookTOCView::writingWanted, this, [this](std::int32_t section) {
        SlippedKeys::hasLostText() ? m_page->AnswerTypist() : EditSection(section);
    });
    connect(m_contents, &CLMUserBookTOCView::copyWanted, m_page, &CLMView::CopyText);
    connect(m_contents, &CLMUserBookTOCView::removalWanted, this, [this] {
        m_editor->Save();
        followOwnBook(*LM::services().m_annotations, *GetBook(), true); // notes on what goes are called as it was last
        ForgetClosedText();
    });
    connect(&m_editor->GetEditing(), &HtmlEditing::writingWanted, this, [this] {
        if (LMUserBook::KindOf(m_page->GetSection()) == ItemKind::Section)
            return EditSection(m_page->GetSection());
        m_page->AnswerTypist();
    });
    connect(m_contents, &CLMUserBookTOCView::contentsChanged, this, [this] {
        for (CLMUserBookDoc* const window : FindWindows(*GetBook())) {
            window->m_page->ForgetDeletedSections();
            if (window != this)
                window->ShowContentsChanges();
        }
        // The page may show a name that is another now.
        if (m_edited)
            NameItem();
        else if (GetBook()->CanDisplay(*GetLocation()))
            m_page->Refresh();
    });
    connect(m_contents, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        RefreshCommands();
        // An entry of a diary doesn't say its day, and the contents may be hidden.
        if (GetBook() && GetBook()->GetInformation()->GetSyncType() == SyncType::Date) {
            const bool isEntry = item && LMUserBook::KindOf(CLMTOCTree::KeyOf(item)) == ItemKind::Section;
            AddToTitle(isEntry ? item->parent()->text(0) : QString());
        }
    });
    connect(GetWindow(), &BookWindow::notesMade, this, &CLMUserBookDoc::AddEditorCommands);
    connect(m_contents, &CLMUserBookTOCView::othersChangesShown, this, &CLMUserBookDoc::FollowOthers);
    auto* const look = new lm::DriveTimer(this);
    connect(look, &lm::DriveTimer::due, this, [this] {
        const bool isBusy = // with what the contents show
            QApplication::activeModalWidget() || QApplication::activePopupWidget() || QApplication::mouseButtons();
        if (isBusy || !m_page->isVisible())
            return;
        m_contents->ShowOthersChanges();
        ShowOthersText();
    });
    look->start(lookInterval);
}

// --- commands

void CLMUserBookDoc::AddContentsCommands()
{
    // Its key lies beside the one that deletes letters.
    const auto add = [contents = QPointer(m_contents)] {
        if (contents)
            contents->AddItem();
    };
    const auto addUnlessWriting = [this, add] { // letters in the contents look for a name
        m_contents->hasFocus() ? add() : SlippedKeys::actUnlessWriting(add);
    };
    AddCommand(addItemCommand, {.run = addUnlessWriting, .isEnabled = [this] { return m_contents->CanAddItem(); }});
    AddCommand(removeItemCommand, {.run = [this] { m_contents->RemoveItem(); },
                                   .isEnabled = [this] { return m_contents->CanRemoveItem(); }});
    AddCommand(editItemCommand,
               {.run = [this] { m_edited ? StopEditing() : EditSection(m_page->GetSection()); },
                .isEnabled = [this] { return LMUserBook::KindOf(m_page->GetSection()) == ItemKind::Section; },
                .isChecked = [this] { return m_edited != 0; }});
    const auto selectAll = GetCommands().at(selectAllCommand).run;
    AddCommand(selectAllCommand, {.run = [this, selectAll] {
                   if (m_contents->hasFocus()) // what he does next is for the marked words, and not for the item
                       m_page->setFocus();
                   selectAll();
               }});
}

/// Sections of these books are numbered as they were written; their order is that of the contents.
void CLMUserBookDoc::AddMoves()
{
    const auto add = [this](int command, int step, bool inOtherSubtopic) {
        AddCommand(command, {[=, this] {
                       if (const auto key = m_contents->FindSection(m_page->GetSection(), step, inOtherSubtopic))
                           GoToSection(*key);
                   }});
    };
    add(previousSectionCommand, -1, false);
    add(nextSectionCommand, 1, false);
    add(previousChapterCommand, -1, true);
    add(nextChapterCommand, 1, true);
}

/// They act on the text or on the note beside it, wherever the reader writes.
void CLMUserBookDoc::AddEditorCommands()
{
    const auto find = [this](int id) -> const Command& {
        const HtmlEditor* const active = findActiveEditor(this);
        return (active ? active : m_editor)->GetCommands().at(id);
    };
    // As with their keys, he begins to write by most of them in a text that is only shown.
    static const std::set<int> ofWriters{saveCommand, undoCommand, redoCommand, unlinkCommand};
    for (const auto& [id, command] : m_editor->GetCommands()) {
        const auto isShown = [this, id] { return !ofWriters.contains(id) && IsItemOnlyShown(); };
        Command shared{.run =
                           [=, this] {
                               if (isShown())
                                   EditSection(m_page->GetSection());
                               find(id).run();
                           },
                       .isEnabled =
                           [=, this] {
                               if (isShown())
                                   return id == pasteCommand || m_page->HtmlHasTextSelection();
                               return !find(id).isEnabled || find(id).isEnabled();
                           }};
        if (command.isChecked)
            shared.isChecked = [=] { return !isShown() && find(id).isChecked(); };
        AddCommand(id, std::move(shared));
    }
}

bool CLMUserBookDoc::IsItemOnlyShown() const
{
    return !m_edited && !findActiveEditor(this) && LMUserBook::KindOf(m_page->GetSection()) == ItemKind::Section;
}

bool CLMUserBookDoc::HasMarkedWords() const
{
    return IsItemOnlyShown() && m_page->HtmlHasTextSelection();
}

/// Marks lie on words by their number, and the reader writes new ones.
void CLMUserBookDoc::RemoveMarkCommands()
{
    const Command never{.run = [] {}, .isEnabled = [] { return false; }};
    for (const int id :
         {addBookmarkCommand, editBookmarkCommand, removeBookmarkCommand, highlightCommand, deleteHighlightCommand})
        AddCommand(id, never);
    for (const HighlightColor& color : highlightColors())
        AddCommand(color.command, never);
}

bool CLMUserBookDoc::BuildContextMenu(QMenu& menu)
{
    if (m_edited) {
        m_editor->FillMenu(menu);
    } else {
        addWordCommands(menu, *m_page,
                        {searchForCommand, pronounceWordCommand, quickDefineWordCommand, webDefineCommand});
        addCommands(menu, {0, cutCommand, copyCommand, enhancedCopyCommand, pasteCommand, deleteTextCommand, 0,
                           selectAllCommand});
    }
    addCommands(menu, {0, sendDocumentCommand, 0, editItemCommand, addNoteCommand});
    return true;
}

bool CLMUserBookDoc::BuildTaskMenu(QMenu& menu)
{
    addTasks(menu, tr("View Tasks"),
             {undoCommand, redoCommand, 0, copyCommand, cutCommand, deleteTextCommand, pasteCommand, selectAllCommand,
              0, printCommand});
    addPageTasks(menu, *m_page, false);
    return true;
}

// --- editing

void CLMUserBookDoc::EditSection(std::int32_t key)
{
    if (key != m_page->GetSection())
        GoToSection(key);
    if (m_page->GetSection() != key) // the text before it can't be stored, and stays
        return;
    if (m_edited != key) {
        const CLMBookLocation place(*GetBookId(), key);
        if (!GetBook()->GetContent(place, {})) // another window has just deleted it
            return;
        m_edited = key;
        m_isLookingUp = false;
        say(tr("writing"));
        GetWindow()->TellOfPlace({});
        m_page->Load(); // what is typed into a page that goes is lost
        m_editor->show();
        // His keys may overtake what the page was told when it came.
        if (const auto place = m_places.extract(key); place && place.mapped().letter.isValid())
            m_editor->GetEditing().GoOnAt(place.mapped().letter.toInt(), place.mapped().letters.toString());
        m_editor->SetEditable(true);
        // The page may show more than what was written, such as the reader's own colours.
        m_editor->ShowText(FindText(place));
    }
    // Its window may lie beside the main one, and a dialog in between.
    m_page->activateWindow();
    m_page->setFocus();
    RefreshCommands();
}

/// It is read and stored when this window may show another one, or be closed.
WrittenText::Place CLMUserBookDoc::FindText(const CLMBookLocation& place) const
{
    const auto book = std::static_pointer_cast<CLMUserBook>(GetBook());
    const auto item = std::make_shared<CLMUserBookItem>(book->GetItem(place));
    const auto read = [book, place] {
        const CLMMemBufPtr text = book->GetContent(place, {});
        return text ? QString::fromUtf8(text->bytes()) : QString();
    };
    const auto keep = [book, item, place](QString& html, const QString& known, bool isWriting) {
        if (book->HasDeleted(place))
            return QString();
        const QString problem = book->SaveSection(place, html, known, item.get());
        const auto show = [book, place] {
            for (CLMUserBookDoc* const window : FindWindows(*book))
                window->ShowSectionChanges(place.GetSection());
        };
        if (!isWriting && problem.isEmpty())
            QMetaObject::invokeMethod(qApp, show);
        return problem;
    };
    return {.name = QString("book %1 %2").arg(std::int32_t(place.GetBookId())).arg(place.GetSection()),
            .title = item->name,
            // Letters without a line around them draw the next one up when they are all deleted.
            .blank = [] { return "<div><br></div>"; },
            .read = read,
            .isThere = [book, place] { return book->CanDisplay(place); },
            .isShared = true,
            .keep = keep};
}

/// A text that can't be stored stays in sight until it can, or the reader gives it up. One that is stored stays there,
/// too, with his place in it: he may go on.
void CLMUserBookDoc::StopEditing()
{
    if (!m_edited)
        return;
    const bool isStored = m_editor->Save();
    if (!isStored && !m_editor->CanClose())
        return;
    KeepPlace(); // by now the page has heard all keys
    const bool isLeft = m_page->GetSection() != std::exchange(m_edited, 0);
    m_editor->GetEditing().EndText();
    m_editor->hide();
    m_shownText = 0;
    if (isLeft || !isStored)
        m_page->Refresh();
    RefreshCommands();
}

void CLMUserBookDoc::LeaveSection(std::int32_t next)
{
    m_isLookingUp = false;
    if (!m_edited)
        KeepPlace();
    if (!m_edited || next == m_edited)
        return;
    const std::int32_t edited = m_edited;
    StopEditing();
    if (!m_edited)
        return;
    m_page->GoToSection(edited); // it can't be stored
    m_page->setFocus();
}

/// The page still has the text that he leaves, and knows which one that is.
void CLMUserBookDoc::KeepPlace()
{
    m_page->CallPageScript("tellReadersPlace", {}, [this](const QVariant& answer) {
        const QVariantList told = answer.toList();
        const auto text = told.size() == 4 ? ParseBookLocationUrl(fromWebAddress(told[0].toUrl())) : nullptr;
        if (text && text->GetBookId() == GetBookId() && text->GetSection() != m_page->GetSection())
            m_places[text->GetSection()] = {
                .lines = told[1].toString().toStdString(), .letter = told[2], .letters = told[3]};
    });
}

/// As if he had never been elsewhere.
void CLMUserBookDoc::ReturnToPlace()
{
    const Place& place = m_places[m_page->GetSection()];
    if (m_page->GetReadingPlace().empty())
        m_page->SetReadingPlace(place.lines);
    m_page->CallPageScript("beginReading", {QString::fromStdString(m_page->GetReadingPlace()), true});
    m_page->CallPageScript("goOnAt", {place.letter, place.letters, place.word});
    HtmlEditing::offerLineOfCaret(*m_page); // said as soon as he writes there
}

/// Only the contents show what it is called, and readers may not see them.
void CLMUserBookDoc::NameItem()
{
    const QString item = GetPaperTitle();
    m_page->parentWidget()->setWindowTitle(item.isEmpty() ? item : GetTitle() + ": " + item);
    m_page->DescribePage();
}

void CLMUserBookDoc::CompletePage()
{
    const auto book = std::dynamic_pointer_cast<CLMUserBook>(GetBook());
    if (!book)
        return;
    QVariantList texts;
    for (const auto& [title, text] : book->GetTextsBelow(m_page->GetSection()))
        texts.push_back(QVariantList{title, text});
    if (!texts.empty())
        m_page->CallPageScript("addTextsForPaper", {QVariant(texts)});
}

/// Beside other windows he sees where a text goes in which he hasn't written yet, and behind them he doesn't.
bool CLMUserBookDoc::IsBeingWritten() const
{
    const bool isSeen = m_page->isVisible();
    return CLMBookDoc::IsBeingWritten() || m_isLookingUp ||
           (m_edited && (!isSeen || m_editor->GetEditing().IsBegun() || m_editor->IsWriting()));
}

QString CLMUserBookDoc::FindWhereToWrite()
{
    if (!GetWindow()->contents()->CanAddItem())
        return tr("Choose an item in the contents, or the chapter or day to which you want to add one.");
    return tr("Choose an item in the contents, or add one with the plus sign above the text or the key Insert.");
}

bool CLMUserBookDoc::HasItem(const BCV& verse) const
{
    const auto key = GetBook()->GetStructure()->FindKey(CLMBookReference(verse), true);
    return key && LMUserBook::KindOf(*key) == ItemKind::Section;
}

/// What a reader writes at a verse may be about those behind it, too, up to the next one that has its item.
bool CLMUserBookDoc::IsAbout(const BCV& verse) const
{
    const auto book = std::dynamic_pointer_cast<CLMVerseUserBookStructure>(GetBook()->GetStructure());
    const BCV own = book ? book->GetReference(m_page->GetSection())->GetRange().start : BCV();
    if (!own.v || !verse.b)
        return false;
    const BCV there = LM::services().m_bookMap->InTranslation(verse, own.translation);
    const auto chapter = book->FindKey(CLMBookReference(BCV(own.b, own.c, 0, own.translation)), true);
    return chapter && there.b == own.b && there.c == own.c && there.v >= own.v &&
           std::ranges::none_of(book->GetSubtopicVerses(*chapter),
                                [&](const BCV& next) { return next.v > own.v && next.v <= there.v; });
}

/// He goes on with the item that he had last, or else with the one that he began last: on the passage that he reads, if
/// there is one.
std::int32_t CLMUserBookDoc::FindStart() const
{
    const std::int32_t place = CLMBookDoc::FindStart();
    const auto contents = std::dynamic_pointer_cast<CLMUserBookStructure>(GetBook()->GetStructure());
    const bool isDiary = GetBook()->GetInformation()->GetSyncType() == SyncType::Date; // its days come every year
    if (!contents || isDiary || LMUserBook::KindOf(place) == ItemKind::Section)
        return place;
    std::vector<std::int32_t> items = contents->GetItems(place);
    if (items.empty())
        items = contents->GetItems(0);
    for (const CLMHistoryEvent& event : LM::services().m_history->GetEvents() | std::views::reverse) {
        const auto* const last = dynamic_cast<const CLMBookLocation*>(event.m_location.get());
        if (last && last->GetBookId() == GetBookId() && std::ranges::count(items, last->GetSection()))
            return last->GetSection();
    }
    return items.empty() ? place : items.back();
}

static bool isBibleOpen()
{
    return std::ranges::any_of(MainWindow::get()->documents().all(), [](const CLMDocBase* document) {
        const auto* const window = dynamic_cast<const CLMBookDoc*>(document);
        return window && window->GetBook() && window->GetBookType() == ebcBibles;
    });
}

/// Where other windows only go on in the passage, it stays. So it does when he looks up, from a text of his, a passage
/// on which he has written nothing: he wants to read that, and comes back.
void CLMUserBookDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    const auto* const place = dynamic_cast<const CLMBookLocation*>(location.get());
    const auto* const parallel = dynamic_cast<const CLMParallelLocation*>(location.get());
    const BCV verse = place ? place->GetReference()->GetRange().start : parallel ? parallel->GetBCV() : BCV();
    const bool isOfOthers = parallel || (place && place->GetBookId() != GetBookId());
    const bool isAtItem =
        GetActiveDocument() == this && LMUserBook::KindOf(m_page->GetSection()) == ItemKind::Section && isBibleOpen();
    const bool isLookedUp = isOfOthers && verse.b && (m_editor->IsWriting() || isAtItem) && !HasItem(verse);
    if (IsAbout(verse) || HasItem(verse))
        m_isLookingUp = false;
    else if (isLookedUp && !m_edited && GetBook()->GetInformation()->GetSyncType() == SyncType::Verse)
        m_isLookingUp = true;
    const bool isLed = force && !isLookedUp;
    if (isLed || !IsAbout(verse))
        CLMBookDoc::OnSync(location, isLed);
    else
        GetWindow()->OfferPlace({}); // they have come back
    if (place || parallel)           // the next item may be about it
        m_contents->SetVerse(verse);
}

/// The next item may be about it.
void CLMUserBookDoc::OnVerseRead(const BCV& verse)
{
    m_contents->SetVerse(verse);
}

/// The index takes "23:1" for one word, and pages for two.
void CLMUserBookDoc::ShowWord(std::int32_t number)
{
    const CLMMemBufPtr text = GetBook()->GetContent(CLMBookLocation(*GetBookId(), m_page->GetSection()), {});
    const QString html = text ? QString::fromUtf8(text->bytes()) : QString();
    HtmlWords words(html);
    do
        if (!words.next())
            return;
    while (words.number() < number);
    const auto before = countedWords(QStringView(html).first(words.begin())).size();
    const auto word = static_cast<std::int32_t>(before + 1);                                 // pages count from 1
    m_places[m_page->GetSection()] = {.lines = std::to_string(word) + ",100", .word = word}; // with some lines above it
    m_page->SetReadingPlace({});
    ReturnToPlace(); // where the page is there already
    m_page->Load();
    if (!m_page->IsLoading())
        m_places.erase(m_page->GetSection()); // the same page, loaded anew, doesn't lead back there
    m_page->AfterKeys([] {});                 // what he types next is for that place
}

/// An import may have renamed the book.
void CLMUserBookDoc::FollowName()
{
    const auto book = std::dynamic_pointer_cast<CLMUserBook>(GetBook());
    const LMLibrary::BookPtr record = book ? LM::services().m_library->FindBook(*GetBookId()) : nullptr;
    if (!record || record->TITLE == m_contents->topLevelItem(0)->text(0))
        return;
    book->FollowName();
    TakeName(*book->GetInformation());
    m_contents->topLevelItem(0)->setText(0, QString::fromStdString(book->GetInformation()->GetTitle()));
}

/// A text that is being written stays as it is, with all that can be undone, unless it is another in the book now.
void CLMUserBookDoc::Refresh()
{
    m_contents->ShowChanges(); // a later state of the book may have come
    if (!m_edited) {
        CLMBookDoc::Refresh();
        return;
    }
    m_page->TakeNewStyles();
    m_editor->GetEditing().RenewText();
}

bool CLMUserBookDoc::CanClose()
{
    return m_editor->CanClose() && CLMBookDoc::CanClose();
}

bool CLMUserBookDoc::IsLeftWriting() const
{
    return m_editor->IsLeftWriting();
}

// --- other windows

std::vector<CLMUserBookDoc*> CLMUserBookDoc::FindWindows(const CLMBook& book)
{
    std::vector<CLMUserBookDoc*> windows;
    const MainWindow* const program = MainWindow::get();
    if (!program) // it ends, and this text was the last one
        return windows;
    for (CLMDocBase* const document : program->documents().all()) {
        auto* const window = dynamic_cast<CLMUserBookDoc*>(document);
        if (window && window->GetBook().get() == &book)
            windows.push_back(window);
    }
    return windows;
}

/// Who edits it has them already.
void CLMUserBookDoc::ShowSectionChanges(std::int32_t section)
{
    if (m_page->GetSection() != section || m_edited)
        return;
    const CLMMemBufPtr text = GetBook()->GetContent(CLMBookLocation(*GetBookId(), section), {});
    if (const std::size_t mark = GetTextMark(); std::exchange(m_shownText, mark) == mark)
        return;
    if (text && m_page->ShowsBook())
        m_page->CallPageScript("renewText", {QString::fromUtf8(text->bytes())}); // a new page wouldn't know his place
    else
        m_page->Refresh();
}

/// Somebody else writes in the same file. A text in which the reader writes stays in sight, and what he writes there
/// next brings its item back. So does one on which he writes a note.
void CLMUserBookDoc::FollowOthers()
{
    m_page->ForgetDeletedSections();
    const bool isThere = GetBook()->CanDisplay(*GetLocation());
    if (m_edited) {
        GetWindow()->TellOfPlace(
            isThere ? QString() : tr("Somebody else has just deleted this item. Write on to keep it."), false);
    } else if (!isThere && GetWindow()->IsNoteBegun()) {
        GetWindow()->TellOfPlace(
            tr("Somebody else has just deleted this item. Your note on it stays in the Annotation Library."), false);
    } else if (!isThere) {
        m_page->GoToSection(0);
        GetWindow()->TellOfPlace(tr("Somebody else has just deleted what stood here."));
    } else if (LMUserBook::KindOf(m_page->GetSection()) != ItemKind::Section) {
        m_page->Refresh(); // it lists what is below it
    }
    m_contents->SyncToSection(m_page->GetSection());
}

std::size_t CLMUserBookDoc::CountOthersChanges() const
{
    const auto book = GetBook() ? std::dynamic_pointer_cast<CLMUserBookStructure>(GetBook()->GetStructure()) : nullptr;
    return book ? book->CountOthersChanges() : 0;
}

/// Another one for another text in the item in sight.
std::size_t CLMUserBookDoc::GetTextMark() const
{
    const CLMMemBufPtr text = GetBook() ? GetBook()->GetContent(*GetLocation(), {}) : nullptr;
    return text ? qHash(text->bytes()) : 0;
}

/// What somebody else has written into the item in sight.
void CLMUserBookDoc::ShowOthersText()
{
    const std::size_t changes = m_page->IsLoading() ? 0 : CountOthersChanges(); // a page that goes would take it along
    if (!changes || std::exchange(m_othersChanges, changes) == changes)
        return;
    if (m_edited)
        m_editor->GetEditing().RenewText();
    else if (LMUserBook::KindOf(m_page->GetSection()) == ItemKind::Section)
        ShowSectionChanges(m_page->GetSection());
}

void CLMUserBookDoc::ShowContentsChanges()
{
    m_contents->ShowChanges();
    if (!GetBook()->CanDisplay(*GetLocation()))
        m_page->GoToSection(0);
    else if (!m_edited)
        m_page->Refresh(); // it may list what is below it
}
