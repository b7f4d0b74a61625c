/*
 * Keeps the one table of shared services in theObjects, from the first demand until its release.
 */
#include "core/GlobalObjects.h"

namespace LM
{

static std::unique_ptr<CLMGlobalObjects> theObjects;

CLMGlobalObjects* CLMGlobalObjects::Get()
{
    return theObjects.get();
}

CLMGlobalObjects& CLMGlobalObjects::Instance()
{
    if (!theObjects)
        theObjects.reset(new CLMGlobalObjects);
    return *theObjects;
}

void CLMGlobalObjects::Release()
{
    theObjects.reset();
}

} // namespace LM
