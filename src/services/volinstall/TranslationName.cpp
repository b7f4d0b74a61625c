#include "volinstall/TranslationName.h"

#include "books/Subjects.h"

#include <QFile>

#include <algorithm>
#include <map>

namespace LMVolinstall
{

namespace
{

/// A printing may lack a verse in some chapters. What only one of them has tells nothing.
bool countOtherwise(const std::vector<BCV>& first, const std::vector<BCV>& second)
{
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

QString nameTranslation(LMLibrary::CLibrary& library, const CLMBookFactory& factory, const CLMBook& bible)
{
    const auto information = bible.GetInformation();
    const QString abbreviation = QString::fromStdString(information->GetAbbreviation());
    if (information->GetCategory() != ebcBibles || abbreviation.isEmpty())
        return abbreviation;
    const LMLibrary::BookPtr own = library.FindEdition(information->GetBookId());
    const std::vector<LMLibrary::BookPtr> bibles = library.FindBooksByCategory(ebcBibles);
    std::vector<BCV> verses; // read only where another Bible has the name
    const auto isTaken = [&](const QString& name) {
        return std::ranges::any_of(bibles, [&](const LMLibrary::BookPtr& other) {
            const bool hadItFirst = other->TRANSLATION.compare(name, Qt::CaseInsensitive) == 0 &&
                                    (!own || other->PKID < own->PKID) && QFile::exists(other->LOCATION);
            if (!hadItFirst)
                return false;
            if (verses.empty())
                verses = lm::findLastVerses(*bible.GetStructure());
            try {
                const CLMBookPtr opened = factory.OpenBook(CLMLibraryLocation(other->LOCATION));
                return countOtherwise(lm::findLastVerses(*opened->GetStructure()), verses);
            } catch (const std::exception&) {
                return false; // nobody reads that one
            }
        });
    };
    QString name = abbreviation;
    for (int number = 2; isTaken(name); ++number)
        name = QStringLiteral("%1-%2").arg(abbreviation).arg(number);
    return name;
}

bool isNamedAfter(const std::string& name, const std::string& abbreviation)
{
    return !abbreviation.empty() && name.starts_with(abbreviation + '-');
}

} // namespace LMVolinstall
