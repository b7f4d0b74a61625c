/*
 * Keeps the states of each text in one row, oldest first, and `m_ahead` tells how many at its end
 * are taken back. `undo` and `redo` only move that border, to the state whose HTML the page has
 * reached, while `keep` inserts just before it. `goOn` and `leave` drop states that are no longer
 * wanted. `m_ahead` must not exceed the number of states, so whatever erases some has to correct
 * it too. All texts share one map and its limits.
 */
#include "web/TextHistory.h"

#include "web/LostTexts.h"

#include <QSet>

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace lm
{

namespace
{

constexpr std::size_t mostSteps = 100;             ///< of one text, as its page gets them all
constexpr qsizetype mostLettersOfText = 4'000'000; ///< of those steps
constexpr std::size_t mostStates = 2000;           ///< of all texts
constexpr qsizetype mostLetters = 20'000'000;      ///< with those of pictures; the last one may have more

std::map<QString, TextHistory>& histories()
{
    // References to entries of a std::map stay valid when others are added, so callers may hold
    // what `of` returns.
    static std::map<QString, TextHistory> all;
    return all;
}

/// Those of the same text share their pictures.
qsizetype countLetters(std::span<const TextHistory::State> states, QSet<const QChar*>& pictures)
{
    qsizetype letters = 0;
    for (const TextHistory::State& state : states) {
        letters += state.html.size();
        for (const QString& picture : state.pictures) {
            // Copies of a QString that share their data have the same address and count once;
            // equal pictures with data of their own count each time.
            if (!pictures.contains(picture.constData()))
                letters += picture.size();
            pictures.insert(picture.constData());
        }
    }
    return letters;
}

} // namespace

TextHistory& TextHistory::of(const QString& name)
{
    return histories()[name];
}

void TextHistory::clear()
{
    *this = {};
}

const TextHistory::State* TextHistory::present() const
{
    // With five states and two taken back, this is the third, at index 2.
    return m_ahead < m_states.size() ? &m_states[m_states.size() - m_ahead - 1] : nullptr;
}

void TextHistory::keep(State now)
{
    static quint64 time = 0;
    m_usedAt = ++time;
    if (State* const same = last(); same && same->html == now.html && same->pictures == now.pictures) {
        same->isOfLastSession = false; // he has gone back to it
        return;
    }
    // One that was empty is no help, and with one "Undo" too many all that he wrote would go.
    const auto isBlank = [](const State& state) { return state.html.isEmpty(); };
    // Counted before the erasing, as `ahead()` needs the old row and the old number.
    m_ahead -= std::size_t(std::ranges::count_if(ahead(), isBlank));
    std::erase_if(m_states, isBlank);
    now.isPassed = m_ahead > 0;
    // What is taken back stays behind the new state, so "Redo" still finds it.
    m_states.insert(m_states.end() - std::ptrdiff_t(m_ahead), std::move(now));

    qsizetype letters = 0;
    for (const State& state : m_states)
        letters += state.html.size();
    while (m_states.size() > 1 && (m_states.size() > mostSteps || letters > mostLettersOfText)) {
        letters -= m_states.front().html.size();
        forgetFirst();
    }
    const auto areTooMany = [] {
        std::size_t states = 0;
        qsizetype letters = 0;
        QSet<const QChar*> pictures;
        for (const auto& [name, history] : histories()) {
            states += history.m_states.size();
            letters += countLetters(history.m_states, pictures);
        }
        // A single state stays, however long it is.
        return states > 1 && (states > mostStates || letters > mostLetters);
    };
    while (areTooMany()) {
        const auto age = [](const auto& history) {
            // An empty history ranks as newer than all others, so it isn't picked while another
            // has states: `forgetFirst` needs one to erase. This text has the latest time and
            // loses its states last.
            return history.second.isEmpty() ? time + 1 : history.second.m_usedAt;
        };
        std::ranges::min_element(histories(), {}, age)->second.forgetFirst();
    }
}

void TextHistory::forgetFirst()
{
    m_states.erase(m_states.begin());
    m_ahead = std::min(m_ahead, m_states.size());
}

void TextHistory::undo(const QString& html)
{
    if (before().empty())
        return;
    // Without the present state, which is taken back in any case.
    const std::span<State> former = before().first(before().size() - 1);
    const auto reached = std::ranges::find(former.rbegin(), former.rend(), html, &State::html);
    if (reached != former.rend()) {
        // With A, B, C kept and the page back at A, the search meets B, then A at 1: two are taken
        // back.
        m_ahead += std::size_t(reached - former.rbegin()) + 1;
        return;
    }
    // Several steps at once lead past all that was between.
    const auto [shorter, longer] = std::minmax({html.size(), present()->html.size()});
    const auto isBetween = [=](const State& state) {
        return state.html.size() >= shorter && state.html.size() <= longer;
    };
    // If the present state has 50 letters, the page 20, and those before had 10, 30 and 40, then
    // 40 and 30 are passed. Three are taken back, and the one with 10 is present.
    const auto end = std::ranges::find_if_not(former.rbegin(), former.rend(), isBetween);
    m_ahead += std::size_t(end - former.rbegin()) + 1;
}

void TextHistory::redo(const QString& html)
{
    const auto reached = std::ranges::find(ahead(), html, &State::html);
    // HTML that isn't ahead changes nothing. With X, Y, Z ahead and the page at Y, only Z stays
    // ahead.
    if (reached != ahead().end())
        m_ahead -= std::size_t(reached - ahead().begin()) + 1;
}

bool TextHistory::isMeant() const
{
    return m_ahead == 1 && !m_states.back().wasLeft;
}

void TextHistory::goOn(const QString& html)
{
    // Asked before `m_ahead` is set to 0 below, as the answer depends on it.
    const bool areMeant = isMeant();
    // A copy, because `begun` refers to it while the states are moved about.
    const std::optional<State> reached = present() ? std::optional(*present()) : std::nullopt;
    const QString& begun = reached ? reached->html : html;
    const auto first = m_states.end() - std::ptrdiff_t(std::exchange(m_ahead, 0));
    const auto isForgotten = [&](const State& state) {
        return areMeant || state.isPassed || !hasLostMost(begun, state.html);
    };
    const auto end = std::remove_if(first, m_states.end(), isForgotten);
    const bool isKept = end != first;
    m_states.erase(end, m_states.end());
    // If A was reached and B and C are kept, the row becomes A, B, C, A, and "Undo" leads from A
    // to C.
    if (isKept && reached) // that is where he goes on
        m_states.push_back(*reached);
}

void TextHistory::leave()
{
    // The state he is at must survive the erasing below, even if he only came by.
    if (State* const now = last())
        now->isPassed = false;
    m_ahead -= std::size_t(std::ranges::count_if(ahead(), &State::isPassed));
    std::erase_if(m_states, &State::isPassed);
    // From now on, taking back one of these no longer counts as meant.
    for (State& state : m_states)
        state.wasLeft = true;
}

} // namespace lm
