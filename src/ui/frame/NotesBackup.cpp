#include "frame/NotesBackup.h"

#include "base/DatabaseCopy.h"
#include "base/DatabaseRescue.h"
#include "books/BookCache.h"
#include "books/user/SummaryInfo.h"
#include "core/GlobalObjects.h"
#include "core/UserArchive.h"
#include "kit/Help.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "search/SearchStore.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/AnnotationStore.h"
#include "userdata/OwnBookNotes.h"
#include "userdata/PlanDatabase.h"
#include "userdata/UserDataBackup.h"
#include "web/WrittenText.h"

#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QStandardPaths>
#include <QStorageInfo>

#include <chrono>
#include <future>
#include <thread>

namespace lm
{

namespace
{

/// These hold the name of a backup: of the last one that was made, and of one that is being made.
const QString lastBackup = QStringLiteral("last.backup");
const QString begunBackup = QStringLiteral("begun.backup");

std::string entryName(const QString& entry)
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), entry);
}

QString readName(const QString& entry)
{
    return QString::fromStdString(ReadUserArchiveText(entryName(entry)).value_or(std::string()));
}

/// A drive that is gone may let whoever asks it wait for minutes, so a thread asks.
bool isFolderThere(const QString& folder)
{
    std::promise<bool> promise;
    std::future<bool> answer = promise.get_future();
    std::thread([folder, promise = std::move(promise)]() mutable {
        promise.set_value(QFileInfo(folder).isDir());
    }).detach();
    return answer.wait_for(std::chrono::seconds(1)) == std::future_status::ready && answer.get();
}

/// Where the last backup was made. A folder in which one failed may not even answer.
QString folderForBackups()
{
    // A folder that isn't there would be taken for the name of a file.
    for (const QString& folder :
         {QFileInfo(readName(lastBackup)).path(), QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)})
        if (QDir::isAbsolutePath(folder) && isFolderThere(folder))
            return folder;
    return QDir::homePath();
}

/// Qt would take the end of "Notes 26.12." for the kind of the file, which the list of backups then lacks.
class BackupDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override
    {
        const QString file = selectedFiles().value(0);
        const QString ending = u'.' + defaultSuffix();
        auto* const name = findChild<QLineEdit*>(); // selectFile() leaves it alone while it has the keys
        if (name && acceptMode() == AcceptSave && !QFileInfo(file).isDir() &&
            !file.endsWith(ending, Qt::CaseInsensitive))
            name->setText(file + ending);
        QFileDialog::accept();
    }
};

/// Empty when the user changes his mind.
QString askForFile(MainWindow& window, const QString& title, QFileDialog::AcceptMode mode)
{
    BackupDialog dialog(&window, title, folderForBackups());
    dialog.setAcceptMode(mode);
    dialog.setFileMode(mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setDefaultSuffix("db3");
    dialog.setNameFilters({MainWindow::tr("Database Files (*.db3)"), MainWindow::tr("All Files (*)")});
    if (mode == QFileDialog::AcceptSave)
        dialog.selectFile(MainWindow::tr("Annotations %1.db3").arg(QDate::currentDate().toString(Qt::ISODate)));
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

/// Beside the backups, where the next look for one finds it; else beside the notes.
QString placeForFormer(const QString& userData)
{
    const QString folder = folderForBackups() + u'/';
    const bool hasRoom = QStorageInfo(folder).bytesAvailable() > 3 * QFileInfo(userData).size();
    return hasRoom && QFileInfo(folder).isWritable() ? folder : userData;
}

/// Copying takes a moment when there are many notes.
template <class Work>
QString withWaitCursor(Work work)
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const QString problem = work();
    QGuiApplication::restoreOverrideCursor();
    return problem;
}

/// Who gets the notes may have these books, too, and has gone on writing in them.
void describeOwnBooks()
{
    const LM::CLMGlobalObjects& services = LM::services();
    for (const BookId id : services.m_annotations->GetNotedBooks())
        if (const CLMBookPtr book = LMUserBook::isUserBookNumber(id) ? services.m_bookCache->GetBook(id) : nullptr)
            followOwnBook(*services.m_annotations, *book, true);
}

/// A file that can be restored; empty when the user gives up.
QString askForBackup(MainWindow& window)
{
    const auto choose = [&] {
        return askForFile(window, MainWindow::tr("Restore Annotations"), QFileDialog::AcceptOpen);
    };
    QString backup = choose();
    while (!backup.isEmpty()) {
        const QString problem = withWaitCursor([&] { return checkUserDataBackup(backup); });
        if (problem.isEmpty())
            break;
        switch (ShowAppTaskDialogWithContent(&window, "RestoreNotesInvalidFile", problem)) {
        case idYes:
            backup = choose();
            break;
        case idNo: // again: the file may have been put right
            break;
        case idHelp:
            ShowHelpIndex(&window);
            return {};
        default:
            return {};
        }
    }
    return backup;
}

} // namespace

