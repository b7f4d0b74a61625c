/*
 * Keeps the one BookLookup that answers for the whole program. The pointer is never null: NoBooks,
 * which knows nothing, answers until setCurrent names another, and again after
 * setCurrent(nullptr).
 */
#include "locations/BookLookup.h"

#include <atomic>

namespace lm
{

namespace
{

class NoBooks : public BookLookup
{
public:
    QString folder(BookId) const override { return {}; }
    std::optional<std::string> anchor(BookId, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> reference(BookId, std::int32_t) const override { return {}; }
    std::string defaultTranslation() const override { return {}; }
};

const NoBooks noBooks;
std::atomic<const BookLookup*> answering = &noBooks;

} // namespace

const BookLookup& BookLookup::current()
{
    return *answering;
}

void BookLookup::setCurrent(const BookLookup* lookup)
{
    // Only the pointer is kept, so the lookup has to live until another one is set.
    answering = lookup ? lookup : &noBooks;
}

} // namespace lm
