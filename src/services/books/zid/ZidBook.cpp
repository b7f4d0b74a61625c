/*
 * Opens a ZID book and turns locations and verse ranges into HTML. Open() has to come first, as it
 * fills the reader and builds from it the information, structure and image loader that the page
 * methods rely on. A location is resolved to a node number, and then its whole page or that node
 * alone is written. Writing is done by a second reader, a copy of the first one set up with the
 * user's present layout and font. Verse ranges go through the structure's passages instead and are
 * joined from pieces.
 */
#include "books/zid/ZidBook.h"

#include "base/SafeFile.h"
#include "books/BookFrame.h"
#include "books/ContentFormat.h"
#include "books/zid/ZidBookStructure.h"
#include "books/zid/ZidImageLoader.h"
#include "books/zid/ZidWordFinder.h"
#include "books/zid/ZidWordList.h"
#include "core/LetterSizes.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "words/SearchRuns.h"

namespace
{

/// The numbers under which ZID books keep their facts.
enum class Fact {
    BookId = 1000,
    Title = 1030,
    Abbreviation = 1050,
    EditionId = 1060,
    Category = 1080,
    SyncType = 1090,
    Publisher = 1110,
    Copyright = 1140,
    Author = 1160,
    Permission = 1300,
    PublisherLocation = 1340,
};

void openReader(CCoreDeco& reader, const QString& path)
{
    auto result = reader.BookOpen(path);
    // FileOpen() runs only after BookOpen() has succeeded, and the result of the last step that
    // ran picks the message below.
    if (result == CCoreDeco::Result::Ok)
        result = reader.FileOpen();
    switch (result) {
    case CCoreDeco::Result::Ok:
        // Later code takes node 0 as the root, so a tree without nodes is refused here.
        if (reader.TreeSize() == 0)
            throw lm::FileError(path, QStringLiteral("the book is empty"));
        return;
    case CCoreDeco::Result::Unreadable:
        // One result stands for both a missing and an unreadable file; the disk is asked just to
        // choose the wording.
        throw lm::FileError(path, QFile::exists(path)
                                      ? QStringLiteral("the file can't be read. It may have been copied only in part")
                                      : QStringLiteral("the file is missing"));
    case CCoreDeco::Result::NotZid:
        throw lm::FileError(path, QStringLiteral("this is no ZID book"));
    case CCoreDeco::Result::Damaged:
        throw lm::FileError(path, QStringLiteral("the file is damaged, or was copied only in part. Put a whole copy in "
                                                 "its place, such as one from a backup, and open the book again"));
    }
}

/// What the names of a list have at the text's place, in any letter case; `other` for a text that isn't in it.
template <class Value>
Value valueOf(const std::string& text, std::initializer_list<std::pair<const char*, Value>> names, Value other)
{
    for (const auto& [name, value] : names) {
        // Letter case doesn't count, so "VERSE" finds the entry "verse". The first name that fits
        // wins.
        if (qstricmp(name, text.c_str()) == 0)
            return value;
    }
    return other;
}

lm::BookFacts readFacts(const CCoreDeco& reader)
{
    const auto text = [&](Fact fact) { return reader.BookData(static_cast<int>(fact)); };
    const auto number = [&](Fact fact) {
        // A missing or wordy fact gives 0, and "12a" gives 12, as strtoll() stops at the first
        // character that is no digit. The temporary string lives until the call is over.
        return static_cast<std::int32_t>(std::strtoll(text(fact).c_str(), nullptr, 10));
    };
    return {
        .id = lm::BookId(number(Fact::BookId)),
        .edition = number(Fact::EditionId),
        .syncType = valueOf(text(Fact::SyncType),
                            {{"verse", SyncType::Verse},
                             {"word", SyncType::Word},
                             {"date", SyncType::Date},
                             {"string", SyncType::Strong}},
                            SyncType::None),
        .category = valueOf(text(Fact::Category),
                            {{"Bibles", ebcBibles},
                             {"Commentaries/Study Bibles", ebcCommentaries},
                             {"Devotionals", ebcDevotionals},
                             {"Dictionaries", ebcDictionaries}},
                            ebcOtherBooks),
        .title = text(Fact::Title),
        .abbreviation = text(Fact::Abbreviation),
        .editionText = number(Fact::EditionId) ? std::to_string(number(Fact::EditionId)) : std::string(),
        .copyright = text(Fact::Copyright),
        .author = text(Fact::Author),
        .publisher = text(Fact::Publisher),
        .publisherLocation = text(Fact::PublisherLocation),
        .permission = text(Fact::Permission),
    };
}

RLookInfo lookOf(const CLMContentFormat& format)
{
    RLookInfo look;
    // The format's options count on from Paragraph, while the layouts of the reader's look are
    // counted by their distance from it. Both lists must therefore keep the same order.
    look.layout =
        static_cast<RLookInfo::Layout>(format.GetLayoutOptions().GetSelectedOption() - CLMContentFormat::Paragraph);
    look.morePoints = lm::morePoints(format.GetFontSizeOptions().GetSelectedOption());
    look.defaultFace = format.GetFontFace();
    look.fixedFace = "Courier New";
    look.wingdingsFace = "Wingdings";
    look.symbolFace = "Symbol";
    look.syncLinks.set = look.bookLinks.set = look.mediaLinks.set = look.glossaryLinks.set = true;
    return look;
}

/// A page of nodes that only have titles still has its last anchor. One that can't be read tells so.
bool hasText(const QByteArray& page)
{
    // These strings must match what the reader writes, down to the single quotes. If its markup
    // changes and this doesn't, WritePage() takes full pages for empty ones and runs on to later
    // ones.
    return page.contains("<span class='verse'") || page.contains("<p class='damage'>");
}

} // namespace

