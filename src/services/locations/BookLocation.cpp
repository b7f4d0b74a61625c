/*
 * Holds a place in a book as a section number or as a reference, and turns it into an address. A
 * given reference comes with section -1, which tells GetURL to choose the address by the
 * reference's kind. A section is written as a plain book address, for which lm::BookLookup
 * supplies the anchor. The same lookup supplies the section's own reference when GetReference has
 * none to return.
 */
#include "locations/BookLocation.h"

#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"

CLMBookLocation::CLMBookLocation()
    : CLMBookLocation(lm::BookId(), -1)
{
}

CLMBookLocation::CLMBookLocation(lm::BookId book, std::int32_t section)
    : m_book(book)
    , m_section(section)
{
    // The other constructors delegate to this one, so each location starts with the default style.
    SetContent(MakeContentStyle("default"));
}

CLMBookLocation::CLMBookLocation(std::shared_ptr<CLMBookReference> reference)
    : CLMBookLocation(lm::BookId(), std::move(reference))
{
}

CLMBookLocation::CLMBookLocation(lm::BookId book, std::shared_ptr<CLMBookReference> reference)
    : CLMBookLocation(book, -1)
{
    m_reference = std::move(reference);
}

std::shared_ptr<CLMBookReference> CLMBookLocation::GetReference() const
{
    if (m_reference)
        return m_reference;
    // A null answer is replaced by an empty reference, so callers can use the result without a
    // check.
    const auto found = m_sectionReference.value([this] {
        auto reference = lm::BookLookup::current().reference(m_book, m_section);
        return std::optional(reference ? reference : std::make_shared<CLMBookReference>());
    });
    return *found;
}

std::string CLMBookLocation::GetURL() const
{
    // A reference of kind None leaves the switch and gets the plain book address below, with
    // section -1.
    if (m_section < 0 && m_reference) {
        using Kind = CLMBookReference::Kind;
        const std::string first = m_reference->GetWord().toStdString();
        const std::string second = m_reference->GetSecondText().toStdString();
        const std::string third = m_reference->GetThirdText().toStdString();
        switch (m_reference->GetKind()) {
        case Kind::Verses:
            return MakeBcvUrl(m_book, m_reference->GetRange(), third);
        case Kind::Word:
            return MakeWordUrl(m_book, first, third);
        case Kind::Path:
            return MakePathUrl(m_book, second, third);
        case Kind::Date:
            return MakeDateUrl(m_book, m_reference->GetDate(), third);
        case Kind::Strong:
            return MakeStrongUrl(m_book, first, second);
        case Kind::None:
            break;
        }
    }

    std::string url = MakeBookUrl(m_book, m_section, "section" + std::to_string(m_section) + ".htm");
    if (m_section >= 0)
        if (const auto anchor = lm::BookLookup::current().anchor(m_book, m_section))
            url += '#' + *anchor;
    return url;
}

std::shared_ptr<CLMBookLocation> ParseBookLocationUrl(std::string_view url)
{
    return std::dynamic_pointer_cast<CLMBookLocation>(CreateLocationFromUrl(url));
}
