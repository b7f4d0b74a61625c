/*
 * Cuts both texts into words, single signs and link attributes, and looks for the pieces of the
 * first in the second, in their order.
 */
#include "words/TextIn.h"

#include "words/HtmlWords.h"

#include <QRegularExpression>

bool lm::isTextIn(const std::string& text, const std::string& whole)
{
    if (whole.find(text) != std::string::npos)
        return true;
    const auto piecesOf = [](const QString& html) {
        static const QRegularExpression word("[\\p{L}\\p{M}\\p{N}]+|\\S");
        static const QRegularExpression linked("\\b(?:src|href)\\s*=\\s*(?:\"[^\"]*\"|'[^']*')");
        QStringList pieces;
        // Link attributes come from the raw HTML and follow after all the words.
        for (const auto& [kind, text] : {std::pair(&word, HtmlToPlainText(html)), {&linked, html}})
            for (const QRegularExpressionMatch& found : kind->globalMatch(text))
                pieces += found.captured();
        return pieces;
    };
    const QStringList pieces = piecesOf(QString::fromStdString(text));
    // Taking the earliest match is enough: "a b" is in "a x b", but not in "b a".
    auto next = pieces.begin();
    for (const QString& piece : piecesOf(QString::fromStdString(whole)))
        if (next != pieces.end() && *next == piece)
            ++next;
    return next == pieces.end();
}
