/*
 * Keeps a window at one section of a book and brings the engine's page after it. Commands that
 * move the reader go through GoToSection(), which records the step in m_way, tells listeners and
 * queues ShowSection(); that loads another page or scrolls the one that is there. The page reports
 * back through AnchorChanged(), VerseClicked() and ReadingPlaceChanged(), and is not heard while
 * it is still on its way to another verse. m_shownPage, m_isWanted, m_isLoading and m_call hold
 * this state between both sides, so the order in which they are set matters.
 */
#include "views/View.h"

#include "books/Subjects.h"
#include "books/WordList.h"
#include "core/GlobalObjects.h"
#include "kit/ScreenReader.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "markup/PageFrames.h"
#include "userdata/AnnotationStore.h"
#include "userdata/NewPrinting.h"
#include "views/VerseKeys.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>

namespace
{

/// Whether only headings stand above the section in its page: the reader then wants to see them.
bool isAtTop(const CLMBookStructure& structure, std::int32_t key)
{
    // If 10 and 11 are headings and 12 is the first verse, the loop stops at 12: the keys 10 to 12
    // are at the top, 13 is not.
    std::int32_t above = structure.GetPageRange(key).first;
    while (above < key && structure.IsHeading(above))
        ++above;
    return above >= key;
}

} // namespace

CLMView::CLMView(CLMBookCache& books, QWidget* parent)
    : CLMHtmlView(parent)
    , m_books(books)
{
    connect(this, &QWebEngineView::loadFinished, this, [this] {
        // Cleared first, as ShowSection() does nothing during a load. It then fetches what the
        // reader has gone to in the meantime.
        m_isLoading = false;
        m_call.reset(); // the page before may never answer
        ShowSection();
    });
    FollowMarks();

    // Other windows follow his steps once he pauses, or goes on elsewhere.
    constexpr int pause = 500; // in milliseconds
    // GoToSection() stops this timer through sectionChanged, so the key handler starts it after
    // the move. Each further step begins the pause anew, and a change of focus ends it early.
    auto* const steps = new QTimer(this);
    steps->setSingleShot(true);
    steps->setInterval(pause);
    connect(steps, &QTimer::timeout, this, &CLMView::readerMoved);
    connect(this, &CLMView::sectionChanged, steps, &QTimer::stop);
    connect(qApp, &QApplication::focusChanged, steps, [this, steps] {
        if (steps->isActive()) {
            steps->stop();
            emit readerMoved();
        }
    });
    new lm::VerseKeys(*this, [this, steps](int count) {
        const QScopedValueRollback scrolling(m_isScrolling, true); // as for others: a note that he has begun stays
        const std::int32_t verse = lm::findVerse(*m_structure, GetClickedSection(), count);
        // A count of 0 gives the verse where he is. If the step leads no further, he is at the
        // edge of the page: a single step turns it, while a longer one, as from End, stays.
        if (verse == lm::findVerse(*m_structure, GetClickedSection(), 0)) {
            if (std::abs(count) == 1)
                count > 0 ? GoNextPage() : GoPrevPage();
            return;
        }
        m_way.Correct(verse); // the way back leads to where he began to read
        GoToSection(verse);
        steps->start();
    });
}

std::string CLMView::GetLinkTarget(const std::string& link) const
{
    const lm::BookId book = m_book ? m_book->GetInformation()->GetBookId() : lm::BookId();
    return ConvertBookLinkToUrl(link, book).value_or(link);
}

void CLMView::Open(const std::string& url)
{
    // Makes LoadPage() run even for the page that was shown last, since ShowPage() and Navigate()
    // may replace it.
    m_shownPage = -1;
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get()))
        OpenBook(*place);
    else if (location)
        Navigate(url);
    else
        ShowPage(lm::makeMessagePage(tr("This address is not known"), QString::fromStdString(url)));
}

