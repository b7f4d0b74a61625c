#pragma once

#include "markupconv/RichPage.h"

namespace lm
{

/// A ground of two colours, mixed as the percentage says.
struct Shading {
    int percent = 0;
    quint32 pattern = 0x000000, ground = 0xFFFFFF;
    quint32 colour() const;
};

/// Puts tables together. Rich text has rows only: first how wide their cells are, then the cells' text.
class TableMaker
{
public:
    void startRow();
    bool isInRow() const { return m_isInRow; }

    // The next cell's look, which ends with its right edge.
    Shading shading;
    void selectBorder(int side) { selectBorder(m_look.borders[side]); }
    void selectBorder(Border& border) { m_border = &border; }
    void deselectBorder() { m_border = &m_noBorder; }
    Border& border() { return *m_border; }
    void endCellLook(int edge);

    void addText(Paragraph paragraph) { m_text.push_back(std::move(paragraph)); }
    void endCell();
    void endRow();

    /// The rows so far as a table, if there are any, and text that never became a cell.
    void finish(RichPage& page);

private:
    struct Look {
        Cell cell;
        int edge = 0;
    };
    void spreadColumns();

    std::vector<Look> m_looks;
    Cell m_look;
    Border m_noBorder;
    Border* m_border = &m_noBorder;

    std::vector<Paragraph> m_text;
    std::vector<Cell> m_cells;
    Table m_table;
    std::vector<std::vector<int>> m_edges; ///< of the table's cells, in pixels
    bool m_isInRow = false;
};

} // namespace lm
