#include "app/FirstRun.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "libraryui/LibraryCommands.h"
#include "migration/Migration.h"
#include "studytools/StudyTools.h"

#include <QDialog>

/// An empty library has nothing to choose from.
static void askForBooks(QWidget* window)
{
    if (FindDefaultBible(*LM::services().m_library))
        ShowDefaultBooksSettings(QObject::tr("Select Default Books"), window);
}

CLMFirstRun::CLMFirstRun(QWidget* window)
{
    // Done before anything is asked: whoever cancels gets back the preferences of that moment.
    CLMSettings& settings = *CLMSettings::Instance();
    const bool isNew = std::exchange(settings.m_firstrun.m_value, false);
    const bool wasAsked = std::exchange(settings.m_defaultbooksasked.m_value, true);
    if (!isNew && wasAsked)
        return;
    CreateDefaultParallelBooks();
    // There may be more to choose from afterwards.
    if (const QDialog* const import = isNew ? OfferAutoImport(window) : nullptr)
        QObject::connect(import, &QDialog::finished, window, [window] { askForBooks(window); });
    else
        askForBooks(window);
}
