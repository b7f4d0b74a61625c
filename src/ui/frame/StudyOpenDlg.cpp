/*
 * Lists the stored study views, shows the contents and picture of the selected one, and opens or
 * removes it. Each row carries the entry name of its view as data. A change of the selection leads
 * from there to ShowSelection, which loads the view into m_view, and m_view feeds the right half
 * of the dialog, the buttons and GetStudyView(). Names may repeat, so the entry name alone tells
 * two views apart. After a removal the list is read from the archive again.
 */
#include "frame/StudyOpenDlg.h"

#include "base/TextOrder.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/ReportTable.h"
#include "kit/TaskDialog.h"
#include "shell/MainWindow.h"

#include <QDateTime>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRandomGenerator>
#include <QShortcut>

using namespace lm;

namespace
{

constexpr int helpTopic = 338;
constexpr QSize pictureSize{320, 240};

} // namespace

std::vector<std::string> lm::studyViewEntries()
{
    return FindUserArchiveEntries(
        MakeUserArchiveName(CLMAppPaths::GetStudyViewFolder(), QStringLiteral("*.studyview")));
}

// Starts at a random number below 0x8000 and counts up until no entry has the name. 0x1A2B gives
// "00001A2B.studyview" and, if that is taken, "00001A2C.studyview". Nothing is reserved: the name
// is free until somebody stores under it.
std::string lm::newStudyViewEntry()
{
    for (quint32 number = QRandomGenerator::global()->bounded(0x8000);; ++number) {
        const std::string name =
            MakeUserArchiveName(CLMAppPaths::GetStudyViewFolder(),
                                QStringLiteral("%1.studyview").arg(QString::number(number, 16).toUpper(), 8, u'0'));
        if (!FindUserArchiveEntry(name))
            return name;
    }
}

