#include "app/FirstRun.h"

#include "core/Settings.h"
#include "libraryui/LibraryCommands.h"
#include "studytools/StudyTools.h"

#include <QObject>

CLMFirstRun::CLMFirstRun(QWidget* window)
{
    CLMSettings& settings = *CLMSettings::Instance();
    if (settings.m_firstrun.m_value || !settings.m_defaultbooksasked.m_value) {
        CreateDefaultParallelBooks();
        ShowDefaultBooksSettings(QObject::tr("Select Default Books"), window);
    }
    settings.m_firstrun = false;
    settings.m_defaultbooksasked = true;
}
