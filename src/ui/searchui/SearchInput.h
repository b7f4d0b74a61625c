#pragma once

#include <QString>

/// A field that keyboard and word list write into.
class CLMKeyboardInput
{
public:
    virtual ~CLMKeyboardInput() = default;
    virtual void InsertChar(QChar c) = 0;
    /// The one before the caret.
    virtual void DeleteChar() = 0;
    /// In place of what is selected, else behind the others.
    virtual void AddWord(const QString& word) = 0;
};
