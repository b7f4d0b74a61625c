/*
 * Builds the pages of the preferences from a few kinds of fields. A field gets its present value
 * first and is then connected to change(), which writes the setting between the signals changing()
 * and changed(); nothing waits for an OK. Settings are bound by reference, so they must outlive
 * the page. The heading of a group waits in m_heard until the first field after it takes it as its
 * accessible description.
 */
#include "studytools/SettingsPage.h"

#include "kit/Theme.h"
#include "kit/VistaDialog.h"
#include "views/FontControls.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPainter>
#include <QSpinBox>

using namespace lm;

namespace
{

// Red 255, green 128 and blue 0 give 255 + 128 * 256 = 33023, which is 0x000080FF. Alpha is
// dropped.
std::int32_t toSetting(const QColor& color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}

// Asks for its colour whenever it paints, so a repaint is enough after a change. The accessible
// name is a copy, though, and showColor() has to renew it.
class ColorButton : public QPushButton
{
public:
    ColorButton(const QString& name, std::function<QColor()> shown)
        : m_name(name)
        , m_shown(std::move(shown))
    {
        showColor();
    }

    QColor color() const { return m_shown(); }
    void showColor()
    {
        setAccessibleName(m_name + QStringLiteral(", ") + nameOfColor(color()));
        update();
    }

protected:
    void changeEvent(QEvent* event) override
    {
        QPushButton::changeEvent(event);
        if (event->type() == QEvent::StyleChange) // another theme has other colours
            showColor();
    }
    void paintEvent(QPaintEvent* event) override
    {
        QPushButton::paintEvent(event);
        QPainter painter(this);
        painter.setPen(colors().dim);
        painter.setBrush(color());
        // A pen one pixel wide draws one pixel further to the right and down than the rectangle
        // says. The uneven numbers make up for that: `gap` stays free on the left and right, `gap
        // - 1` above and below.
        painter.drawRect(rect().adjusted(look::gap, look::gap - 1, -look::gap - 1, -look::gap));
    }

private:
    QString m_name;
    std::function<QColor()> m_shown;
};

/// A number with its unit. Who clicks twice, wherever, means the number.
class NumberField : public QSpinBox
{
public:
    NumberField() { lineEdit()->installEventFilter(this); }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::MouseButtonDblClick)
            return false;
        // The line edit would mark a single word. selectAll() of a spin box leaves out the unit,
        // and returning true keeps the click from the line edit.
        selectAll();
        return true;
    }
};

} // namespace

SettingsPage::SettingsPage(const QString& title, const char* icon)
    : m_title(title)
    , m_icon(icon)
    , m_form(makeForm())
{
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->addLayout(m_form);
    layout->addStretch(1);
}

void SettingsPage::addGroup(const QString& heading, const QString& explanation)
{
    auto* const text = new QLabel(heading);
    text->setFont(look::strong());
    m_heard = heading + (explanation.isEmpty() ? QString() : QStringLiteral(". ") + explanation);
    text->setContentsMargins(0, m_form->rowCount() ? look::margin : 0, 0, 0);
    m_form->addRow(text);
    if (explanation.isEmpty())
        return;
    auto* const more = new QLabel(explanation);
    more->setWordWrap(true);
    more->setForegroundRole(QPalette::PlaceholderText);
    m_form->addRow(more);
}

void SettingsPage::addRow(const QString& label, QWidget* field)
{
    // Taken and emptied in one step, so the second field of a group isn't introduced by the
    // heading again.
    field->setAccessibleDescription(std::exchange(m_heard, {}));
    m_form->addRow(label, field);
}

void SettingsPage::addCheck(const QString& text, bool& setting)
{
    auto* const box = new QCheckBox(text);
    box->setChecked(setting);
    box->setAccessibleDescription(std::exchange(m_heard, {}));
    connect(box, &QCheckBox::toggled, this, [this, &setting](bool on) { change([&] { setting = on; }); });
    m_form->addRow(box);
}

void SettingsPage::addChoice(const QString& label, const std::vector<Choice>& choices, std::int32_t& setting)
{
    addChoice(label, choices, setting, [&setting](int value) { setting = value; });
}

void SettingsPage::addChoice(const QString& label, const std::vector<Choice>& choices, int value,
                             std::function<void(int)> set)
{
    auto* const list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumContentsLength(30); // titles of books
    list->setMinimumWidth(1);           // they end earlier where letters are large
    for (const Choice& choice : choices)
        list->addItem(choice.text, choice.value);
    // A value that is not among the choices gives row -1: the list shows nothing, and the setting
    // stays as it is until the reader picks a row.
    list->setCurrentIndex(list->findData(value));
    connect(list, &QComboBox::activated, this,
            [this, list, set = std::move(set)](int row) { change([&] { set(list->itemData(row).toInt()); }); });
    addRow(label, list);
}

void SettingsPage::addNumber(const QString& label, const QString& unit, int least, int most, std::int32_t& setting)
{
    addNumber(label, unit, least, most, setting, [&setting](int value) { setting = value; });
}

void SettingsPage::addNumber(const QString& label, const QString& unit, int least, int most, int value,
                             std::function<void(int)> set)
{
    auto* const number = new NumberField;
    // The range comes before the value, since a new spin box ends at 99 and would cut 365 down to
    // that. A stored value outside the limits is shown cut but not written back, as the signal is
    // connected later.
    number->setRange(least, most);
    number->setSuffix(unit);
    number->setValue(value);
    // Typing 120 reports 1, 12 and 120 in turn, and each is written.
    connect(number, &QSpinBox::valueChanged, this,
            [this, set = std::move(set)](int now) { change([&] { set(now); }); });
    addRow(label, number);
}

void SettingsPage::addText(const QString& label, const QString& example, std::string& setting)
{
    auto* const field = new QLineEdit(QString::fromStdString(setting));
    field->setPlaceholderText(example);
    // The setting is trimmed but the field isn't, so a space can still be typed between two words.
    connect(field, &QLineEdit::textEdited, this,
            [this, &setting](const QString& now) { change([&] { setting = now.trimmed().toStdString(); }); });
    addRow(label, field);
}

QWidget* SettingsPage::makeColorButton(const QString& name, std::function<QColor()> shown,
                                       std::function<void(std::int32_t)> set)
{
    auto* const button = new ColorButton(name, std::move(shown));
    // In a dialog, Enter could otherwise press this button.
    button->setAutoDefault(false);
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    button->setToolTip(name);
    // One colour may change what can be read, and so the others.
    connect(this, &SettingsPage::changed, button, &ColorButton::showColor);
    connect(button, &QPushButton::clicked, this, [this, button, name, set = std::move(set)] {
        // Starts from the colour that is seen, which may not be that of the setting. Cancel
        // returns an invalid colour, and no signal is sent.
        const QColor chosen = QColorDialog::getColor(button->color(), this, name);
        if (chosen.isValid())
            change([&] { set(toSetting(chosen)); });
    });
    return button;
}
