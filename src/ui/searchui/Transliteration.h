#pragma once

#include <QString>

#include <span>

namespace lm
{

enum class Script { greek, hebrew, latin };

/// Which key of an English keyboard stands for a letter.
struct TypedLetter {
    char key;
    char16_t letter;
    const char* name;
};

std::span<const TypedLetter> GetTypedLetters(Script script);
/// The key itself when it stands for nothing else. Operators such as AND stay.
QString Transliterate(Script script, const QString& typed);

/// A Greek word as people write it without Greek letters: "theos" for θεός. Latin texts come out alike: "Angelos" and
/// ἄγγελος are both "angelos".
QString SoundOf(const QString& word);

} // namespace lm
