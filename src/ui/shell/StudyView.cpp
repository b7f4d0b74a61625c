#include "shell/StudyView.h"

#include "base/RecordArchive.h"
#include "books/BookCache.h"
#include "books/Subjects.h"
#include "books/user/BookStates.h"
#include "books/user/SummaryInfo.h"
#include "core/AppPaths.h"
#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "kit/NewDay.h"
#include "kit/ScreenReader.h"
#include "kit/SlippedKeys.h"
#include "library/Library.h"
#include "locations/BookLocation.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/NewPrinting.h"

#include <QBuffer>
#include <QDir>
#include <QLayout>

#include <algorithm>
#include <climits>
#include <tuple>

namespace
{

constexpr QSize thumbnailSize{320, 240};
constexpr int base64LineLength = 76;

std::string base64Lines(const QByteArray& bytes)
{
    const std::string text = bytes.toBase64().toStdString();
    std::string lines;
    for (std::size_t start = 0; start < text.size(); start += base64LineLength)
        lines += (start ? "\r\n" : "") + text.substr(start, base64LineLength);
    return lines;
}

CLMStudyViewEntry describe(const lm::MainWindow& window, const CLMDocBase& document, CLMStudyViewEntry entry)
{
    entry.m_cWorkSpaceInfo = window.tabs().GetTabPosition(document.GetMainView());
    if (const auto* view = FindDocView<CLMLanternistView>(&document)) {
        entry.m_bTOCVisible = view->IsTOCVisible();
        entry.m_nTOCWidth = view->GetTOCWidth();
        entry.m_nTOCHeight = view->GetTOCHeight();
        entry.m_bTOCAbove = view->IsTOCAbove();
        entry.m_bNotesVisible = view->IsNotesVisible();
        entry.m_nNotesHeight = view->GetNotesHeight();
        entry.m_strReadingPlace = view->GetReadingPlace();
        entry.m_bInNotes = view->IsReaderInNotes();
    }
    entry.m_bSyncable = document.IsSyncEnabled();
    entry.m_nDockId = window.dockId(&document);
    entry.m_bDocked = entry.m_nDockId != 0;
    return entry;
}

/// One that the reader has removed since joins the library again, as any that he opens from a file: he'd miss what he
/// writes in it.
LMLibrary::BookPtr findBook(const CLMStudyViewEntry& entry, QString& earlierState)
{
    LMLibrary::CLibrary& library = *LM::services().m_library;
    if (!entry.m_lBookId)
        return nullptr;
    if (!library.FindBook(entry.m_lBookId) && library.FindRemovedBook(entry.m_lBookId))
        EnterBooks(QString::fromStdString(entry.m_strFileName));
    const LMLibrary::BookPtr book = library.FindBook(entry.m_lBookId);
    const QString booksFolder = LM::services().m_paths.GetBooksFolder();
    if (!book || !book->LOCATION.startsWith(booksFolder + u'/') || QFile::exists(book->LOCATION))
        return book;
    // A folder among his books may have got another name.
    LMVolinstall::CLMVolinstall installer(library, *LM::services().m_bookFactory, booksFolder);
    if (!installer.Follow(*book))
        return book;
    const LMLibrary::BookPtr moved = library.FindBook(entry.m_lBookId);
    // He may have the latest state of what he wrote in the trash, and would write on in another one.
    const QString state = QString::fromStdString(entry.m_strPrinting);
    if (!LMUserBook::isUserBookNumber(entry.m_lBookId) || state.isEmpty() ||
        LMUserBook::GetRunsSince(moved->LOCATION, state))
        return moved;
    earlierState = moved->LOCATION;
    library.FollowFile(book->PKID, book->LOCATION);
    return book;
}

/// The book of the library, else the window or file of that name.
CLMDocBase* open(lm::MainWindow& window, const CLMStudyViewEntry& entry, QString& problem)
{
    QString earlierState;
    const LMLibrary::BookPtr record = findBook(entry, earlierState);
    QString path = GetDocTypePath(entry.m_eDocType, record);
    if (path.isEmpty())
        path = QString::fromStdString(entry.m_strFileName);
    CLMDocBase* const document = window.documents().open(path, &problem);
    if (!earlierState.isEmpty())
        problem =
            QObject::tr("Your book \"%1\" isn't in %2 any longer. If you have deleted that folder, put it back from "
                        "the trash or a backup, and start the program again. An earlier state of the book, without "
                        "what you wrote last, lies in %3. To go on with that, open the book in the library.")
                .arg(record->TITLE, QDir::toNativeSeparators(QFileInfo(record->LOCATION).path()),
                     QDir::toNativeSeparators(QFileInfo(earlierState).path()));
    if (!document)
        return nullptr;
    if (record)
        document->SetBookRecord(record);
    else
        document->ShowLocation(CreateLocationFromUrl(entry.m_strURL));
    return document;
}

void restore(lm::MainWindow& window, CLMDocBase& document, const CLMStudyViewEntry& entry)
{
    auto* const view = FindDocView<CLMLanternistView>(&document);
    if (view) {
        view->SetTOCVisible(entry.m_bTOCVisible);
        view->SetTOCAbove(entry.m_bTOCAbove);
        if (entry.m_nTOCWidth > 0)
            view->SetTOCWidth(entry.m_nTOCWidth);
        view->SetTOCHeight(entry.m_nTOCHeight);
        view->SetNotesHeight(entry.m_nNotesHeight);
        view->SetNotesVisible(entry.m_bNotesVisible);
    }
    if (entry.m_bDocked)
        window.dockView(&document, Qt::RightDockWidgetArea, entry.m_nDockId);
    // Its own place, which it goes back to whatever the mode for following others is.
    document.Sync(entry.m_strURL, true);
    if (entry.m_eDocType == dtOnlinePage && !document.GetBookId()) // it tells its title once somebody looks at it
        document.SetTitle(QString::fromStdString(entry.m_strDesc));
    if (view)
        view->SetReadingPlace(entry.m_strReadingPlace);
    document.SetSyncEnabled(entry.m_bSyncable);
    document.GoOnFrom(entry);
}

/// One that the reader has saved by name has the places for which he saved it, and today's page only for that of the
/// day.
bool isLeftForToday(const CLMStudyViewEntry& entry, QDate day, bool isSavedByName)
{
    const auto place = ParseBookLocationUrl(entry.m_strURL);
    const CLMBookPtr book = place ? LM::services().m_bookCache->GetBook(place->GetBookId()) : nullptr;
    if (!book || !lm::isLeftForToday(*book, place->GetSection(), day))
        return false;
    const QDate shown = book->GetStructure()->GetReference(place->GetSection())->GetDate();
    return !isSavedByName || (shown.month() == day.month() && shown.day() == day.day());
}

/// Since the window was closed, the book may have got a new edition, in which another section has its key and title.
void followNewPrinting(CLMStudyViewEntry& entry)
{
    const LM::CLMGlobalObjects& services = LM::services();
    const lm::BookId id(entry.m_lBookId);
    if (LMUserBook::isUserBookNumber(id) || entry.m_strPrinting.empty() ||
        services.m_bookCache->GetPrinting(id) == entry.m_strPrinting)
        return;
    const CLMBookPtr book = services.m_bookCache->GetBook(id);
    if (!book)
        return;
    const std::string printing = services.m_bookCache->GetPrinting(book->GetInformation()->GetBookId());
    const auto now = lm::findFormerSections(*services.m_annotations, id, entry.m_strPrinting, *book, printing);
    if (const auto section = now ? now->find(entry.m_lSection) : std::nullopt)
        entry.m_strURL = lm::lastingAddress(*book, *section);
}

/// Which counts the words of the page that was shown.
bool hasReadingPlace(const CLMStudyViewEntry& entry)
{
    const auto place = ParseBookLocationUrl(entry.m_strURL);
    return entry.m_lSection < 0 || (place && place->GetSection() == entry.m_lSection);
}

} // namespace

