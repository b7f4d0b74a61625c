/*
 * Takes a page from rich text to HTML: ConvertData reads it into blocks, ExtractVerses keeps what
 * lies between two anchors, and ApplyTransform writes the body. VerseCut remembers whether it is
 * inside the wanted part, so blocks must be visited in page order.
 */
#include "markupconv/Converter.h"

#include "markupconv/HtmlWriter.h"
#include "markupconv/RichPageReader.h"

namespace lm
{

namespace
{

/// Goes through a page in the order of its text and drops what stands before one anchor and behind another.
class VerseCut
{
public:
    VerseCut(int start, int end)
        : m_start(start)
        , m_end(end)
        , m_isInside(start <= 0) // what stands above the first anchor belongs to it
    {
    }

    void operator()(Paragraph& paragraph)
    {
        std::erase_if(paragraph.parts, [this](const auto& part) {
            if (const auto* anchor = std::get_if<Anchor>(&part)) {
                // With start 2 and end 4, the anchors 1, 2, 3, 4, 2 keep 2 and 3 with what follows
                // them: 4 closes the cut, and m_isOver stops the second 2 from opening it again.
                m_isInside = (m_isInside || anchor->index == m_start) && anchor->index != m_end && !m_isOver;
                m_isOver |= anchor->index == m_end;
            }
            return !m_isInside;
        });
    }
    void operator()(Table& table)
    {
        for (std::vector<Cell>& row : table.rows) {
            for (Cell& cell : row) {
                std::ranges::for_each(cell.text, *this);
                std::erase_if(cell.text, isEmpty);
            }
        }
        // A row with one filled cell keeps its empty ones too, so columns stay in place.
        std::erase_if(table.rows, [](const std::vector<Cell>& row) {
            return std::ranges::all_of(row, [](const Cell& cell) { return cell.text.empty(); });
        });
    }

    static bool isEmpty(const Paragraph& paragraph) { return paragraph.parts.empty(); }

private:
    const int m_start;
    const int m_end;
    bool m_isInside;
    bool m_isOver = false;
};

} // namespace

RichPage ConvertData(QByteArrayView rtf)
{
    return RichPageReader(rtf).read();
}

RichPage ExtractVerses(RichPage page, int startVerse, int endVerse)
{
    VerseCut cut(startVerse, endVerse);
    // std::ref passes the one cut on, so a section continues from one paragraph into the next.
    for (auto& block : page)
        std::visit(std::ref(cut), block);
    // Paragraphs that were empty from the start go as well.
    std::erase_if(page, [](const auto& block) {
        const auto* paragraph = std::get_if<Paragraph>(&block);
        return paragraph ? VerseCut::isEmpty(*paragraph) : std::get<Table>(block).rows.empty();
    });
    return page;
}

QByteArray ApplyTransform(const RichPage& page, const PageWish& wish)
{
    return HtmlWriter(wish).write(page);
}

} // namespace lm