void CLMView::OpenBook(const CLMBookLocation& location)
{
    std::string reason;
    SetBook(m_books.GetBook(location.GetBookId(), &reason));
    if (!m_book) {
        ShowPage(lm::makeMessagePage(tr("This book can't be opened"), reason.empty() ? tr("It is not in the library.")
                                                                                     : QString::fromStdString(reason)));
        return;
    }
    // A negative section means that the place is given by its reference, which has to be looked
    // up. A positive one must exist in this book, and 0 is taken without a check.
    std::optional<std::int32_t> key = location.GetSection();
    if (*key < 0)
        key = m_structure->FindKey(*location.GetReference(), false);
    else if (*key > 0 && !m_book->CanDisplay(location))
        key.reset();
    if (key) {
        GoToSection(*key);
        // Loads at once, even in a hidden window. This clears m_isWanted, so the ShowSection()
        // that GoToSection() has queued does not load the page again.
        LoadPage();
    } else {
        ShowPage(lm::makeMessagePage(tr("This book doesn't have the passage"),
                                     QString::fromStdString(m_book->GetInformation()->GetTitle())));
    }
}

void CLMView::SetBook(CLMBookPtr book)
{
    // For the same book the way and the reading places stay.
    if (book == m_book)
        return;
    m_book = std::move(book);
    m_structure = m_book ? m_book->GetStructure() : CLMBookStructure::None();
    m_printing = m_book ? m_books.GetPrinting(m_book->GetInformation()->GetBookId()) : std::string();
    m_way.Clear();
    m_linesLeft.clear();
    // All that belongs to the former book is reset before the signal, so listeners find the new
    // one. m_section still has its old key until the caller goes to a section.
    m_shownPage = -1;
    emit bookChanged();
}

/// Another sermon may be "Sermon 4" in another printing, and a verse have another number.
std::optional<lm::SameSections> CLMView::FindSectionsIn(const CLMBook& printing) const
{
    // An empty result means that the two printings could not be matched, not that a section is
    // missing. IsIn() and SetPrinting() then compare subjects instead.
    if (!m_book)
        return {};
    // The file of this one may have been overwritten. Mostly its outline was kept.
    auto found =
        lm::findFormerSections(*LM::services().m_annotations, m_book->GetInformation()->GetBookId(), m_printing,
                               printing, m_books.GetPrinting(printing.GetInformation()->GetBookId()));
    if (!found && printing.GetInformation()->GetCategory() != ebcBibles) // these are long, and nobody has written there
        found = lm::findSections(lm::readOutline(*m_book), lm::readOutline(printing));
    return found;
}

bool CLMView::IsIn(const CLMBook& printing, std::int32_t key) const
{
    // Once the printings are matched, that alone decides; the subject is not tried for a key that
    // the match lacks.
    if (const std::optional<lm::SameSections> there = FindSectionsIn(printing))
        return there->same.contains(key) || there->joined.contains(key);
    return lm::findSubject(*printing.GetStructure(), lm::subjectOf(*m_structure, key), key).has_value();
}

void CLMView::SetPrinting(CLMBookPtr book)
{
    const lm::Sections sections(*book->GetStructure());
    std::optional<lm::Sections> former;
    // Has to be found before SetBook(), as it compares with the book that is still in m_book.
    const std::optional<lm::SameSections> now = FindSectionsIn(*book);
    // Holds on to the old structure, which SetBook() replaces. A subject that occurs once in the
    // new printing is enough to find the place; otherwise the outline of the old one is built,
    // once, to tell sections of the same name apart.
    const auto find = [&, before = m_structure](std::int32_t key) {
        if (const std::optional<std::int32_t> place = now ? now->find(key) : std::nullopt)
            return place;
        const std::string subject = lm::subjectOf(*before, key);
        if (!former && !sections.isAlone(subject))
            former.emplace(*before);
        return sections.find(former ? former->placeOf(key) : subject, key);
    };
    const std::int32_t section = find(m_section).value_or(0);
    // SetBook() clears the way, so a copy is translated and put back afterwards. A section without
    // a counterpart leads to 0.
    lm::Way<std::int32_t> way = m_way;
    way.Rename(find);
    SetBook(std::move(book));
    m_way = std::move(way);
    GoToSection(section);
}

