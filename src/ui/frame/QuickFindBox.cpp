#include "frame/QuickFindBox.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "frame/FrameCommands.h"
#include "kit/Icons.h"
#include "kit/PartNames.h"
#include "kit/ScreenReader.h"
#include "searchui/QueryReading.h"
#include "shell/CommandIds.h"
#include "shell/Commands.h"
#include "shell/Document.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "views/BookDoc.h"
#include "views/BookSearch.h"
#include "views/QuickFind.h"
#include "views/View.h"
#include "views/online/OnlineView.h"

#include <QApplication>
#include <QFocusEvent>
#include <QLineEdit>
#include <QMenu>
#include <QTimer>
#include <QToolTip>

namespace lm
{

QuickFindBox::QuickFindBox(Commands& commands)
{
    setAccessibleName(tr("Go to"));
    nameParts(*this);
    addCommands(commands);
    auto* const menu = new QMenu(this);
    for (const int command : {int(quickFindCommand), int(findInBookCommand), 0, int(wholePhraseCommand),
                              int(caseSensitiveCommand), int(jesusWordsCommand)})
        command ? menu->addAction(commands.action(command)) : void(menu->addSeparator());
    m_purposeButton = lineEdit()->addAction(QIcon(), QLineEdit::LeadingPosition);
    m_purposeButton->setToolTip(tr("Go to a place, or search in the book"));
    connect(m_purposeButton, &QAction::triggered, this,
            [this, menu] { menu->popup(mapToGlobal(rect().bottomLeft())); });
    setPurpose(goTo);
    lineEdit()->installEventFilter(this);

    connect(lineEdit(), &QLineEdit::returnPressed, this, &QuickFindBox::find);
    connect(lineEdit(), &QLineEdit::textEdited, this, &QuickFindBox::showReading);
    connect(this, &QComboBox::activated, this, [this](int item) {
        setPurpose(Purpose(itemData(item).toInt()));
        find();
    });
}

void QuickFindBox::addCommands(Commands& commands)
{
    commands.add(quickFindCommand, icon(QStringLiteral("bcv-finder")), tr("Find reference"),
                 {[this] { startTyping(goTo); }}, Qt::CTRL | Qt::Key_L);
    commands.add(findInBookCommand, icon(QStringLiteral("search")), tr("Find in Book"),
                 {[this] { startTyping(searchBook); }}, QKeySequence::Find);
    const auto addOption = [&](int id, const QString& text, auto option) {
        commands.add(id, text, {.run = [option] { option() = !option(); }, .isChecked = option});
    };
    addOption(wholePhraseCommand, tr("Whole phrase"),
              []() -> bool& { return CLMSettings::Instance()->m_wholephrase.m_value; });
    addOption(caseSensitiveCommand, tr("Match case"), [this]() -> bool& { return m_isCaseSensitive; });
    addOption(jesusWordsCommand, tr("Jesus words"), [this]() -> bool& { return m_isByJesus; });
}

void QuickFindBox::setPurpose(Purpose purpose)
{
    m_purpose = purpose;
    m_purposeButton->setIcon(icon(purpose == goTo ? QStringLiteral("bcv-finder") : QStringLiteral("search")));
    lineEdit()->setPlaceholderText(purpose == goTo ? tr("Go to: John 3:16") : tr("Search in this book"));
    setToolTip(purpose == goTo ? tr("Find reference") : tr("Find in Book"));
}

void QuickFindBox::startTyping(Purpose purpose)
{
    setPurpose(purpose);
    lineEdit()->selectAll();
    giveKeys(*this);
}

/// As in the address bar of a browser: who clicks here wants to go elsewhere.
void QuickFindBox::focusInEvent(QFocusEvent* event)
{
    HistoryBox::focusInEvent(event);
    if (event->reason() != Qt::MouseFocusReason)
        return;
    m_isEntering = true;
    QTimer::singleShot(0, lineEdit(), &QLineEdit::selectAll); // the click still sets the caret
}

/// Also for those who click twice or more everywhere; else the new place would stand among the words of the old one.
bool QuickFindBox::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
    if (receiver == lineEdit() && (isDouble || event->type() == QEvent::MouseButtonPress)) {
        // By the hand's time: on a slow disk the program may get round to it later.
        const quint64 now = static_cast<QMouseEvent*>(event)->timestamp();
        if (std::exchange(m_isEntering, false))
            m_enteredAt = now;
        m_isClickedTwice =
            (isDouble || m_isClickedTwice) && now - m_enteredAt < quint64(QApplication::doubleClickInterval());
        if (m_isClickedTwice) {
            m_enteredAt = now;
            return true;
        }
    }
    return HistoryBox::eventFilter(receiver, event);
}

