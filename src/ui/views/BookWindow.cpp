#include "views/BookWindow.h"

#include "core/GlobalObjects.h"
#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "kit/Theme.h"
#include "libraryui/ownbooks/UserBookTOCView.h"
#include "locations/Versification.h"
#include "shell/MainWindow.h"
#include "views/HtmlEditorPane.h"

#include <QApplication>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QSplitter>
#include <QTimer>
#include <QVBoxLayout>

using namespace lm;

namespace
{

constexpr int leastPageHeight = 100;
constexpr int leastNoteHeight = 120; ///< its tool bar and three lines
constexpr int leastForBoth = leastPageHeight + leastNoteHeight;
constexpr int rest = 300; ///< after a book has opened, in milliseconds

/// Comes with an empty page where there was time to make one: the text of a book is put into it in half the time.
CLMView* takeView(CLMBookCache& books)
{
    static QPointer<CLMView> spare;
    if (spare && !spare->CanExchangeText())
        delete spare;
    auto* const view = spare ? std::exchange(spare, nullptr).get() : new CLMView(books);
    tellParent(*view); // the spare one was a part of the main window
    const auto makeSpare = [view, &books] {
        MainWindow* const window = MainWindow::get();
        if (spare || !window)
            return;
        spare = new CLMView(books, window);
        spare->resize(view->size());
        spare->LoadFrame();
    };
    QObject::connect(
        view, &CLMView::loadFinished, view, [=] { QTimer::singleShot(rest, view, makeSpare); },
        Qt::SingleShotConnection);
    return view;
}

/// Keeps the place of the note until it has come, so that the text doesn't move then.
class NoteToCome : public QWidget
{
public:
    explicit NoteToCome(std::function<void()> clicked)
        : m_clicked(std::move(clicked))
    {
        setAutoFillBackground(true);
        setBackgroundRole(QPalette::Base);
    }

protected:
    void mousePressEvent(QMouseEvent*) override { m_clicked(); }

private:
    const std::function<void()> m_clicked;
};

} // namespace

BookWindow::BookWindow(CLMBookCache& books)
    : BookWindow(takeView(books), new CLMUserBookTOCView, new QSplitter(Qt::Vertical))
{
}

BookWindow::BookWindow(CLMView* view, CLMUserBookTOCView* contents, QSplitter* reading)
    : ContentsWindow(contents, reading)
    , m_view(view)
    , m_contents(contents)
    , m_reading(reading)
    , m_offer(new QWidget)
    , m_offeredPlace(new QPushButton)
    , m_offerReason(new QLabel)
{
    m_offeredPlace->setFocusPolicy(Qt::TabFocus);                               // he goes on writing
    m_offerReason->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a window may be narrow
    auto* const offer = new QHBoxLayout(m_offer);
    offer->setContentsMargins(look::gap, look::tight, look::gap, look::tight);
    offer->addWidget(m_offeredPlace);
    offer->addWidget(m_offerReason, 1);
    m_offer->hide();
    connect(m_offeredPlace, &QPushButton::clicked, this, &BookWindow::offeredPlaceWanted);
    connect(qApp, &QApplication::focusChanged, m_offer, [this](const QWidget*, const QWidget* focus) {
        if (m_isOfferNew && isAncestorOf(focus)) { // who hears his way finds out when he comes back
            m_isOfferNew = false;
            sayAtPause(m_offerReason->text() + u' ' + m_offeredPlace->text());
        }
    });

    m_view->SetOffer(m_offeredPlace);
    auto* const page = new QWidget;
    auto* const layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(placeProblem()); // below the bar of an editor
    layout->addWidget(m_offer);
    layout->addWidget(m_view, 1);
    m_reading->setHandleWidth(1);
    m_reading->installEventFilter(this);
    m_reading->addWidget(page);
    page->setFocusProxy(m_view); // F6 leads to it
    setFocusProxy(m_view);

    connect(m_view, &CLMView::bookChanged, this, &BookWindow::loadContents);
    connect(m_view, &CLMView::sectionChanged, this, &BookWindow::followReader);
    connect(m_view, &CLMView::sectionChanged, placeProblem(), [this](std::int32_t key) {
        if (!m_view->IsScrolling() || key != m_problemPlace)
            placeProblem()->tell({});
        if (!m_view->IsScrolling())
            OfferPlace({});
    });
}

void BookWindow::TellOfPlace(const QString& problem, bool isAnswer)
{
    m_problemPlace = m_view->GetSection();
    ContentsWindow::TellOfPlace(problem, isAnswer);
}

void BookWindow::OfferPlace(const QString& place, const QString& reason)
{
    m_offerReason->setText(reason);
    m_offeredPlace->setText(tr("Go to %1").arg(place));
    m_offer->setVisible(!place.isEmpty());
    if (m_notes) // there, Shift+Tab is for lists
        m_notes->GetPage()->SetOffer(SlippedKeys::hasLostText() ? m_offeredPlace : nullptr);
    m_isOfferNew = !place.isEmpty();
}

void BookWindow::AddEditor(HtmlEditor* editor)
{
    auto* const page = static_cast<QBoxLayout*>(m_view->parentWidget()->layout());
    page->insertWidget(0, editor);
    page->insertWidget(1, editor->GetProblemLine());
}

void BookWindow::SetTOCVisible(bool visible)
{
    ContentsWindow::SetTOCVisible(visible);
    placeNote(); // contents above the text take room from both
    followReader();
}

