#pragma once

#include "web/FirstKey.h"
#include "web/WrittenText.h"

#include <QAccessible>
#include <QElapsedTimer>
#include <QJsonArray>
#include <QJsonObject>
#include <QObject>
#include <QTimer>

#include <deque>
#include <functional>
#include <memory>

class CLMHtmlView;
class QDropEvent;
class QInputMethodQueryEvent;
class QKeyEvent;
class QMimeData;

/// Lets the reader change the text of a view's pages. Commands go by the names that browsers have for them, such as
/// "bold", "fontSize" or "createLink".
///
/// The page is another process, and may be late. So whatever the program wants of it travels in the stream of the
/// reader's keys: for each order a key goes to the page that no keyboard has. At this key the page tells what has
/// changed in its text since it was asked last, and gets the order. So each letter belongs to the text that stood there
/// when it was typed, and is known to the program before the next text comes.
///
/// The stream stands still while a page is being loaded, or while other editors have yet to tell their last letters.
class HtmlEditing : public QObject
{
    Q_OBJECT

public:
    explicit HtmlEditing(CLMHtmlView& view);
    ~HtmlEditing() override;

    /// Holds for the pages that are loaded later too.
    void SetDesignMode(bool isOn);
    bool IsDesignMode() const { return m_isOn; }
    /// The page is only to be read again, and brings its own text. To be called after Settle().
    void EndText();
    /// Puts another text in the place of the one shown, without loading a page.
    void ShowText(WrittenText::Place place);
    void ShowText(const QString& html);
    /// The text may have been changed by somebody else than its pages.
    void RenewText() { m_text->Refresh(); }
    /// Behind that letter of the text as it was then, unless he has another place by now.
    void GoOnAt(int letter, const QString& letters) { give({.call = {"goOnAt", letter, letters, 0}}); }
    void Execute(const QString& command, const QString& value = {});

    /// Screen readers say it when the keys come to the text, so it must be known before.
    static void offerLineOfCaret(CLMHtmlView& view);

    /// Has the page tell what has changed, and then calls `answered`.
    void Ask(std::function<void()> answered = {});
    /// The same, and waits for the answer; the keys wait, too. For those who close the page. False when it doesn't
    /// answer.
    bool Settle();
    /// The same for a text that he leaves, which may end with a reference.
    bool Finish();
    /// What the reader does here waits until all others have told their last letters, which may be of the same text,
    /// and they are here too.
    void WaitForOthers();

    /// What holds at the caret: whether it is bold, can be undone, or lies in a "link"; its "fontName", "foreColor" …
    bool IsOn(const QString& command) const { return m_state[command].toBool(); }
    QString GetValue(const QString& command) const { return m_state[command].toString(); }

    /// The text, as the page has told it last.
    QString GetHtml() const { return m_text->GetHtml(); }
    bool IsEmpty() const;
    bool IsModified() const { return m_shown->IsModified(); }
    /// Puts it into its place. False when that failed.
    bool Store() { return m_shown->Store(); }
    /// The same when the reader goes on elsewhere, and waits for no disk.
    void StoreLate() { WrittenText::Leave(m_shown); }
    /// Whether the reader has written anything since the text is shown here, and hasn't read on since.
    bool IsBegun() const { return m_isBegun; }
    void ReadOn() { m_isBegun = false; }
    /// The text that he had begun is shown anew.
    void WriteOn() { m_isBegun = true; }
    /// Whether no other text has taken what he typed since.
    bool IsWrittenLast() const { return s_written.page == this; }
    /// Grows with each key and command of his, also with those that only lead elsewhere in the text.
    quint64 GetStep() const { return m_typed; }
    /// Why it couldn't be stored last.
    QString GetProblem() const { return m_shown->GetProblem(); }

signals:
    void stateChanged();
    /// Somebody writes in a text that can't be changed now. His keys wait for whoever lets them in at once.
    void writingWanted();
    /// The first change since it was stored last.
    void textTouched();
    /// It was tried to store the text, or another one is shown.
    void textStored();
    /// The page had broken down, and what was typed last with it. It is there again.
    void lettersLost();
    /// The clipboard holds nothing but a picture that can't be read, or the file that was dropped does.
    void pictureUnread();
    /// The text comes from the web, and its pictures stay there: nothing is fetched for it.
    void picturesLeft();
    /// Files were pasted that are no pictures.
    void filesLeft();
    /// The program that holds the clipboard hangs.
    void clipboardSilent();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    struct Order {
        QJsonArray call{};                      ///< a function of the page and its arguments; empty: only tell
        std::function<QJsonArray()> lateCall{}; ///< the same, known when the page takes it
        std::string address{};                  ///< of the page that it is for; empty: for any
        WrittenTextPtr text{};                  ///< to be shown
        std::function<void()> answered{};
        quint64 typed = 0; ///< what the reader had done before
        int knock = 0;     ///< by which the page takes it
    };
    struct Step {
        std::function<void()> pass{}; ///< what the reader does; without it: the order
        Order order{};
        std::shared_ptr<int> waits{}; ///< for so many other editors, and all that follows with it
    };
    void give(Order order, std::shared_ptr<int> waits = {});
    void put(Step step);
    void send(Order order);
    void change(const QJsonArray& change);
    QJsonArray takeOrders(int knock);
    void showNow(WrittenTextPtr text);
    /// For a function of the page, behind its name or first argument.
    QJsonArray takeText(const QJsonValue& first);
    /// When the page's call has been answered: until then its process hears no keys.
    void later(std::function<void()> what);

