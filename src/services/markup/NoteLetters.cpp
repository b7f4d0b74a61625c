/*
 * Makes the sizes of letters in a note relative to the text around it. begunSize finds the size to
 * count from, mostly by what the greater part of the note has, and fitLetters replaces absolute
 * sizes by percentages of what encloses them. Both go through the note piece by piece with
 * notePart and keep a stack of sizes for the open elements.
 */
#include "markup/NoteLetters.h"

#include "core/LetterSizes.h"
#include "core/Settings.h"

#include <QRegularExpression>

#include <algorithm>
#include <map>

namespace
{

/// The start of an element within a line, with the size of its letters, or its end; another tag, or words. Where lines
/// are joined, the engine writes sizes as styles.
const QRegularExpression& notePart()
{
    static const QString inLine = "(?:font|span|a|b|strong|i|em|u|s|strike|sub|sup)\\b";
    static const QRegularExpression part(
        "(<)" + inLine +
            "[^>]*?(?:(\\ssize=[\"']?(\\d)\\b[\"']?|font-size:\\s*((?:x+-)?(?:small|large)|medium)\\b;?)[^>]*)?>|"
            "(</)" +
            inLine + "[^>]*>|<[^>]*>|([^<]+)",
        QRegularExpression::CaseInsensitiveOption);
    return part;
}

// The values are the numbers of the groups in notePart's expression, so both have to change
// together.
enum Piece { start = 1, size, number, name, end, words };

int sizeOf(const QRegularExpressionMatch& letters)
{
    static const QStringList names{"x-small", "small", "medium", "large", "x-large", "xx-large", "xxx-large"};
    // x-small is 1, medium 3 and xxx-large 7; a name that isn't in the list, such as xx-small,
    // gives 0 and is raised to 1.
    const int named = int(names.indexOf(letters.captured(name).toLower())) + 1;
    return std::clamp(letters.hasCaptured(name) ? named : letters.capturedView(number).toInt(), 1, 7);
}

/// The size that most letters have; 0 when none has one.
int usualSize(const QString& note)
{
    // The 0 at the bottom stands for letters without a size, whose count is erased before the
    // largest is sought. Surplus end tags leave it in place.
    std::vector<int> sizes{0};
    std::map<int, qsizetype> letters;
    for (const QRegularExpressionMatch& next : notePart().globalMatch(note)) {
        if (next.hasCaptured(words))
            letters[sizes.back()] += next.capturedLength(words);
        else if (next.hasCaptured(end) && sizes.size() > 1)
            sizes.pop_back();
        else if (next.hasCaptured(start))
            sizes.push_back(next.hasCaptured(size) ? sizeOf(next) : sizes.back());
    }
    letters.erase(0);
    // Of equal counts the smaller size wins, as the map ascends and max_element keeps the first.
    const auto most = std::ranges::max_element(letters, {}, &std::pair<const int, qsizetype>::second);
    return most == letters.end() ? 0 : most->first;
}

} // namespace

int lm::begunSize(const std::string& note)
{
    constexpr int normal = 3;
    const int wanted = htmlSize(CLMSettings::Instance()->m_bookfontsize);
    const int usual = usualSize(QString::fromStdString(note));
    // With 5 wanted, a usual size of 4 stays, 6 becomes 5 and 2 becomes 3.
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
        if (next.hasCaptured(end) && around.size() > 1) {
            if (around.back().isOther)
                piece.prepend("</span>");
            around.pop_back();
        } else if (next.hasCaptured(start)) {
            const int before = around.back().size;
            const int now = next.hasCaptured(size) ? sizeOf(next) : before;
            piece.remove(next.captured(size));
            // Percentages count from the enclosing element, hence before and not begunSize. The
            // span opens right behind the start tag, so isOther has it closed right before the end
            // tag.
            if (now != before)
                piece +=
                    QStringLiteral("<span style=\"font-size: %1%\">").arg(100 * htmlPixels(now) / htmlPixels(before));
            around.push_back({now, now != before});
        }
        fitted += piece;
    }
    return fitted.toStdString();
}
