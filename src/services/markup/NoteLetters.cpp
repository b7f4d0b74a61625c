#include "markup/NoteLetters.h"

#include "core/LetterSizes.h"
#include "core/Settings.h"

#include <QRegularExpression>

#include <algorithm>
#include <map>

namespace
{

/// A change of letters, its end, another tag, or words.
const QRegularExpression& notePart()
{
    static const QRegularExpression part(
        "<font\\b[^>]*?(?:( size=[\"']?(\\d)\\b[\"']?)[^>]*)?>|(</font>)|<[^>]*>|([^<]+)",
        QRegularExpression::CaseInsensitiveOption);
    return part;
}

int sizeOf(const QRegularExpressionMatch& font)
{
    return std::clamp(font.capturedView(2).toInt(), 1, 7);
}

bool isFont(const QRegularExpressionMatch& part)
{
    return part.capturedView().startsWith(u"<font", Qt::CaseInsensitive);
}

/// The size that most letters have; 0 when none has one.
int usualSize(const QString& note)
{
    std::vector<int> sizes{0};
    std::map<int, qsizetype> letters;
    for (const QRegularExpressionMatch& next : notePart().globalMatch(note)) {
        if (next.hasCaptured(4))
            letters[sizes.back()] += next.capturedLength(4);
        else if (next.hasCaptured(3) && sizes.size() > 1)
            sizes.pop_back();
        else if (isFont(next))
            sizes.push_back(next.hasCaptured(1) ? sizeOf(next) : sizes.back());
    }
    letters.erase(0);
    const auto most = std::ranges::max_element(letters, {}, &std::pair<const int, qsizetype>::second);
    return most == letters.end() ? 0 : most->first;
}

} // namespace

int lm::begunSize(const std::string& note)
{
    constexpr int normal = 3;
    const int wanted = htmlSize(CLMSettings::Instance()->m_bookfontsize);
    const int usual = usualSize(QString::fromStdString(note));
    return usual ? std::clamp(usual, std::min(normal, wanted), std::max(normal, wanted)) : wanted;
}

std::string lm::fitLetters(const std::string& note)
{
    return fitLetters(note, begunSize(note));
}

std::string lm::fitLetters(const std::string& part, int begunSize)
{
    struct Letters {
        int size;
        bool isOther;
    };
    const auto text = QString::fromStdString(part);
    std::vector<Letters> around{{begunSize, false}};
    QString fitted;
    for (const QRegularExpressionMatch& next : notePart().globalMatch(text)) {
        QString piece = next.captured();
        if (next.hasCaptured(3) && around.size() > 1) {
            if (around.back().isOther)
                piece.prepend("</span>");
            around.pop_back();
        } else if (isFont(next)) {
            const int before = around.back().size;
            const int size = next.hasCaptured(1) ? sizeOf(next) : before;
            piece.remove(next.captured(1));
            if (size != before)
                piece +=
                    QStringLiteral("<span style=\"font-size: %1%\">").arg(100 * htmlPixels(size) / htmlPixels(before));
            around.push_back({size, size != before});
        }
        fitted += piece;
    }
    return fitted.toStdString();
}
