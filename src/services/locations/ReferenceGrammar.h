#pragma once

#include "locations/BibleReference.h"

#include <QString>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CLMBookMap;

/// Reads references as people write them: "John 3:16-18, 20; Rom 8". Each continues where the one before left off.
class CLMReferenceParser
{
public:
    /// The books are called as in this translation, and it is written into every range. The map must outlive the
    /// parser.
    CLMReferenceParser(const CLMBookMap& map, std::string translation);

    /// True when the whole text was read; an empty one counts. The ranges are appended. When something is wrong, those
    /// before it are in the list already.
    bool Parse(std::string_view text, std::vector<BCVRange>& ranges);

    /// Where reading stopped, counted without the blanks around the text: 0 when there is an error text, else the
    /// beginning of what can't belong to a reference.
    std::size_t GetErrorPosition() const { return m_errorPosition; }
    const std::string& GetErrorText() const { return m_errorText; }

private:
    const CLMBookMap& m_map;
    std::string m_translation;
    std::size_t m_errorPosition = 0;
    std::string m_errorText;
};

namespace lm
{

/// The references that somebody wrote, also as "john 3.16 – 18", "jn 3 16", "I Cor 13" or "1co13:4-8a". Books and
/// verses are those of the translation, or of the one that is named behind them as in "John 3:16 (KJV)". What that
/// lacks is read as in Bibles that have it. Nothing when the text is something else.
std::optional<std::vector<BCVRange>> readReferences(const QString& text, const CLMBookMap& map,
                                                    const std::string& translation);

/// The same in a field for them, where the Greek keyboard may still be on.
std::optional<std::vector<BCVRange>> readTypedReferences(const QString& text, const CLMBookMap& map,
                                                         const std::string& translation);

/// The same where nothing else is asked for: "Röm" alone is Romans there, and no word.
std::optional<std::vector<BCVRange>> readTypedRange(const QString& text, const CLMBookMap& map,
                                                    const std::string& translation);

/// The passages that no Bible has, nor any part of them.
std::vector<BCVRange> findMissing(const std::vector<BCVRange>& passages, const CLMBookMap& map);

/// The one passage that he wants to go to, when a Bible has it; else an empty one. "acts 2,38" is a verse here, not two
/// chapters.
BCVRange readTypedPlace(const QString& text, const CLMBookMap& map, const std::string& translation);

} // namespace lm
