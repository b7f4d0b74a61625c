#include "base/Version.h"

#include "base/Ini.h"
#include "base/SafeFile.h"

#include <QCoreApplication>

// LM_PRODUCT, LM_VERSION and LM_BUILD_TIME are defined for this file alone, so that a new version compiles nothing
// else.

QString CLMVersion::GetProductName()
{
    return QStringLiteral(LM_PRODUCT);
}

QString CLMVersion::GetTitle()
{
    return GetProductName() + QStringLiteral(" 2009");
}

QString CLMVersion::GetCompanyName()
{
    return GetProductName();
}

QString CLMVersion::GetVersionString()
{
    return QStringLiteral(LM_VERSION);
}

QString CLMVersion::GetBuildDate()
{
    return QStringLiteral(LM_BUILD_TIME).section(u' ', 0, 2);
}

QString CLMVersion::GetBuildTime()
{
    return QStringLiteral(LM_BUILD_TIME).section(u' ', 3);
}

QString CLMVersion::GetInstallName()
{
    QString name;
    try {
        const QString file = QCoreApplication::applicationDirPath() + QStringLiteral("/package.ini");
        name = lm::IniFile::load(file).text(QStringLiteral("General Info"), QStringLiteral("InstallName"));
    } catch (const lm::FileError&) {
        // An unreadable file says as much as none.
    }
    return name.isEmpty() ? GetProductName() : name;
}
