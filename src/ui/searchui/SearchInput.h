#pragma once

#include <QString>

/// A field that keyboard, word list and tags write into.
class CLMKeyboardInput
{
public:
    virtual ~CLMKeyboardInput() = default;
    virtual void InsertChar(QChar c) = 0;
    /// The one before the caret.
    virtual void DeleteChar() = 0;
    virtual void AppendText(const QString& text) = 0;
};
