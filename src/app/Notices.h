#pragma once

#include <QPointer>
#include <QStringList>
#include <QWidget>

namespace lm
{

/// Tells the user what failed. Nothing is told twice at a time, and nothing before there is a window.
class Notices : public QObject
{
    Q_OBJECT

public:
    /// An empty text is nothing to tell.
    void tell(const QString& text);
    /// The window that they belong to from now on.
    void setWindow(QWidget* window);

private:
    void show();

    QPointer<QWidget> m_window;
    QStringList m_waiting;
    QStringList m_shown;
};

} // namespace lm
