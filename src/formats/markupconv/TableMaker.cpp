/*
 * Gathers cells and rows until the table is over, then works out how wide the cells are and how
 * many columns they span. Looks and texts are collected apart and joined by position in endRow, so
 * it doesn't matter which of them comes first. finish() puts the result on the page and leaves
 * nothing behind for the next table.
 */
#include "markupconv/TableMaker.h"

#include "markupconv/Names.h"

#include <set>

namespace lm
{

quint32 Shading::colour() const
{
    // Each colour channel is mixed by itself: 25 percent of black on white gives 255 * 75 / 100 =
    // 191, so 0xBFBFBF. The limits keep 100 - share from wrapping around below zero.
    const quint32 share = std::clamp(percent, 0, 100);
    quint32 mixed = 0;
    for (const int shift : {16, 8, 0})
        mixed |= ((pattern >> shift & 0xFF) * share + (ground >> shift & 0xFF) * (100 - share)) / 100 << shift;
    return mixed;
}

/// Some programs tell the looks of a row's cells again behind their text.
void TableMaker::startRow()
{
    m_isInRow = true;
    // Only the looks start again, so a repeated description replaces the first one, and the cells
    // that already have text stay.
    m_looks.clear();
    m_look = {};
    shading = {};
    deselectBorder();
}

void TableMaker::endCellLook(int edge)
{
    const quint32 ground = shading.colour();
    // White is also what a cell without shading gets, so it counts as no colour.
    m_look.back = ground == 0xFFFFFF ? noColour : ground;
    m_looks.push_back({std::exchange(m_look, {}), edge});
    shading = {};
    // The selected border may lie in m_look, which belongs to the next cell from here on.
    deselectBorder();
}

void TableMaker::endCell()
{
    m_cells.emplace_back().text = std::exchange(m_text, {});
}

void TableMaker::endRow()
{
    m_isInRow = false;
    // A row without cells adds no edges either, so m_edges and the table's rows keep the same
    // indices.
    if (m_cells.empty())
        return;
    std::vector<int>& edges = m_edges.emplace_back();
    for (std::size_t i = 0; i < m_cells.size(); ++i) {
        if (i < m_looks.size()) {
            // The look replaces the whole cell, so its text is set aside and put back. Cells
            // beyond the last look keep the defaults and get the edge 0.
            std::vector<Paragraph> text = std::move(m_cells[i].text);
            m_cells[i] = m_looks[i].cell;
            m_cells[i].text = std::move(text);
        }
        edges.push_back(i < m_looks.size() ? std::max(m_looks[i].edge, 0) / twipsPerPixel : 0);
    }
    m_table.rows.push_back(std::exchange(m_cells, {}));
}

/// Cells of different rows share columns: one for each edge that any of them has.
void TableMaker::spreadColumns()
{
    std::set<int> all;
    for (const std::vector<int>& row : m_edges)
        all.insert(row.begin(), row.end());
    const qint64 width = all.empty() ? 0 : *all.rbegin();
    if (width == 0)
        return;
    std::set<int> columns = {0};
    // Edges become percentages of the widest one. Rows with edges at 100, 200 and at 50, 200
    // pixels give the columns 0, 25, 50, 100: the first row's cells span 2 and 1 columns, the
    // second row's 1 and 2.
    for (const int edge : all)
        columns.insert(static_cast<int>(edge * 100 / width));
    for (std::size_t row = 0; row < m_edges.size(); ++row) {
        int before = 0;
        int columnsBefore = 0;
        for (std::size_t i = 0; i < m_edges[row].size(); ++i) {
            const int edge = static_cast<int>(m_edges[row][i] * 100 / width);
            const int column = static_cast<int>(std::distance(columns.begin(), columns.lower_bound(edge)));
            Cell& cell = m_table.rows[row][i];
            // An edge that is missing or lies left of the one before still gives one column, with
            // a width of 0 percent.
            cell.columns = std::max(column - columnsBefore, 1);
            cell.percent = std::max(edge - before, 0);
            before = std::max(edge, before);
            columnsBefore = std::max(column, columnsBefore);
        }
    }
}

void TableMaker::finish(RichPage& page)
{
    if (!m_table.rows.empty()) {
        spreadColumns();
        page.emplace_back(std::exchange(m_table, {}));
        m_edges.clear();
    }
    // What comes after the last whole row follows the table in reading order: first cells whose
    // row never ended, then text whose cell never did.
    for (Cell& cell : std::exchange(m_cells, {}))
        std::ranges::move(cell.text, std::back_inserter(page));
    std::ranges::move(std::exchange(m_text, {}), std::back_inserter(page));
}

} // namespace lm
