/*
 * Shows a book that the user writes as HTML pages, and stores the sections that are edited. A
 * location is first turned into a key; the kind of that key decides whether the page is a stored
 * text or a list made from the contents, and hits and frame are added afterwards. Open has to run
 * before the other methods, since it makes the manager, the information and the structure that
 * they share. Saving goes through one change of the manager, so that merging or restoring a
 * section and writing its text succeed or fail together. Title and type stand in an object that is
 * replaced as a whole under the mutex when the name changes.
 */
#include "books/user/UserBook.h"

#include "base/JoinTexts.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "books/user/UserWordFinder.h"
#include "core/Unread.h"
#include "locations/BibleChapters.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/Versification.h"
#include "markup/HitMarks.h"
#include "markup/PageFrames.h"

using LMUserBook::ItemKind;
using LMUserBook::KindOf;
using LMUserBook::Organisation;

namespace
{

// What is neither words, verses nor dates ends in the default, so such a book is synchronized with
// nothing.
SyncType syncTypeOf(Organisation organisation)
{
    switch (organisation) {
    case Organisation::Words:
        return SyncType::Word;
    case Organisation::Verses:
        return SyncType::Verse;
    case Organisation::Dates:
        return SyncType::Date;
    default:
        return SyncType::None;
    }
}

std::string nameOf(Organisation organisation)
{
    switch (organisation) {
    case Organisation::Words:
        return "Word synchronized";
    case Organisation::Verses:
        return "Verse based";
    case Organisation::None:
        return "Simple book";
    case Organisation::Dates:
        return "Date synchronized";
    }
    // Reached with a value outside the enumeration. As the switch has no default, a compiler can
    // warn when a new kind gets no name.
    return {};
}

// The map goes to the structure by verses alone, and may be null there as in CLMUserBook. A book
// without organisation gets the base class.
std::shared_ptr<CLMUserBookStructure> makeStructure(Organisation organisation,
                                                    const std::shared_ptr<LMUserBook::CLMUserBookManager>& book,
                                                    const CLMBookMap* map)
{
    switch (organisation) {
    case Organisation::Words:
        return std::make_shared<CLMWordUserBookStructure>(book);
    case Organisation::Verses:
        return std::make_shared<CLMVerseUserBookStructure>(book, map);
    case Organisation::Dates:
        return std::make_shared<CLMDateUserBookStructure>(book);
    default:
        return std::make_shared<CLMUserBookStructure>(book);
    }
}

std::string toHtml(const QString& text)
{
    return text.toHtmlEscaped().toStdString();
}

/// Where there is nothing to read yet.
constexpr char howToWrite[] = "<p class=\"quiet onScreen\">To write, choose a place in the contents, then the plus "
                              "sign above the text or the key Insert.</p>";

/// References in the book count like a Bible that may be gone one day, or never was where the book goes.
void shareCounting(LMUserBook::CSummaryInfo header, const CLMBookMap& map)
try {
    const std::string translation = header.GetNumbering();
    // The current lookup need not know about chapters; then there is nothing to learn from and
    // nowhere to put them. A translation that the map lists isn't carried in the header.
    const auto* const library = dynamic_cast<const lm::BibleChapters*>(&lm::BookLookup::current());
    if (!library || map.Lists(translation))
        return;
    const std::vector<BCV> carried = header.GetLastVerses();
    // Chapters go in one direction at most: from the header to a library that has no printing of
    // that name, or from the library to a header that has none. Where both have them, neither is
    // touched.
    if (!carried.empty() && library->printing(translation).empty())
        library->learn(translation, carried);
    else if (const auto known = carried.empty() ? library->lastVerses(translation) : std::vector<BCV>(); !known.empty())
        header.SetLastVerses(known);
} catch (const LMUserBook::CSummaryInfo::userbook_error& error) {
    qWarning("%s", error.what()); // it may be read-only
}

} // namespace

// The getters read the header from the disk, so this is a snapshot of it, and a header that can't
// be read throws before the object is complete.
CLMUserBookInformation::CLMUserBookInformation(const LMUserBook::CSummaryInfo& header)
    : CLMBookInformation({.id = header.GetBookId(),
                          .syncType = syncTypeOf(header.GetUserBookType()),
                          .category = ebcUserBooks,
                          .title = header.GetBookName().toStdString()})
    , m_type(header.GetUserBookType())
{
}

