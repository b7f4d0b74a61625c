#pragma once

#include <QObject>

namespace lm
{

/// Hears when the system wants the program to end: at the end of the desktop session, of a terminal, or by `kill`.
class EndSignals : public QObject
{
    Q_OBJECT

public:
    /// There is one at a time.
    EndSignals();
    ~EndSignals() override;

signals:
    /// In a turn of the event loop of its own.
    void endRequested();
};

} // namespace lm
