#pragma once

#include <QVariant>
#include <QWidget>

#include <functional>

class QFormLayout;

namespace lm
{

/// One page of the preferences: groups of fields, each bound to a setting that it changes at once.
///
///     addGroup(tr("Feeds"), tr("How often they are read."));
///     addNumber(tr("&Every"), tr(" minutes"), 1, 600, settings.m_rssrefreshtime.m_value,
///               [](int minutes) { CLMSettings::Instance()->m_rssrefreshtime = minutes; });
class SettingsPage : public QWidget
{
    Q_OBJECT

public:
    SettingsPage(const QString& title, const char* icon);

    const QString& title() const { return m_title; }
    const char* iconName() const { return m_icon; }

signals:
    /// A setting has another value now.
    void changed();

protected:
    struct Choice {
        QString text;
        QVariant value;
    };

    /// What is added next belongs to it.
    void addGroup(const QString& heading, const QString& explanation = {});
    void addCheck(const QString& text, bool isOn, std::function<void(bool)> set);
    void addChoice(const QString& label, const std::vector<Choice>& choices, const QVariant& value,
                   std::function<void(const QVariant&)> set);
    void addNumber(const QString& label, const QString& unit, int least, int most, int value,
                   std::function<void(int)> set);
    void addText(const QString& label, const QString& text, const QString& example,
                 std::function<void(const QString&)> set);
    /// The colour is 0x00BBGGRR, as settings have it.
    QWidget* makeColorButton(const QString& name, std::int32_t color, std::function<void(std::int32_t)> set);
    void addRow(const QString& label, QWidget* field);

    QFormLayout* form() const { return m_form; }

private:
    QString m_title;
    const char* m_icon;
    QFormLayout* m_form;
};

} // namespace lm
