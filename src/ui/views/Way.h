#pragma once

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

    /// The places have other names now.
    template <class Name>
    void Rename(Name name)
    {
        for (Place& place : m_places)
            place = name(place);
    }

    std::size_t GetPosition() const { return m_current; }
    bool CanStep(int step) const { return m_current + step < m_places.size(); } // below 0 it is the greatest number
    Place Step(int step) { return m_places[m_current += step]; }

private:
    std::vector<Place> m_places;
    std::size_t m_current = 0;
};

} // namespace lm