CLMStudyOpenDlg::CLMStudyOpenDlg(MainWindow& window)
    : CLMVistaDialog(&window)
    , m_window(window)
    , m_names(new ReportTable({tr("Name"), tr("Modification Date")}))
    , m_contents(new ReportTable({tr("Document")}))
    , m_picture(new QLabel)
    , m_remove(new QPushButton(tr("Remove")))
{
    setWindowTitle(tr("Open Study View"));
    SetMainInstruction(tr("Select the study view to open"));
    SetMainIcon(QStringLiteral("studyview-open"));
    setHelpTopic(helpTopic);

    m_names->setEmptyText(tr("None has been saved yet."));
    m_names->setSelectionMode(QAbstractItemView::SingleSelection);
    m_contents->setSelectionMode(QAbstractItemView::NoSelection);
    m_names->setAccessibleName(tr("Study views"));
    m_contents->setAccessibleName(tr("Documents"));
    m_picture->setFixedSize(pictureSize);
    m_picture->setFrameShape(QFrame::StyledPanel);
    constexpr int lettersOfRow = 45; // names have room beside their date
    // The wider of the two counts: the width of the picture, or 45 average letters of the font in
    // use.
    m_names->setMinimumWidth(std::max(pictureSize.width(), m_names->fontMetrics().averageCharWidth() * lettersOfRow));
    m_contents->setMinimumWidth(pictureSize.width());
    auto* const content = new QGridLayout;
    content->addWidget(new QLabel(tr("Study view name:")), 0, 0);
    // Spans two rows, so that the list stands beside both the picture and the contents below it.
    content->addWidget(m_names, 1, 0, 2, 1);
    content->addWidget(m_remove, 3, 0, Qt::AlignLeft);
    content->addWidget(m_picture, 1, 1);
    content->addWidget(m_contents, 2, 1);
    content->setColumnStretch(0, 1);
    body()->addLayout(content);

    m_open = addButton(tr("Open"), QDialog::Accepted);
    m_open->setDefault(true);
    addButton(tr("Cancel"), QDialog::Rejected);
    connect(m_remove, &QPushButton::clicked, this, &CLMStudyOpenDlg::RemoveSelected);
    // Works while the list has the keyboard. A shortcut doesn't know that the Remove button is
    // disabled, so it asks for m_view itself. The button removes without a question.
    connect(new QShortcut(QKeySequence::Delete, m_names, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { // the key may have been meant for what was typed
                if (m_view && isLossWanted(this, tr("This can't be undone."),
                                           tr("Remove study view \"%1\"?").arg(QString::fromStdString(m_view->m_name))))
                    RemoveSelected();
            });

    // Filled before the signal is connected, so that no row is loaded and drawn while the list is
    // still growing.
    FillStudyViewList();
    connect(m_names->selectionModel(), &QItemSelectionModel::selectionChanged, this, &CLMStudyOpenDlg::ShowSelection);
    connect(m_names, &ReportTable::activated, this, &QDialog::accept);
    const QAbstractItemModel& rows = *m_names->model();
    // Looks at the first row alone. If that is the view of the windows open now and there is
    // another, the index becomes 1, otherwise 0.
    const bool isOpenNow =
        ReportTable::dataOf(rows.index(0, 0)).toString().toStdString() == CLMStudyView().m_strEntryName;
    m_names->setCurrentIndex(rows.index(isOpenNow && rows.rowCount() > 1, 0)); // Enter opens another one
    // An empty list has no selection that could change, so this call is what disables the buttons
    // then.
    ShowSelection();
    m_names->setFocus();
}

void CLMStudyOpenDlg::FillStudyViewList()
{
    struct Saved {
        QString name;
        QDateTime time;
        std::string entry;
    };
    std::vector<Saved> views;
    for (const std::string& entry : studyViewEntries()) {
        CLMStudyView view(entry, {});
        const auto info = GetUserArchiveEntryInfo(entry);
        // An entry that can't be loaded gets no row. One without archive information still gets
        // one, with the time 0, which places it last among views of the same name.
        if (view.Load())
            views.push_back(
                {QString::fromStdString(view.m_name), QDateTime::fromSecsSinceEpoch(info ? info->time : 0), entry});
    }
    // Several may have one name. Who types it means what he saved last.
    std::ranges::sort(views, [](const Saved& one, const Saved& other) {
        // Two views called "Morning", saved at eight and at nine, have the order 0, and the one of
        // nine comes first.
        const int order = textOrder().compare(one.name, other.name);
        return order < 0 || (order == 0 && one.time > other.time);
    });
    m_names->clear();
    for (const auto& [name, time, entry] : views)
        m_names->addRow({name, time}, QString::fromStdString(entry));
}

// Brings m_view, the buttons, the contents and the picture into line with the current row. Without
// a row the entry name is empty, m_view stays empty and both buttons are disabled.
void CLMStudyOpenDlg::ShowSelection()
{
    const std::string entry = m_names->currentData().toString().toStdString();
    m_view.reset();
    if (!entry.empty())
        m_view.emplace(entry, "").Load();
    // The windows may have changed since this entry was stored, so contents and picture are taken
    // from them afresh.
    if (entry == CLMStudyView().m_strEntryName) { // what is open now
        m_view->Capture(m_window);
        m_view->CaptureThumbnail(m_window);
    }
    m_open->setEnabled(m_view.has_value());
    m_remove->setEnabled(m_view.has_value());

    m_contents->clear();
    m_picture->clear();
    if (!m_view)
        return;
    for (const CLMStudyViewEntry& document : m_view->m_documents)
        m_contents->addRow({QString::fromStdString(document.m_strDesc)});
    QPixmap picture = m_view->GetThumbnail();
    // With a ratio of 2, a picture 320 pixels wide would be drawn 160 units wide; with 1 each
    // pixel counts as one unit.
    picture.setDevicePixelRatio(1);
    m_picture->setPixmap(picture);
    // Without a thumbnail the label goes too, or its empty frame would remain.
    m_picture->setVisible(!picture.isNull());
}

void CLMStudyOpenDlg::RemoveSelected()
{
    if (!m_view)
        return;
    // A view may have a companion entry, named after it with ".layout" at the end. The two go
    // together.
    RemoveUserArchiveEntry(m_view->m_strEntryName);
    RemoveUserArchiveEntry(m_view->m_strEntryName + ".layout");
    // Taken before the list is made anew, which forgets the current row. If the last of three rows
    // goes, min(2, 1) selects row 1. If the only row goes, the index is -1, which is invalid and
    // selects nothing.
    const int row = m_names->currentIndex().row();
    FillStudyViewList();
    m_names->setCurrentIndex(m_names->model()->index(std::min(row, m_names->model()->rowCount() - 1), 0));
    m_names->setFocus();
    // Makes m_view follow the new row even if the selection reports no change; otherwise it could
    // still hold the view just removed.
    ShowSelection();
}
