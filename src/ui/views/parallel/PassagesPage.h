#pragma once

#include "views/ReadingPlace.h"
#include "views/Way.h"
#include "views/parallel/ParallelPage.h"

namespace lm
{

/// Passages beside each other, and the way back to those before.
class PassagesPage : public ParallelPage
{
public:
    void Navigate(const std::string& url) override;
    /// The same passage in other books or columns, from its first verse: the words that were in sight stand elsewhere.
    void Rearrange();

    bool CanRetrace(int step) const { return m_way.CanStep(step); }
    void Retrace(int step) { Navigate(m_way.Step(step)); }

    /// Commentaries or dictionaries may stand beside the Bibles, or alone.
    void SetHoldsOthers(bool holdsOthers) { m_holdsOthers = holdsOthers; }
    bool ShowsBible() const override { return !m_holdsOthers; }

    /// For whoever listens, these are the next verses, and those before.
    void GoNextPage() override;
    void GoPrevPage() override;
    void ReadingPlaceChanged(const std::string& place) override { m_place.Note(place); }
    std::string GetReadingPlace() override { return m_place.Get(); }
    void SetReadingPlace(std::string place) { m_place.Set(std::move(place)); }

protected:
    void Load(const std::string& url) override { GoOn(url); }

private:
    Way<std::string> m_way;
    ReadingPlace m_place{*this};
    bool m_holdsOthers = false;
};

} // namespace lm
