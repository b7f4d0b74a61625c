/*
 * Adds the import commands to the main window and starts imports, either through a dialog in which
 * the reader chooses or directly from a named file. The dialogs that he asks for get their folders
 * from `placesToOffer`, while the unasked offer makes a stricter choice of its own. Direct imports
 * go through `import`, which passes on whether all came.
 */
#include "migration/Migration.h"

#include "core/AppPaths.h"
#include "kit/Icons.h"
#include "migration/Import.h"
#include "migration/ImportDialog.h"
#include "migration/ImportReport.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "userdata/UserDataBackup.h"

#include <QFileInfo>

#include <unistd.h>

using Part = CLMImportDialog::Part;

namespace
{

// Returns while the dialog is still open. It deletes itself when closed, so a caller must not use
// the plain pointer after that.
QDialog* showDialog(QWidget* parent, int parts, const std::vector<QString>& folders)
{
    auto* const dialog = new CLMImportDialog(parent, parts);
    dialog->SetFolders(folders);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->open();
    return dialog;
}

/// The earlier installations on this computer. The last import comes before them when something is left of it: he may
/// have stopped it to go on later.
std::vector<QString> placesToOffer()
{
    CLMLibraryVersionDetect earlier;
    earlier.Detect();
    std::vector<QString> places = earlier.GetFolders();
    const std::vector<lm::ImportReport> reports = lm::readImportLog();
    if (!reports.empty() && !reports.front().isWhole() && QFileInfo::exists(reports.front().source)) {
        // Taken out first, so that it isn't offered twice. With A, B and C found and C left
        // unfinished, the list becomes C, A, B.
        std::erase(places, reports.front().source);
        places.insert(places.begin(), reports.front().source);
    }
    return places;
}

void import(const lm::EarlierData& source, const std::function<void(bool)>& done)
{
    // `done` is copied into the connection, which may outlast this call. The connection is made
    // before `start`, so that no end is missed.
    auto* const import = new lm::Import(source);
    QObject::connect(import, &lm::Import::done, import,
                     [done](const lm::ImportReport& report) { done(report.isWhole()); });
    import->start();
}

} // namespace

void lm::addMigration(MainWindow& window)
{
    // The places are looked up when the command is chosen, so an import stopped a moment ago is
    // among them.
    const auto importNotes = [&window] {
        std::vector<QString> places = placesToOffer();
        // Behind a message that says so, he looks for the file that was set aside.
        if (const QString former = findFormerAnnotations(CLMAppPaths().GetUserDataFile()); !former.isEmpty())
            places.push_back(former);
        showDialog(&window, Part::notes, places);
    };
    Commands& commands = window.commands();
    commands.add(automaticImportCommand, icon("import"), MainWindow::tr("Automatic Import..."),
                 {[&window] { RunAutoImport(&window); }});
    commands.add(importBooksCommand, icon("import"), MainWindow::tr("Import Books"),
                 {[&window] { showDialog(&window, Part::books | Part::notes, placesToOffer()); }});
    commands.add(importNotesCommand, icon("import-notes"), MainWindow::tr("Import Annotations"), {importNotes});
    commands.add(importSummaryCommand, icon("import-summary"), MainWindow::tr("Import Summary"),
                 {[&window] { CLMImportSummary(&window).exec(); }});
}

void RunAutoImport(QWidget* parent)
{
    // Settings aren't ticked here, unlike in `OfferAutoImport`.
    showDialog(parent, Part::books | Part::notes | Part::answers, placesToOffer());
}

QDialog* OfferAutoImport(QWidget* parent)
{
    CLMLibraryVersionDetect earlier;
    earlier.Detect();
    std::vector<QString> folders = earlier.GetFolders();
    // What somebody else of this machine has written isn't offered unasked.
    std::erase_if(folders, [](const QString& folder) { return QFileInfo(folder).ownerId() != getuid(); });
    constexpr int all = Part::books | Part::notes | Part::answers | Part::settings;
    // A null pointer tells the caller that there was nothing to offer and no dialog was opened.
    return folders.empty() ? nullptr : showDialog(parent, all, folders);
}

void ImportLibraryFile(const QString& path, const std::function<void(bool isWhole)>& done)
{
    import({.place = path, .catalogue = path}, done);
}

void ImportNotesFile(const QString& path, const std::function<void(bool isWhole)>& done)
{
    QString problem;
    // Only `numbers` is used of what is found for this path. `problem` isn't passed on, and the
    // import starts in either case.
    const QString numbers = lm::findEarlierData(path, CLMAppPaths(), problem).numbers;
    import({.place = path, .userData = path, .numbers = numbers}, done);
}
