/*
 * A base for test books. The facts come from the constructor or, in a derived class, from SetFacts
 * once Open knows them; the content calls give null for any location.
 */
#pragma once

#include "books/Book.h"

/// What the tests of any room make their books of. It tells its facts, and shows nothing.
class BookStandIn : public CLMBook
{
public:
    explicit BookStandIn(lm::BookFacts facts = {}) { SetFacts(std::move(facts)); }

    void Open(const CLMLibraryLocation&) override {}
    CLMMemBufPtr GetContent(const CLMLocation&, CLMPageRequest) const override { return nullptr; }
    bool CanDisplay(const CLMLocation&) const override { return false; }
    CLMMemBufPtr GetRangeContent(const BCVRange&) const override { return nullptr; }
    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return m_information; }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return CLMBookStructure::None(); }

protected:
    // Makes a new object and leaves the old one alone, so whoever got that from GetInformation
    // keeps the facts as they were.
    void SetFacts(lm::BookFacts facts) { m_information = std::make_shared<CLMBookInformation>(std::move(facts)); }

private:
    std::shared_ptr<const CLMBookInformation> m_information;
};
