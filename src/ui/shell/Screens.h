#pragma once

#include <QObject>

#include <functional>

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

    const std::function<void()> m_gather;
};

} // namespace lm
