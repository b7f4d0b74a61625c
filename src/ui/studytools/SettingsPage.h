#pragma once

#include <QWidget>

#include <functional>
#include <optional>
#include <string>

class QFormLayout;

namespace lm
{

/// One page of the preferences: groups of fields, each bound to a setting that it changes at once.
///
///     addGroup(tr("Feeds"), tr("How often they are read."));
///     addNumber(tr("&Every"), tr(" minutes"), 1, 600, settings.m_rssrefreshtime.m_value);
class SettingsPage : public QWidget
{
    Q_OBJECT

public:
    SettingsPage(const QString& title, const char* icon);

    const QString& title() const { return m_title; }
    const char* iconName() const { return m_icon; }

signals:
    /// Around each change of settings.
    void changing();
    void changed();

protected:
    struct Choice {
        QString text;
        int value;
    };

    /// What is added next belongs to it.
    void addGroup(const QString& heading, const QString& explanation = {});
    void addCheck(const QString& text, bool& setting);
    void addChoice(const QString& label, const std::vector<Choice>& choices, std::int32_t& setting);
    /// For what is no setting as it stands.
    void addChoice(const QString& label, const std::vector<Choice>& choices, int value, std::function<void(int)> set);
    void addNumber(const QString& label, const QString& unit, int least, int most, std::int32_t& setting);
    void addNumber(const QString& label, const QString& unit, int least, int most, int value,
                   std::function<void(int)> set);
    void addText(const QString& label, const QString& example, std::string& setting);
    /// Shows the colour as it can be seen at work, whatever the setting says; what is chosen is 0x00BBGGRR, as settings
    /// have it.
    QWidget* makeColorButton(const QString& name, std::function<QColor()> shown, std::function<void(std::int32_t)> set);
    void addRow(const QString& label, QWidget* field);
    /// Settings are changed in here only.
    template <class Work>
    void change(Work work)
    {
        emit changing();
        work();
        emit changed();
    }

    QFormLayout* form() const { return m_form; }

private:
    QString m_title;
    const char* m_icon;
    QFormLayout* m_form;
    QString m_heard; ///< of a group that has just begun: whoever listens hears it with the first field
};

} // namespace lm
