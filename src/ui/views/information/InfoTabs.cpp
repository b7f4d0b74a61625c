/*
 * Turns a location into the tabs that explain it, and into the caption above them. BuildInfoTabs
 * asks for the concrete type of the location: places and words go on to builders that look through
 * the library, while footnotes, word forms and maps get one tab that holds a copy of the location.
 * The builders let findCandidates name the books for a kind of reference, and BookTabs opens each
 * through the cache and keeps those that have a matching section. Commentaries go the same way,
 * but from their own selection.
 */
#include "views/information/InfoTabs.h"

#include "books/BookCache.h"
#include "books/BookSelection.h"
#include "books/DefaultBooks.h"
#include "books/ForeignWords.h"
#include "libraryui/BookNames.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "search/WordForms.h"

#include <QLocale>

#include <algorithm>

using LMLibrary::BookPtr;
using LMLibrary::CLibrary;
using Kind = CLMBookReference::Kind;

namespace
{

// Many tabs have to fit side by side, so the short name wins; a book with an empty abbreviation
// goes by the title passed in.
QString abbreviationOr(const CLMBook& book, const QString& title)
{
    const std::string& abbreviation = book.GetInformation()->GetAbbreviation();
    return abbreviation.empty() ? title : QString::fromStdString(abbreviation);
}

TabLocation makeTab(lm::BookId book, std::int32_t section, const std::string& anchor, const QString& name)
{
    const std::string page = MakeBookUrl(book, section, "info.htm");
    return {std::make_shared<CLMInfoLocation>(page, anchor, "default"), name, book};
}

/// Those that the reader ticked, and the default one, which he may have chosen since.
std::vector<BookPtr> chosenBooks(CLibrary& library, _EBookCategory category, const BookPtr& standard)
{
    std::vector<BookPtr> books = LMBookSelect::GetSelection(CLMSettings::Instance()->m_booksettings, library, category);
    const auto isStandard = [&](const BookPtr& book) { return book->BOOKID == standard->BOOKID; };
    // The test for null has to come first, since isStandard reads the ID of the standard book.
    // Appended at the end, the default book never shifts the ticked ones; setDefault finds it by
    // its ID later.
    if (standard && std::ranges::none_of(books, isStandard))
        books.push_back(standard);
    return books;
}

/// The library's books that may know of the reference.
std::vector<BookPtr> findCandidates(const CLMBookReference& reference, CLibrary& library)
{
    switch (reference.GetKind()) {
    case Kind::Verses:
        return chosenBooks(library, ebcBibles, FindDefaultBible(library));
    case Kind::Word:
        return chosenBooks(library, ebcDictionaries, FindDefaultDictionary(library));
    case Kind::Path:
    case Kind::Strong: {
        const BookPtr hebrew = FindDefaultHebrewStrongDictionary(library);
        const BookPtr greek = FindDefaultGreekStrongDictionary(library);
        // Either may be null here. With only a Greek dictionary the list is first {null, greek}
        // and then {greek}; with neither it is {null, null} and ends up empty. Callers dereference
        // the entries unchecked, so no null may stay.
        std::vector<BookPtr> books{hebrew};
        // Often one book is both.
        if (!hebrew || !greek || hebrew->BOOKID != greek->BOOKID)
            books.push_back(greek);
        std::erase(books, nullptr);
        return books;
    }
    case Kind::Date:
        // Nothing is ticked for dates: each devotional of the library is a candidate, and add()
        // drops those without a text for the day.
        return library.FindBooksByCategory(ebcDevotionals);
    case Kind::None:
        break;
    }
    return {};
}

/// Collects the tabs of books.
class BookTabs
{
public:
    explicit BookTabs(CLMBookCache& books)
        : m_books(books)
    {
    }

    // Unlike add(), this makes a tab in any case: a book that can't be opened is called "Unknown"
    // and gets an empty anchor. The place that was asked for thus keeps its page, and isEmpty() is
    // false from then on.
    void addSection(lm::BookId id, std::int32_t section)
    {
        const CLMBookPtr book = m_books.GetBook(id);
        const auto structure = book ? book->GetStructure() : nullptr;
        m_result.tabs.push_back(
            makeTab(id, section, structure ? structure->GetAnchor(section) : std::string(),
                    book ? abbreviationOr(*book, QString::fromStdString(book->GetInformation()->GetTitle()))
                         : QObject::tr("Unknown")));
    }

    enum class Name { abbreviation, title };

