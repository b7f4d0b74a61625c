#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class CLMBook;
class CLMBookStructure;
struct BCV;

/// Sections are found by what they are about where a new printing of a book may have given them other keys.
namespace lm
{

/// The address of the verse, word or day that the section is about, else of its title.
std::string subjectOf(const CLMBookStructure& structure, std::int32_t key);
/// The keys of all sections, in order.
using SectionsBySubject = std::unordered_map<std::string, std::vector<std::int32_t>>;
SectionsBySubject sectionsBySubject(const CLMBookStructure& structure);
/// The section that had the key when it was about that; of several the nearest one.
std::optional<std::int32_t> findSubject(const SectionsBySubject& sections, const std::string& subject,
                                        std::int32_t key);
std::optional<std::int32_t> findSubject(const CLMBookStructure& structure, const std::string& subject,
                                        std::int32_t key);
/// The verse by which a Bible gives that one: the first, where a chapter has one text and no verses.
BCV findFirst(const CLMBookStructure& structure, BCV verse);
/// The address of the section, which leads there in other printings, too.
std::string lastingAddress(const CLMBook& book, std::int32_t key);

} // namespace lm
