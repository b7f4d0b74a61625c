#pragma once

#include "base/RtfTokens.h"

#include <vector>

namespace lm
{

/// What readers of rich text have in common. `State` is what words say of the text behind them, up to the end of their
/// group.
template <class State>
class RtfGroups
{
public:
    virtual ~RtfGroups() = default;

protected:
    explicit RtfGroups(QByteArrayView rtf, std::span<const RtfTokens::NamedLetter> letters = RtfTokens::pageLetters())
        : m_tokens(rtf, letters)
    {
    }

    /// False for a word that means nothing to the reader.
    virtual bool readWord(std::string_view word) = 0;
    virtual void readText() = 0;
    /// Called before the state around the group holds again.
    virtual void leaveGroup(State& outer) = 0;

    void readAll();
    void endGroup();
    void skipGroup();

    /// The rest of the group that is open, where `read` gets the words, and text as an empty one. It answers whether it
    /// knows them. False when the group never ends.
    template <class Read>
    bool readGroup(Read read);
    /// Of the group that is open. Those without a word are the reader's own.
    std::vector<std::optional<quint32>> readColours();

    RtfTokens m_tokens;
    State m_state;
    std::vector<State> m_outer;
};

template <class State>
void RtfGroups<State>::readAll()
{
    constexpr std::size_t deepestGroup = 1000; // real text has some ten
    for (auto kind = m_tokens.next(); kind != RtfTokens::Kind::End; kind = m_tokens.next()) {
        if (kind == RtfTokens::Kind::GroupEnd)
            endGroup();
        else if (kind == RtfTokens::Kind::Text)
            readText();
        else if (kind == RtfTokens::Kind::Word && !readWord(m_tokens.word()) && m_tokens.isOptional())
            skipGroup();
        else if (kind == RtfTokens::Kind::GroupStart && m_outer.size() < deepestGroup)
            m_outer.push_back(m_state);
        else if (kind == RtfTokens::Kind::GroupStart)
            m_tokens.skipGroup();
    }
}

template <class State>
void RtfGroups<State>::endGroup()
{
    if (m_outer.empty())
        return;
    leaveGroup(m_outer.back());
    m_state = std::move(m_outer.back());
    m_outer.pop_back();
}

template <class State>
void RtfGroups<State>::skipGroup()
{
    m_tokens.skipGroup();
    endGroup();
}

template <class State>
template <class Read>
bool RtfGroups<State>::readGroup(Read read)
{
    for (int depth = 1; depth > 0;) {
        const RtfTokens::Kind kind = m_tokens.next();
        if (kind == RtfTokens::Kind::End)
            return false;
        if (kind == RtfTokens::Kind::GroupStart) {
            ++depth;
        } else if (kind == RtfTokens::Kind::GroupEnd) {
            --depth;
        } else if (kind == RtfTokens::Kind::Text) {
            read(std::string_view());
        } else if (!read(m_tokens.word()) && m_tokens.isOptional()) {
            m_tokens.skipGroup();
            --depth;
        }
    }
    endGroup();
    return true;
}

/// Each colour ends with a semicolon.
template <class State>
std::vector<std::optional<quint32>> RtfGroups<State>::readColours()
{
    std::vector<std::optional<quint32>> colours;
    std::optional<quint32> colour;
    readGroup([&](std::string_view word) {
        const int shift = word == "red" ? 16 : word == "green" ? 8 : 0;
        if (word.empty()) {
            for (qsizetype ends = m_tokens.text().count(u';'); ends > 0; --ends)
                colours.push_back(std::exchange(colour, {}));
        } else if (shift != 0 || word == "blue") {
            colour = (colour.value_or(0) & ~(0xFFu << shift)) | static_cast<quint32>(m_tokens.parameter(0) & 0xFF)
                                                                    << shift;
        }
        return true;
    });
    return colours;
}

} // namespace lm