void CLMView::GoToSection(std::int32_t key)
{
    if (!m_book)
        return;
    // If a hidden window is sent to 5, 9 and 12, the first adds a place to the way and the others
    // replace it. Back then leads to what he last saw, not to 9.
    if (std::exchange(m_isUnseen, true))
        m_way.Correct(key); // nobody saw the section before
    else
        m_way.GoOn(key);
    m_isWanted = false; // who hears of it may wait for the page that is still there, and what was written in it
    // A page that has to scroll for it tells the new place.
    if (key != m_section || m_shownPage != GetPageLocation()->GetSection())
        m_linesLeft[m_section] = std::exchange(m_readingPlace, {});
    // Comes after the reading place is stored, as that goes under the section that he leaves.
    SetSection(key);
    m_isWanted = true;
    m_wantedWord = -1;
    // What moves a window often moves it again at once.
    QTimer::singleShot(0, this, &CLMView::ShowSection);
}

void CLMView::GoToWord(std::int32_t section, std::int32_t word)
{
    GoToSection(section);
    // Set after GoToSection(), which clears it. ShowSection() is only queued there, so it still
    // finds the word.
    m_wantedWord = word;
}

void CLMView::SetSection(std::int32_t key)
{
    m_section = key;
    // Listeners that ask for GetClickedSection() must already get the new section.
    m_clicked.reset();
    emit sectionChanged(key);
}

/// Loads one page at a time: while the reader turns many, those in between are left out. The engine would also drop a
/// page that is asked for while another is on its way.
void CLMView::ShowSection()
{
    // Nothing is lost here: m_isWanted stays, and the end of the load or showEvent() calls again.
    if (m_isLoading || !isVisible())
        return;
    m_isUnseen = false;
    if (m_isWanted && m_shownPage != GetPageLocation()->GetSection())
        LoadPage();
    else if (m_isWanted)
        ScrollToSection();
    m_isWanted = false;
    // LoadPage() may just have set m_isLoading. The word then waits until the page is there and
    // this runs again.
    if (m_wantedWord >= 0 && !m_isLoading)
        ScrollToWord();
}

void CLMView::Load()
{
    // Unlike ShowSection(), this doesn't ask whether the window is visible. m_isUnseen stays set,
    // so the next move still replaces this section on the way.
    if (m_book && !m_isLoading && m_shownPage != GetPageLocation()->GetSection())
        LoadPage();
}

void CLMView::LoadFrame()
{
    ShowPage(lm::framePage({}, lm::Frame::Bible, true, true));
    // Lets the next LoadPage() go on within this page instead of navigating away from it.
    m_hasFrame = true;
}

void CLMView::LoadPage()
{
    m_isWanted = false;
    m_isLoading = true;
    // Has to be read before m_shownPage is overwritten. It is -1 after Open(), Refresh() or a
    // change of book, and the page is then loaded in full.
    const bool isInFrame = std::exchange(m_hasFrame, false) || m_shownPage >= 0;
    m_shownPage = GetPageLocation()->GetSection();
    std::string url = GetAddress();
    if (m_readingPlace.empty() && !isAtTop(*m_structure, m_section))
        url += '#' + m_structure->GetAnchor(m_section);
    if (isInFrame) {
        GoOn(url);
        return;
    }
    const std::string shown = GetURL();
    const std::size_t anchor = url.find('#');
    // From "a#3", the address "a#5" is the same page and goes on to Reload(), while "b#5" is
    // navigated to. Without an anchor the whole addresses are compared, so "a" after "a#3" is
    // navigated to as well.
    if (anchor == std::string::npos ? url != shown : url.substr(0, anchor) != shown.substr(0, shown.find('#'))) {
        Navigate(url);
        return;
    }
    // To the engine this is the page that it has, and an anchor a place in it. Loaded anew, the text may stand
    // elsewhere.
    if (m_readingPlace.empty())
        connect(this, &QWebEngineView::loadFinished, this, &CLMView::ScrollToSection, Qt::SingleShotConnection);
    // Qt calls slots in the order of their connection, so the scrolling connected above runs after
    // the constructor's handler, which would otherwise reset its m_call.
    Reload();
}

/// Until the page has followed, it tells of the verse that the reader left. That may still wait when it answers.
void CLMView::ScrollToSection()
{
    // The callbacks hold the only strong pointer, and m_call expires with the last of them. The
    // queued empty call keeps it alive until messages that were already waiting have been dropped.
    // A newer scroll puts its own pointer into m_call, so a late answer to an older one doesn't
    // end the wait.
    const auto call = std::make_shared<bool>();
    m_call = call;
    CallPageScript("GoToAnchor", {QString::fromStdString(GetDefaultAnchor()), isAtTop(*m_structure, m_section)},
                   [this, call](const QVariant&) {
                       QMetaObject::invokeMethod(
                           this, [call] {}, Qt::QueuedConnection);
                   });
}

