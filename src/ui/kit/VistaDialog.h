#pragma once

#include <QDialog>

class QBoxLayout;
class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QScrollArea;
class QVBoxLayout;

namespace lm
{
/// A layout of labelled rows, as all dialogs and panels have them. Rows without a label go across.
QFormLayout* makeForm();
/// The button works only while the field says something.
void needText(QPushButton* button, const QLineEdit* field);
} // namespace lm

/// What the program's dialogs are made of: a heading with an icon, the dialog's own controls, a band with the buttons,
/// and details that an expander opens. A dialog fills the form, or lays out something else, and adds its buttons:
///
///     SetMainInstruction(tr("Select Synchronization Type"));
///     SetMainIcon("sync");
///     form()->addRow(tr("&Name:"), m_name);
///     addOkCancel();
///
/// OK calls accept(), which a dialog overrides to refuse what is wrong; Cancel and Escape call reject().
class CLMVistaDialog : public QDialog
{
    Q_OBJECT

public:
    explicit CLMVistaDialog(QWidget* parent = nullptr);

    void SetMainInstruction(const QString& text);
    /// Names of lm::icon().
    void SetMainIcon(const QString& name);
    /// A line or more below the heading.
    void setExplanation(const QString& text);

    /// The text of the details, and its icon. Without captions for the expander, ShowDetails() alone opens them.
    void SetFooterText(const QString& text);
    void SetFooterIcon(const QString& name);
    void SetExpandoTexts(const QString& collapsed, const QString& expanded);
    void ShowDetails(bool show);
    bool detailsShown() const;

    /// Made with its first use.
    QFormLayout* form();
    /// For what doesn't fit the form; it may come before or behind it.
    QVBoxLayout* body() const { return m_body; }

    /// Buttons stand in the order in which they are added, and end the dialog with the result.
    QPushButton* addButton(const QString& text, int result);
    QPushButton* addOkCancel(); ///< gives OK
    /// A button and F1 open this topic of the help.
    void setHelpTopic(int topic);

    void setVisible(bool visible) override;

signals:
    /// A link in a text was clicked.
    void linkActivated(const QString& target);

protected:
    /// Below heading and explanation, beside the icon.
    QVBoxLayout* besideIcon() const { return m_besideIcon; }
    QLabel* explanation() const { return m_explanation; }
    QLabel* footer() const { return m_footer; }

    /// Parts came or went: it gets as large as they want, in sight.
    void partsChanged();

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QWidget* createBody();
    QWidget* createBand();
    QWidget* createDetails();
    void orderFocus();
    void fitScreen();
    void resizeToParts();

    QLabel* m_icon;
    QLabel* m_instruction;
    QLabel* m_explanation;
    QVBoxLayout* m_besideIcon;
    QVBoxLayout* m_body;
    QFormLayout* m_form = nullptr;

    QBoxLayout* m_buttons;
    QPushButton* m_expander;
    QString m_collapsedText;
    QString m_expandedText;

    QWidget* m_details;
    QLabel* m_footer;
    QLabel* m_footerIcon;
    QScrollArea* m_scroller = nullptr; ///< around all but the buttons, where the screen is too small
    int m_helpTopic = 0;
};

/// The pages that settings and option dialogs are made of.
class CLMVistaChildDialog : public QWidget
{
public:
    explicit CLMVistaChildDialog(QWidget* parent = nullptr);

    QFormLayout* form() const { return m_form; }

private:
    QFormLayout* m_form;
};

/// A panel within a task panel, in the colour of the group that holds it.
class CLMDialogPanel : public CLMVistaChildDialog
{
public:
    using CLMVistaChildDialog::CLMVistaChildDialog;
};
