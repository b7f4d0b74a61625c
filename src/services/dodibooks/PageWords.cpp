/*
 * Cuts a converted page into words and files them by section, so that a word's place in its list
 * matches the position that the index gives. WordReader visits blocks and their parts in the order
 * of the text, and an anchor switches the list that words go to. A run may end within a word, so
 * m_startsWord carries over whether the next letters begin a new one.
 */
#include "dodibooks/PageWords.h"

#include "words/Words.h"

namespace lm
{

namespace
{

constexpr quint32 red = 0xFF0000;

class WordReader
{
public:
    explicit WordReader(bool joinsHebrew)
        : m_joinsHebrew(joinsHebrew)
    {
    }
    std::map<int, std::vector<PageWord>> words;

    void operator()(const Table& table)
    {
        for (const std::vector<Cell>& row : table.rows) {
            // for_each takes its function by value. Without std::ref a copy of the reader would do
            // the work, with its own state.
            for (const Cell& cell : row)
                std::ranges::for_each(cell.text, std::ref(*this));
        }
    }
    void operator()(const Paragraph& paragraph)
    {
        m_startsWord = true;
        for (const auto& part : paragraph.parts)
            std::visit(std::ref(*this), part);
    }
    // Elements of a std::map stay where they are when others are added, so the pointer remains
    // valid.
    void operator()(const Anchor& anchor) { m_words = &words[anchor.index]; }
    void operator()(const Link& link)
    {
        for (const auto& part : link.parts)
            std::visit(std::ref(*this), part);
    }
    void operator()(const LineBreak&) { m_startsWord = true; }
    void operator()(const Picture&) {}
    void operator()(const Run& run);

private:
    const bool m_joinsHebrew;
    // Text before the first anchor goes to section 0. The map is declared above because it has to
    // exist before this is set.
    std::vector<PageWord>* m_words = &words[0];
    bool m_startsWord = true; ///< no letter stands right before
};

// Only raised text can be left out: a raised "16" or "H430" isn't counted, a raised "a" is. The
// word must not be empty.
bool isCounted(const Run& run, QStringView word)
{
    const bool isStrongsNumber = word.size() > 1 && (word[0] == u'H' || word[0] == u'G') && word[1].isDigit();
    return !run.raised || !(isStrongsNumber || word[0].isDigit());
}

void WordReader::operator()(const Run& run)
{
    const bool joinsOthers = run.text == u"-" || run.text == u"\u00B4"; // as in Greek words
    // m_startsWord stays as it was, so a word can go on behind such a run.
    if (run.hidden || run.lowered || joinsOthers)
        return;
    const QStringView text = run.text;
    qsizetype at = 0;
    for (;;) {
        const qsizetype before = at;
        const QStringView word = NextTextWord(text, at);
        const qsizetype start = at - word.size();
        // Anything skipped before the word, or left over at the end of the run, parts words. After
        // "the " the next run begins a new word; after "Lo" a run "rd" goes on with it, as nothing
        // was left over.
        m_startsWord |= start > before || (word.isEmpty() && before < text.size());
        if (word.isEmpty())
            return;
        if (start > 0 && text[start - 1] == u'\u2019' && word[0] == u's') { // as behind "LORD" in small capitals
            at = start + 1;
            continue;
        }
        if (!isCounted(run, word))
            continue;
        // Where the index counts parts apart, two words joined by a maqaf give three entries. The
        // first part may still continue a word of the run before.
        for (const QStringView part : m_joinsHebrew ? QList{word} : splitAtMaqafs(word)) {
            const bool isApart = !m_joinsHebrew && (part == maqaf || part.data() != word.data());
            // In an empty list there is no word to go on with, even if letters stood right before
            // the anchor. A word that spans runs has the colour of its first.
            if (m_startsWord || isApart || m_words->empty())
                m_words->push_back({part.toString(), run.colour == red});
            else
                m_words->back().text += part;
            m_startsWord = false;
        }
    }
}

} // namespace

std::map<int, std::vector<PageWord>> wordsOfPage(const RichPage& page, bool joinsHebrew)
{
    WordReader reader(joinsHebrew);
    for (const auto& block : page)
        std::visit(std::ref(reader), block);
    // A member isn't moved by a plain return, so without std::move the whole map would be copied.
    return std::move(reader.words);
}

} // namespace lm
