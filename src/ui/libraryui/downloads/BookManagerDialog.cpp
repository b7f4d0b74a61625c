/*
 * Lists the books that can be downloaded, by type, and fetches and installs those that are ticked.
 * ReloadBookList reads the list into m_library and fills the types; choosing a type makes
 * FillBookList show its books. Rows and m_checked both name a book by its index in
 * m_library.GetBooks(), so ticks outlast sorting and a change of type, but not a new list.
 * DownloadAndInstall fetches the packages into a temporary folder, hands them to InstallAll and
 * reports on each.
 */
#include "libraryui/downloads/BookManagerDialog.h"

#include "base/SafeFile.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ProgressWnd.h"
#include "kit/ReportTable.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Tree.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "volinstall/Volinstall.h"

#include <QHeaderView>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QSplitter>
#include <QStandardItemModel>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QVBoxLayout>

using namespace lm;

namespace
{

constexpr int updateResult = 100; ///< of a button that doesn't end the dialog

constexpr int orderRole = Qt::UserRole + 1; ///< of what rows are sorted by

/// "900 KB" is less than "2.5 MB".
double sizeOf(QString text)
{
    static const QRegularExpression numberAndUnit(QStringLiteral("^([\\d.]+)\\s*([KMG]?)"),
                                                  QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch parts = numberAndUnit.match(text.remove(u',').trimmed());
    double size = parts.captured(1).toDouble();
    for (qsizetype unit = QStringLiteral("_KMG").indexOf(parts.captured(2).toUpper()); unit > 0; --unit)
        size *= 1024;
    return size;
}

/// How it went, and what went wrong.
QString describe(CLMDownloadResult::State state, const QString& problem)
{
    const QString reason = problem.isEmpty() ? QString() : ": " + problem;
    switch (state) {
    case CLMDownloadResult::completed:
        return CLMBookManagerDialog::tr(" - completed, ") +
               (problem.isEmpty() ? CLMBookManagerDialog::tr("installed")
                                  : CLMBookManagerDialog::tr("failed to install") + reason);
    case CLMDownloadResult::canceled:
        return CLMBookManagerDialog::tr(" - canceled");
    case CLMDownloadResult::failed:
        return CLMBookManagerDialog::tr(" - failed") + reason;
    default:
        return CLMBookManagerDialog::tr(" - not started");
    }
}

} // namespace

// m_rows is taken from m_books, and members are initialized in the order of their declaration, so
// m_books must be declared first.
CLMBookManagerDialog::CLMBookManagerDialog(QWidget* parent, LM::CLMGlobalObjects& services)
    : CLMVistaDialog(parent)
    , m_services(services)
    , m_types(new Tree)
    , m_books(new ReportTable({tr("Title"), tr("Size"), tr("ID")}))
    , m_rows(qobject_cast<QStandardItemModel*>(m_books->model()))
    , m_description(new QTextBrowser)
{
    setWindowTitle(tr("Download Books"));
    SetMainInstruction(tr("Choose the books that you want"));
    SetMainIcon(QStringLiteral("download"));
    // The handler for ticks that is connected here uses m_downloadButton, which is made only
    // afterwards. No row may be added or changed before that.
    MakePanes();
    m_downloadButton = addButton(tr("&Download Book(s)"), Accepted);
    m_downloadButton->setDefault(true);
    m_downloadButton->setEnabled(false);
    addButton(tr("&Update List"), updateResult);
    addButton(tr("Close"), Rejected);
    setHelpTopic(519);
}

void CLMBookManagerDialog::MakePanes()
{
    m_types->setHeaderHidden(true);
    m_books->setSelectionMode(QAbstractItemView::SingleSelection);
    // Sorted by the text shown, "900 KB" would come after "2.5 MB"; FillBookList gives each cell a
    // value to compare under this role.
    m_rows->setSortRole(orderRole);
    m_books->sortByColumn(0, Qt::AscendingOrder);
    m_books->header()->setStretchLastSection(false);
    m_books->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_books->setContextMenuPolicy(Qt::CustomContextMenu);
    m_description->setOpenLinks(false);

    auto* const right = new QSplitter(Qt::Vertical);
    right->addWidget(m_books);
    right->addWidget(m_description);
    right->setSizes({300, 120});
    auto* const panes = new QSplitter;
    panes->addWidget(m_types);
    panes->addWidget(right);
    panes->setSizes({200, 560});
    panes->setMinimumSize(760, 420);
    body()->addWidget(panes, 1);

    connect(m_types, &QTreeWidget::currentItemChanged, this, &CLMBookManagerDialog::FillBookList);
    connect(m_books->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &CLMBookManagerDialog::ShowDescription);
    connect(m_books, &QWidget::customContextMenuRequested, this, &CLMBookManagerDialog::ShowListMenu);
    // Every change of an item arrives here, also those that FillBookList makes, and they must not
    // be taken for ticks of the user. Only the first column has a check box.
    connect(m_rows, &QStandardItemModel::itemChanged, this, [this](const QStandardItem* item) {
        const int book = item->data(Qt::UserRole).toInt();
        if (m_isFilling || item->column() != 0)
            return;
        if (item->checkState() == Qt::Checked)
            m_checked.insert(book);
        else
            m_checked.erase(book);
        m_downloadButton->setEnabled(!m_checked.empty());
    });
}

// The update button ends here like the others, but its result isn't passed on, so the dialog stays
// open.
void CLMBookManagerDialog::done(int result)
{
    if (result == updateResult)
        OnUpdateBookList();
    else
        CLMVistaDialog::done(result);
}

// --- the list

bool CLMBookManagerDialog::ReloadBookList()
{
    const CLMAppPaths& paths = m_services.m_paths;
    if (!m_library.LoadBookList(paths.GetDownloadLibraryFile(), paths.GetDownloadVersionFile())) {
        ShowMessageTaskDialog(parentWidget(),
                              tr("Failed to load download books list file. Whoever offers books for download gives you "
                                 "one that tells where they are; it belongs here: %1")
                                  .arg(paths.GetDownloadVersionFile()),
                              tr("Error loading book list"), OkButton, lm::TaskIcon::warning);
        return false;
    }
    // The ticks are indexes into the former list and would mean other books in the new one.
    m_checked.clear();
    m_downloadButton->setEnabled(false);
    m_types->clear();
    // This item carries no type, which FillBookList takes as all books.
    QTreeWidgetItem* const all = m_types->addItem(nullptr, tr("Downloadable Books"), TreeIcon::folder);
    for (const QString& type : m_library.GetTypes())
        m_types->addItem(all, type, TreeIcon::folder, type);
    all->setExpanded(true);
    // Making it current sends currentItemChanged, and that fills the list of books.
    m_types->setCurrentItem(all);
    return true;
}

// Builds the rows anew for the chosen type, or for all books if no type is chosen. It takes the
// ticks from m_checked and never changes them, so it also serves to show ticks that were removed
// elsewhere.
void CLMBookManagerDialog::FillBookList()
{
    m_isFilling = true;
    // Each new row must stay the last one until its cells are complete, because it is found by
    // rowCount() - 1. Switching sorting on again below sorts them all at once.
    m_books->setSortingEnabled(false);
    m_books->clear();
    m_description->clear();
    const QTreeWidgetItem* const chosen = m_types->currentItem();
    const QVariant type = chosen ? Tree::dataOf(chosen) : QVariant();
    const CLMDownloadLibrary::Books& books = m_library.GetBooks();
    m_description->setPlaceholderText(books.empty() ? tr("\"Update List\" fetches the list of books.") : QString());
    for (int i = 0; i < int(books.size()); ++i) {
        if (type.isValid() && books[i].type != type.toString())
            continue;
        const quint32 id = books[i].bookId;
        m_books->addRow({books[i].title, books[i].size, id}, i, treeIcon(TreeIcon::book));
        const int row = m_rows->rowCount() - 1;
        // In the order of the columns. The ID goes in as a number, so that 9 comes before 10.
        const QVariantList order{books[i].title, sizeOf(books[i].size), id};
        for (int column = 0; column < order.size(); ++column)
            m_rows->item(row, column)->setData(order[column], orderRole);
        QStandardItem* const item = m_rows->item(row);
        item->setCheckable(true);
        item->setCheckState(m_checked.contains(i) ? Qt::Checked : Qt::Unchecked);
    }
    m_books->setSortingEnabled(true);
    // Only now, since setting the values and check states above sends itemChanged each time.
    m_isFilling = false;
}

void CLMBookManagerDialog::ShowDescription(const QModelIndex& row)
{
    // The index comes from the row's own data, as the row number changes with sorting.
    m_description->setPlainText(row.isValid() ? m_library.GetBooks()[ReportTable::dataOf(row).toInt()].abstract
                                              : QString());
    lm::sayAtPause(m_description->toPlainText());
}

// Reaches only the rows shown, so ticks on books of other types stay. Each change goes through the
// itemChanged handler, which updates m_checked and the download button.
void CLMBookManagerDialog::CheckAll(bool checked)
{
    for (int row = 0; row < m_rows->rowCount(); ++row)
        m_rows->item(row)->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
}

void CLMBookManagerDialog::ShowListMenu(const QPoint& position)
{
    if (!m_rows->rowCount())
        return;
    QMenu menu;
    menu.addAction(tr("Download..."), this, &CLMBookManagerDialog::DownloadAndInstall)->setEnabled(!m_checked.empty());
    menu.addAction(tr("Select All"), this, [this] { CheckAll(true); });
    menu.addAction(tr("Clear All"), this, [this] { CheckAll(false); });
    // The position of a context menu in a scroll area counts from its viewport; mapped from
    // m_books itself, the menu would be off by the height of the header.
    menu.exec(m_books->viewport()->mapToGlobal(position));
}

// Replaces the stored list only after the new one has been fetched into a temporary folder and
// read successfully. Until then the old file and the books shown stay as they are. Success drops
// all ticks, because ReloadBookList starts afresh.
void CLMBookManagerDialog::OnUpdateBookList()
{
    const CLMAppPaths& paths = m_services.m_paths;
    // The address of the server comes from this file, so it is read before GetPrimaryUrl is asked.
    if (!m_library.LoadVersionFile(paths.GetDownloadVersionFile())) {
        ShowMessageTaskDialog(this, tr("Update download library database failed. DownloadVersion.xml not found!"),
                              tr("Update failed"), CloseButton, lm::TaskIcon::warning);
        return;
    }
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("list.xml"));
    const QString name = CLMSettings::Instance()->m_downloadlibraryfile;
    // One request, hence one result to take.
    const CLMDownloadResult result =
        DownloadFiles(this, tr("Download book list update"), {{m_library.GetPrimaryUrl() + name, file, name}}).front();
    if (result.state == CLMDownloadResult::canceled)
        return;
    QString problem = result.problem;
    CLMDownloadLibrary news;
    // A download can succeed and still bring something else, such as an error page. It is tried in
    // a library of its own, so that m_library and the indexes in the rows keep fitting together.
    if (problem.isEmpty() && (!news.LoadBookList(file, paths.GetDownloadVersionFile()) || news.GetBooks().empty()))
        problem = tr("What the server sends is no list of books.");
    try {
        if (problem.isEmpty())
            writeFile(paths.GetDownloadLibraryFile(), readFile(file));
    } catch (const FileError& error) {
        problem = QString::fromUtf8(error.what());
    }
    // Reads back the file just written, so the dialog shows what the next start will load.
    if (problem.isEmpty())
        ReloadBookList();
    else
        ShowMessageTaskDialog(
            this, tr("Download library database failed. Failed to update download book list") + "\n" + problem,
            tr("Download failed"), CloseButton, lm::TaskIcon::warning);
}

