#pragma once

#include <QElapsedTimer>
#include <QJsonArray>
#include <QJsonObject>
#include <QObject>
#include <QTimer>

#include <deque>
#include <functional>
#include <memory>

class CLMHtmlView;

/// Lets the reader change the text of a view's pages. Commands go by the names that browsers have for them, such as
/// "bold", "fontSize" or "createLink".
///
/// The page is another process, and may be late. So whatever the program wants of it travels in the stream of the
/// reader's keys: for each order a key goes to the page that no keyboard has. At this key the page tells what has
/// changed in its text since it was asked last, and gets the order. So each letter belongs to the text that stood there
/// when it was typed, and is known to the program before the next text comes.
///
/// The stream stands still while a page is being loaded, or while another editor has yet to tell its last letters.
class HtmlEditing : public QObject
{
    Q_OBJECT

public:
    /// Where a text lies.
    struct Place {
        /// Called when the page takes the text: what was written before, maybe at the same place, is stored by then.
        std::function<QString()> read;
        /// Stores it. `known` is what the reader saw when he went on, as others may have changed it since. `isWriting`:
        /// he goes on writing, and mustn't wait. False when it failed.
        std::function<bool(const QString& html, const QString& known, bool isWriting)> keep;
    };

    /// A text with all that the page has told of it.
    struct Text {
        /// Without the page around it.
        QString GetHtml() const;
        /// Stores what has changed, and answers whether nothing is left to be stored.
        bool Store(bool isWriting = false);

        Place place{};
        QString html{}; ///< with numbers for the pictures; null: the page brings its own text
        QStringList pictures{};
        QString known{};
        bool isModified = false; ///< not stored yet
    };
    using TextPtr = std::shared_ptr<Text>;

    explicit HtmlEditing(CLMHtmlView& view);

    /// Holds for the pages that are loaded later too.
    void SetDesignMode(bool isOn);
    bool IsDesignMode() const { return m_isOn; }
    /// The page is only to be read again, and brings its own text. To be called after Settle().
    void EndText();
    /// Puts another text in the place of the one shown, without loading a page.
    void ShowText(Place place);
    void ShowText(const QString& html);
    /// The text shown has been changed elsewhere. What the reader is writing here is newer, and stays.
    void RenewText();
    void Execute(const QString& command, const QString& value = {});

    /// Has the page tell what has changed, and then calls `answered`.
    void Ask(std::function<void()> answered = {});
    /// The same, and waits for the answer; the keys wait, too. For those who close the page. False when it doesn't
    /// answer.
    bool Settle();
    /// What the reader does here waits until the other has told its last letters, which may be of the same text.
    void WaitFor(HtmlEditing& other);

    /// What holds at the caret: whether it is bold, can be undone, or lies in a "link"; its "fontName", "foreColor" …
    bool IsOn(const QString& command) const { return m_state[command].toBool(); }
    QString GetValue(const QString& command) const { return m_state[command].toString(); }

    /// The text in the page, as it was told last. While another is on its way it is still the one before.
    QString GetHtml() const { return m_shown->GetHtml(); }
    bool IsModified() const { return m_shown->isModified; }
    /// Puts it into its place. False when that failed.
    bool Store(bool isWriting = false) { return m_shown->Store(isWriting); }

signals:
    void stateChanged();
    void textChanged();
    /// Another text has taken the place of this one, whose last letters can't be stored.
    void textUnkept(const HtmlEditing::TextPtr& text);
    /// The page had broken down, and what was typed last with it. It is there again.
    void lettersLost();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    struct Order {
        QJsonArray call{}; ///< a function of the page and its arguments; empty: only tell
        TextPtr text{};    ///< to be shown
        std::function<void()> answered{};
        quint64 typed = 0; ///< what the reader had done before
    };
    struct Event {
        std::function<void()> pass;
        std::shared_ptr<bool> isOpen{}; ///< false: it waits for another editor, and all that follows with it
    };
    void give(Order order);
    void change(const QJsonArray& change);
    QJsonArray takeOrder();
    /// When the page's call has been answered: until then its process hears no keys.
    void later(std::function<void()> what);

    void readAgain();
    void askSoon();
    bool isStuck() const;
    bool isTold() const { return m_typed == m_told && !m_isTouched; }
    bool isWaiting() const { return m_page == ready && !m_stream.empty(); }
    void flow();
    void pass(QEvent& event);
    void knock();

    void leavePage();
    void startInPage();
    void knockUntilHeard();
    void becomeReady();

    CLMHtmlView& m_view;
    QJsonObject m_state;
    TextPtr m_text = std::make_shared<Text>(); ///< the last one
    TextPtr m_shown = m_text;                  ///< the one in the page, as far as the page has told

    std::deque<Order> m_orders;
    std::deque<Event> m_stream; ///< what isn't on its way into the page yet
    int m_knocks = 0;           ///< on their way
    quint64 m_typed = 0;        ///< counts what the reader does
    quint64 m_told = 0;         ///< so much of it is in the texts
    QTimer m_askTimer;
    QTimer m_startTimer;

    enum { away, loaded, starting, ready } m_page = away;
    bool m_isOn = false;
    bool m_isEditable = false; ///< the same in the page, as far as it has taken its orders
    bool m_isTouched = false;  ///< the page says that it has something to tell
    bool m_isPassing = false;
    bool m_isLost = false; ///< the page broke down before it had told all
    static inline QElapsedTimer s_sinceAnswer;
};
