#pragma once

#include "richtext/Range.h"
#include "richtext/TextForms.h"
#include "richtext/WordReader.h"

/// A text whose words, and those that a search has found, can be asked for. It is rich or plain; a DODI book's page has
/// a level for each of its sections, and words count from 0 in each.
class CRtfDoc
{
public:
    using Word = lm::rich::TextWord;
    using Part = lm::rich::Part;

    CRtfDoc() = default;
    explicit CRtfDoc(lm::rich::Document document);

    void SetText(QByteArrayView text);
    QByteArray GetText(lm::rich::FORMAT format = {}) const;
    const lm::rich::Document& document() const { return m_document; }

    std::vector<Word> GetAllWordSpellings(int level) const;
    /// Ascending places; those behind the last word are empty.
    std::vector<cLanguageString> GetWordSpellings(int level, const std::vector<int>& positions) const;
    /// The word that has the letter, or the next one.
    std::optional<Word> GetWordAtIndex(qsizetype letter) const;
    /// What reads like a reference to the Bible and isn't a link.
    std::vector<Range> ParseEnglish() const;

    // Hits of a search
    void MarkWords(int level, const std::vector<int>& positions);
    /// Words may have "*" and "?" for letters.
    void MarkPhrases(int level, const std::vector<cLanguageString>& words, bool caseSensitive);
    /// Links into one of the ranges. Those to more than a range of verses, or a chapter, asks for count only with
    /// `anyKind`.
    void MarkRanges(int level, const std::vector<Range>& ranges, bool anyKind);
    void UnmarkAll() { m_hits.clear(); }
    /// In the order of the text, and apart from each other.
    const std::vector<Part>& hits() const { return m_hits; }

private:
    void mark(Part part);

    lm::rich::Document m_document;
    std::vector<Part> m_hits;
};
