#pragma once

#include <QObject>
#include <QPointer>
#include <QRect>

#include <functional>
#include <vector>

class QDockWidget;
class QScreen;

namespace lm
{

/// When a screen goes, as when a laptop leaves its desk, the documents and panes that had windows of their own there
/// come to another one. When it is back, they are, too, unless the reader has moved them meanwhile.
class Screens : public QObject
{
public:
    /// Gathers what the system leaves out of reach, or in the way.
    Screens(QWidget* window, std::function<void()> gather);

private:
    void lose(const QScreen& screen);
    void regain();

    struct Place {
        QPointer<QDockWidget> dock;
        QRect before;
        QRect since;
    };
    const std::function<void()> m_gather;
    std::vector<Place> m_left;
};

} // namespace lm
