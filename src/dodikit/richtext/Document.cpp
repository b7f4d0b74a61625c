/*
 * Builds a rich text piece by piece and answers what holds at a place in it: its section, link,
 * language and visible words. The text and the three lists of runs grow together in append, and
 * lookups by letter rely on their covering the same length.
 */
#include "richtext/Document.h"

namespace lm::rich
{

QString withoutMarks(QString text)
{
    // Takes out all characters up to U+0004, the zero character among them. The line and paragraph
    // marks, U+2028 and U+2029, stay.
    return text.removeIf([](QChar c) { return c <= Mark::picture; });
}

void Document::append(const QString& part, const CharFormat& format, const ParaFormat& paragraph,
                      const SectionFormat& section)
{
    text += part;
    characters.append(format, part.size());
    paragraphs.append(paragraph, part.size());
    sections.append(section, part.size());
}

Part Document::level(int number) const
{
    const auto at = static_cast<std::size_t>(number);
    if (levels.empty() && number == 0)
        return {0, text.size()};
    if (number < 0 || at >= levels.size())
        return {};
    return {levels[at], at + 1 < levels.size() ? levels[at + 1] : text.size()};
}

const Link* Document::linkAt(qsizetype letter) const
{
    // Finds the first link that ends behind the letter. An end is exclusive: a link from 5 to 10
    // holds letter 9 but not 10. The search needs links in order and without overlap.
    const auto link = std::ranges::upper_bound(links, letter, {}, [](const Link& l) { return l.text.end; });
    return link == links.end() || link->text.start > letter ? nullptr : &*link;
}

const Link* Document::nextLink(qsizetype letter) const
{
    const auto link = std::ranges::upper_bound(links, letter, {}, [](const Link& l) { return l.text.start; });
    return link == links.end() ? nullptr : &*link;
}

quint16 Document::languageAt(qsizetype letter) const
{
    const int own = characters.at(letter).format.language;
    const int language = own != 0 ? own : format.language;
    return language != 0 ? static_cast<quint16>(language) : quint16(LanguageId::English);
}

cLanguageString Document::visibleText(Part part) const
{
    cLanguageString visible;
    for (qsizetype at = part.start; at < part.end;) {
        const auto& run = characters.at(at);
        const qsizetype end = std::min(run.end, part.end);
        QString letters = run.format.isHidden ? QString() : text.sliced(at, end - at);
        // This has to come before control characters are removed: cellEnd is one, and the words of
        // neighbouring cells would run together.
        for (const QChar blank : {Mark::cellEnd, Mark::lineBreak, Mark::paragraphEnd})
            letters.replace(blank, u' ');
        letters.removeIf([](QChar c) { return c.category() == QChar::Other_Control; });
        visible += cLanguageString(letters, languageAt(at));
        at = end;
    }
    return visible;
}

} // namespace lm::rich
