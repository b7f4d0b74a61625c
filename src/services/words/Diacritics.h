#pragma once

#include <QString>

/// Greek letters with their marks, whatever the marks' order, become the one composed letter of the Greek Extended
/// block, and the points of a Hebrew letter stand in one order.
QString AdjustDiacriticalSymbols(const QString& text);

/// Composes letters and marks, or takes them apart.
QString NormalizeText(const QString& text, bool decompose);
