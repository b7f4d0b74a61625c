/*
 * Supplies small made-up books for tests of contents trees. A key is book * 1'000'000 + chapter *
 * 1000 + verse, and the children of a key are computed from it, so no data is stored. SmallBook
 * wraps either structure as a book.
 */
#pragma once

#include "books/tests/BookStandIn.h"

/// A foreword, and three books of twenty chapters with two verses each. 2'007'001 is Amos 7:1.
struct SmallStructure : CLMBookStructure {
    std::vector<Child> GetChildKeys(std::int32_t key) const override
    {
        // Counts the calls, so that a test can tell how much of the book was read.
        ++questions;
        if (key == 0)
            return {{1, "Foreword to the Reader"}, {1'000'000, "Joel"}, {2'000'000, "Amos"}, {3'000'000, "Jonah"}};
        std::vector<Child> children;
        // 2'000'000 gives the chapters 2'001'000 to 2'020'000, and 2'007'000 gives the verses
        // 2'007'001 and 2'007'002.
        const bool isBook = key % 1'000'000 == 0;
        for (int i = 1; i <= (isBook ? 20 : 2); ++i)
            children.push_back({key + (isBook ? i * 1000 : i), QString::number(i)});
        return children;
    }
    // True for the root, books and chapters, which have children; false for verses and the
    // foreword, whose key is 1.
    bool HasKey(std::int32_t key) const override { return key % 1000 == 0; }

    mutable int questions = 0;
};

/// The same for topics: two letters, B without topics.
struct TopicStructure : SmallStructure {
    std::vector<Child> GetChildKeys(std::int32_t key) const override
    {
        if (key == 0)
            return {{1, "About these topics"}, {1000, "A"}, {3000, "C"}};
        return key == 1000 ? std::vector<Child>{{1001, "Aaron"}, {1002, "Abel"}} : std::vector<Child>{{3001, "Cain"}};
    }
};

template <class Structure>
class SmallBook : public BookStandIn
{
public:
    using BookStandIn::BookStandIn;
    // A new structure for each call, so its count of questions starts at 0.
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Structure>(); }
};