// --- the books

void CLMBookManagerDialog::DownloadAndInstall()
{
    if (m_checked.empty())
        return;
    // Nobody else can put a file of that name there, and nothing is left of the packages.
    const QTemporaryDir folder;
    std::vector<CLMDownloadRequest> requests;
    for (const int index : m_checked) {
        const CLMDownloadBookInfo& book = m_library.GetBooks()[index];
        requests.push_back(
            {m_library.GetBookUrl(book), folder.filePath(CLMDownloadLibrary::GetBookFileName(book)), book.title});
    }
    // A copy in the same order as the requests, so that results[i] belongs to books[i]. It must be
    // a copy, since InstallAll erases from m_checked on the way.
    const std::vector<int> books(m_checked.begin(), m_checked.end());
    const std::vector<CLMDownloadResult> results = DownloadFiles(this, tr("Download"), std::move(requests));

    const QStringList report = InstallAll(results, books);
    // InstallAll changes m_checked without touching the rows. While they are filled the handler
    // does nothing, so the button has to be set here as well.
    FillBookList();
    m_downloadButton->setEnabled(!m_checked.empty());
    // What is still ticked is what wasn't installed: of five books with three installed, the title
    // says 2 of 5.
    const QString title =
        m_checked.empty() ? tr("Download Results")
                          : tr("Download Results: %1 of %2 not installed").arg(m_checked.size()).arg(results.size());
    ShowMessageTaskDialog(this, report.join(u'\n'), title, OkButton, lm::TaskIcon::information);
}

