#pragma once

#include <QString>
#include <QStringList>

#include <span>
#include <vector>

namespace lm
{

/// What stood in a text before each thing that its reader did there. By "Undo" and "Redo" he gets to it also when he
/// has been elsewhere meanwhile. It lasts as long as the program; of the session before there is only what he may have
/// lost by mistake.
class TextHistory
{
public:
    struct State {
        QString html; ///< with numbers for its pictures
        QStringList pictures{};
        bool isOfLastSession = false;
        bool isPassed = false; ///< he only came by when he went back
        bool wasLeft = false;  ///< he has been elsewhere since
    };

    /// That of the text with this name. What was done to other texts long ago is forgotten first.
    static TextHistory& of(const QString& name);

    bool isEmpty() const { return m_states.empty(); }
    void clear();
    /// The text as it was when it was kept last, before what he has done since; null for none.
    const State* present() const;
    std::span<State> before() { return std::span(m_states).first(m_states.size() - m_ahead); }
    /// What he has taken back, the next one to do again first.
    std::span<State> ahead() { return std::span(m_states).last(m_ahead); }

    /// The text is as it will be known by: he does the next thing now, or goes.
    void keep(State now);
    /// By "Undo" he has come to this text. What stood there was kept before.
    void undo(const QString& html);
    void redo(const QString& html);
    /// Whether he took back only what he had just done, such as what he pasted.
    bool isMeant() const;
    /// He writes on. "Undo" doesn't lead to what he has taken back then; unless that was one step too many, and he
    /// would lose all that he wrote. Whoever took back only what he had just done, such as what he pasted, meant it.
    void goOn(const QString& html);
    /// He comes back to the text, or others have changed it.
    void leave();

private:
    State* last() { return before().empty() ? nullptr : &before().back(); }
    void forgetFirst();

    std::vector<State> m_states;
    std::size_t m_ahead = 0; ///< so many of the last ones are taken back
    quint64 m_usedAt = 0;
};

} // namespace lm
