#pragma once

#include <QString>

/// What the program says about itself.
class CLMVersion
{
public:
    /// Also names the user's folders.
    static QString GetProductName();
    /// What its windows and messages are titled with.
    static QString GetTitle();
    static QString GetCompanyName();
    /// Four numbers separated by full stops.
    static QString GetVersionString();
    /// As "Feb 27 2009" and "12:31:34", in UTC.
    static QString GetBuildDate();
    static QString GetBuildTime();
    /// A package may lay another name beside the program, in "package.ini".
    static QString GetInstallName();
};
