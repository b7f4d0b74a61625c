/*
 * Keeps the reader's place in a two-level list, with books at the top and their hits beneath, and
 * tells of each choice by signal. Mouse, keys and the moves all end in tellChoice(), which emits
 * hitChosen() or problemChosen(), or nothing. The moves get there through go(), which makes a row
 * current and so brings on currentChanged(). All rows and texts come from the ResultModel, which
 * must outlive the view.
 */
#include "searchui/SearchResultView.h"

#include "kit/Theme.h"
#include "kit/Tree.h"
#include "kit/WholeText.h"
#include "searchui/ResultDelegate.h"

#include <QMouseEvent>

using namespace lm;

namespace
{

/// One step in a ring of so many.
int step(int from, int by, int count)
{
    // Adding count keeps a step back from going negative: from 0 by -1 of 5 gives 4, where -1 % 5
    // would be -1. The count must not be 0, and by must not be below -count.
    return (from + by + count) % count;
}

} // namespace

CLMSearchResultView::CLMSearchResultView(ResultModel& results, QWidget* parent)
    : QTreeView(parent)
    , m_results(results)
{
    setModel(&results);
    setItemDelegate(new ResultDelegate(this));
    setHeaderHidden(true);
    setRootIsDecorated(true);
    setIndentation(look::gap + look::tight);
    setVerticalScrollMode(ScrollPerPixel);
    setContextMenuPolicy(Qt::CustomContextMenu);
    setFrameShape(NoFrame);
    useTreeFont(this);
}

void CLMSearchResultView::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTreeView::currentChanged(current, previous);
    tellChoice(current);
}

/// A click on the hit that is chosen already leads back to it, when the reader has gone on from there.
void CLMSearchResultView::mousePressEvent(QMouseEvent* event)
{
    // Remembered before the base class handles the press. If the press moves the choice,
    // currentChanged() has told of it already; only a press on the same row is told here, so no
    // click is told twice.
    const QPersistentModelIndex before = currentIndex();
    QTreeView::mousePressEvent(event);
    if (event->button() == Qt::LeftButton && before.isValid() && before == indexAt(event->position().toPoint()))
        tellChoice(before);
}

void CLMSearchResultView::resizeEvent(QResizeEvent* event)
{
    // Asked before the base class handles the new size; the scrolling has to wait until after it.
    const bool staysInSight = keepsMarkInSight(*this, *event);
    QTreeView::resizeEvent(event);
    if (staysInSight)
        scrollTo(currentIndex());
}

std::optional<ResultHit> CLMSearchResultView::GetCurrentHit() const
{
    const QModelIndex row = currentIndex();
    // A book with hits and no problem stands for its first hit, so choosing the book row shows
    // something at once. Any other row is asked for its own hit.
    const bool isBook = row.isValid() && m_results.problemAt(row).isEmpty() && m_results.rowCount(row) > 0;
    return m_results.hitAt(isBook ? m_results.index(0, 0, row) : row);
}

void CLMSearchResultView::tellChoice(const QModelIndex& index)
{
    // A hit comes first, then the book's problem, then the advice for a book without hits.
    if (const std::optional<ResultHit> hit = GetCurrentHit())
        emit hitChosen(*hit);
    else if (index.isValid() && !m_results.problemAt(index).isEmpty())
        emit problemChosen(m_results.titleAt(index), m_results.problemAt(index));
    // Where no book has a hit, the page says what may help.
    else if (index.isValid() && m_results.rowCount(index) == 0 && m_results.hitCount() > 0)
        emit problemChosen(m_results.titleAt(index),
                           m_results.adviceAt(index).isEmpty() ? tr("Nothing found") : m_results.adviceAt(index));
}

void CLMSearchResultView::go(const QModelIndex& index)
{
    // This runs currentChanged() and so tells the choice. For a row that is current already
    // nothing is emitted, so a caller who wants it told again must call tellChoice().
    setCurrentIndex(index);
    scrollTo(index);
}

bool CLMSearchResultView::SelectHit(const ResultHit& hit)
{
    const QModelIndex index = m_results.find(hit);
    if (index.isValid())
        go(index);
    return index.isValid();
}

void CLMSearchResultView::SelectFirstHit()
{
    for (int row = 0; row < m_results.rowCount(); ++row) {
        const QModelIndex book = m_results.index(row, 0);
        if (m_results.rowCount(book))
            return go(m_results.index(0, 0, book));
    }
}

void CLMSearchResultView::GoToNextSection(int by)
{
    if (!currentIndex().isValid())
        return SelectFirstHit();
    const QModelIndex book = ResultModel::bookOf(currentIndex());
    const int count = m_results.rowCount(book);
    // Without hits there is no ring to step through, and step() would divide by zero.
    if (!count)
        return go(book);
    const bool isAtHit = currentIndex().parent().isValid();
    // A book row already shows hit 0, so the step counts from there: of 5 hits, forward leads to
    // hit 1 and back to hit 4.
    const int from = isAtHit ? currentIndex().row() : 0;
    const QModelIndex next = m_results.index(step(from, by, count), 0, book);
    if (next == currentIndex()) // the only one begins anew
        return tellChoice(next);
    go(next);
}

void CLMSearchResultView::GoToNextBook(int by)
{
    if (!currentIndex().isValid())
        return SelectFirstHit();
    const int from = ResultModel::bookOf(currentIndex()).row();
    // Books with a problem are not skipped, so the reader gets to see why they show no hits.
    const auto hasNothing = [this](const QModelIndex& book) {
        return !m_results.rowCount(book) && m_results.problemAt(book).isEmpty();
    };
    int row = step(from, by, m_results.rowCount());
    // Ends at the starting book when no other is worth a stop. If book 1 of 0 to 2 is empty and 2
    // has a hit, a step from 0 leads to 2.
    while (row != from && hasNothing(m_results.index(row, 0))) // there may be hundreds without hits
        row = step(row, by, m_results.rowCount());
    const QModelIndex book = m_results.index(row, 0);
    expand(book);
    go(m_results.rowCount(book) ? m_results.index(0, 0, book) : book);
}
