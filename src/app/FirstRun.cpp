#include "app/FirstRun.h"

#include "core/Settings.h"
#include "libraryui/LibraryCommands.h"

#include <vector>

namespace
{

/// One after the other, each with the main window.
const std::vector<void (*)(QWidget* window)> steps = {
    [](QWidget*) { CreateDefaultParallelBooks(); },
};

} // namespace

CLMFirstRun::CLMFirstRun(QWidget* window)
{
    CLMSetting<bool>& isFirst = CLMSettings::Instance()->m_firstrun;
    if (!isFirst.m_value)
        return;
    isFirst = false;
    for (const auto step : steps)
        step(window);
}
