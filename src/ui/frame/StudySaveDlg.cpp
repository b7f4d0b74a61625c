/*
 * Captures the open windows when the dialog is made, lists their documents, and completes the view
 * with a name and a picture on Save. Nothing is written to the archive here: the caller fetches
 * the view with GetStudyView() and stores it.
 */
#include "frame/StudySaveDlg.h"

#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "frame/StudyOpenDlg.h"
#include "kit/ReportTable.h"
#include "kit/TaskDialog.h"
#include "shell/MainWindow.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

using namespace lm;

namespace
{

constexpr int helpTopic = 339;

// Loads one stored view after another until a name fits. The comparison is exact, so "morning" and
// "Morning" are different names, and entries that can't be loaded don't count.
bool StudyViewNameExists(const std::string& name)
{
    return std::ranges::any_of(studyViewEntries(), [&](const std::string& entry) {
        CLMStudyView view(entry, {});
        return view.Load() && view.m_name == name;
    });
}

} // namespace

CLMStudySaveDlg::CLMStudySaveDlg(MainWindow& window)
    : CLMVistaDialog(&window)
    , m_window(window)
    , m_name(new QLineEdit(tr("New Study View")))
    , m_view(newStudyViewEntry(), {})
{
    setWindowTitle(tr("Save Study View"));
    SetMainInstruction(tr("Save the open windows as a study view"));
    SetMainIcon(QStringLiteral("studyview-save"));
    setHelpTopic(helpTopic);
    m_view.Capture(window);

    auto* const contents = new ReportTable({tr("Document")});
    contents->setSelectionMode(QAbstractItemView::NoSelection);
    for (const CLMStudyViewEntry& document : m_view.m_documents)
        contents->addRow({QString::fromStdString(document.m_strDesc)});
    form()->addRow(tr("New study view &name:"), m_name);
    form()->addRow(tr("Study view contents:"), contents);

    QPushButton* const save = addButton(tr("Save"), Accepted);
    save->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    needText(save, m_name);
    m_name->selectAll();
    m_name->setFocus();
}

void CLMStudySaveDlg::accept()
{
    // "  Morning   psalms " becomes "Morning psalms". The same form is compared, shown in the
    // question and kept in the view.
    const QString name = m_name->text().simplified();
    m_view.m_name = name.toStdString();
    const QString question = tr("A study view with the name \"%1\" already exists\n"
                                "It stays as it is; the list of study views tells the two apart by their dates. "
                                "Are you sure you want to save the study view with this name?");
    // Any answer but Yes returns before the base class accepts, so the dialog stays open for
    // another name. After a Yes both views exist, since this one has had an entry name of its own
    // from the start.
    if (StudyViewNameExists(m_view.m_name) &&
        ShowAppTaskDialogWithContent(this, QStringLiteral("ConfirmSaveStudyview"), question.arg(name)) != idYes)
        return;
    m_view.CaptureThumbnail(m_window); // takes a while, in which the name would be typed into nothing
    CLMVistaDialog::accept();
}
