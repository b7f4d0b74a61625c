#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"
#include "locations/Location.h"
#include "locations/Remembered.h"

/// A place in a book, given by the book's own key of the section or by a reference. A reference without a book is for
/// every window that can follow it.
class CLMBookLocation : public CLMLocation
{
public:
    CLMBookLocation();
    CLMBookLocation(lm::BookId book, std::int32_t section);
    explicit CLMBookLocation(std::shared_ptr<CLMBookReference> reference);
    CLMBookLocation(lm::BookId book, std::shared_ptr<CLMBookReference> reference);

    lm::BookId GetBookId() const { return m_book; }
    /// -1 when the place is given by its reference.
    std::int32_t GetSection() const { return m_section; }
    /// The reference given, else the one that the book has for the section, else an empty one. Never null, and the
    /// same object each time.
    std::shared_ptr<CLMBookReference> GetReference() const;
    /// Carries the section's anchor when the book can be opened.
    std::string GetURL() const override;

private:
    lm::BookId m_book;
    std::int32_t m_section = -1;
    std::shared_ptr<CLMBookReference> m_reference;
    lm::Remembered<std::shared_ptr<CLMBookReference>> m_sectionReference;
};

/// The book location that the address names; null for any other address.
std::shared_ptr<CLMBookLocation> ParseBookLocationUrl(std::string_view url);
