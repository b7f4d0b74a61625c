#pragma once

#include "base/Progress.h"

#include <QElapsedTimer>
#include <QWidget>

#include <optional>

class QLabel;
class QProgressBar;

/// A small window for long work on the window thread: a title with the percentage, a line of text, a bar and Cancel.
/// The work takes one step after the other and lets the program breathe in between:
///
///     CProgressWnd progress(window, tr("Reading books"));
///     progress.SetRange(0, count);
///     for (…) {
///         progress.SetText(title);
///         progress.Advance();
///         progress.PeekAndPump();
///         if (progress.cancelled())
///             break;
///     }
///
/// It appears without taking the focus, and where the user last left it.
class CProgressWnd : public QWidget, public ILMProgressHandler
{
    Q_OBJECT

public:
    CProgressWnd(QWidget* parent, const QString& title, bool withCancel = true);
    ~CProgressWnd() override;

    void Show();
    void SetRange(int lower, int upper, int step = 1);
    /// These answer the position before.
    int SetPos(int position);
    int Advance() { return SetPos(m_position + m_step); }
    void SetText(const QString& text);

    /// Lets windows repaint and Cancel work. Other clicks are dropped: they would start things in the middle of this
    /// one. Keys wait for what comes after it.
    void PeekAndPump(bool cancelOnEscape = true);
    bool cancelled() const { return m_cancelled || s_isStopped; }

    // For work that reports to whom it may concern.
    void OnStart() override { Show(); }
    void OnFinish() override { hide(); }
    bool OnProgress(float percentage, const QString& text) override;

    /// The program has to end: all work stops at its next step, and windows can be closed meanwhile.
    static void StopAll();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void customEvent(QEvent* event) override;

private:
    void cancel();
    int percentage() const;
    void place();
    void rememberPlace();

    static inline bool s_isStopped = false;
    const QString m_title;
    QLabel* m_text;
    QProgressBar* m_bar;
    int m_lower = 0;
    int m_upper = 100;
    int m_position = 0;
    int m_step = 1;
    int m_shownPercentage = 0;
    bool m_cancelled = false;
    bool m_cancelOnEscape = false;
    bool m_isAside = false; ///< of a dialog, where the user hasn't put it
};

namespace lm
{

/// For work that is mostly done before a window could be read.
class LateProgress : public ILMProgressHandler
{
public:
    LateProgress(QWidget* parent, const QString& title);

    void OnStart() override {}
    void OnFinish() override {}
    bool OnProgress(float percentage, const QString& text) override;
    bool isCancelled() const { return m_window && m_window->cancelled(); }

private:
    QWidget* m_parent;
    const QString m_title;
    QElapsedTimer m_time;
    std::optional<CProgressWnd> m_window;
};

} // namespace lm
