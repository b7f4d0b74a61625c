#pragma once

#include "kit/VistaDialog.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>

#include <functional>

/// Messages to the user. Most are named entries of resources/binary/743.messages.xml; all return the number of the
/// button that ended them.

namespace lm
{

/// 6 and 7 are also the first and the second choice that a message offers.
enum TaskButton : int { idOk = 1, idCancel = 2, idRetry = 4, idYes = 6, idNo = 7, idClose = 8, idHelp = 57670 };

enum class TaskIcon { none, warning, error, information, shield };

/// Hears which link of a message was clicked. Web addresses open by themselves.
using LinkHandler = std::function<void(const QString& target)>;

/// One message; the functions below show it. Escape and the close box end it as Cancel does.
class TaskDialog : public CLMVistaDialog
{
public:
    explicit TaskDialog(QWidget* parent);
    /// A named message. Its name must be one of the resource.
    TaskDialog(QWidget* parent, const QString& name);

    void setIcon(TaskIcon icon);
    /// Takes the text as it is, links don't work in it.
    void setContent(const QString& text);
    void addTaskButton(const QString& text, int id, bool isDefault);
    /// Another button for whoever presses Return.
    void setDefault(int id);
    void addCommandLink(const QString& text, const QString& explanation, int id, bool isDefault);

    void reject() override { done(idCancel); }
    void showEvent(QShowEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* button, QEvent* event) override;

private:
    QWidget* m_first = nullptr;
    QElapsedTimer m_inFront;
    QDeadlineTimer m_written{0}; ///< until then a letter that was typed counts
    int m_letter = 0;            ///< typed last, as a key
    QElapsedTimer m_sinceLetter;
};

} // namespace lm

int ShowTaskDialog(QWidget* parent, const QString& name, const lm::LinkHandler& onLink = {});
/// With the program's title.
int ShowAppTaskDialog(QWidget* parent, const QString& name, const lm::LinkHandler& onLink = {});
/// Heading, icon and buttons of the named message around another text.
int ShowAppTaskDialogWithContent(QWidget* parent, const QString& name, const QString& content);

/// Combinable, shown in this order.
enum CommonButton : int {
    OkButton = 1,
    YesButton = 2,
    NoButton = 4,
    RetryButton = 16,
    CancelButton = 8,
    CloseButton = 32
};

int ShowMessageTaskDialog(QWidget* parent, const QString& content, const QString& mainInstruction,
                          int buttons = OkButton, lm::TaskIcon icon = lm::TaskIcon::none);

/// Asks before something is gone for good. Return, pressed by habit, keeps it.
bool isLossWanted(QWidget* parent, const QString& consequence, const QString& question);

/// What a named message says below its heading, for whoever says it beside a field.
QString GetTaskDialogContent(const QString& name);

/// Turns each "\n" that is written out into a line break.
QString ReplaceEscapedNewlines(QString text);