void backUpNotes(MainWindow& window)
{
    const QString backup = askForFile(window, MainWindow::tr("Backup Annotations"), QFileDialog::AcceptSave);
    if (backup.isEmpty())
        return;
    // One may have been killed half-way.
    const QString begun = readName(begunBackup);
    WriteUserArchiveEntry(entryName(begunBackup), backup.toStdString());
    if (!begun.isEmpty())
        removeUnfinished(begun);
    std::vector<WrittenTextPtr> unstored;
    const QString problem = withWaitCursor([&] {
        unstored = WrittenText::StoreAll();
        describeOwnBooks();
        return LM::services().m_annotations->BackUp(backup);
    });
    RemoveUserArchiveEntry(entryName(begunBackup));
    if (!problem.isEmpty()) {
        ShowMessageTaskDialog(&window, problem, MainWindow::tr("The backup was not made"), OkButton, TaskIcon::warning);
        return;
    }
    WriteUserArchiveEntry(entryName(lastBackup), backup.toStdString());
    if (!unstored.empty()) {
        QStringList places;
        for (const WrittenTextPtr& text : unstored)
            places += text->GetTitle();
        ShowMessageTaskDialog(&window,
                              MainWindow::tr("What you wrote there isn't stored yet: %1. %2")
                                  .arg(places.join(QStringLiteral(", ")), unstored.front()->GetProblem()),
                              MainWindow::tr("The backup lacks what you wrote last"), OkButton, TaskIcon::warning);
        return;
    }
    const LM::CLMGlobalObjects& program = LM::services();
    const bool hasOwnBooks = !program.m_library->FindBooksByCategory(ebcUserBooks).empty();
    // Short: the end may be cut off.
    sayInStatusBar(window, hasOwnBooks
                               ? MainWindow::tr("Notes and bookmarks are saved. To keep your own books, copy %1, too.")
                                     .arg(program.m_paths.GetBooksFolder())
                               : MainWindow::tr("Your notes and bookmarks are saved in %1.").arg(backup));
}

void restoreNotes(MainWindow& window)
{
    const QString backup = askForBackup(window);
    if (backup.isEmpty() || ShowAppTaskDialog(&window, "RestoreNotes") != idYes)
        return;
    // The note that is written in there belongs to what is given up.
    const auto& documents = window.documents().all();
    const auto library = std::ranges::find(documents, dtAnnotationLibrary, &CLMDocBase::GetDocumentKind);
    const bool hadLibrary = library != documents.end();
    CLMDocBase* const front = window.documents().active();
    const bool isBehind = hadLibrary && front && front != *library;
    if (hadLibrary && !window.documents().close(*library))
        return;

    const LM::CLMGlobalObjects& services = LM::services();
    const QString userData = services.m_paths.GetUserDataFile();
    const QString former = pathForFormerAnnotations(placeForFormer(userData));
    WrittenText::StoreAll(); // what was written last may still be on its way
    // Else "what you had before" would be what can't be read.
    suspectDamage(userData);
    QString damage = withWaitCursor([&] { return rescueUserData(userData); });
    const QString problem = withWaitCursor([&] { return restoreUserData(backup, userData, former); });
    const QString partial = problem.isEmpty() ? tellDamagedBackup(backup) : QString();
    if (!partial.isEmpty())
        damage = damage.isEmpty() ? partial : partial + "\n\n" + damage;
    const auto withDamage = [&](const QString& text) { return damage.isEmpty() ? text : text + "\n\n" + damage; };
    for (UserDataStore* const store : std::initializer_list<UserDataStore*>{
             services.m_plans.get(), services.m_annotations.get(), services.m_searches.get()})
        store->Open(userData);
    if (hadLibrary)
        OpenDocumentByType(dtAnnotationLibrary, nullptr);
    if (isBehind)
        window.documents().activate(front);
    RefreshAllDocumentViews();
    if (problem.isEmpty())
        ShowMessageTaskDialog(&window, withDamage(MainWindow::tr("What you had before is kept in %1.").arg(former)),
                              partial.isEmpty() ? MainWindow::tr("Your notes and bookmarks are back as they were saved")
                                                : MainWindow::tr("Not all of your notes and bookmarks may be back"),
                              OkButton, partial.isEmpty() ? TaskIcon::information : TaskIcon::warning);
    else
        ShowMessageTaskDialog(&window, withDamage(problem), MainWindow::tr("Nothing was restored"), OkButton,
                              TaskIcon::warning);
}

} // namespace lm