/// No verse of a Bible holds its own number: whoever types it wants to go there, whatever the box was used for last.
bool QuickFindBox::isPassageInBible(const QString& text) const
{
    const auto* const document = dynamic_cast<const CLMBookDoc*>(GetActiveDocument());
    CLMSearchParams request = makeRequest();
    request.AdjustDiacritics(text);
    return document && document->GetBookType() == ebcBibles &&
           !readPassage(request, *LM::services().m_bookCache).IsEmpty();
}

void QuickFindBox::find()
{
    const QString text = currentText().trimmed();
    const Purpose purpose = isPassageInBible(text) ? goTo : m_purpose;
    lineEdit()->selectAll(); // to be written anew where it leads nowhere
    if (text.isEmpty() || !(purpose == goTo ? QuickFind(text) : search(text)))
        return;
    const QString written = currentText();
    if (findText(text, Qt::MatchFixedString | Qt::MatchCaseSensitive) < 0)
        insertItem(0, text, purpose);
    setCurrentIndex(findText(text, Qt::MatchFixedString | Qt::MatchCaseSensitive)); // where the list opens
    if (written.trimmed() != text) // while he was asked whether he means another place
        setEditText(written);
    // Where the field is short, a verse without its last digit is another verse.
    purpose == goTo ? lineEdit()->end(false) : lineEdit()->home(false);
    if (CLMDocBase* const document = GetActiveDocument())
        document->GetMainView()->setFocus(); // also where a note beside the text had the keys last
    MainWindow::get()->readOn();
    // What he presses next is for that place, and not for the page before.
    const auto* const document = dynamic_cast<PageDocument*>(GetActiveDocument());
    CLMHtmlView* const page = document ? document->GetPage() : nullptr;
    if (auto* const text = dynamic_cast<CLMView*>(page))
        text->Load();
    if (page)
        page->AfterKeys([] {});
}

CLMSearchParams QuickFindBox::makeRequest() const
{
    CLMSearchParams request(wholeBible);
    request.kind = CLMSettings::Instance()->m_wholephrase ? SearchKind::Phrase : SearchKind::Text;
    request.caseSensitive = m_isCaseSensitive;
    request.jesusWords = m_isByJesus;
    request.origin = SearchOrigin::Ribbon;
    return request;
}

bool QuickFindBox::search(const QString& text) const
{
    if (auto* const page = FindDocView<CLMSimpleOnlineView>(GetActiveDocument())) { // no book that has an index
        page->FindNext(text, m_isCaseSensitive);
        return true;
    }
    CLMSearchParams request = makeRequest();
    request.books = GetActiveBooks();
    const auto* const page = dynamic_cast<const PageDocument*>(GetActiveDocument());
    if (const std::vector<BookId> noted = LM::services().m_annotations->GetNotedBooks();
        page && page->ShowsNotes() && !noted.empty()) {
        request.origin = SearchOrigin::NoteDialog;
        request.books = noted;
    }
    return SearchBooks(std::move(request), text);
}

void QuickFindBox::showReading()
{
    CLMSearchParams request = makeRequest();
    request.AdjustDiacritics(currentText());
    const bool isFine =
        m_purpose == searchBook && !isPassageInBible(currentText()) && PrepareSearch(request) == SearchError::None;
    const QString reading = isFine ? readOut(request) : QString();
    const bool saysMore = reading != request.GetSearchString().trimmed();
    const QString tip = saysMore && !reading.isEmpty() ? tr("Finds %1").arg(reading) : QString();
    QToolTip::showText(mapToGlobal(rect().bottomLeft()), tip, this);
    sayAtPause(tip);
}

} // namespace lm
