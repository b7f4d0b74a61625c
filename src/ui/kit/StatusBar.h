#pragma once

#include <QStatusBar>

#include <array>
#include <string>

class CLMXWndAnimate;
class QLabel;
class QProgressBar;

/// Where long work tells how far it is. The first group is for the window thread; other threads post, which returns at
/// once, and the bar follows in the order posted. Texts are UTF-8.
class ILMStatusBar
{
public:
    virtual ~ILMStatusBar() = default;

    // Showing and hiding answer whether that changed anything.
    virtual bool ShowConnectionState() = 0;
    virtual bool HideConnectionState() = 0;
    virtual bool ShowProgress() = 0;
    virtual bool HideProgress() = 0;
    virtual void SetProgress(float percent) = 0;
    virtual bool ShowAnimation() = 0;
    virtual bool HideAnimation() = 0;
    virtual void SetText(const std::string& text) = 0;

    virtual void PostShowProgress() = 0;
    virtual void PostHideProgress() = 0;
    virtual void PostSetProgress(float percent) = 0;
    virtual void PostShowAnimation() = 0;
    virtual void PostHideAnimation() = 0;
    virtual void PostSetText(const std::string& text) = 0;
};

/// A text, and at the right end: progress, animation, whether the computer is online, and the locks of the keyboard.
class CLMStatusBar : public QStatusBar, public ILMStatusBar
{
    Q_OBJECT

public:
    explicit CLMStatusBar(QWidget* parent = nullptr);

    bool ShowConnectionState() override;
    bool HideConnectionState() override;
    bool ShowProgress() override;
    bool HideProgress() override;
    void SetProgress(float percent) override;
    bool ShowAnimation() override;
    bool HideAnimation() override;
    void SetText(const std::string& text) override;

    void PostShowProgress() override;
    void PostHideProgress() override;
    void PostSetProgress(float percent) override;
    void PostShowAnimation() override;
    void PostHideAnimation() override;
    void PostSetText(const std::string& text) override;

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void showConnection();
    void showKeyboardLocks();

    QLabel* m_text;
    QProgressBar* m_progress;
    CLMXWndAnimate* m_animation;
    QLabel* m_connection;
    std::array<QLabel*, 3> m_locks;
};