CLMUserBook::CLMUserBook(const lm::SearchRuns& runs, const CLMBookMap* map)
    : m_runs(runs)
    , m_map(map)
{
}

void CLMUserBook::Open(const CLMLibraryLocation& location)
{
    m_book = std::make_shared<LMUserBook::CLMUserBookManager>(QString::fromStdString(location.BookPath()));
    // Whoever listens may live in another thread than the book.
    connect(m_book.get(), &lm::DatabaseOwner::failed, this, &CLMUserBook::failed, Qt::DirectConnection);
    // The damage is found while the manager is being constructed, when nobody can be connected to
    // it yet. So it is told here.
    if (const QString damage = m_book->GetDamage(); !damage.isEmpty())
        emit failed(lm::keepUntilRead(damage));
    // Comes before the structure, which gets the same map: by then the library has learned the
    // chapters that the header carries.
    if (m_map)
        shareCounting(m_book->GetSummaryInfo(), *m_map);
    m_information = std::make_shared<CLMUserBookInformation>(m_book->GetSummaryInfo());
    m_structure = makeStructure(m_information->GetUserBookType(), m_book, m_map);
    m_wordList = std::make_shared<CLMBookWordListDatabase>();
}

std::shared_ptr<const CLMUserBookInformation> CLMUserBook::GetUserBookInformation() const
{
    // Covers just the copying of the pointer. Whoever got it keeps the old information alive, even
    // if FollowName puts another one in its place.
    const std::lock_guard lock(m_mutex);
    return m_information;
}

std::shared_ptr<CLMBookStructure> CLMUserBook::GetStructure() const
{
    return m_structure;
}

std::shared_ptr<CLMSearchWordFinder> CLMUserBook::GetWordFinder() const
{
    return std::make_shared<CLMSearchWordFinderDatabase>(GetInformation(), m_book, m_map);
}

// --- pages

std::optional<std::int32_t> CLMUserBook::FindKey(const CLMBookLocation& location) const
{
    const std::int32_t key = location.GetSection();
    if (location.GetBookId() == GetInformation()->GetBookId() && key >= 0) {
        // Kinds before Root in the enumeration need a row in the database. Without one the item
        // was deleted and there is no key, although a link may still name it. Root and what
        // follows have pages without a row.
        const bool isGone = KindOf(key) < ItemKind::Root && !m_book->HasItem(key);
        return isGone ? std::nullopt : std::optional(key);
    }
    // A place in another book, or one without a section, is found by what it is about. It has to
    // carry a reference, as that is dereferenced here.
    return m_structure->FindKey(*location.GetReference(), true);
}

/// In a text from somebody else, a <meta> may lead the page away, and nobody could write there any more.
static void keepPage(std::string& text)
{
    // Case doesn't matter, so "META" is found as well. The attributes stay, but now belong to an
    // element that has no content and no end tag either, so the rest of the page keeps its shape.
    // The comparison ends at the null behind the text, also for a bracket in the last place.
    constexpr std::string_view leading = "<meta", harmless = "<wbr";
    for (std::size_t at = 0; (at = text.find('<', at)) != std::string::npos; ++at)
        if (qstrnicmp(text.c_str() + at, leading.data(), leading.size()) == 0)
            text.replace(at, leading.size(), harmless);
}

