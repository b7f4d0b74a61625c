#pragma once

#include <QString>

/// Hears how far long work has come, and may ask it to stop. Whoever starts the work shows the progress.
class ILMProgressHandler
{
public:
    virtual ~ILMProgressHandler() = default;
    virtual void OnStart() = 0;
    /// The work has ended, successfully or not.
    virtual void OnFinish() = 0;
    /// Percentage from 0 to 100 and a status text. False asks the work to stop.
    virtual bool OnProgress(float percentage, const QString& text) = 0;
};
