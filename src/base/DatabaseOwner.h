#pragma once

#include <QObject>
#include <QString>

#include <mutex>

namespace lm
{

/// Why work with a database failed and what to do about it, as a sentence for the user.
QString explain(const std::exception& error, const QString& path);

/// What works with a database file and lets the user know when that fails. Any thread may call.
class DatabaseOwner : public QObject
{
    Q_OBJECT

signals:
    /// Something was not stored, or can't be read. The sentence is for the user.
    void failed(const QString& problem) const;

protected:
    /// The same for the owner's file. A damaged one is looked after at the next start.
    static QString explainTrouble(const std::exception& error, const QString& path);
    /// For what can't be read: that is asked for again and again, but the user need hear of it once only.
    void tellOnce(const QString& problem) const;

private:
    mutable std::mutex m_lock;
    mutable QString m_told;
};

} // namespace lm
