#include "userdata/NewPrinting.h"

#include "books/Book.h"
#include "userdata/AnnotationStore.h"

#include <unordered_map>

using Section = CLMAnnotationStore::MarkedSection;

namespace lm
{

namespace
{

/// The address of the verse, word or day that the section is about, else of its title.
std::string subjectOf(const CLMBookStructure& structure, std::int32_t key)
{
    using Kind = CLMBookReference::Kind;
    if (key < 0)
        return {};
    auto subject = structure.GetReference(key);
    const BCV& verse = subject->GetRange().start;
    if (subject->GetKind() == Kind::None)
        subject = std::make_shared<CLMBookReference>(structure.GetTitle(key));
    else if (subject->GetKind() == Kind::Verses) // whatever the book is called in this printing
        subject = std::make_shared<CLMBookReference>(BCV(verse.b, verse.c, verse.v));
    return CLMBookLocation(subject).GetURL();
}

/// Finds sections by what they are about. Several may be about the same.
class Printing
{
public:
    explicit Printing(const CLMBookStructure& structure)
    {
        for (std::int32_t page = 0; page >= 0; page = structure.FindNextPageKey(page)) {
            const auto [first, last] = structure.GetPageRange(page);
            for (std::int32_t key = first; key <= last; ++key)
                m_sections[subjectOf(structure, key)].push_back(key);
        }
    }

    /// By how much the section has moved, when there is no doubt.
    std::optional<std::int32_t> shiftOf(const Section& old) const
    {
        const auto found = m_sections.find(old.subject);
        const bool isSure = old.key >= 0 && found != m_sections.end() && found->second.size() == 1;
        return isSure ? std::optional(found->second.front() - old.key) : std::nullopt;
    }

    /// -1 when no section is about that any longer.
    std::int32_t find(const Section& old, std::int32_t shift) const
    {
        const auto found = m_sections.find(old.subject);
        if (found == m_sections.end())
            return -1;
        return *std::ranges::min_element(found->second, {},
                                         [&](std::int32_t key) { return std::abs(key - old.key - shift); });
    }

private:
    std::unordered_map<std::string, std::vector<std::int32_t>> m_sections;
};

} // namespace

void followNewPrinting(CLMAnnotationStore& marks, const CLMBook& book)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he makes of a section.
    if (information->GetCategory() == ebcUserBooks || information->GetCategory() == ebcParallelBooks)
        return;
    const std::vector<Section> sections = marks.GetMarkedSections(information->GetBookId());
    const auto structure = book.GetStructure();
    std::vector<CLMAnnotationStore::Move> moves;
    std::vector<Section> lost;
    for (const Section& section : sections) {
        const std::string subject = subjectOf(*structure, section.key);
        if (section.subject.empty() && !subject.empty())
            moves.push_back({section, {section.key, subject}});
        else if (section.subject != subject)
            lost.push_back(section);
    }
    if (!lost.empty()) {
        const Printing printing(*structure);
        std::int32_t shift = 0;
        for (const Section& section : lost) {
            if ((shift = printing.shiftOf(section).value_or(0)) != 0)
                break;
        }
        for (const Section& section : lost) {
            shift = printing.shiftOf(section).value_or(shift);
            moves.push_back({section, {printing.find(section, shift), section.subject}});
        }
    }
    std::erase_if(moves, [](const auto& move) { return move.from == move.to; });
    if (!moves.empty())
        marks.MoveMarks(information->GetBookId(), moves);
}

} // namespace lm