void CLMView::ScrollToWord()
{
    AskPageScript("scrollToWordNumber", {std::exchange(m_wantedWord, -1)}, [this](const QVariant& verse) {
        if (!verse.isValid()) // the page has ended
            return;
        // The reader counts as having chosen this verse, so the move is not taken for scrolling.
        // Without a verse the section stays as it is.
        if (!verse.toString().isEmpty())
            FollowPage(verse.toString().toStdString(), true);
        emit readerMoved();
    });
}

void CLMView::Refresh()
{
    TakeNewStyles();
    // The page counts as not shown, so ShowSection() loads it even though the section is the same.
    // A hidden window does so in showEvent(). m_readingPlace is kept, and the address then gets no
    // anchor.
    m_shownPage = -1;
    m_isWanted = m_book != nullptr;
    if (m_book)
        ShowSection();
    else
        reload();
}

void CLMView::LoadAgain()
{
    // Otherwise ShowSection() would go on waiting for the load that this one replaces.
    m_isLoading = false;
    Refresh();
}

void CLMView::showEvent(QShowEvent* event)
{
    CLMHtmlView::showEvent(event);
    ShowSection();
}

std::shared_ptr<CLMBookLocation> CLMView::GetPageLocation() const
{
    if (!m_book)
        return nullptr;
    // The first key stands for the whole page: with a page from 10 to 15, section 13 gives 10.
    // Comparing it with m_shownPage tells whether a move needs another page.
    return std::make_shared<CLMBookLocation>(m_book->GetInformation()->GetBookId(),
                                             m_structure->GetPageRange(m_section).first);
}

QString CLMView::GetSectionTitle() const
{
    return m_structure->GetTitle(m_section);
}

BCVRange CLMView::GetVerseRange(std::int32_t key) const
{
    // Lets callers pass -1 for an anchor that has no section.
    if (key < 0)
        return {};
    const std::shared_ptr<CLMBookReference> reference = m_structure->GetReference(key);
    return reference->GetKind() == CLMBookReference::Kind::Verses ? reference->GetRange() : BCVRange();
}

BCVRange CLMView::GetSelectedVerseRange() const
{
    const CLMHtmlHitInfo& hit = GetHitInfo();
    if (!HtmlHasTextSelection())
        return {};
    const auto first = m_structure->ParseAnchor(hit.m_firstSelectedAnchor, m_section);
    const auto last = m_structure->ParseAnchor(hit.m_lastSelectedAnchor, m_section);
    const BCVRange start = GetVerseRange(first.value_or(-1));
    const BCVRange end = GetVerseRange(last.value_or(-1));
    return start.IsEmpty() || end.IsEmpty() ? BCVRange() : BCVRange{start.start, end.start};
}

std::string CLMView::GetAddress() const
{
    return m_book ? MakeBookUrl(m_book->GetInformation()->GetBookId(), m_section, GetSectionTitle().toStdString())
                  : std::string();
}

void CLMView::MoveTo(std::int32_t key)
{
    if (key < 0 || key == GetClickedSection())
        return;
    // If page and anchor are the same before and after, nothing moves on the screen, and a screen
    // reader would have nothing to tell.
    const auto findText = [this] { return std::pair(GetPageLocation()->GetSection(), GetDefaultAnchor()); };
    const auto before = findText();
    GoToSection(key);
    if (findText() == before) // a commentary explains several verses together
        lm::say(GetSectionTitle());
    emit readerMoved();
}

void CLMView::GoPreviousSection()
{
    MoveTo(m_structure->GetPreviousKey(GetClickedSection()));
}

/// From a book's cover there is no next section, but there is a next page.
void CLMView::GoNextSection()
{
    MoveTo(m_section > 0 ? m_structure->GetNextKey(GetClickedSection()) : m_structure->FindNextPageKey(m_section));
}

void CLMView::GoPreviousChapter()
{
    MoveTo(m_structure->GetPreviousPage(m_section));
}

void CLMView::GoNextChapter()
{
    if (HasNextPage())
        MoveTo(m_structure->FindNextPageKey(m_section));
}

