#include "locations/ContentStyle.h"

// Searches four style objects that are built on the first call and then shared, so equal names
// give the same object.
CLMContentStylePtr MakeContentStyle(std::string_view name)
{
    static const CLMContentStylePtr styles[] = {
        std::make_shared<CLMDefaultContent>(),
        std::make_shared<CLMNormalContent>(),
        std::make_shared<CLMSimpleContent>(),
        std::make_shared<CLMRawContent>(),
    };
    for (const CLMContentStylePtr& style : styles)
        if (style->GetName() == name)
            return style;
    return nullptr;
}
