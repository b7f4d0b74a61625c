#include "app/FirstRun.h"

#include "core/Settings.h"
#include "libraryui/LibraryCommands.h"
#include "migration/Migration.h"
#include "studytools/StudyTools.h"

#include <QDialog>

CLMFirstRun::CLMFirstRun(QWidget* window)
{
    CLMSettings& settings = *CLMSettings::Instance();
    const bool isNew = settings.m_firstrun.m_value;
    if (isNew || !settings.m_defaultbooksasked.m_value) {
        CreateDefaultParallelBooks();
        const auto askForBooks = [window] { ShowDefaultBooksSettings(QObject::tr("Select Default Books"), window); };
        // There may be more to choose from afterwards.
        if (const QDialog* const import = isNew ? OfferAutoImport(window) : nullptr)
            QObject::connect(import, &QDialog::finished, window, askForBooks);
        else
            askForBooks();
    }
    settings.m_firstrun = false;
    settings.m_defaultbooksasked = true;
}
