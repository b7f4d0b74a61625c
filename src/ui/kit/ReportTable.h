#pragma once

#include <QElapsedTimer>
#include <QPersistentModelIndex>
#include <QTimer>
#include <QTreeView>

class QStandardItemModel;

namespace lm
{

/// The table that lists of all kinds are shown in: a click on a heading sorts, columns keep their widths. Enter or a
/// double click emits activated(). Long lists bring a model of their own.
class ReportTable : public QTreeView
{
    Q_OBJECT

public:
    explicit ReportTable(const QStringList& headings, QWidget* parent = nullptr);

    /// Keeps widths and sorting under this name, from one start of the program to the next.
    void remember(const QString& name);

    /// Cells sort by what they are: numbers, dates and texts. `data` is whatever belongs to the row.
    void addRow(const QVariantList& cells, const QVariant& data = {}, const QIcon& icon = {});
    void clear();
    /// Says what comes here, as long as there are no rows.
    void setEmptyText(const QString& text) { m_emptyText = text; }
    const QString& emptyText() const { return m_emptyText; }
    /// Rows come at its end, and there whoever comes by the keys begins, and letters look first.
    void setNewestLast() { m_isNewestLast = true; }
    /// Null when no row is selected.
    QVariant currentData() const;
    static QVariant dataOf(const QModelIndex& index);

signals:
    /// By a click of any button, on the marked row too, or with the keys; setCurrentIndex() only marks it.
    void rowChosen(const QVariant& data);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyboardSearch(const QString& typed) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    bool isNewestLast() const;
    void fitColumns();

    QStandardItemModel* m_rows;
    QString m_emptyText;
    std::string m_entry;
    std::string m_stored;
    /// Widths that nobody chose; nothing until there are rows to fit the columns to.
    std::optional<QList<int>> m_fitted;
    QTimer m_fitTimer;
    bool m_isNewestLast = false;
    QString m_typed;                ///< letter by letter
    QPersistentModelIndex m_before; ///< the first of them
    QElapsedTimer m_sinceLetter;
};

} // namespace lm
