#pragma once

#include <QByteArray>
#include <QString>

namespace lm
{

/// Walks over the marks and texts of a fragment. It asks for no order among them: the sources have marks that
/// were never opened, and the words between those must not be lost.
class TagReader
{
public:
    explicit TagReader(QByteArrayView fragment)
        : m_rest(fragment)
    {
    }

    /// Goes to the next mark or text; false at the end.
    bool next();

    bool isText() const { return m_name.isEmpty(); }
    QString text() const;

    /// Name of a mark; "/w" closes "w".
    QByteArrayView name() const { return m_name; }
    /// Empty when the mark lacks it.
    QByteArrayView attribute(QByteArrayView name) const;

private:
    QByteArrayView m_rest;
    QByteArrayView m_name;
    QByteArrayView m_content; ///< the text, or the attributes of the mark
};

} // namespace lm