CLMStudyView::CLMStudyView()
    : CLMStudyView(MakeUserArchiveName(CLMAppPaths::GetStudyViewFolder(), "lanternist.studyview"), "Default")
{
}

CLMStudyView::CLMStudyView(std::string entryName, std::string name)
    : m_strEntryName(std::move(entryName))
    , m_name(std::move(name))
{
}

bool CLMStudyView::Load()
{
    const CLMMemBufPtr text = ReadUserArchiveEntry(m_strEntryName);
    if (!text || lm::readRecord(text->bytes(), "StudyView", *this) == lm::RecordState::unreadable)
        return false;
    const CLMMemBufPtr layout = ReadUserArchiveEntry(layoutEntryName());
    m_layout = layout ? layout->bytes() : QByteArray();
    if (m_fronttabs.empty()) { // older ones keep them there
        lm::ArchiveReader reader(m_layout, "LayoutRoot");
        if (!reader.isEmpty()) {
            reader("FrontTabs", m_fronttabs);
            reader("ActiveGroup", m_activegroup);
        }
    }
    return true;
}

bool CLMStudyView::Save() const
try {
    lm::UserArchive archive;
    archive.write(m_strEntryName, lm::writeRecord("StudyView", *this));
    archive.write(layoutEntryName(), m_layout);
    archive.save();
    return true;
} catch (const std::exception&) {
    return false;
}

