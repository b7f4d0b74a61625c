#pragma once

#include "locations/InternalUrl.h"

#include <vector>

/// How far windows follow each other; a preference of the user's.
enum class SyncMode : std::int32_t {
    individual, ///< each window as its own switch says
    all,
    none,
};
SyncMode GetGlobalSyncMode();
void SetGlobalSyncMode(SyncMode mode);

/// A window or pane that can follow the passage that is shown in others.
class CLMSyncable
{
public:
    virtual ~CLMSyncable() = default;

    /// Goes to the location, or ignores it. `force`: the user asked for it, so no mode holds it back. Null is ignored.
    virtual void OnSync(const CLMLocationPtr& location, bool force) = 0;
    /// The same with the location's address.
    virtual void Sync(const std::string& url, bool force) { OnSync(CreateLocationFromUrl(url), force); }

    void SetSyncEnabled(bool enabled) { m_isSyncEnabled = enabled; }
    bool IsSyncEnabled() const { return m_isSyncEnabled; }

protected:
    /// Whether the user's mode and the window's switch let it follow another window now.
    bool Follows(bool force) const;

private:
    bool m_isSyncEnabled = true;
};

/// All windows and panes that follow the passage. Documents join by themselves; a pane joins in its constructor and
/// leaves in its destructor. Members may come and go while a location is passed on.
class CLMSyncObject
{
public:
    void Register(CLMSyncable* member);
    void Unregister(CLMSyncable* member);
    bool IsRegistered(const CLMSyncable* member) const;

    /// To every member but the sender.
    void SyncLocation(const CLMLocationPtr& location, const CLMSyncable* sender = nullptr, bool force = false);
    void SyncText(const std::string& url, const CLMSyncable* sender = nullptr, bool force = false);

private:
    template <class Call>
    void ForOthers(const CLMSyncable* sender, Call call);

    std::vector<CLMSyncable*> m_members;
};
