#pragma once

#include <QString>

/// Greek letters with their marks, whatever the marks' order, become the one composed letter of the Greek Extended
/// block, and the points of a Hebrew letter stand in one order.
QString AdjustDiacriticalSymbols(const QString& text);

/// Accents and breathings that stand behind their letter as signs of their own, as some keyboards type them, join it.
QString ComposeSeparateAccents(const QString& text);

/// Composes letters and marks, or takes them apart.
QString NormalizeText(const QString& text, bool decompose);
