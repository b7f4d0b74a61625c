#pragma once

#include "app/RemoteObject.h"

class CLMServer;

/// What other programs can ask this one for.
class CLanternist12 : public lm::RemoteObject
{
public:
    explicit CLanternist12(CLMServer& server);
};

namespace lm
{

inline constexpr char serverPath[] = "/LMServer";
inline constexpr char applicationPath[] = "/Lanternist12";

/// The object of that path, out of those that keep nothing for their caller; null when there is none.
std::unique_ptr<RemoteObject> makeRemoteObject(const QString& path, CLMServer& server);
/// What stands below the path, for tools that show a tree.
QStringList remoteChildren(const QString& path);

} // namespace lm
