#pragma once

#include <string>

/// Hears how far long work has come, and may ask it to stop. Whoever starts the work shows the progress.
class ILMProgressHandler
{
public:
    virtual ~ILMProgressHandler() = default;
    virtual void OnStart() = 0;
    /// The work has ended, successfully or not.
    virtual void OnFinish() = 0;
    /// Percentage from 0 to 100 and a status text in UTF-8. False asks the work to stop.
    virtual bool OnProgress(float percentage, const std::string& text) = 0;
};
