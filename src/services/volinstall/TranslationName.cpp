/*
 * Finds a name for a Bible's translation under which its verses are counted alike. It tries the
 * abbreviation, then numbered ones, and compares the last verse of each chapter with what the
 * library has noted for that name. The first name that agrees is taken, and its note is extended
 * in the same step.
 */
#include "volinstall/TranslationName.h"

#include "books/Subjects.h"
#include "locations/BibleChapters.h"

#include <algorithm>
#include <map>

namespace LMVolinstall
{

namespace
{

/// A printing may lack a verse in some chapters. What only one of them has tells nothing.
bool countOtherwise(const std::vector<BCV>& first, const std::vector<BCV>& second)
{
    // Three differing chapters still pass as faults of the printing; a fourth makes it another way
    // of counting.
    constexpr int mostFaults = 3;
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> chapters;
    for (const BCV& last : first)
        chapters[{last.b, last.c}] = last.v;
    return std::ranges::count_if(second, [&chapters](const BCV& last) {
               const auto same = chapters.find({last.b, last.c});
               return same != chapters.end() && same->second != last.v;
           }) > mostFaults;
}

} // namespace

QString nameTranslation(LMLibrary::CLibrary& library, const CLMBook& bible)
{
    const auto information = bible.GetInformation();
    const QString abbreviation = QString::fromStdString(information->GetAbbreviation());
    if (information->GetCategory() != ebcBibles || abbreviation.isEmpty())
        return abbreviation;
    const std::vector<BCV> verses = lm::findLastVerses(*bible.GetStructure());
    QString name = abbreviation;
    // A successful call also notes the verses, so the name is taken from then on.
    for (int number = 2; !keepCounting(library, name.toStdString(), verses); ++number)
        name = QStringLiteral("%1-%2").arg(abbreviation).arg(number);
    return name;
}

bool keepCounting(LMLibrary::CLibrary& library, const std::string& translation, std::vector<BCV> lastVerses)
{
    const std::string known = library.GetLastVerses(translation);
    const std::vector<BCV> before = lm::readLastVerses(known);
    if (countOtherwise(before, lastVerses))
        return false;
    // A New Testament may have the name of a whole Bible.
    std::ranges::copy_if(before, std::back_inserter(lastVerses), [present = lastVerses](const BCV& last) {
        // This searches a copy, as lastVerses grows meanwhile: otherwise the first chapter added
        // of a missing book would keep out its other chapters.
        return std::ranges::find(present, last.b, &BCV::b) == present.end();
    });
    // Sorting by book alone, and stably, leaves the chapters of each book in their order.
    std::ranges::stable_sort(lastVerses, {}, &BCV::b);
    if (const std::string text = lm::writeLastVerses(lastVerses); text != known)
        library.SetLastVerses(translation, text);
    return true;
}

bool isNamedAfter(const std::string& name, const std::string& abbreviation)
{
    // "LUT-2" is named after "LUT", but "LUT" itself isn't.
    return !abbreviation.empty() && name.starts_with(abbreviation + '-');
}

} // namespace LMVolinstall
