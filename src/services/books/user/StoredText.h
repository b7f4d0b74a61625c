#pragma once

#include <QByteArray>
#include <QString>

#include <string>

/// User books keep their texts in UTF-16, with a zero at the end.
namespace LMUserBook
{

inline QByteArrayView packText(const QString& html)
{
    return {reinterpret_cast<const char*>(html.utf16()), (html.size() + 1) * qsizetype(sizeof(char16_t))};
}

inline std::string unpackText(const QByteArray& text)
{
    const QStringView html(reinterpret_cast<const char16_t*>(text.constData()),
                           text.size() / qsizetype(sizeof(char16_t)));
    const qsizetype end = html.indexOf(QChar::Null);
    return html.first(end < 0 ? html.size() : end).toUtf8().toStdString();
}

} // namespace LMUserBook