void CLMStudyView::Capture(const lm::MainWindow& window)
{
    // First, so that each comes back in front of the tab that took its place.
    m_documents = window.documents().missing;
    std::erase_if(m_documents, [&](const CLMStudyViewEntry& entry) {
        return std::ranges::any_of(window.documents().all(), [&](const CLMDocBase* document) { // opened since
            return document->GetPathName() == QString::fromStdString(entry.m_strFileName) ||
                   (entry.m_lBookId && document->GetBookId() == lm::BookId(entry.m_lBookId)); // found elsewhere
        });
    });
    // Windows of their own come back one above the other: the one with which he worked last lies on top.
    std::vector<CLMDocBase*> documents = window.documents().all();
    const std::vector<CLMDocBase*>& recent = window.documents().recent();
    std::ranges::stable_sort(
        documents, {}, [&](const CLMDocBase* document) { return recent.end() - std::ranges::find(recent, document); });
    for (const CLMDocBase* const document : documents)
        if (std::optional<CLMStudyViewEntry> entry = document->CreateStudyViewEntry())
            m_documents.push_back(describe(window, *document, std::move(*entry)));
    m_horizsplit = window.tabs().IsHorizSplit();
    m_wspaceheights = window.tabs().GetWorkspaceSizes();
    m_fronttabs = window.tabs().GetFrontTabs();
    m_activegroup = window.tabs().GetTabPosition(window.tabs().GetCurrentTab()).m_lWorkspaceIndex;
    m_layout = window.SaveDockingLayout();
    m_thumbnail.clear();
    m_day = std::int32_t(lm::NewDay::watch().date().toJulianDay());
}

void CLMStudyView::CaptureThumbnail(lm::MainWindow& window)
{
    QByteArray picture;
    QBuffer buffer(&picture);
    window.grab().scaled(thumbnailSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).save(&buffer, "JPG");
    m_thumbnail = base64Lines(picture);
}