    /// Nothing happens when the book can't be opened or has nothing about the reference.
    void add(const LMLibrary::_sBook& record, const CLMBookReference& reference, Name name)
    {
        const lm::BookId id = record.BOOKID;
        const CLMBookPtr book = m_books.GetBook(id);
        const auto structure = book ? book->GetStructure() : nullptr;
        // Without a structure there is no key to look for, so an unopened book and one that lacks
        // the reference end alike, with no tab.
        const auto section = structure ? structure->FindKey(reference, true) : std::nullopt;
        if (!section)
            return;
        // A text on several verses has one address.
        const std::string anchor = structure->GetAnchor(*section);
        // The anchor is read back to get the section where the text begins. If sections 10 to 12
        // share an anchor that leads to 10, a hit at 11 makes a page for 10, so each verse of the
        // text yields the same address. An anchor that can't be read leaves the section as found.
        const std::int32_t start = structure->ParseAnchor(anchor, *section).value_or(*section);
        m_result.tabs.push_back(
            makeTab(id, start, anchor, name == Name::title ? record.TITLE : abbreviationOr(*book, record.TITLE)));
    }

    // Call it after the last tab is added, as it stores a position and not a book. With tabs of
    // the books 4, 9 and 6, the default 9 gives 1; a null book, or one without a tab, gives 0.
    void setDefault(const BookPtr& book)
    {
        const auto& tabs = m_result.tabs;
        const auto found =
            std::ranges::find_if(tabs, [&](const TabLocation& tab) { return book && tab.book == book->BOOKID; });
        m_result.defaultIndex = found == tabs.end() ? 0 : int(found - tabs.begin());
    }

    bool isEmpty() const { return m_result.tabs.empty(); }
    // Moves the tabs out, so it has to be the last call.
    InfoTabs take() { return std::move(m_result); }

private:
    CLMBookCache& m_books;
    InfoTabs m_result;
};

InfoTabs buildPlaceTabs(const CLMBookLocation& place, CLibrary& library, CLMBookCache& books)
{
    BookTabs tabs(books);
    // A negative section means that the place names a passage but no text of a certain book.
    const bool hasSection = place.GetSection() >= 0;
    if (hasSection)
        tabs.addSection(place.GetBookId(), place.GetSection());
    const std::shared_ptr<CLMBookReference> reference = place.GetReference();
    // The book of the place has its tab already, from its exact section. Without a section it is a
    // candidate like the others.
    for (const BookPtr& book : findCandidates(*reference, library))
        if (!hasSection || book->BOOKID != place.GetBookId())
            tabs.add(*book, *reference, BookTabs::Name::abbreviation);

    // The other Bibles are tried in turn until one has the passage; the inner test stops further
    // tabs after that. A place with a section never gets here with an empty list.
    if (reference->GetKind() == Kind::Verses) {
        // As a click does, where the chosen ones lack the passage.
        for (const BookPtr& bible : tabs.isEmpty() ? GetOtherBibles(library) : std::vector<BookPtr>())
            if (tabs.isEmpty())
                tabs.add(*bible, *reference, BookTabs::Name::abbreviation);
        tabs.setDefault(FindDefaultBible(library));
    }
    if (reference->GetKind() == Kind::Word)
        tabs.setDefault(FindDefaultDictionary(library));
    return tabs.take();
}

// The first character decides for the whole word, so one that begins with a quotation mark doesn't
// count as Greek.
bool isGreek(const QString& word)
{
    return !word.isEmpty() && word.front().script() == QChar::Script_Greek;
}

// Tries the word's forms first, then for Greek its lemma, and adds what the Strong's dictionaries
// say about its number. Each step relies on what the earlier ones have put into tabs.
InfoTabs buildWordTabs(const CLMQuickDefineLocation& word, CLibrary& library, CLMBookCache& books)
{
    const CLMBookReference reference(word.GetWord());
    std::vector<BookPtr> dictionaries = findCandidates(reference, library);
    // English dictionaries know no Greek.
    const BookPtr lexicon = isGreek(reference.GetWord()) ? FindGreekMorphologyText(library) : nullptr;
    const auto isLexicon = [&](const BookPtr& book) { return book->BOOKID == lexicon->BOOKID; };
    if (lexicon && std::ranges::none_of(dictionaries, isLexicon))
        dictionaries.push_back(lexicon);

    BookTabs tabs(books);
    // Adds a tab for each dictionary that has this form and tells whether there are tabs by now.
    // As any_of stops at the first true, of three forms where just the second is known, the third
    // is never looked up.
    const auto addForm = [&](const QString& form) {
        for (const BookPtr& dictionary : dictionaries)
            tabs.add(*dictionary, CLMBookReference(form), BookTabs::Name::title);
        return !tabs.isEmpty();
    };
    // The search through the forms stands on the left so that it runs for words of any script; the
    // lemma is looked up only when it found nothing and there is a lexicon.
    if (!std::ranges::any_of(GetDictionaryForms(reference.GetWord()), addForm) && lexicon)
        if (const QString lemma = FindLemma(reference.GetWord(), library, books); !lemma.isEmpty())
            addForm(lemma);
    CLMBookReference number;
    number.SetStrongReference(word.GetStrongsNumber(), {});
    // Listed once, as the same dictionaries serve twice: to find a missing number and to show what
    // they say about it.
    const std::vector<BookPtr> numbered = findCandidates(number, library);
    // A text of the reader's own has no numbers behind its words.
    if (tabs.isEmpty() && number.GetWord().isEmpty())
        for (const BookPtr& dictionary : numbered)
            if (const CLMBookPtr book = books.GetBook(dictionary->BOOKID); book && number.GetWord().isEmpty())
                number.SetStrongReference(FindStrongsNumber(reference.GetWord(), *book).toStdString(), {});
    // These come behind the tabs for the word itself. An empty number would have nothing to look
    // up.
    if (!number.GetWord().isEmpty())
        for (const BookPtr& dictionary : numbered)
            tabs.add(*dictionary, number, BookTabs::Name::title);
    tabs.setDefault(FindDefaultDictionary(library));
    InfoTabs result = tabs.take();
    // Keeps the promise that a word has at least one tab. The tab belongs to no book, and its
    // location is a copy because the caller owns the original.
    if (result.tabs.empty())
        result.tabs.push_back({std::make_shared<CLMQuickDefineLocation>(word), QObject::tr("Quick Define")});
    return result;
}

QString nameOf(const CLMBookReference& reference, const CLMBookMap& map)
{
    switch (reference.GetKind()) {
    case Kind::Verses:
        return QString::fromStdString(FormatBCVRange(map, reference.GetRange()));
    case Kind::Date:
        // The C locale writes English month names, such as "Mar", whatever language the system
        // has.
        return QLocale::c().toString(reference.GetDate(), QStringLiteral("yyyy-MMM-dd"));
    default:
        return reference.GetWord();
    }
}

} // namespace