CLMMemBufPtr CLMUserBook::GetContent(const CLMLocation& location, CLMPageRequest request) const
{
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    const auto* hit = dynamic_cast<const CLMSearchLocation*>(&location);
    // A place is looked up by FindKey, while a hit is taken by its section number as it stands. If
    // that section is gone, there is no text and the answer is null.
    const std::optional<std::int32_t> key = place ? FindKey(*place)
                                            : hit ? std::optional(hit->GetSection())
                                                  : std::nullopt;
    if (!key)
        return nullptr;

    const bool isSection = KindOf(*key) == ItemKind::Section;
    // An empty text still makes a page. No value means that the row is missing or couldn't be
    // read.
    auto text = isSection ? m_book->GetSectionData(*key) : BuildUserBookNodePage(*key);
    if (!text)
        return nullptr;
    if (hit)
        text = MarkHits(QString::fromStdString(*text), *hit, m_runs).toStdString();
    // Has to precede the frame, so that just the text is changed and not the head that framePage
    // puts around it.
    keepPage(*text);

    // Editors change what is in the element, and nothing around it.
    if (request.withHead)
        text = std::string("<div id=\"BookView\" class=\"text") + (isSection ? "" : " contents") + "\">" + *text;
    // The closing tag goes with the tail as the opening one goes with the head, so texts that are
    // requested one after the other can share one element.
    if (request.withTail)
        text = *text + "</div>";
    return lm::framePage(QByteArray::fromStdString(*text), lm::Frame::Plain, request.withHead, request.withTail);
}

std::string CLMUserBook::BuildPropertiesPage() const
{
    const auto information = GetUserBookInformation();
    return "<h1>" + toHtml(QString::fromStdString(information->GetTitle())) + "</h1><p><b>Book Type: </b>" +
           nameOf(information->GetUserBookType()) + "</p><p><b>User Book Identifier: </b>" +
           std::to_string(information->GetBookId()) + "</p><p><b>Book Path: </b>" +
           toHtml(m_book->GetSummaryInfo().GetFolder()) + "</p>" + howToWrite;
}

std::string CLMUserBook::BuildUserBookNodePage(std::int32_t key) const
{
    if (KindOf(key) == ItemKind::Root)
        return BuildPropertiesPage();
    if (KindOf(key) == ItemKind::None)
        return "The section does not have any content.";

    // The closing bracket is part of the string, so it ends both the opening and the closing tag.
    // Sections don't get here, as GetContent reads their text itself; what is no topic is taken
    // for a subtopic.
    const std::string heading = KindOf(key) == ItemKind::Topic ? "h3>" : "h4>";
    std::string page = "<" + heading + toHtml(m_book->GetCaption(key)) + "</" + heading;
    const auto children = m_structure->GetChildKeys(key);
    if (children.empty())
        return page + howToWrite;
    page += "<ul>";
    for (const auto& [child, title] : children) {
        // The link names this book and the key of the child, which is the sort of place that
        // FindKey takes as it stands. The list item has no end tag, which HTML allows.
        page += "<li><a href=\"" + MakeBookUrl(GetInformation()->GetBookId(), child, "section") + "\">" +
                toHtml(title) + "</a>";
    }
    return page + "</ul>";
}

// Walks the contents depth first. A group comes as its title with an empty text before its
// sections, and is left out if there is no section below it: a subtopic S with the sections a and
// b gives S, a, b.
std::vector<std::pair<QString, QString>> CLMUserBook::GetTextsBelow(std::int32_t topic) const
{
    const bool isByWords = std::dynamic_pointer_cast<CLMWordUserBookStructure>(m_structure) != nullptr;
    std::vector<std::pair<QString, QString>> texts;
    for (const auto& [key, title] : m_structure->GetChildKeys(topic)) {
        if (KindOf(key) == ItemKind::Section) {
            texts.emplace_back(title, QString::fromStdString(m_book->GetSectionData(key).value_or("")));
        } else if (auto below = GetTextsBelow(key); !below.empty()) {
            if (!isByWords || KindOf(key) != ItemKind::Topic) // letters are for the contents only
                texts.emplace_back(title, QString());
            std::ranges::move(below, std::back_inserter(texts));
        }
    }
    return texts;
}

bool CLMUserBook::CanDisplay(const CLMLocation& location) const
{
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    // Makes no page; it is enough that a key is found, be it by number or by reference.
    return place && FindKey(*place);
}

CLMMemBufPtr CLMUserBook::GetRangeContent(const BCVRange&) const
{
    // There is no text for a range of verses, whatever the book is about. The answer is an empty
    // buffer, not null.
    return std::make_shared<CLMMemBuf>();
}

// --- writing

