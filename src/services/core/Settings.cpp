/*
 * Holds the one settings object, supplies the defaults that need code and walks through the book
 * ids in it. The object is made on demand and shared, so whoever still holds it after a Reset()
 * keeps the old one.
 */
#include "core/Settings.h"

#include "core/AppPaths.h"

#include <set>

namespace
{

std::shared_ptr<CLMSettings> theSettings;

} // namespace

CLMInternetSettings::CLMInternetSettings()
    : m_dictionaries{
          {"http://en.wikipedia.org/wiki/%term%", "Wikipedia"},
          {"http://www.encyclopedia.com/SearchResults.aspx?Q=%term%", "Encyclopedia"},
          {"http://www.britannica.com/search?query=%term%&ct=&searchSubmit.x=0&searchSubmit.y=0", "Britannica"},
          {"http://encarta.msn.com/encnet/refpages/search.aspx?q=%term%", "Encarta"},
          {"http://www.worldbookonline.com/wb/Search?st1=%term%&go=go", "Worldbook Online"},
          {"http://www.oxfordreference.com/views/SEARCH_RESULTS.html?q=%term%", "Oxford reference"},
      }
    , m_searchengines{
          {"http://www.google.com/search?q=%term%", "Google"},
          {"http://search.yahoo.com/search?ei=UTF-8&fr=sfp&p=%term%", "Yahoo"},
          {"http://search.live.com/results.aspx?q=%term%", "Live"},
      }
{
}

CLMSetting<QString> CLMSettings::LayoutEntry(const char* name)
{
    CLMSetting<QString> entry(CLMAppPaths::GetSettingsFolder() + u'\\' + QLatin1String(name));
    // The constructor leaves this mark off, so it is set here by hand.
    entry.m_modified = true;
    return entry;
}

std::shared_ptr<CLMSettings> CLMSettings::Instance()
{
    if (!theSettings)
        Reset(std::make_unique<CLMSettings>());
    return theSettings;
}

void CLMSettings::Reset(std::unique_ptr<CLMSettings> settings)
{
    theSettings = std::move(settings);
}

// Hands the ids out by reference so that visit may replace them, then clears the lists of the
// duplicates that this has made. The single books come first, then the plain lists, then those
// with check marks.
void CLMSettings::ForEachBook(const std::function<void(std::int32_t&)>& visit)
{
    for (CLMSetting<std::int32_t>* const book :
         {&m_masterBible, &m_masterDictionary, &m_masterTopical, &m_masterGreekStrong, &m_masterHebrewStrong})
        visit(book->m_value);
    for (std::vector<std::int32_t>* const books :
         {&m_parallel.m_TranslationList, &m_drpsettings.m_alternateTranslations}) {
        std::ranges::for_each(*books, visit);
        std::set<std::int32_t> known;
        // insert() tells whether the id is new, so the first of equal ones stays in its place: if
        // 5, 3, 7 have become 9, 3, 9, then 9, 3 is left.
        std::erase_if(*books, [&](std::int32_t book) { return !known.insert(book).second; });
    }
    for (LMBookSelect::BookList* const books :
         {&m_booksettings.m_commentaries, &m_booksettings.m_dictionaries, &m_booksettings.m_topicals,
          &m_booksettings.m_refbibles, &m_booksettings.m_passagebibles, &m_booksettings.m_parallelbibles}) {
        LMBookSelect::BookList known;
        for (auto& [book, isChosen] : *books) {
            visit(book);
            // Equal ids become one entry, checked if one of them was: 5 unchecked and 7 checked,
            // both turned into 9, give 9 checked.
            const auto same = std::ranges::find(known, book, &std::pair<std::int32_t, bool>::first);
            if (same == known.end())
                known.emplace_back(book, isChosen);
            else
                same->second |= isChosen;
        }
        *books = std::move(known);
    }
}
