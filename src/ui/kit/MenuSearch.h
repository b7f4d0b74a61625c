#pragma once

#include <QElapsedTimer>
#include <QObject>

class QAction;
class QMenu;

namespace lm
{

/// What one types in a menu, blanks too, leads to the entry that begins so; a letter typed again, to the next one. Qt
/// itself would take the entry that holds most of these letters anywhere.
class MenuSearch : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* menu, QEvent* event) override;

private:
    QAction* find(const QMenu& menu, const QString& start) const;

    QString m_typed;
    QElapsedTimer m_sinceLetter;
};

/// In lists, trees and tables Qt finds what one types. But there, too, a step by the arrow keys ends the word.
class ListSearch : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* list, QEvent* event) override;

private:
    bool m_isWordOver = false;
};

} // namespace lm
