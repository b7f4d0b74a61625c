#pragma once

class CLMHtmlView;
class QEvent;
class QKeyEvent;

namespace lm
{

/// Whether it does something to a text, and doesn't only lead elsewhere in it.
bool isWriting(const QEvent& event);

/// Hears keys and clicks over a text of the reader's that is only shown, and tells with which he begins to write there.
class FirstKey
{
public:
    enum Meaning {
        reading,
        writing,
        writingBehindBlank, ///< which was no page to turn, after all
    };

    explicit FirstKey(const CLMHtmlView& page)
        : m_page(page)
    {
    }

    Meaning hear(const QEvent& event);
    /// Another text has come.
    void forget() { m_hasPlace = m_isOnLink = m_isAfterBlank = false; }
    /// He was writing in this one.
    void expectHere() { m_hasPlace = true; }
    bool isOnLink() const { return m_isOnLink; }

private:
    void hearClick(const QEvent& click);
    void hearStep(const QKeyEvent& key);
    bool isScrolling() const;

    const CLMHtmlView& m_page;
    bool m_hasPlace = false;     ///< he has clicked into the words, or written there
    bool m_isOnLink = false;     ///< his last click was, or the Tab key has led him
    bool m_isAfterBlank = false; ///< it belongs to the letter that may come
};

} // namespace lm
