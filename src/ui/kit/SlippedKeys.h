#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <functional>

namespace lm
{

/// For those who write fast: a key may be hit in place of the one beside it, such as Ctrl or Alt for the Shift of a
/// capital, or twice where it was meant once. What such a key would do waits until it's clear whether he writes on.
class SlippedKeys : public QObject
{
    Q_OBJECT

public:
    explicit SlippedKeys(QObject* parent);
    ~SlippedKeys() override;

    /// In the midst of a sentence `act` waits for a moment, and when the next key is a letter, the capital is written
    /// instead. Escape takes it back.
    static void actUnlessWriting(const std::function<void()>& act);
    /// What he'd miss more, such as his window, waits also after a rest where the next word would begin.
    static void closeUnlessWriting(const std::function<void()>& close);
    /// The key that was pressed has led into a text, or out of it. Who hits it twice in haste means it once, and
    /// neither an empty line nor the way back.
    static void meanOnce();
    /// The window of the text that he was writing has closed. He may not have meant that, and what he types on belongs
    /// to no text that comes into sight for it, until he has chosen one: by a click, a command, or a key that leads on.
    static void loseText();
    /// He has chosen what comes into sight, such as a study view, which closed all that was there.
    static void findText();
    static bool hasLostText() { return s_keys && s_keys->m_isTextLost; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool isSecondHalf(const QEvent& event);
    bool hear(QObject& window, const QKeyEvent& key);
    bool isHitTwice(int key, bool isRepeated = false);
    void waitForPause(const std::function<void()>& act);
    bool endPause(bool isUnmeant);

    QElapsedTimer m_sinceLetter{};
    bool m_isWordBegun = false; ///< since a blank, Return, or what led him here
    QTimer m_pause;
    std::function<void()> m_afterPause{};
    int m_command = 0; ///< the last key that was pressed with Ctrl or Alt
    int m_pressed = 0; ///< the last of all
    int m_meantOnce = 0;
    QElapsedTimer m_sinceThat{};
    bool m_isTextLost = false;
    QElapsedTimer m_sinceClick{};
    QPoint m_clickedAt{};

    static inline SlippedKeys* s_keys = nullptr;
};

} // namespace lm
