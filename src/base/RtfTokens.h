#pragma once

#include <QByteArray>
#include <QString>

namespace lm
{

class RtfTokens
{
public:
    enum class Kind { End, GroupStart, GroupEnd, Word, Text };
    explicit RtfTokens(QByteArrayView rtf);
    Kind next();
    QByteArrayView word() const;
    int parameter(int absent) const;
    bool isOptional() const; ///< marked with \*
    QString text() const;
    QByteArray binary(); ///< the data of a picture
    void skipGroup();
};

} // namespace lm
