// What every test includes besides.
#pragma once

#include "pch.h"

#include <QTemporaryDir>
#include <QTest>
