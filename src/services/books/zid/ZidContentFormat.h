#pragma once

#include "books/ContentFormat.h"
#include "volcore/Look.h"

class CLMZidContentFormat : public CLMContentFormat
{
public:
    CLMZidContentFormat();

    /// The choices as the reader of ZID books takes them.
    RLookInfo GetLook() const;
};