bool CLMStudyView::Apply(lm::MainWindow& window, QStringList& problems) const
{
    const lm::ManyWindows opening;
    if (!window.documents().closeAll())
        return false;
    // Until docked windows have their places, they stand below each other, and would make this one higher.
    window.layout()->setSizeConstraint(QLayout::SetNoConstraint);
    CLMTabClientWnd& tabs = window.tabs();
    tabs.SetHorizSplit(m_horizsplit);

    std::vector<CLMStudyViewEntry> entries = m_documents;
    std::ranges::stable_sort(entries, {}, [](const CLMStudyViewEntry& entry) {
        return std::tuple(entry.m_cWorkSpaceInfo.m_lWorkspaceIndex, entry.m_cWorkSpaceInfo.m_lWorkspaceTabIndex);
    });
    const QDate day = m_day ? QDate::fromJulianDay(m_day) : QDate::currentDate();
    const bool isSavedByName = m_strEntryName != CLMStudyView().m_strEntryName;
    for (CLMStudyViewEntry& entry : entries) {
        followNewPrinting(entry);
        if (!hasReadingPlace(entry))
            entry.m_strReadingPlace.clear();
        if (day != QDate::currentDate() && isLeftForToday(entry, day, isSavedByName))
            entry.m_strURL = entry.m_strReadingPlace = {}; // it opens at today's
    }
    int group = -1;
    std::vector<Opened> opened;
    std::vector<const CLMDocBase*> written;
    for (CLMStudyViewEntry& entry : entries) {
        QString problem;
        CLMDocBase* const document = open(window, entry, problem);
        if (!document) {
            if (!std::exchange(entry.m_bMissing, true))
                problems.append(problem);
            window.documents().missing.push_back(entry);
            continue;
        }
        const int wanted = entry.m_cWorkSpaceInfo.m_lWorkspaceIndex;
        if (group >= 0 && wanted > group)
            tabs.MoveToNewWorkspace(document->GetMainView(), tabs.GetWorkspaceCount());
        group = std::max(group, wanted);
        restore(window, *document, entry);
        opened.emplace_back(document, entry.m_cWorkSpaceInfo);
        auto* const view = entry.m_bInNotes ? FindDocView<CLMLanternistView>(document) : nullptr;
        if (!view)
            continue;
        written.push_back(document);
        view->GoOnInNotes();
    }
    problems.removeDuplicates(); // several windows may have shown one book
    showFrontTabs(window, opened);
    Arrange(window);
    recallOrder(window, opened);
    if (const CLMDocBase* const active = window.documents().active();
        std::ranges::find(written, active) != written.end())
        FindDocView<CLMLanternistView>(active)->GoOnInNotes(); // now that the detached ones are there, too
    window.layout()->setSizeConstraint(QLayout::SetDefaultConstraint);
    lm::SlippedKeys::findText();
    LM::services().m_history->Clear();
    return true;
}

/// Not all come back, as a search that found nothing, and those behind them move up. For one that was in front, the tab
/// that takes its place is.
void CLMStudyView::showFrontTabs(lm::MainWindow& window, const std::vector<Opened>& opened) const
{
    std::vector<int> fronts;
    int active = 0;
    for (int group = 0; group < int(m_fronttabs.size()); ++group) {
        const CLMDocBase* front = nullptr;
        int least = INT_MAX;
        for (const auto& [document, place] : opened) {
            const int distance = std::abs(place.m_lWorkspaceTabIndex - m_fronttabs[group]);
            if (place.m_lWorkspaceIndex != group || distance > least)
                continue;
            front = document;
            least = distance;
        }
        if (!front)
            continue;
        if (group <= m_activegroup)
            active = int(fronts.size());
        fronts.push_back(window.tabs().GetTabPosition(front->GetMainView()).m_lWorkspaceTabIndex);
    }
    window.tabs().SetFrontTabs(fronts, active);
    if (CLMDocBase* const document = window.documentOf(window.tabs().GetCurrentTab()))
        window.documents().activate(document);
}

/// Who closes a window is back in the one before it, though they have been opened in another order, and a place that he
/// types is for the Bible in which he was last.
void CLMStudyView::recallOrder(lm::MainWindow& window, const std::vector<Opened>& opened) const
{
    lm::Documents& documents = window.documents();
    CLMDocBase* const active = documents.active();
    const QSignalBlocker quiet(documents); // all stays as it is on the screen
    for (const CLMStudyViewEntry& entry : m_documents) {
        const auto document = std::ranges::find_if(opened, [&](const Opened& one) {
            return one.second == entry.m_cWorkSpaceInfo && window.dockId(one.first) == entry.m_nDockId;
        });
        if (document != opened.end())
            documents.activate(document->first);
    }
    if (active)
        documents.activate(active);
}

void CLMStudyView::Arrange(lm::MainWindow& window) const
{
    window.LoadDockingLayout(m_layout);
    window.tabs().SetWorkspaceSizes(m_wspaceheights);
}

QPixmap CLMStudyView::GetThumbnail() const
{
    QPixmap picture;
    picture.loadFromData(QByteArray::fromBase64(QByteArray::fromStdString(m_thumbnail)));
    return picture;
}
