#pragma once

#include <QDialog>
#include <QElapsedTimer>
#include <QPointer>
#include <QStringList>
#include <QWidget>

namespace lm
{

/// Tells the user what failed, with the keys to answer it; over the form in which he is, if that stays open. Nothing is
/// told twice at a time, and nothing before there is a window, nor while it asks something or he writes.
class Notices : public QObject
{
    Q_OBJECT

public:
    Notices();

    /// An empty text is nothing to tell.
    void tell(const QString& text);
    /// The window that they belong to from now on.
    void setWindow(QWidget* window);
    /// He has pressed a key just now, and goes on where he did.
    bool isTyping() const;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void show(bool isStart = false);
    /// He has closed the window before they came, and reads them first.
    void showAtEnd();
    /// While the program was busy, he may have written on: those letters are still to come.
    void awaitLetters();
    /// In a text, not in a form. Then the message waits until he pauses.
    bool isWriting() const;
    /// Whether it lies behind a form, where nobody can answer it.
    bool isCovered() const;

    QPointer<QWidget> m_window;
    QPointer<QDialog> m_message;
    QElapsedTimer m_sinceKey;    ///< invalid after a click
    QElapsedTimer m_sinceLetter; ///< invalid when the reader has chosen or answered something since
    QElapsedTimer m_sinceLook;
    bool m_isComing = false; ///< the message that he has to read first
    int m_looks = 0;         ///< for its keys, at most
    QStringList m_waiting;
    QStringList m_shown;
};

} // namespace lm
