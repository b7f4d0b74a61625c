#pragma once

#include "views/Way.h"
#include "views/parallel/ParallelPage.h"

namespace lm
{

/// Passages beside each other, and the way back to those before.
class PassagesPage : public ParallelPage
{
public:
    void Navigate(const std::string& url) override;

    bool CanRetrace(int step) const { return m_way.CanStep(step); }
    void Retrace(int step) { Navigate(m_way.Step(step)); }

    /// Commentaries or dictionaries may stand beside the Bibles, or alone.
    void SetHoldsOthers(bool holdsOthers) { m_holdsOthers = holdsOthers; }
    bool ShowsBible() const override { return !m_holdsOthers; }

protected:
    void Load(const std::string& url) override { GoOn(url); }

private:
    Way<std::string> m_way;
    bool m_holdsOthers = false;
};

} // namespace lm