CLMZidBook::CLMZidBook(const lm::SearchRuns& runs, const CLMBookMap* map)
    : m_runs(runs)
    , m_map(map)
{
}

// The order counts: the facts are read from the opened reader, and the structure needs the
// numbering that follows from the information. When openReader() throws, information, structure
// and image loader stay as they were.
void CLMZidBook::Open(const CLMLibraryLocation& location)
{
    const QString path = QString::fromStdString(location.BookPath());
    openReader(m_reader, path);
    m_information = std::make_shared<CLMBookInformation>(lm::asInLibrary(readFacts(m_reader)));
    m_structure = std::make_shared<CLMZidBookStructure>(m_reader, numberingOf(*m_information, m_map), m_map);
    m_imageLoader = std::make_shared<CLMZidImageLoader>(path);
}

std::shared_ptr<CLMBookStructure> CLMZidBook::GetStructure() const
{
    return m_structure;
}

std::shared_ptr<const CLMContentFormat> CLMZidBook::GetContentFormat() const
{
    // The settings are read anew at each call, so a change by the user shows in the next format.
    auto format = std::make_shared<CLMContentFormat>();
    format->LoadFromSettings();
    return format;
}

std::shared_ptr<CLMSearchWordFinder> CLMZidBook::GetWordFinder() const
{
    return std::make_shared<CLMSearchWordFinderZID>(m_reader, m_information, m_structure);
}

std::shared_ptr<const CLMBookWordList> CLMZidBook::GetWordList() const
{
    return std::make_shared<CLMBookWordListZID>(m_reader);
}

CCoreDeco CLMZidBook::GetPageReader() const
{
    CLMContentFormat format;
    format.LoadFromSettings();
    const RLookInfo look = lookOf(format);
    Wishes wishes(look.layout, look.morePoints, look.defaultFace);
    const std::lock_guard lock(m_pageReaderMutex);
    // The wishes are empty at first, so the first call sets the styles up. Only layout, size and
    // face are compared because the rest of the look is fixed in lookOf(). A further setting used
    // there has to join the tuple, or pages would keep the old look after it changes.
    if (wishes != m_wishes) {
        m_pageReader = m_reader;
        m_pageReader.HtmlInit(look);
        m_wishes = std::move(wishes);
    }
    // The copy for the caller is made while the lock is still held, so another thread can't
    // replace the styles halfway through.
    return m_pageReader;
}

std::optional<int> CLMZidBook::FindNode(const CLMBookLocation& location) const
{
    // A section number means something only in its own book; for other books the reference
    // decides. A number beyond the end of this book finds no node, and the reference isn't tried
    // then.
    if (location.GetBookId() == m_information->GetBookId() && location.GetSection() >= 0)
        return m_structure->FindNode(location.GetSection());
    return m_structure->FindKey(*location.GetReference(), true);
}