/// Those that are in the library then are no longer ticked. The answer has a line for each, the others first.
QStringList CLMBookManagerDialog::InstallAll(const std::vector<CLMDownloadResult>& results,
                                             const std::vector<int>& books)
{
    CProgressWnd progress(this, tr("Installing books"), false);
    progress.SetRange(0, int(results.size()));
    QStringList installed, others;
    for (std::size_t i = 0; i < results.size(); ++i) {
        const bool isThere = results[i].state == CLMDownloadResult::completed;
        progress.SetText(results[i].name);
        progress.Advance();
        // If no package has arrived, there is nothing to install and no call for the window.
        if (isThere)
            progress.Show();
        progress.PeekAndPump();
        // Either the installer's problem or the download's own. Only a package that arrived and
        // installed without any problem loses its tick; the others stay ticked for another try.
        const QString problem = isThere ? Install(results[i].file) : results[i].problem;
        const bool isInstalled = isThere && problem.isEmpty();
        if (isInstalled)
            m_checked.erase(books[i]);
        (isInstalled ? installed : others) += results[i].name + describe(results[i].state, problem);
    }
    return others + installed;
}

/// The answer is why it isn't in the library now, or empty.
QString CLMBookManagerDialog::Install(const QString& package) const
{
    LMVolinstall::CLMVolinstall installer(*m_services.m_library, *m_services.m_bookFactory,
                                          m_services.m_paths.GetBooksFolder());
    const LMVolinstall::Installed installed = installer.InstallBook(package);
    // A package may hold several books. Those that got in are announced even if there were
    // problems with others, though any problem still counts the package as not installed.
    for (const LMLibrary::_sBook& book : installed.books)
        ShowNewPrinting(book.BOOKID);
    if (!installed.problems.isEmpty())
        return installed.problems.join(u' ').replace(package, QFileInfo(package).fileName());
    // Without problems and without books the package would otherwise pass as installed.
    return installed.books.empty() ? tr("There is no book in it.") : QString();
}
