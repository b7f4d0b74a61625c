/*
 * Fills the dialog with names, version and build time from CLMVersion; OK is its one button and
 * the default, so Enter closes it.
 */
#include "frame/AboutDlg.h"

#include "base/Version.h"

CLMAboutDlg::CLMAboutDlg(QWidget* parent)
    : CLMVistaDialog(parent)
{
    setWindowTitle(tr("About %1").arg(CLMVersion::GetInstallName()));
    SetMainInstruction(CLMVersion::GetTitle());
    SetMainIcon(QStringLiteral("lanternist"));
    setExplanation(tr("Version %1 (%2 %3)")
                       .arg(CLMVersion::GetVersionString(), CLMVersion::GetBuildDate(), CLMVersion::GetBuildTime()));
    addButton(tr("OK"), Accepted)->setDefault(true);
}
