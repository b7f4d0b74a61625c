#pragma once

#include "searchui/ResultModel.h"

#include <QTreeView>

/// The list of what a run has found. The reader goes from hit to hit by mouse, keys and the moves below; whatever
/// brings him to one, hitChosen() tells of it.
class CLMSearchResultView : public QTreeView
{
    Q_OBJECT

public:
    explicit CLMSearchResultView(lm::ResultModel& results, QWidget* parent = nullptr);

    /// False when the list doesn't have it.
    bool SelectHit(const lm::ResultHit& hit);
    /// Goes to the first hit of the first book that has any.
    void SelectFirstHit();
    /// The one that is shown: of a book, its first.
    std::optional<lm::ResultHit> GetCurrentHit() const;

    /// To the next hit in the same book, or the previous one. From the last one it goes to the first.
    void GoToNextSection(int step);
    /// To the first hit of the next book, or the previous one.
    void GoToNextBook(int step);

signals:
    void hitChosen(const lm::ResultHit& hit);
    /// The reader is at a book whose hits can't be shown.
    void problemChosen(const QString& book, const QString& problem);

protected:
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void mousePressEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void tellChoice(const QModelIndex& index);
    void go(const QModelIndex& index);

    lm::ResultModel& m_results;
};
