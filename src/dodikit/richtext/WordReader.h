#pragma once

#include "richtext/Document.h"

namespace lm::rich
{

/// A word of a text, as the concordances of DODI books count them, with what is said of it in hidden text behind it.
struct TextWord {
    Part part;
    cLanguageString spelling; ///< empty for a text that is no part of the concordance but counts as a word
    std::vector<cLanguageString> lemmas;
    std::vector<cLanguageString> morphologies;
};

/// Cuts a part of a text into its words.
class WordReader
{
public:
    WordReader(const Document& document, Part part);
    std::optional<TextWord> next();

private:
    const CharFormat& format() const { return m_run->format; }
    bool atEnd() const { return m_at >= m_end; }
    void moveTo(qsizetype at);
    void skipToWord();
    std::optional<TextWord> readUncounted();
    cLanguageString readWord();

    const Document& m_document;
    const qsizetype m_end;
    qsizetype m_at = 0;
    const Runs<CharFormat>::Run* m_run = nullptr;
};

} // namespace lm::rich
