#pragma once

#include "shell/SyncObject.h"

#include <QWidget>

class CLMBookLocation;
namespace lm
{

/// A pane that has something about the verse that the reader is at. While nobody sees it, it only remembers the place.
class PassagePane : public QWidget, public CLMSyncable
{
public:
    PassagePane();
    ~PassagePane() override;

    void OnSync(const CLMLocationPtr& location, bool force) override;

protected:
    /// Called for verses only, and not twice for the same.
    virtual void showPassage(const std::shared_ptr<CLMBookLocation>& passage) = 0;
    /// After which any verse is shown, as the pane has come to show something else.
    void forgetPassage();
    /// What the window in front is about.
    void followActiveWindow();
    void showEvent(QShowEvent* event) override;

private:
    void follow(const std::shared_ptr<CLMBookLocation>& place);

    std::shared_ptr<CLMBookLocation> m_awaited; ///< until the pane is seen
    BCV m_verse;                                ///< that it shows
};

} // namespace lm
