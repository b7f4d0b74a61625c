/*
 * Pages write straight into the one live settings object; the dialogs here let the open windows
 * follow and undo it all on Cancel. A page emits changing() before it writes and changed() after
 * it. SettingsUndo uses the first to carry what others have changed into its own record, the
 * second to note where the page has left the settings. showChanges() compares m_shown with the
 * live settings, so documents reload just for what they are made of. The full dialog calls it
 * through a short timer, the single page at once.
 */
#include "studytools/SettingsDialog.h"

#include "base/RecordChanges.h"
#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "kit/Theme.h"
#include "kit/Tree.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "studytools/BooksPages.h"
#include "studytools/CopyPage.h"
#include "studytools/DisplayPages.h"
#include "studytools/LinksPage.h"
#include "studytools/StudyTools.h"
#include "studytools/WebPages.h"
#include "web/HtmlView.h"

#include <QListWidget>
#include <QScrollArea>
#include <QStackedWidget>

using namespace lm;

namespace
{

/// Numbers that change quickly, as under a held arrow key, load the open pages once.
constexpr int patience = 200;

/// What open documents are made of. All else is a matter of style, or of what the reader does next.
auto contentsOf(const CLMSettings& settings)
{
    return std::tuple(settings.m_masterBible.m_value, settings.m_rssrefreshtime.m_value, settings.m_rsslivetime.m_value,
                      settings.m_mapservice.m_value, settings.m_mapsearch.m_value);
}

/// Shows what has changed since these settings were shown, and keeps them up to date.
void showChanges(CLMSettings& shown)
{
    ShowChangedSettings();
    // The swap makes the next call compare with what is shown now: a refresh time that goes from
    // 60 to 15 reloads the documents once, and a further call without a change finds both records
    // equal.
    const CLMSettings before = std::exchange(shown, *CLMSettings::Instance());
    if (contentsOf(before) != contentsOf(shown))
        RefreshAllDocumentViews();
}

} // namespace

void ShowChangedSettings()
{
    applyTheme(themeOf(CLMSettings::Instance()->m_ribbontheme));
    showTreeLook();
    CLMHtmlView::ShowNewStyles();
    if (MainWindow* const window = MainWindow::get())
        window->RefreshWebServices();
    emit LM::services().m_events->libraryChanged(); // other books may be the default ones
}

SettingsUndo::SettingsUndo(const QDialog& dialog)
{
    // OK and Cancel both end in finished(), so the destructor takes back only what a dialog leaves
    // that is destroyed while still open.
    connect(&dialog, &QDialog::finished, this, [this] { m_isAnswered = true; });
}

SettingsUndo::~SettingsUndo()
{
    if (!m_isAnswered)
        takeBack();
}

void SettingsUndo::follow(SettingsPage* page)
{
    // What differs from m_known just before a page writes came from elsewhere and goes into
    // m_without, too. If a page sets A from 1 to 2 and somebody else then changes B, Cancel brings
    // back A = 1 and leaves B alone.
    connect(page, &SettingsPage::changing, this, [this] { takeChanges(m_without, m_known, *CLMSettings::Instance()); });
    connect(page, &SettingsPage::changed, this, &SettingsUndo::begin);
}

void SettingsUndo::takeBack()
{
    // Others may have changed something since the last page did. The live object is assigned to,
    // not replaced, because the fields of the pages hold references into it.
    takeChanges(m_without, m_known, *CLMSettings::Instance());
    *CLMSettings::Instance() = m_without;
}

