#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>

#include <functional>
#include <vector>

class QKeyEvent;
class QLabel;
class QWidget;

namespace lm
{

class Ribbon;
class RibbonGroup;

/// Keyboards for Greek or Russian have other letters. The Latin ones are where they are in most countries.
QString latinLetterOf(const QKeyEvent& key);

/// Letters on the ribbon, to work it by keys: first on the tabs, then on what the chosen tab holds. Alt or F10 shows
/// them, also in what was taken out of the ribbon's window; Escape goes a step back. Alt hit in place of the blank, or
/// with a letter in place of Shift, does nothing while one writes on.
class KeyTips : public QObject
{
public:
    explicit KeyTips(Ribbon* ribbon);

    bool isActive() const { return !m_tips.empty(); }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    struct Tip {
        QChar key;
        QPointer<QLabel> label;
        std::function<void()> act;
    };

    bool isOpened(const QWidget* popup) const;
    bool isAnswered(const QWidget* window) const;
    void showTabs();
    void showPage();
    void addCommand(RibbonGroup& group, QWidget* widget);
    void hide();
    /// Alt, or F10, shows the letters and takes them away.
    void switchOver();
    /// The keys go back to where they were.
    void leave();
    /// Answers whether it goes no further.
    bool hearPress(QWidget& receiver, const QKeyEvent& key);
    void hearRelease(const QWidget& receiver, const QKeyEvent& key);
    bool press(int key, const QString& text);
    void add(QWidget* widget, QRect place, const QString& caption, std::function<void()> act);

    Ribbon* const m_ribbon;
    std::vector<Tip> m_tips;
    bool m_isOnPage = false;
    QElapsedTimer m_sinceMissed; ///< since a letter that was none of them
    bool m_altAlone = false;
    bool m_isAltLast = true; ///< of all keys so far
    bool m_isFromWindow = false;
    quint64 m_lastKey = 0;
    quint64 m_writesUntil = 0; ///< by the system's clock: Alt may be a slip until then
    bool m_isBehindBlank = false;
    QTimer m_pause; ///< after an Alt in the midst of writing: whoever goes on didn't mean it
};

} // namespace lm