std::int32_t CLMUserBook::FindOwnSection(const CLMLocation& location) const
{
    // Whether the section still exists isn't asked, because SaveSection and HasDeleted need the
    // key of a deleted one, too.
    const auto* place = dynamic_cast<const CLMBookLocation*>(&location);
    const bool isOwn = place && place->GetBookId() == GetInformation()->GetBookId() &&
                       KindOf(place->GetSection()) == ItemKind::Section;
    return isOwn ? place->GetSection() : 0;
}

CLMUserBookItem CLMUserBook::GetItem(const CLMLocation& section) const
{
    const std::int32_t key = FindOwnSection(section);
    // These are separate reads. Within SaveSection they run inside the change, under its lock, and
    // so belong together.
    return {m_book->GetParent(key), m_book->GetCaption(key), m_structure->GetReference(key)};
}

QString CLMUserBook::SaveSection(const CLMLocation& section, QString& html, const QString& known, CLMUserBookItem* item)
{
    const std::int32_t key = FindOwnSection(section);
    // A deleted section has no data, which is unequal to any text, so it goes on to be restored
    // below.
    if (key && m_book->GetSectionData(key) == html.toStdString())
        return {}; // it would count as a change of the book
    // The answer when the work itself gives up. Change writes a reason here if something is
    // thrown, and leaves this sentence when the work returns false.
    QString problem = tr("Its place in the book has been deleted.");
    const auto store = [&] {
        // Read again, because another window may have stored something between the comparison
        // above and the lock of the change.
        const std::optional<std::string> stored = key ? m_book->GetSectionData(key) : std::nullopt;
        if (stored)
            html = lm::joinTexts(known, html, QString::fromStdString(*stored)); // somebody may be writing there, too
        else if (!key || !item || !item->reference ||
                 !m_structure->RestoreSection(key, item->parent, item->name, *item->reference))
            return false;
        // Noted for the next call, which restores from it if the section is gone by then. A
        // section that was just restored was made from this item.
        if (stored && item) // it may have been renamed or moved
            *item = GetItem(section);
        return m_book->SetSectionData(key, html.toStdString());
    };
    if (!m_book->Change(store, &problem))
        return problem;
    // Change puts a deleted database back before it writes, and then the header may be missing
    // beside it. Listeners are told after the commit, so that they read the new text.
    KeepHeader();
    emit rewritten();
    return {};
}

/// Whoever deleted the file that is there again has deleted the one beside it, too.
void CLMUserBook::KeepHeader() const
try {
    const auto information = GetUserBookInformation();
    LMUserBook::CSummaryInfo header = m_book->GetSummaryInfo();
    if (!header.IsLost())
        return;
    // RestoreHeader judges the type by the rows in the database, and takes a book without any for
    // one of words. So the type that is known here has to be written after it.
    LMUserBook::RestoreHeader(header, information->GetBookId(), QString::fromStdString(information->GetTitle()));
    header.SetUserBookType(information->GetUserBookType()); // nothing in it may tell yet
    header.SetNumbering(m_book->GetNumbering());
} catch (const std::exception& error) { // the next start tries again
    qWarning("%s", error.what());
}

bool CLMUserBook::HasDeleted(const CLMLocation& section) const
{
    return m_book->HasDeleted(FindOwnSection(section));
}

QString CLMUserBook::GetFile() const
{
    return m_book->GetSummaryInfo().GetDatabasePath();
}

bool CLMUserBook::HasFile() const
{
    return m_book->HasFile();
}

void CLMUserBook::FollowFile(const QString& path)
{
    m_book->FollowFile(path);
}

void CLMUserBook::Rename(const QString& name)
{
    // If this throws, FollowName isn't reached, and the information keeps the old name like the
    // header.
    m_book->GetSummaryInfo().SetBookName(name);
    FollowName();
}

void CLMUserBook::FollowName()
{
    // Made before the mutex is taken, as it reads the header from the disk and may throw. Readers
    // wait for the exchange of a pointer at most, and after a failure they still have the old
    // information.
    auto information = std::make_shared<CLMUserBookInformation>(m_book->GetSummaryInfo());
    const std::lock_guard lock(m_mutex);
    m_information = std::move(information);
}
