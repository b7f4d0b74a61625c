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
/// The key itself when it stands for nothing else.
QString Transliterate(Script script, const QString& typed);

} // namespace lm
