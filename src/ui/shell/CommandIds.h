#pragma once

namespace lm
{

/// Numbers of the commands that every window has. Other rooms name their own.
enum CommandId : int {
    closeCommand = 57602,
    closeAllCommand = 32803,
    dockCommand = 740,          ///< from the tabs into a dock and back
    dockFocusedCommand = 32802, ///< the same, as a switch
    undockAllCommand = 32804,
    detachCommand = 33101,
    dockLeftCommand = 33102,
    dockRightCommand = 33103,
    dockTopCommand = 33104,
    dockBottomCommand = 33105,
    attachCommand = 33112,
    closeDockedCommand = 33113,
    toggleSyncCommand = 32806,
};

} // namespace lm
