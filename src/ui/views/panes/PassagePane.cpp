#include "views/panes/PassagePane.h"

#include "core/GlobalObjects.h"
#include "locations/BookLocation.h"
#include "locations/Versification.h"
#include "shell/OpenDocument.h"

namespace lm
{

namespace
{

bool isAboutVerses(const CLMBookLocation& place)
{
    const CLMBookReference& reference = *place.GetReference();
    return reference.GetKind() == CLMBookReference::Kind::Verses && !reference.GetRange().start.IsEmpty();
}

} // namespace

PassagePane::PassagePane()
{
    LM::services().m_syncObject->Register(this);
    if (const BCV verse = GetReadersPassage(); !verse.IsEmpty())
        m_awaited = std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(verse));
}

PassagePane::~PassagePane()
{
    LM::services().m_syncObject->Unregister(this);
}

void PassagePane::OnSync(const CLMLocationPtr& location, bool)
{
    const auto place = std::dynamic_pointer_cast<CLMBookLocation>(location);
    if (!place || !isAboutVerses(*place))
        return;
    if (!isVisible()) {
        m_awaited = place;
        return;
    }
    // The same verse in another Bible changes nothing.
    const BCV verse =
        LM::services().m_bookMap->InTranslation(place->GetReference()->GetRange().start, CLMBookMap::usualNumbering);
    if (std::exchange(m_verse, verse) == verse)
        return;
    showPassage(place);
}

void PassagePane::forgetPassage()
{
    m_awaited = nullptr;
    m_verse = {};
}

void PassagePane::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    OnSync(std::exchange(m_awaited, nullptr), false);
}

} // namespace lm
