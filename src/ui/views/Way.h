#pragma once

#include <optional>
#include <utility>
#include <vector>

namespace lm
{

/// Where a reader has been, oldest first, and where he is. Going on from an earlier place forgets those ahead of it.
template <class Place>
class Way
{
public:
    bool IsEmpty() const { return m_places.empty(); }
    void Clear() { m_places.clear(); }

    void GoOn(Place place)
    {
        if (!IsEmpty()) {
            if (m_places[m_current] == place)
                return;
            m_places.resize(m_current + 1);
        }
        m_places.push_back(std::move(place));
        m_current = m_places.size() - 1;
    }
    /// In place of the one that he is at: he moved within it, or never saw it.
    void Correct(Place place)
    {
        if (IsEmpty())
            GoOn(std::move(place));
        else
            m_places[m_current] = std::move(place);
    }

    /// The places have other names now: the optional ones that `name` gives. Those without one are forgotten.
    template <class Name>
    void Rename(Name name)
    {
        const Way before = std::exchange(*this, {});
        for (std::size_t i = 0; i < before.m_places.size(); ++i) {
            if (std::optional<Place> place = name(before.m_places[i]))
                m_places.push_back(std::move(*place));
            if (i == before.m_current && !IsEmpty())
                m_current = m_places.size() - 1;
        }
    }

    std::size_t GetPosition() const { return m_current; }
    bool CanStep(int step) const { return Find(step) < m_places.size(); }
    Place Step(int step) { return m_places[m_current = Find(step)]; }

private:
    /// The next place that is another one.
    std::size_t Find(int step) const
    {
        std::size_t next = m_current + step;
        while (next < m_places.size() && m_places[next] == m_places[m_current]) // below 0 it is the greatest number
            next += step;
        return next;
    }

    std::vector<Place> m_places;
    std::size_t m_current = 0;
};

} // namespace lm
