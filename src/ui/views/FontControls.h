#pragma once

#include <QPointer>
#include <QWidget>

#include <functional>

class HtmlEditing;
class QComboBox;
class QMenu;

namespace lm
{

/// Face and size of the text at the caret, in the bar of an editor and in the ribbon.
class FontControls : public QWidget
{
    Q_OBJECT

public:
    explicit FontControls(QWidget* parent = nullptr);

    /// Null while the reader writes nowhere.
    void Follow(HtmlEditing* editing);

signals:
    /// The reader has chosen something, or given it up, and writes on.
    void left();

private:
    void showState();

    QPointer<HtmlEditing> m_editing;
    QComboBox* m_face;
    QComboBox* m_size;
};

/// The colours that a text and its ground can have.
QMenu* makeColorMenu(QWidget* parent, std::function<void(const QColor&)> choose);
/// Of the one among them that is most like it.
QString nameOfColor(const QColor& color);

} // namespace lm
