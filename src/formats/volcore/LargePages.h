#pragma once

#include <sys/mman.h>

#include <cstdlib>
#include <new>

namespace lm
{

/// For vectors of several megabytes that are filled once: where the system can, it hands out their memory in pieces of
/// 2 MB instead of 4 KB, which saves most of the time of the first touch.
template <class Value>
struct LargePages {
    using value_type = Value;

    LargePages() = default;
    template <class Other>
    LargePages(const LargePages<Other>&)
    {
    }

    Value* allocate(std::size_t count)
    {
        constexpr std::size_t page = 2 << 20;
        const std::size_t size = count * sizeof(Value);
        void* memory = nullptr;
        if (posix_memalign(&memory, page, size) != 0)
            throw std::bad_alloc();
        // The rest comes in small ones, so that none of it is wasted.
        madvise(memory, size / page * page, MADV_HUGEPAGE);
        return static_cast<Value*>(memory);
    }
    void deallocate(Value* memory, std::size_t) { std::free(memory); }

    bool operator==(const LargePages&) const = default;
};

} // namespace lm
