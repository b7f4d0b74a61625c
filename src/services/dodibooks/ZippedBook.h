#pragma once

#include "dodibooks/DiriBookModule.h"

#include <QTemporaryDir>

/// A DODI book read from its package (".lm"), which is unpacked for as long as the book is open.
class CLMZippedBook : public CLMDiriBookModule
{
public:
    using CLMDiriBookModule::CLMDiriBookModule;
    void Open(const CLMLibraryLocation& location) override;

private:
    QTemporaryDir m_unpacked;
};
