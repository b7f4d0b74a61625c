/*
 * Hands a location on to the registered members in the order they joined, without owning them; the
 * mode isn't looked at on the way, as members have Follows() to ask.
 */
#include "shell/SyncObject.h"

#include "core/Settings.h"
#include "shell/Document.h"

#include <algorithm>

SyncMode GetGlobalSyncMode()
{
    return static_cast<SyncMode>(CLMSettings::Instance()->m_globalsyncmode.m_value);
}

void SetGlobalSyncMode(SyncMode mode)
{
    CLMSettings::Instance()->m_globalsyncmode = static_cast<std::int32_t>(mode);
}

// `force` wins even over the mode `none`; the window's own switch counts only under `individual`.
bool CLMSyncable::Follows(bool force) const
{
    const SyncMode mode = GetGlobalSyncMode();
    return force || mode == SyncMode::all || (mode == SyncMode::individual && m_isSyncEnabled);
}

void CLMSyncObject::Register(CLMSyncable* member)
{
    if (!IsRegistered(member))
        m_members.push_back(member);
}

void CLMSyncObject::Unregister(CLMSyncable* member)
{
    std::erase(m_members, member);
}

bool CLMSyncObject::IsRegistered(const CLMSyncable* member) const
{
    return std::ranges::find(m_members, member) != m_members.end();
}

template <class Call>
void CLMSyncObject::ForOthers(const CLMSyncable* sender, Call call)
{
    // A call may register or unregister members, so the loop runs over a copy. Each one is looked
    // up again before its turn, since the pointer of one that has left may be dead.
    const std::vector<CLMSyncable*> members = m_members;
    for (CLMSyncable* const member : members)
        if (member != sender && IsRegistered(member))
            call(*member);
}

void CLMSyncObject::SyncLocation(const CLMLocationPtr& location, const CLMSyncable* sender, bool force)
{
    ForOthers(sender, [&](CLMSyncable& member) { member.OnSync(location, force); });
}

void CLMSyncObject::SyncText(const std::string& url, const CLMSyncable* sender, bool force)
{
    ForOthers(sender, [&](CLMSyncable& member) { member.Sync(url, force); });
}
