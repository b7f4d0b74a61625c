#pragma once

#include <QString>

/// Whether there is a recording of the word.
bool CanPronounce(const QString& word);
/// Speaks it, or tells the user why nothing can be heard.
void Pronounce(const QString& word);
