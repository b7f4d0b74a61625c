#pragma once

#include <QDate>
#include <QString>

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

class CLMBook;
class CLMBookInformation;
class CLMBookStructure;
struct BCV;
struct BCVRange;

/// Sections are found by what they are about where a new printing of a book may have given them other keys.
namespace lm
{

/// The address of the verse, word or day that the section is about, else of its title.
std::string subjectOf(const CLMBookStructure& structure, std::int32_t key);
/// The same for titles that differ only in what isn't letters: a new edition has "Grace." where there was "GRACE".
std::string looseSubject(const std::string& subject);
/// The title without the year in which a devotional comes with new texts.
QString titleOfSeries(const CLMBookInformation& book);
/// The section that had the key when it was about that; of several the nearest one.
std::optional<std::int32_t> findSubject(const CLMBookStructure& structure, const std::string& subject,
                                        std::int32_t key);
/// All sections of one printing, to be found again in another one.
class Sections
{
public:
    explicit Sections(const CLMBookStructure& structure);

    /// What the section is about. Where each sermon has an introduction, this goes on with the nearest sections before
    /// and behind it that are alone with their subjects, how many introductions stand between them before this one, and
    /// its title: a month and its first day are about the same day.
    std::string placeOf(std::int32_t key) const;
    /// The subject alone will do: then it is the nearest to the key of those that are about it. The title of a psalm
    /// has the address of the first verse below it; that address alone means the verse.
    std::optional<std::int32_t> find(const std::string& place, std::int32_t key) const;
    /// Whether only one is about the same.
    bool isAlone(const std::string& place) const;

private:
    using Keys = std::vector<std::int32_t>;
    const Keys& about(const std::string& subject) const;

    std::unordered_map<std::string, Keys> m_keys;
    std::unordered_map<std::string, std::string> m_alike; ///< by letters: the subjects that no other one resembles
    std::map<std::int32_t, std::string> m_subjects;
    std::unordered_map<std::int32_t, std::string> m_titles; ///< of those that aren't alone with their subjects
    std::set<std::int32_t> m_headings;                      ///< of these, what stands among verses and is none
};

/// The subject in a place.
std::string subjectIn(const std::string& place);
/// The text of a passage for a page that shows more than one book: its links name the book, and its verses where they
/// stand in it.
std::string passageOf(const CLMBook& book, const BCVRange& passage);
/// The verse by which a Bible gives that one: the first, where a chapter has one text and no verses.
BCV findFirst(const CLMBookStructure& structure, BCV verse);
/// That of each chapter, in the book's own numbers.
std::vector<BCV> findLastVerses(const CLMBookStructure& structure);
/// Whether a book that was left at the section on that day is at today's page on another one. A diary always is, and a
/// devotional in which the reader has looked up one of the days around. Further away he reads it at his own pace, as
/// from the first of January, and finds it where he was.
bool isLeftForToday(const CLMBook& book, std::int32_t key, QDate day);
/// The address of the section, which leads there in other printings, too.
std::string lastingAddress(const CLMBook& book, std::int32_t key);

} // namespace lm
