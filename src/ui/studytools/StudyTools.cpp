/*
 * Ties the commands for preferences, default books, parallel view and workbooks to their dialogs.
 * The settings dialogs behind commands run in exec() until they are answered, while
 * ShowDefaultBooksSettings() opens its own and returns at once. The actions keep a reference to
 * the window, which has to outlive them.
 */
#include "studytools/StudyTools.h"

#include "kit/Icons.h"
#include "libraryui/LibraryCommands.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "studytools/BooksPages.h"
#include "studytools/SettingsDialog.h"
#include "studytools/WorkbookDialogs.h"

namespace lm
{

void addStudyTools(MainWindow& window)
{
    const auto preferences = [&window](CLMSettingsDialog::Page page) {
        // `page` is copied, because the command runs after this function has returned.
        return Command{[&window, page] { CLMSettingsDialog(&window, page).exec(); }};
    };
    Commands& commands = window.commands();
    commands.add(preferencesCommand, icon("settings"), MainWindow::tr("Preferences..."),
                 preferences(CLMSettingsDialog::defaultBooksPage), Qt::CTRL | Qt::Key_Comma);
    commands.add(copyOptionsCommand, MainWindow::tr("Enhanced Copy Options..."),
                 preferences(CLMSettingsDialog::copyPage));
    commands.add(defaultBooksCommand, icon("book"), MainWindow::tr("Select Default Books"), {[&window] {
                     // The ribbon gives back the keys when this is over.
                     CLMSingleCategorySettingsDlg(&window, MainWindow::tr("Select Default Books"),
                                                  new CLMSettingsDialogDefaultBooks)
                         .exec();
                 }});
    commands.add(parallelSettingsCommand, icon("parallel"), MainWindow::tr("Parallel View Settings..."), {[&window] {
                     if (ChooseParallelBibles(&window))
                         RefreshAllDocumentViews();
                 }});
    commands.add(workbookCommand, icon("workbook"), MainWindow::tr("Select Workbook"),
                 {[&window] { CLMWorkbookSelectDialog(&window).exec(); }});
}

} // namespace lm

void ShowDefaultBooksSettings(const QString& title, QWidget* parent)
{
    auto* const dialog = new CLMSingleCategorySettingsDlg(parent, title, new CLMSettingsDialogDefaultBooks);
    // open() doesn't wait, so the dialog can't live on the stack and deletes itself when closed.
    // If its parent is destroyed first, SettingsUndo takes back what was changed in it.
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->open();
}
