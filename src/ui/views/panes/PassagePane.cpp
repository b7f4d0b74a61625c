/*
 * Finds the verse that the reader is at and hands it to the derived pane through showPassage.
 * Places come from the sync object, from the active window or from a first opened document, and
 * all go through follow. While the pane is hidden, follow keeps the place in m_awaited, which
 * showEvent takes up; a verse that is already shown is dropped.
 */
#include "views/panes/PassagePane.h"

#include "core/GlobalObjects.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "shell/Document.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"

#include <QTimer>

namespace lm
{

namespace
{

std::shared_ptr<CLMBookLocation> atVerse(const BCV& verse)
{
    return verse.IsEmpty() ? nullptr : std::make_shared<CLMBookLocation>(std::make_shared<CLMBookReference>(verse));
}

/// Null for a place that isn't about verses.
std::shared_ptr<CLMBookLocation> passageOf(const CLMLocationPtr& location)
{
    if (const auto* const parallel = dynamic_cast<const CLMParallelLocation*>(location.get()))
        return atVerse(parallel->GetBCV());
    // A reading may have several passages; the first verse of the first one stands for it.
    if (const auto* const reading = dynamic_cast<const CLMDrpRangeLocation*>(location.get()))
        return reading->GetPassages().empty() ? nullptr : atVerse(reading->GetPassages().front().start);
    const auto place = std::dynamic_pointer_cast<CLMBookLocation>(location);
    const bool isPassage = place && place->GetReference()->GetKind() == CLMBookReference::Kind::Verses &&
                           !place->GetReference()->GetRange().start.IsEmpty();
    return isPassage ? place : nullptr;
}

} // namespace

PassagePane::PassagePane()
{
    LM::services().m_syncObject->Register(this);
    // showPassage can't be called here, as the derived class isn't built yet; the place waits for
    // showEvent.
    m_awaited = atVerse(GetReadersPassage());
    // The windows of a study view come with places of their own, and tell nobody.
    if (const MainWindow* const window = MainWindow::get())
        connect(&window->documents(), &Documents::opened, this, [this, window] {
            // Only a document that is alone counts. Its place is asked for in a later turn of the
            // event loop, when the opening is over.
            if (window->documents().all().size() == 1)
                QTimer::singleShot(0, this, [this] {
                    if (const auto place = atVerse(GetReadersPassage()))
                        follow(place);
                });
        });
}

PassagePane::~PassagePane()
{
    LM::services().m_syncObject->Unregister(this);
}

void PassagePane::OnSync(const CLMLocationPtr& location, bool)
{
    if (const auto place = passageOf(location))
        return follow(place);
    followActiveWindow(); // bookmarks and notes name a section of their book
}

/// That is known once it shows the place.
void PassagePane::followActiveWindow()
{
    QTimer::singleShot(0, this, [this] {
        const CLMDocBase* const active = GetActiveDocument();
        if (const auto place = active ? passageOf(CreateLocationFromUrl(active->GetURL())) : nullptr)
            follow(place);
    });
}

void PassagePane::follow(const std::shared_ptr<CLMBookLocation>& place)
{
    // This comes before the comparison, so that m_verse isn't set to a verse that was never shown.
    // Of several places that come meanwhile the last one remains.
    if (!isVisible()) {
        m_awaited = place;
        return;
    }
    // The same verse in another Bible changes nothing.
    const BCV verse =
        LM::services().m_bookMap->InTranslation(place->GetReference()->GetRange().start, CLMBookMap::usualNumbering);
    // m_verse is kept in the usual numbering, so that Bibles that count differently can be
    // compared, while showPassage gets the place as it came.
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
    // Cleared at once, so that a later showEvent doesn't go back to an old place.
    if (const auto place = std::exchange(m_awaited, nullptr))
        follow(place);
}

} // namespace lm