// A location of another type falls through to an empty result. The pages of the single tabs are
// copies, so the tabs may outlive the location.
InfoTabs BuildInfoTabs(const CLMLocation& location, CLibrary& library, CLMBookCache& books)
{
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location))
        return buildPlaceTabs(*place, library, books);
    if (const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(&location))
        return {{{std::make_shared<CLMGlossaryLocation>(*entry), QObject::tr("Glossary"), entry->GetBookId()}}};
    if (const auto* form = dynamic_cast<const CLMMorphoLocation*>(&location))
        return {{{std::make_shared<CLMMorphoLocation>(*form), QObject::tr("Morphology")}}};
    if (const auto* map = dynamic_cast<const CLMMapLocation*>(&location))
        return {{{std::make_shared<CLMMapLocation>(*map), QObject::tr("Map")}}};
    if (const auto* word = dynamic_cast<const CLMQuickDefineLocation*>(&location))
        return buildWordTabs(*word, library, books);
    return {};
}

std::vector<TabLocation> BuildCommentaryTabs(const CLMBookReference& passage, CLibrary& library, CLMBookCache& books)
{
    LMBookSelect::CLMBookSettings& selection = CLMSettings::Instance()->m_booksettings;
    // An empty selection is filled in the settings themselves, through the reference, and so holds
    // for later calls too.
    if (selection.m_commentaries.empty())
        InitCommentarySelection(selection, library);
    const std::vector<BookPtr> commentaries =
        LMBookSelect::GetSelectedCatalogueBooks(library, ebcCommentaries, selection.m_commentaries);
    BookTabs tabs(books);
    // The sorted list holds IDs and not records, hence the second lookup; a book that the library
    // no longer finds is passed over.
    for (const lm::NamedBook& named : lm::listByName(commentaries)) // as in the library
        if (const BookPtr book = library.FindBook(named.id))
            tabs.add(*book, passage, BookTabs::Name::title);
    return tabs.take().tabs;
}

// Tells the same types apart as BuildInfoTabs. A new type needs a branch in both, or its tabs
// stand under an empty caption.
QString GetInfoTitle(const CLMLocation& location, const CLMBookMap& map)
{
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location))
        return nameOf(*place->GetReference(), map);
    if (dynamic_cast<const CLMGlossaryLocation*>(&location))
        return QObject::tr("Glossary Information");
    if (dynamic_cast<const CLMMorphoLocation*>(&location))
        return QObject::tr("Morphology");
    if (const auto* map = dynamic_cast<const CLMMapLocation*>(&location))
        return QString::fromStdString(map->GetPlace());
    if (const auto* word = dynamic_cast<const CLMQuickDefineLocation*>(&location))
        return QObject::tr("Quick Define \"%1\"").arg(QString::fromStdString(word->GetWord()));
    return {};
}
