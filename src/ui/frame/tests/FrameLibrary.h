#pragma once

#include <QTemporaryDir>

/// The services of the running program with a library of two Bibles; or with the one of the folder that
/// LANTERNIST_SHARED names.
class FrameLibrary
{
public:
    FrameLibrary();
    ~FrameLibrary();

private:
    QTemporaryDir m_folder;
};
