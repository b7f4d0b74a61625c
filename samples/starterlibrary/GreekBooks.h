#pragma once

#include "dodiwriter/DodiWriter.h"

namespace lm
{

class VerseModule;

/// A Greek New Testament whose every word can be looked up. Its paragraphs are those of another Bible.
DodiWriter makeGreekTestament(const DodiWriter::About& about, const QString& folder, const VerseModule& paragraphs);

/// A Greek lexicon with an article for nearly each word of that text.
DodiWriter makeGreekLexicon(const DodiWriter::About& about, const QString& file);

} // namespace lm
