#pragma once

#include <QString>

#include <functional>
#include <optional>

/// Countries differ in what they write between the numbers of a reference.
namespace lm
{

/// References with colons before all verses, and commas between these: "Joh 3,16.18 ff. und 4,2" as "Joh
/// 3:16,18ff;4:2". Where numbers have a comma, "3,16" is a verse if the Bible has it. Elsewhere it may also be two
/// chapters, as "3, 16" is. Nothing when nobody can say, as in "Gen 1,2", or in "John 3;16", where Shift may have been
/// missed. `isThere` says whether a Bible has all the passages.
std::optional<QString> withColons(const QString& references, const std::function<bool(const QString&)>& isThere);

/// With a colon in "acts 2,38", and in "acts 2;38", for who wants one place.
QString withVerse(const QString& place);

} // namespace lm
