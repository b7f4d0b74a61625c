#pragma once

#include "dodiwriter/DodiWriter.h"
#include "starterlibrary/GreekText.h"

namespace lm
{

class VerseModule;

/// A Greek New Testament whose every word can be looked up. Its paragraphs are those of another Bible.
DodiWriter makeGreekTestament(const DodiWriter::About& about, const QString& folder, const VerseModule& paragraphs);

/// A Greek lexicon with an article for nearly each word of the text.
DodiWriter makeGreekLexicon(const DodiWriter::About& about, const QString& file, const std::vector<GreekWord>& text);

} // namespace lm
