#pragma once

#include <QJsonObject>
#include <QObject>

class CLMHtmlView;

/// Lets the reader change the text of a view's pages. Commands go by the names that browsers have for them, such as
/// "bold", "fontSize" or "createLink".
class HtmlEditing : public QObject
{
    Q_OBJECT

public:
    explicit HtmlEditing(CLMHtmlView& view);

    /// Holds for the pages that are loaded later too.
    void SetDesignMode(bool isOn);
    bool IsDesignMode() const { return m_isOn; }
    /// Whether the page takes what the reader types. One that is being loaded doesn't yet.
    bool IsReady() const { return m_isReady; }
    /// Puts another text in the place of the one shown, without loading a page. It counts as unchanged. The answer is
    /// the number of the text, see lateTextChanged().
    int ShowText(const QString& html);
    void Execute(const QString& command, const QString& value = {});

    /// What holds at the caret: whether it is bold, can be undone, or lies in a "link"; its "fontName", "foreColor" …
    bool IsOn(const QString& command) const { return m_state[command].toBool(); }
    QString GetValue(const QString& command) const { return m_state[command].toString(); }

    /// Whether the reader has changed the text since it was loaded, or since this was set to false.
    bool IsModified() const { return m_isModified; }
    void SetModified(bool isModified) { m_isModified = isModified; }
    /// The text as the reader left it, without the page around it. Empty until he changes something.
    const QString& GetHtml() const { return m_html; }

signals:
    void ready();
    void stateChanged();
    void textChanged();
    /// The last letters of a text came when another had taken its place. Its number is that of ShowText(), or one
    /// between that and the next, as each page begins a new one.
    void lateTextChanged(const QString& html, int text);

private:
    void addScript();
    void startInPage();
    void startText();
    void becomeReady();

    CLMHtmlView& m_view;
    QJsonObject m_state;
    QString m_html;
    QString m_wanted; ///< what the page is to show whenever it is loaded; null where it brings its own text
    int m_text = 0;   ///< the number of the text shown
    bool m_isOn = false;
    bool m_isLoaded = false;
    bool m_isReady = false;
    bool m_isModified = false;
};
