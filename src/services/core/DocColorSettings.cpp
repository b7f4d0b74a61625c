#include "core/DocColorSettings.h"

const char* LMColors::GetDecorationName(_TextDecoration decoration)
{
    switch (decoration) {
    case Underline:
        return "underline";
    case Overline:
        return "overline";
    default:
        return "none";
    }
}
