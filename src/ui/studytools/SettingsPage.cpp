#include "studytools/SettingsPage.h"

#include "kit/Theme.h"
#include "kit/VistaDialog.h"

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

QColor toColor(std::int32_t bgr)
{
    return QColor::fromRgb(bgr & 0xFF, bgr >> 8 & 0xFF, bgr >> 16 & 0xFF);
}

std::int32_t toSetting(const QColor& color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}

void paint(QPushButton& button, const QColor& color)
{
    QPixmap sample(2 * look::largeIcon, look::smallIcon);
    sample.fill(colors().line);
    QPainter(&sample).fillRect(sample.rect().adjusted(1, 1, -1, -1), color);
    button.setIcon(sample);
    button.setIconSize(sample.size());
}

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
    m_form->addRow(label, field);
}

void SettingsPage::addCheck(const QString& text, bool isOn, std::function<void(bool)> set)
{
    auto* const box = new QCheckBox(text);
    box->setChecked(isOn);
    connect(box, &QCheckBox::toggled, this, [this, set = std::move(set)](bool on) {
        set(on);
        emit changed();
    });
    m_form->addRow(box);
}

void SettingsPage::addChoice(const QString& label, const std::vector<Choice>& choices, const QVariant& value,
                             std::function<void(const QVariant&)> set)
{
    auto* const list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumContentsLength(30); // titles of books
    for (const Choice& choice : choices)
        list->addItem(choice.text, choice.value);
    list->setCurrentIndex(list->findData(value));
    connect(list, &QComboBox::activated, this, [this, list, set = std::move(set)](int row) {
        set(list->itemData(row));
        emit changed();
    });
    addRow(label, list);
}

void SettingsPage::addNumber(const QString& label, const QString& unit, int least, int most, int value,
                             std::function<void(int)> set)
{
    auto* const number = new QSpinBox;
    number->setRange(least, most);
    number->setSuffix(unit);
    number->setValue(value);
    connect(number, &QSpinBox::valueChanged, this, [this, set = std::move(set)](int now) {
        set(now);
        emit changed();
    });
    addRow(label, number);
}

void SettingsPage::addText(const QString& label, const QString& text, const QString& example,
                           std::function<void(const QString&)> set)
{
    auto* const field = new QLineEdit(text);
    field->setPlaceholderText(example);
    connect(field, &QLineEdit::textEdited, this, [this, set = std::move(set)](const QString& now) {
        set(now.trimmed());
        emit changed();
    });
    addRow(label, field);
}

QWidget* SettingsPage::makeColorButton(const QString& name, std::int32_t color, std::function<void(std::int32_t)> set)
{
    auto* const button = new QPushButton;
    button->setAutoDefault(false);
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    button->setAccessibleName(name);
    button->setToolTip(name);
    paint(*button, toColor(color));
    connect(button, &QPushButton::clicked, this, [this, button, name, now = toColor(color), set]() mutable {
        const QColor chosen = QColorDialog::getColor(now, this, name);
        if (!chosen.isValid())
            return;
        now = chosen;
        paint(*button, chosen);
        set(toSetting(chosen));
        emit changed();
    });
    return button;
}
