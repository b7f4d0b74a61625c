#pragma once

#include <QString>

#include <span>
#include <string>
#include <vector>

/// The tags that say which form a Greek word has: a letter for its kind, then one for each feature. "VIAA--3S" is a
/// verb, indicative, aorist, active, third person singular. One table explains them, widens them for a search, and
/// fills the dialog that puts them together.
namespace lm
{

struct MorphChoice {
    char letter;
    const char* name;
    const char* caption = nullptr; ///< in a dialog, where it differs
    const char* GetCaption() const { return caption ? caption : name; }
};

struct MorphFeature {
    const char* name;
    std::span<const MorphChoice> choices;
    bool canBeMissing = false; ///< "-" stands in its place
};

struct MorphWordKind {
    MorphChoice kind;
    std::vector<MorphFeature> features;
    std::size_t GetWidth() const { return 1 + features.size(); }
};

const std::vector<MorphWordKind>& GetMorphWordKinds();

} // namespace lm

/// The terms of a tag: "N-NM-S" is "Noun", "Nominative", "Masculine", "Singular". None for one that is too short for
/// its kind of word.
std::vector<std::string> DecodeMorphTag(const std::string& tag);

/// Whether it may be a tag, or the beginning of one. A pattern may.
bool IsMorphTag(const QString& text);

/// A tag filled up with "?" to the width of its kind; empty when no kind begins with its letter. A tag that begins with
/// a sign stays as it is.
QString PadMorphTag(const QString& tag);
