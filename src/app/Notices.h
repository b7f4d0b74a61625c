#pragma once

#include <QDialog>
#include <QElapsedTimer>
#include <QPointer>
#include <QStringList>
#include <QWidget>

namespace lm
{

/// Tells the user what failed, beside his work; over the form in which he is, if that stays open. Nothing is told twice
/// at a time, and nothing before there is a window, nor while it asks something.
class Notices : public QObject
{
    Q_OBJECT

public:
    Notices();

    /// An empty text is nothing to tell.
    void tell(const QString& text);
    /// The window that they belong to from now on.
    void setWindow(QWidget* window);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    /// Whether the keyboard goes to the message, as at the start, or stays with the work; or whether the work waits.
    enum class Keys { come, stay, wait };
    void show(Keys keys);
    /// Whether it lies behind a form, where nobody can answer it.
    bool isCovered() const;

    QPointer<QWidget> m_window;
    QPointer<QDialog> m_message;
    QElapsedTimer m_sinceAnswer; ///< since a dialog was closed; invalid when he has pressed something since
    bool m_isComing = false;     ///< the message that he has to read first
    int m_looks = 0;             ///< for its keys, at most
    QStringList m_waiting;
    QStringList m_shown;
};

} // namespace lm
