#include "views/panes/PassagePane.h"

#include "core/GlobalObjects.h"
#include "locations/BookLocation.h"
#include "shell/MainWindow.h"
#include "views/BookDoc.h"

namespace lm
{

namespace
{

bool isAboutVerses(const CLMBookLocation& place)
{
    const CLMBookReference& reference = *place.GetReference();
    return reference.GetKind() == CLMBookReference::Kind::Verses && !reference.GetRange().start.IsEmpty();
}

/// Where the reader is in the window in front, or else in the first one that is about verses.
std::shared_ptr<CLMBookLocation> findPassage()
{
    const MainWindow* const window = MainWindow::get();
    if (!window)
        return nullptr;
    std::vector<CLMDocBase*> documents = window->documents().all();
    documents.insert(documents.begin(), window->documents().active());
    for (const CLMDocBase* const document : documents) {
        const auto* const book = dynamic_cast<const CLMBookDoc*>(document);
        const std::shared_ptr<CLMBookLocation> place = book ? book->GetLocation() : nullptr;
        if (place && isAboutVerses(*place))
            return place;
    }
    return nullptr;
}

} // namespace

PassagePane::PassagePane()
{
    LM::CLMGlobalObjects::Get()->m_syncObject->Register(this);
    m_awaited = findPassage();
}

PassagePane::~PassagePane()
{
    LM::CLMGlobalObjects::Get()->m_syncObject->Unregister(this);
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
    BCV verse = place->GetReference()->GetRange().start;
    verse.translation.clear();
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
