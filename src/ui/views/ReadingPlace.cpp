/*
 * Keeps the reader's latest place together with its page's address, and announces the verse that
 * he reads there.
 */
#include "views/ReadingPlace.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "shell/MainWindow.h"
#include "shell/UIEvents.h"

using namespace lm;

// An address of another kind, or a book that isn't found, leaves the verse at 0, and nothing is
// sent.
static void tellVerse(const std::string& address)
{
    const LM::CLMGlobalObjects& services = LM::services();
    const auto place = std::dynamic_pointer_cast<CLMBookLocation>(CreateLocationFromUrl(address));
    const CLMBookPtr book = place ? services.m_bookCache->GetBook(place->GetBookId()) : nullptr;
    const BCV verse = book ? book->GetStructure()->GetReference(place->GetSection())->GetRange().start : BCV();
    if (verse.v)
        emit services.m_events->verseRead(verse, nullptr, false);
}

// While a page loads, the earlier place stays for the comparison after loading. The place mustn't
// contain a space, since the first one ends it: "120 x" is place "120" on page "x".
void ReadingPlace::Note(const std::string& place)
{
    if (m_page.IsLoading())
        return;
    m_place = place + ' ' + m_page.GetURL();
    if (MainWindow* const window = MainWindow::get())
        window->commands().refresh(); // it is kept soon after
    m_page.AskPageScript("getReadersVerse", {},
                         [](const QVariant& address) { tellVerse(address.toString().toStdString()); });
}