void BookWindow::SetNotesVisible(bool visible)
{
    if (std::exchange(m_areNotesVisible, visible) == visible)
        return;
    SetLeastTextHeight(visible ? leastForBoth + m_reading->handleWidth() : 0);
    if (m_reading->count() > 1)
        m_reading->widget(1)->setVisible(visible);
    if (!visible || m_notes || !LM::services().m_notes)
        return;
    if (m_view->ShowsBook())
        return MakeNotes();
    if (m_reading->count() == 1) {
        addBelowText(new NoteToCome([this] {
            MakeNotes();
            m_notes->setFocus();
        }));
        placeNote();
    }
    // The text comes first.
    connect(m_view, &CLMView::loadFinished, this, &BookWindow::MakeNotes, Qt::SingleShotConnection);
}

void BookWindow::addBelowText(QWidget* note)
{
    m_reading->addWidget(note);
    m_reading->setStretchFactor(0, 1);
    watchBorder(m_reading);
}

void BookWindow::SetNotesHeight(int height)
{
    m_notesHeight = height;
    placeNote();
}

/// With this, a window is back from a study view.
void BookWindow::SetReadingPlace(const std::string& place)
{
    m_view->SetReadingPlace(place);
    m_view->ForgetWay();
}

void BookWindow::MakeNotes()
{
    const LM::CLMGlobalObjects& services = LM::services();
    if (m_notes || !m_areNotesVisible || !services.m_notes)
        return;
    m_notes = new CLMHtmlEditorPane(*services.m_notes, *services.m_annotations);
    if (m_reading->count() > 1)
        m_reading->replaceWidget(1, m_notes)->deleteLater();
    else
        addBelowText(m_notes);
    connect(qApp, &QApplication::focusChanged, m_notes, [this](QWidget*, const QWidget* focus) {
        // The ribbon is used for either.
        if (!isAncestorOf(focus) || std::exchange(m_isWriting, m_notes->isAncestorOf(focus)) == m_isWriting)
            return;
        placeNote();
        m_isWriting ? emit writingBegun() : emit writingEnded();
    });
    placeNote();
    emit notesMade();
}

/// His first letters may come before the text is there.
void BookWindow::GoOnInNotes()
{
    MakeNotes();
    if (!m_notes)
        return;
    m_notes->setFocus();
    m_notes->GetEditor()->TakeReader(); // who presses the key for notes wants to write
}

bool BookWindow::IsReaderInNotes() const
{
    return m_notes && m_areNotesVisible && m_notes->isAncestorOf(focusWidget());
}

/// Whoever is writing a note comes back to its verse.
std::string BookWindow::GetReadingPlace() const
{
    const bool isElsewhere = IsNoteBegun() && m_notes->GetLocation()->GetSection() != m_view->GetSection();
    return isElsewhere ? std::string() : m_view->GetReadingPlace();
}

bool BookWindow::IsNoteBegun() const
{
    return IsReaderInNotes() && m_notes->IsBegun();
}

bool BookWindow::eventFilter(QObject* part, QEvent* event)
{
    if (part == m_reading && event->type() == QEvent::Resize) // by then it has its height, also beside contents
        QMetaObject::invokeMethod(this, &BookWindow::placeNote, Qt::QueuedConnection);
    return ContentsWindow::eventFilter(part, event);
}

/// Where there is no room for text and note, the one that has the keys is there alone.
void BookWindow::placeNote()
{
    if (m_reading->count() == 1 || !m_areNotesVisible)
        return;
    const int room = m_reading->height();
    const bool isForBoth = room >= leastForBoth;
    const int wanted = m_notesHeight ? m_notesHeight : room / 3;
    const int note = isForBoth ? std::clamp(wanted, leastNoteHeight, room - leastPageHeight) : m_isWriting ? room : 0;
    const bool wereInSight = AreNotesInSight();
    m_reading->setSizes({room - note, note});
    if (MainWindow* const window = MainWindow::get(); window && AreNotesInSight() != wereInSight)
        window->commands().refresh();
}

bool BookWindow::AreNotesInSight() const
{
    return m_areNotesVisible && (m_reading->count() == 1 || m_reading->sizes().back() > 0);
}

void BookWindow::keepLengths(const QSplitter& panes)
{
    if (&panes != m_reading)
        return ContentsWindow::keepLengths(panes);
    const int height = panes.sizes().back();
    if (height < leastNoteHeight / 2) // nothing but its tool bar
        return emit notesLeft();
    m_notesHeight = std::max(height, leastNoteHeight);
    if (m_reading->height() >= leastForBoth)
        placeNote(); // some lines of the text stay
}

void BookWindow::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    followReader();
    QTimer::singleShot(0, this, &BookWindow::placeNote); // behind another tab, the window may have got more room
}

void BookWindow::loadContents()
{
    const CLMBookPtr& book = m_view->GetBook();
    if (!book) {
        m_contents->LoadBook({}, nullptr);
        return;
    }
    const CLMBookInformation& information = *book->GetInformation();
    if (CLMAnnotationStore* const notes = LM::services().m_annotations.get())
        m_contents->MarkNotes(*notes, information.GetBookId());
    const bool isByVerses =
        information.GetSyncType() == SyncType::Verse && information.GetCategory() != ebcUserBooks; // as a commentary
    m_contents->SetTranslation(information.GetCategory() == ebcBibles ? information.GetAbbreviation()
                               : isByVerses                           ? CLMBookMap::allBooks
                                                                      : std::string());
    m_contents->LoadBook(QString::fromStdString(information.GetTitle()), book->GetStructure());
}

/// Hidden contents follow, too: what is added to an own book, or removed, depends on their selection.
void BookWindow::followReader()
{
    if (isVisible())
        m_contents->SyncToSection(m_view->GetSection());
}
