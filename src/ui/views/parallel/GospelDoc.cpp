/*
 * Puts the gospel harmony in a window of its own and steps through it by the tree of events.
 * Locations from other windows reach OnSync(), which shows their event or looks up the one that
 * tells of their verse. The shared page and tree come from HarmonyDocument, for which
 * MakeEventUrl() forms the addresses.
 */
#include "views/parallel/GospelDoc.h"

#include "libraryui/contents/GospelTree.h"
#include "libraryui/contents/TreeMoves.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/CommandIds.h"
#include "shell/OpenDocument.h"
#include "views/ContentsWindow.h"
#include "views/Menus.h"

using namespace lm;

CLMGospelDoc::CLMGospelDoc()
{
    const auto step = [this](void (*go)(Tree&)) { return Command{[this, go] { go(GetEvents()); }}; };
    AddCommand(previousChapterCommand, step(TreeGoToPreviousChapter));
    AddCommand(nextChapterCommand, step(TreeGoToNextChapter));
    AddCommand(previousSectionCommand, step(TreeGoToPreviousSection));
    AddCommand(nextSectionCommand, step(TreeGoToNextSection));
    fillToolBar(*GetWindow().toolBar(), *this,
                {previousChapterCommand, previousSectionCommand, nextSectionCommand, nextChapterCommand, 0,
                 toggleContentsCommand, toggleSyncCommand});
    AddEventName();
}

void CLMGospelDoc::OnOpenDocument(const QString&)
{
    // Where no event tells of the reader's passage, the window begins with section 0; -1 chooses
    // none of its passages.
    if (!ShowEventOf(GetReadersPassage()))
        ShowEvent({0, -1});
}

std::string CLMGospelDoc::MakeEventUrl(CLMGospelPair place) const
{
    return MakeGospelUrl(place);
}

void CLMGospelDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    // An event is shown without asking Follows(); a place in a book has to pass it first.
    if (const auto* event = dynamic_cast<const CLMGospelLocation*>(location.get()))
        ShowEvent(event->GetPair());
    else if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get()); place && Follows(force))
        if (const BCV verse = place->GetReference()->GetRange().start; verse.b)
            ShowEventOf(verse);
}
