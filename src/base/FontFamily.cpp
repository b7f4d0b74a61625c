#include "base/FontFamily.h"

#include <algorithm>
#include <array>

namespace lm
{

namespace
{

struct Face {
    const char* name;
    const char* likeIt;
    const char* kind;
};
constexpr Face otherFace{"", "", "serif"};
constexpr std::array<Face, 5> faces = {{{"Times New Roman", "Liberation Serif, ", "serif"},
                                        {"Garamond", "EB Garamond, ", "serif"},
                                        {"Verdana", "DejaVu Sans, ", "sans-serif"},
                                        {"Tahoma", "Verdana, DejaVu Sans, ", "sans-serif"},
                                        {"Courier New", "Liberation Mono, ", "monospace"}}};

} // namespace

QByteArray fontFamily(const QString& face)
{
    const auto known = std::ranges::find_if(faces, [&](const Face& each) { return face == QLatin1String(each.name); });
    const Face& like = known == faces.end() ? otherFace : *known;
    const QByteArray own = face.toHtmlEscaped().replace(u'\'', QStringLiteral("&#39;")).toUtf8() + ", ";
    return (face == QStringLiteral("Default") ? QByteArray() : own) + like.likeIt + "LMGreekHebrew, " + like.kind;
}

} // namespace lm
