#include "app/FirstRun.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "libraryui/LibraryCommands.h"
#include "migration/Migration.h"
#include "studytools/StudyTools.h"

#include <QDialog>

/// Whoever has the Bible that a new user's preferences name, or none at all, needn't choose.
static void askForBooks(QWidget* window)
{
    const LMLibrary::BookPtr bible = FindDefaultBible(*LM::CLMGlobalObjects::Get()->m_library);
    if (bible && bible->BOOKID != CLMSettings::Instance()->m_masterBible.m_value)
        ShowDefaultBooksSettings(QObject::tr("Select Default Books"), window);
}

CLMFirstRun::CLMFirstRun(QWidget* window)
{
    if (!std::exchange(CLMSettings::Instance()->m_firstrun.m_value, false))
        return;
    CreateDefaultParallelBooks();
    // There may be more to choose from afterwards.
    if (const QDialog* const import = OfferAutoImport(window))
        QObject::connect(import, &QDialog::finished, window, [window] { askForBooks(window); });
    else
        askForBooks(window);
}
