#include "books/Subjects.h"

#include "books/Book.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"

namespace lm
{

std::string subjectOf(const CLMBookStructure& structure, std::int32_t key)
{
    using Kind = CLMBookReference::Kind;
    auto subject = structure.GetReference(key);
    const BCV& verse = subject->GetRange().start;
    if (subject->GetKind() == Kind::None)
        subject = std::make_shared<CLMBookReference>(structure.GetTitle(key));
    else if (subject->GetKind() == Kind::Verses) // whatever the book is called in this printing
        subject = std::make_shared<CLMBookReference>(BCV(verse.b, verse.c, verse.v));
    return CLMBookLocation(subject).GetURL();
}

SectionsBySubject sectionsBySubject(const CLMBookStructure& structure)
{
    SectionsBySubject sections;
    for (std::int32_t page = 0; page >= 0; page = structure.FindNextPageKey(page)) {
        const auto [first, last] = structure.GetPageRange(page);
        for (std::int32_t key = first; key <= last; ++key)
            sections[subjectOf(structure, key)].push_back(key);
    }
    return sections;
}

std::optional<std::int32_t> findSubject(const CLMBookStructure& structure, const std::string& subject, std::int32_t key)
{
    return subjectOf(structure, key) == subject ? key : findSubject(sectionsBySubject(structure), subject, key);
}

std::optional<std::int32_t> findSubject(const SectionsBySubject& sections, const std::string& subject, std::int32_t key)
{
    const auto found = sections.find(subject);
    if (found == sections.end())
        return std::nullopt;
    return *std::ranges::min_element(found->second, {}, [key](std::int32_t other) { return std::abs(other - key); });
}

BCV findFirst(const CLMBookStructure& structure, BCV verse)
{
    const std::optional<std::int32_t> key = structure.FindKey(CLMBookReference(verse), true);
    const BCV found = key ? structure.GetReference(*key)->GetRange().start : BCV();
    if (found.b != 0 && found.v == 0)
        verse.v = 1;
    return verse;
}

std::string lastingAddress(const CLMBook& book, std::int32_t key)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he calls it.
    const bool isOwn = information->GetCategory() == ebcUserBooks;
    return MakeBookUrl(information->GetBookId(), key, isOwn ? std::string() : subjectOf(*book.GetStructure(), key));
}

} // namespace lm
