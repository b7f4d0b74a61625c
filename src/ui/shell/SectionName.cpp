/*
 * Finds the title for a section or its page. A page's heading is sought first, and then named as
 * any section is.
 */
#include "shell/SectionName.h"

#include "books/BookStructure.h"
#include "core/GlobalObjects.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"

#include <QRegularExpression>

QString GetSectionName(const CLMBookStructure& structure, std::int32_t key)
{
    static const QRegularExpression numbers(" (\\d+):(\\d+)$");
    const QString title = structure.GetWholeTitle(key);
    const QRegularExpressionMatch verse = numbers.match(title);
    if (!verse.hasMatch())
        return title;
    const CLMBookMap& map = *LM::services().m_bookMap;
    const BCV place = structure.GetReference(key)->GetRange().start;
    const std::string book = title.first(verse.capturedStart()).toStdString();
    // "Romans 5:12" is split into book, 5 and 12, and gives way to the formatted place only if the
    // section's own reference starts there. Other titles that merely end in such numbers stay.
    const bool isStandIn = place.b && place.b == map.FindBookNumber(book, CLMBookMap::allBooks) &&
                           place.c == verse.captured(1).toUInt() && place.v == verse.captured(2).toUInt();
    return isStandIn ? QString::fromStdString(FormatBCV(map, place)) : title;
}

QString GetPageName(const CLMBookStructure& structure, std::int32_t key)
{
    // Goes down while the page holds the first child but ends before the last. With page 1 to 5
    // and chapters at 2, 30 and 60, it takes 2, and stops there as verses 3 to 5 all fit.
    const auto page = structure.GetPageRange(key);
    std::int32_t heading = page.first;
    // That of the book stands above its first chapter, too.
    for (auto below = structure.GetChildKeys(heading);
         !below.empty() && below.front().key <= page.last && page.last < below.back().key;
         below = structure.GetChildKeys(heading))
        heading = below.front().key;
    return GetSectionName(structure, heading);
}
