#pragma once

#include <QTemporaryDir>

/// The services of the running program with a library of two Bibles; or with the one of the folder that
/// LANTERNIST_SHARED names.
class SmallLibrary
{
public:
    SmallLibrary();
    ~SmallLibrary();

private:
    QTemporaryDir m_folder;
};
