#pragma once

#include "app/RemoteObject.h"
#include "frame/PopupFrame.h"

class CLMServer;

/// Another program's small window with a passage; it closes with its caller.
class CLM12PopupWindow : public lm::RemoteObject
{
public:
    explicit CLM12PopupWindow(CLMServer& server);
    ~CLM12PopupWindow() override;

private:
    void create(CLMServer& server);
    CLMSTFrame& frame() const;
    void addShowMethods();

    QPointer<CLMSTFrame> m_frame; ///< null once the user has closed it
};
