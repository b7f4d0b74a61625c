/*
 * Puts a lookup for book names in place for as long as the object lives. Its constructor makes it
 * the current one, and its destructor leaves none.
 */
#pragma once

#include "locations/BookLookup.h"

/// While it is there, a Bible "LUT" calls its books in German.
class GermanBible : public lm::BookLookup
{
public:
    GermanBible() { setCurrent(this); }
    // The lookup that was current before doesn't come back, so two of these must not overlap.
    ~GermanBible() override { setCurrent(nullptr); }

    QString folder(lm::BookId) const override { return {}; }
    std::optional<std::string> anchor(lm::BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(lm::BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return "LUT"; }
    std::vector<BookName> bookNames(const std::string& translation) const override
    {
        if (translation != "LUT")
            return {};
        return {{40, "Matthäus"}, {41, "Markus"}, {42, "Lukas"}, {43, "Johannes"}, {45, "Römer"}};
    }
};
