#pragma once

#include "base/MemBuf.h"

#include <string>

/// What is built into the program: page heads, templates, scripts, pictures, SQL scripts. They are the files of
/// resources/binary; "457.page-head.html" has the number 457, the others go by their whole name in any letter case.
/// Before lmpage.js comes what stands in the folder lmpage: long scripts are written in parts.

/// Empty when there is no such resource.
std::string LoadBinaryResource(int id);

/// Null when there is no such resource, or an empty one.
CLMMemBufPtr LoadResourceById(int id);
CLMMemBufPtr LoadResourceByName(const QString& name);

/// Where QFile finds a file of the folders icons and help: "icons/copy.svg".
QString GetResourceFile(const QString& path);