    void askSoon();
    bool isStuck() const;
    bool isTold() const { return m_typed == m_told && !m_isTouched; }
    bool isWaiting() const { return m_page == ready && !m_stream.empty(); }
    void flow();
    void pass(QEvent& event);
    /// Whether he can write here, though the text is only shown yet.
    bool canBegin() const;
    bool hear(QEvent& event);
    void countStep(const QEvent& event);
    bool isForNoShownText(const QEvent& event) const;
    bool isEarly(const QKeyEvent& key);
    QJsonArray callAt(const char* function, const QPointF& place) const;
    bool beginWriting(const QEvent& event);
    bool isForLostText() const;
    bool answerInputMethod(QInputMethodQueryEvent& query) const;

    // In Pasting.cpp
    void paste(std::function<void()> byEngine);
    bool pastePictures();
    void keepCopied();
    void insertFiles(const QList<QUrl>& files);
    void insertPictures(const QList<QUrl>& files);
    bool takeDropped(QDropEvent& event);
    void comeToDropped(const QMimeData& data);

    void leavePage();
    void startInPage();
    void knockUntilHeard();
    void becomeReady();

    CLMHtmlView& m_view;
    QJsonObject m_state;
    WrittenTextPtr m_text = std::make_shared<WrittenText>(); ///< the last one
    WrittenTextPtr m_shown = m_text;                         ///< the one in the page, as far as the page has told
    QString m_html{};                                        ///< what stands there
    int m_version = m_shown->GetVersion();                   ///< of the text
    int m_changes = 0;                                       ///< of the text, that this page knows
    int m_changedAt = 0;                                     ///< the last change ended there
    bool m_isCommanded = false;                              ///< what changes next is the work of a button
    bool m_isDeleting = false;                               ///< letter by letter
    int m_writtenAtOnce = 0;                                 ///< letters, since the text was kept for "Undo"

    std::deque<Step> m_stream; ///< what isn't on its way into the page yet
    std::deque<Order> m_sent;  ///< what is, each with its key
    int m_knock = 0;           ///< the last one
    quint64 m_typed = 0;       ///< counts what the reader does
    quint64 m_told = 0;        ///< so much of it is in the texts
    QTimer m_askTimer;
    QTimer m_startTimer;

    lm::FirstKey m_firstKey; ///< in a text that is only shown
    enum { away, loaded, starting, ready } m_page = away;
    bool m_isOn = false;
    bool m_isBegun = false;
    bool m_isEditable = false; ///< the same in the page, as far as it has taken its orders
    bool m_isTouched = false;  ///< the page says that it has something to tell
    bool m_isPassing = false;
    bool m_isHeldBack = QAccessible::isActive(); ///< the last key was, by a screen reader
    bool m_isAnnounced = false;                  ///< the engine knows of the key that comes next
    bool m_isLost = false;                       ///< the page broke down before it had told all
    static inline QElapsedTimer s_sinceAnswer;
    struct Written {
        const HtmlEditing* page; ///< may have ended
        QString text;
    };
    static inline Written s_written{}; ///< the last one
    static inline std::vector<HtmlEditing*> s_all;
};
