#pragma once

#include "books/Book.h"

/// A foreword, and three books of twenty chapters with two verses each. 2'007'001 is Amos 7:1.
struct SmallStructure : CLMBookStructure {
    std::vector<Child> GetChildKeys(std::int32_t key) const override
    {
        ++questions;
        if (key == 0)
            return {{1, "Foreword to the Reader"}, {1'000'000, "Joel"}, {2'000'000, "Amos"}, {3'000'000, "Jonah"}};
        std::vector<Child> children;
        const bool isBook = key % 1'000'000 == 0;
        for (int i = 1; i <= (isBook ? 20 : 2); ++i)
            children.push_back({key + (isBook ? i * 1000 : i), QString::number(i)});
        return children;
    }
    bool HasKey(std::int32_t key) const override { return key % 1000 == 0; }
    QString GetTitle(std::int32_t) const override { return {}; }
    std::int32_t FindNextPageKey(std::int32_t) const override { return -1; }
    std::int32_t FindPreviousPageKey(std::int32_t) const override { return -1; }
    std::int32_t GetNextKey(std::int32_t key) const override { return key; }
    std::int32_t GetPreviousKey(std::int32_t key) const override { return key; }
    std::int32_t GetNextPage(std::int32_t key) const override { return key; }
    std::int32_t GetPreviousPage(std::int32_t key) const override { return key; }
    KeyRange GetPageRange(std::int32_t key) const override { return {key, key}; }
    std::int32_t GetPageKey(std::int32_t) const override { return 0; }
    std::string GetAnchor(std::int32_t) const override { return {}; }
    std::optional<std::int32_t> ParseAnchor(const std::string&, std::int32_t) const override { return {}; }
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t) const override
    {
        return std::make_shared<CLMBookReference>();
    }
    std::optional<std::int32_t> FindKey(const CLMBookReference&, bool) const override { return {}; }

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
class SmallBook : public CLMBook
{
public:
    explicit SmallBook(lm::BookFacts facts)
        : m_information(std::make_shared<CLMBookInformation>(std::move(facts)))
    {
    }
    void Open(const CLMLibraryLocation&) override {}
    CLMMemBufPtr GetContent(const CLMLocation&, CLMPageRequest) const override { return nullptr; }
    bool CanDisplay(const CLMLocation&) const override { return false; }
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override { return nullptr; }
    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return m_information; }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Structure>(); }

private:
    const std::shared_ptr<const CLMBookInformation> m_information;
};