bool CLMView::HasNextPage() const
{
    return m_structure->FindNextPageKey(m_section) > 0;
}

bool CLMView::HasPreviousPage() const
{
    return m_structure->FindPreviousPageKey(m_section) > 0;
}

void CLMView::GoNextPage()
{
    // Slots that run during the move find IsScrolling() true; the old value returns at the end,
    // also when calls are nested.
    const QScopedValueRollback scrolling(m_isScrolling, true);
    GoNextChapter();
}

void CLMView::GoPrevPage()
{
    const QScopedValueRollback scrolling(m_isScrolling, true);
    if (HasPreviousPage())
        MoveTo(m_structure->FindPreviousPageKey(m_section));
}

void CLMView::ForgetWay()
{
    m_way.Clear();
    // The present section has to be put back, or the next move would leave no place to return to.
    m_way.GoOn(m_section);
}

void CLMView::ForgetDeletedSections()
{
    m_way.Rename([this](std::int32_t key) {
        const bool isThere = m_book->CanDisplay(CLMBookLocation(m_book->GetInformation()->GetBookId(), key));
        return isThere ? std::optional(key) : std::nullopt;
    });
}

void CLMView::Retrace(int step)
{
    if (!m_way.CanStep(step))
        return;
    // The way steps first, so that GoToSection() is given the place at which it already stands.
    GoToSection(m_way.Step(step));
    // A verse tells enough in a Bible, but a topic may be long.
    if (!ShowsBible() && m_shownPage != GetPageLocation()->GetSection())
        m_readingPlace = m_linesLeft[m_section];
    // The reading place is set only after GoToSection(), which empties it, and before the queued
    // ShowSection() loads the page with it.
    emit readerMoved();
}

bool CLMView::ShowsBible() const
{
    return m_book && m_book->GetInformation()->GetCategory() == ebcBibles;
}

QString CLMView::GetLanguage() const
{
    return m_book ? QString::fromStdString(m_book->GetLanguage()) : QString();
}

void CLMView::AnchorChanged(const std::string& anchor, bool isChosen)
{
    if (FollowPage(anchor, isChosen) && isChosen)
        emit readerMoved();
}

bool CLMView::FollowPage(const std::string& anchor, bool isChosen)
{
    const std::optional<std::int32_t> key = m_structure->ParseAnchor(anchor, m_section);
    // A page that is still leaving would otherwise set the section back to the verse before the
    // move.
    if (!key || IsLeavingVerse())
        return false;
    // The page is already there, so this uses SetSection() and not GoToSection(): nothing is
    // loaded or scrolled, and the way gets no longer.
    m_way.Correct(*key);
    const QScopedValueRollback scrolling(m_isScrolling, !isChosen);
    SetSection(*key);
    return true;
}

void CLMView::KeepOnWay(std::int32_t section)
{
    if (m_structure->GetPageRange(section) == m_structure->GetPageRange(m_section))
        m_way.Correct(section);
}

void CLMView::LeadBack(std::int32_t section)
{
    m_clicked.reset();
    if (hasFocus()) // he reads on here
        m_way.Correct(m_section);
    // Only the page is asked to move its marker; m_section is not changed here.
    if (section != m_section && m_structure->GetPageRange(section) == m_structure->GetPageRange(m_section))
        CallPageScript("leadMarkerBack", {QString::fromStdString(m_structure->GetAnchor(section))});
}

void CLMView::VerseClicked(const std::string& anchor)
{
    if (IsLeavingVerse())
        return;
    // A click beside any known section also clears the former one, but tells nobody.
    m_clicked = m_structure->ParseAnchor(anchor, m_section);
    if (m_clicked)
        emit clicked();
}

void CLMView::ReadingPlaceChanged(const std::string& place)
{
    // A late report from the old page would fill m_readingPlace, and LoadPage() would then leave
    // out the anchor of the new section.
    if (IsLeavingVerse())
        return;
    m_readingPlace = place;
    emit scrolled();
}

std::string CLMView::GetDefaultAnchor()
{
    return m_structure->GetAnchor(m_section);
}

void CLMView::VerseContextMenu(const std::string& anchor)
{
    VerseClicked(anchor);
    // If the click gave no section, the menu is for the one where the reader is.
    emit verseMenuRequested(m_clicked.value_or(m_section));
}