CLMSettingsDialog::CLMSettingsDialog(QWidget* parent, Page first)
    : CLMVistaDialog(parent)
    , m_shown(*CLMSettings::Instance())
    , m_names(new QListWidget)
    , m_pages(new QStackedWidget)
{
    setWindowTitle(tr("Preferences"));
    m_names->setIconSize({look::smallIcon, look::smallIcon});
    m_names->setFixedWidth(190);
    m_names->setAccessibleName(tr("Pages"));
    auto* const both = new QHBoxLayout;
    both->addWidget(m_names);
    both->addWidget(m_pages, 1);
    body()->addLayout(both, 1);
    addOkCancel();
    setHelpTopic(195);

    // In the order of `Page`.
    addPage(new CLMSettingsDialogDefaultBooks);
    addPage(new ShownBooksPage);
    addPage(new CLMAppearanceDialog);
    addPage(new CLMDocColorsDialog);
    addPage(new CLMSettingsDialogLinks);
    addPage(new CLMEnhancedDlg);
    addPage(new CLMWebSettingsDialog);
    addPage(new CLMSettingsDialogRSS);
    addPage(new CLMSettingsDialogSmarttags);

    // Until here m_known is a default record. Were a page to emit changing() earlier, its settings
    // would be compared with the defaults.
    m_undo.begin();
    m_apply.setSingleShot(true);
    m_apply.setInterval(patience);
    connect(&m_apply, &QTimer::timeout, this, [this] { showChanges(m_shown); });
    connect(m_names, &QListWidget::currentRowChanged, m_pages, &QStackedWidget::setCurrentIndex);
    // A click below the names leaves the page, and so its mark.
    connect(m_names, &QListWidget::itemSelectionChanged, this,
            [this] { m_names->setCurrentRow(m_names->currentRow()); });
    // `first` serves as a row: copyPage is 5, and CLMEnhancedDlg is the sixth page added. The
    // stack follows because it is connected already.
    m_names->setCurrentRow(first);
    m_names->setFocus();
    resize(780, 660);
}

void CLMSettingsDialog::addPage(SettingsPage* page)
{
    m_names->addItem(new QListWidgetItem(icon(page->iconName()), page->title()));
    auto* const scroller = new QScrollArea;
    scroller->setWidgetResizable(true);
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setWidget(page);
    // This has to come after setWidget(), which turns the filling on.
    for (QWidget* const part : {scroller->viewport(), static_cast<QWidget*>(page)})
        part->setAutoFillBackground(false); // the dialog's shows
    m_pages->addWidget(scroller);
    // Lists as high as their rows leave it to the page to show the one that has the keys.
    for (auto* const list : page->findChildren<QAbstractItemView*>())
        connect(list->selectionModel(), &QItemSelectionModel::currentChanged, scroller, [=](const QModelIndex& row) {
            if (!list->hasFocus() || list->isWindow() || list->window() != page->window())
                return;
            const QPoint place = list->viewport()->mapTo(page, list->visualRect(row).center());
            scroller->ensureVisible(place.x(), place.y(), 0);
        });
    m_undo.follow(page);
    // Changes at 0, 50 and 100 ms restart the timer, so the windows follow once, at 300 ms.
    connect(page, &SettingsPage::changed, &m_apply, QOverload<>::of(&QTimer::start));
}

void CLMSettingsDialog::reject()
{
    // Stopped first, so that done() doesn't find it running and tell the windows a second time.
    m_apply.stop();
    m_undo.takeBack();
    showChanges(m_shown);
    CLMVistaDialog::reject();
}

void CLMSettingsDialog::done(int result)
{
    // After an OK within 200 ms of the last change, the windows haven't been told of it yet.
    if (m_apply.isActive()) {
        m_apply.stop();
        showChanges(m_shown);
    }
    CLMVistaDialog::done(result);
}

CLMSingleCategorySettingsDlg::CLMSingleCategorySettingsDlg(QWidget* parent, const QString& title, SettingsPage* page)
    : CLMVistaDialog(parent)
    , m_shown(*CLMSettings::Instance())
{
    setWindowTitle(title);
    SetMainInstruction(title);
    SetMainIcon(QString::fromLatin1(page->iconName()));
    page->layout()->setContentsMargins({});
    body()->addWidget(page, 1);
    addOkCancel();
    m_undo.follow(page);
    m_undo.begin();
    connect(page, &SettingsPage::changed, this, [this] { showChanges(m_shown); });
}

void CLMSingleCategorySettingsDlg::reject()
{
    m_undo.takeBack();
    showChanges(m_shown);
    CLMVistaDialog::reject();
}
