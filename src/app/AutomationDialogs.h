#pragma once

#include "app/RemoteObject.h"

class CLMServer;
struct BCV;

/// Lets the user choose a verse.
class CLM12VerseFinder : public lm::RemoteObject
{
public:
    explicit CLM12VerseFinder(CLMServer& server);

private:
    Property part(std::uint32_t BCV::*number);

    /// Shared with the dialog, which may outlive its caller for a moment.
    const std::shared_ptr<BCV> m_verse;
};

/// Lets the user search a book and choose what he found.
class CLM12Search : public lm::RemoteObject
{
public:
    explicit CLM12Search(CLMServer& server);
};

/// Brings over what another installation of this program holds.
class CLM12Importer : public lm::RemoteObject
{
public:
    CLM12Importer();
};

/// Lets the user say how passages are inserted into other programs.
class CLM12Settings : public lm::RemoteObject
{
public:
    explicit CLM12Settings(CLMServer& server);
};
