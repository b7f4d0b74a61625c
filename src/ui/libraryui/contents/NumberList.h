#pragma once

#include <QElapsedTimer>
#include <QListWidget>

#include <functional>

namespace lm
{

/// A list of names with numbers behind them, in columns. One click, or Enter, chooses.
class NumberList : public QListWidget
{
    Q_OBJECT

public:
    /// One item follows the other to the right, or downwards.
    NumberList(int columns, Flow flow, QWidget* parent = nullptr);

    void add(std::uint32_t number, const QString& text);
    /// The item that the keys start from.
    void setCurrentNumber(std::uint32_t number);
    /// "23" finds "Chapter 23".
    void keyboardSearch(const QString& typed) override;
    /// Gets all that was typed in one go; true when it means something beyond the names in the list.
    void setReader(std::function<bool(const QString&)> read) { m_read = std::move(read); }

signals:
    void chosen(std::uint32_t number);
    /// By the pointer or by the keys.
    void pointedAt(std::uint32_t number);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// The first click of a double click has made the choice already. The second one falls on the list that came up in
    /// the same place, where nobody meant to choose.
    void mouseDoubleClickEvent(QMouseEvent*) override {}

private:
    const int m_columns;
    QPoint m_pointer; ///< where it was when the list came up
    bool m_isPointing = false;
    std::function<bool(const QString&)> m_read;
    QString m_text; ///< for it
    QElapsedTimer m_sinceSign;
    std::uint32_t m_typed = 0;
    QElapsedTimer m_sinceDigit;
};

} // namespace lm