CLMMemBufPtr CLMZidBook::GetContent(const CLMLocation& location, CLMPageRequest request) const
{
    std::optional<int> node;
    std::vector<TokenPosition> hits;
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location)) {
        node = FindNode(*place);
    } else if (const auto* hit = dynamic_cast<const CLMSearchLocation*>(&location)) {
        node = m_structure->FindNode(hit->GetSection());
        for (const std::int32_t position : m_runs.sectionHits(hit->GetRun(), hit->GetBookId(), 0))
            hits.push_back(static_cast<TokenPosition>(position));
    } else if (const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(&location)) {
        node = m_reader.TreeFind(entry->GetWord(), CCoreDeco::Find::Glossary);
        // A glossary entry is shown as a whole page with head and tail, whatever the caller asked
        // for.
        request = {.withHead = true, .withTail = true, .wholePage = true};
    }
    // Locations of other kinds end here too, as none of the branches gave them a node.
    if (!node)
        return nullptr;

    const QByteArray text =
        request.wholePage ? WritePage(*node, hits) : GetPageReader().RangeHtml(*node, *node, {}, hits);
    return lm::frameBookText(text, location, *m_information, request);
}

QByteArray CLMZidBook::WritePage(int node, const std::vector<TokenPosition>& hits) const
{
    const CCoreDeco reader = GetPageReader();
    QByteArray page = reader.TreeHtml(reader.TreeView(node), {}, hits);
    // Titles don't show on pages. Where a root, a book or a glossary entry is nothing but its title, its text follows.
    const int end = node < reader.TreeSize() ? reader.TreeSize() : reader.TreeGlos();
    // Each further page replaces the one before. With pages starting at 0, 1 and 5, and text only
    // from 5 on, asking for node 0 gives the page of 5. If no page has text, the last one written
    // stays.
    for (++node; node < end && !hasText(page); ++node) {
        if (reader.TreePage(node))
            page = reader.TreeHtml(node, {}, hits);
    }
    return page;
}

// Uses the same lookups as GetContent() but writes no page. Locations of kinds other than these
// two give false.
bool CLMZidBook::CanDisplay(const CLMLocation& location) const
{
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location))
        return FindNode(*place).has_value();
    if (const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(&location))
        return m_reader.TreeFind(entry->GetWord(), CCoreDeco::Find::Glossary).has_value();
    return false;
}

CLMMemBufPtr CLMZidBook::GetRangeContent(const BCVRange& range) const
{
    auto text = std::make_shared<CLMMemBuf>();
    // One range may fall into several in the book's own counting. They are appended in turn; if
    // nothing is found, the caller gets an empty buffer, not null.
    for (const BCVRange& part : m_structure->InOwnNumbers(range))
        AppendRange(part, *text);
    return text;
}

void CLMZidBook::AppendRange(const BCVRange& range, CLMMemBuf& text) const
{
    // Other books have sections about several verses, each on a page of its own.
    const bool isBible = m_information->GetCategory() == ebcBibles;
    const lm::ZidPassages& passages = m_structure->GetPassages();
    auto first = isBible ? passages.findFirst(range.start) : passages.find(range.start);
    // A range with an empty end is the start verse alone.
    auto last = passages.findLast(range.end.IsEmpty() ? range.start : range.end);
    if (!first || !last)
        return;

    const CCoreDeco reader = GetPageReader();
    while (isBible && reader.TreeInfo(*last + 1).isHeading())
        ++*last; // a chapter is still whole when something stands below its last verse
    // Verse 0 as the start asks for the chapter from its top, headings included. From a later
    // verse on, headings are left out.
    const PageFlags flags = range.start.v == 0 ? PageFlags() : PageFlag::WithoutHeadings;
    // Goes back over the headings right before the first node, but not into those of the chapter
    // before. If 38 and 39 are headings of this chapter and 37 is a verse, a first node of 40
    // becomes 38.
    while (isBible && range.start.v == 0 && reader.TreeInfo(*first - 1).isHeading() &&
           reader.TreeSync(*first - 1).chapter == reader.TreeSync(*first).chapter)
        --*first; // such as the title of a psalm
    for (int node = *first; node <= *last;) {
        const auto page = m_structure->GetPageRange(node);
        if (isBible && reader.TreeNode(node)) {
            ++node; // the heading of a book or chapter
        } else {
            text.Append(std::make_shared<CLMMemBuf>(isBible ? reader.RangeHtml(node, *last, flags)
                                                            : reader.TreeHtml(page.first)));
            // Going on behind the page keeps one with several sections from being written twice.
            // In a book that is no Bible, with pages 10 to 14 and 15 to 19, nodes 12 to 16 give
            // both pages whole, once each.
            node = page.last + 1;
        }
    }
}
