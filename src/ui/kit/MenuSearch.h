#pragma once

#include <QElapsedTimer>
#include <QObject>

class QAction;
class QMenu;

namespace lm
{

/// What one types in a menu, blanks too, leads to the entry that begins so. Qt itself would take the one that holds most
/// of these letters anywhere. Entries that can't be chosen are left out; a letter typed again goes to the next one.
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

} // namespace lm
