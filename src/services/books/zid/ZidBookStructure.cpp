/*
 * Presents the tree of a ZID book under the keys by which the program moves through books. A key
 * is the number of a node in the reader, with 0 as the root. Children, pages and references follow
 * from the rank, page start and sync values of nodes; since a page is a run of neighbouring nodes,
 * moving between pages means walking these numbers. Where there is a map, passages are brought
 * into the book's own counting before they are looked up.
 */
#include "books/zid/ZidBookStructure.h"

#include "locations/ChapterStart.h"
#include "locations/Versification.h"
#include "locations/VersificationBooks.h"

#include <charconv>

namespace
{

constexpr int verseBook = 1;

} // namespace

CLMZidBookStructure::CLMZidBookStructure(const CCoreDeco& reader, std::string translation, const CLMBookMap* map)
    : m_reader(reader)
    , m_passages(reader)
    , m_translation(std::move(translation))
    , m_map(map)
{
}

std::vector<CLMBookStructure::Child> CLMZidBookStructure::GetChildKeys(std::int32_t key) const
{
    if (!HasKey(key))
        return {};
    std::vector<Child> children;
    const int level = key == 0 ? 1 : m_reader.TreeRank(key) + 1;
    // Nodes stand in reading order, so the first one of a lower rank ends the branch. Below a key
    // of rank 1, the ranks 2, 3, 3, 2, 1 give two children: the first and the fourth node.
    for (int node = key + 1; node < m_reader.TreeSize() && m_reader.TreeRank(node) >= level; ++node) {
        if (m_reader.TreeRank(node) != level)
            continue;
        QString title = GetTitle(node);
        if (!title.isEmpty())
            children.push_back({node, std::move(title)});
    }
    return children;
}

/// Beside the nodes with others below them there are headings between verses, such as the title of a psalm.
bool CLMZidBookStructure::IsHeading(std::int32_t key) const
{
    return HasKey(key) || IsBesideVerses(key);
}

QString CLMZidBookStructure::GetTitle(std::int32_t key) const
{
    if (m_reader.TreeSync(key) != RSync())
        return QString::fromStdString(m_reader.TreeName(key));
    // Notes and windows find their place in a new edition by this title alone, and its file may lie over the old one.
    const std::lock_guard lock(m_mutex);
    // The reference points into the shared map, so it is used, and copied for the caller, under
    // the lock. An empty title counts as not yet read and is asked for again.
    QString& title = m_titles[key];
    if (title.isEmpty())
        title = QString::fromStdString(m_reader.TreeName(key));
    return title;
}

std::int32_t CLMZidBookStructure::FindNextPageKey(std::int32_t key) const
{
    for (int node = key + 1; node < m_reader.TreeSize(); ++node) {
        if (m_reader.TreePage(node))
            return node;
    }
    return -1;
}

// Gives the last node of the page before, not its start: for key 12 on a page that starts at 10,
// this is 9. It is -1 on the first page and for keys outside the tree.
std::int32_t CLMZidBookStructure::FindPreviousPageKey(std::int32_t key) const
{
    const int page = FindNode(key) ? m_reader.TreeView(key) : 0;
    return page > 0 ? page - 1 : -1;
}

std::int32_t CLMZidBookStructure::GetNextKey(std::int32_t key) const
{
    // From the root there is no next key; the size of the tree makes the last line return the key
    // itself.
    std::int32_t next = key > 0 ? key + 1 : m_reader.TreeSize();
    while (IsBesideVerses(next))
        ++next;
    // Skipping headings may also run past the end of the tree, and then the key stays where it is.
    return next < m_reader.TreeSize() ? next : key;
}

std::int32_t CLMZidBookStructure::GetPreviousKey(std::int32_t key) const
{
    std::int32_t previous = key > 0 ? key - 1 : key;
    while (IsBesideVerses(previous))
        --previous;
    return previous;
}

std::int32_t CLMZidBookStructure::GetNextPage(std::int32_t key) const
{
    const std::int32_t next = key > 0 ? FindNextPageKey(key) : -1;
    return next < 0 ? key : next;
}

std::int32_t CLMZidBookStructure::GetPreviousPage(std::int32_t key) const
{
    const std::int32_t before = FindPreviousPageKey(key);
    // The key found is the end of the page before, so its start has to be looked up: from 12 by
    // way of 9 to 5, if that page starts there. A page that starts at the root is no goal, and the
    // key stays.
    const int page = before > 0 ? m_reader.TreeView(before) : 0;
    return page > 0 ? page : key;
}

CLMBookStructure::KeyRange CLMZidBookStructure::GetPageRange(std::int32_t key) const
{
    // Small books have all their sections on the page of their title.
    const bool hasOwnPage = key == 0 && (!FindNode(1) || m_reader.TreeView(1) != 0);
    if (key < 0 || hasOwnPage || (key > 0 && !FindNode(key)))
        return {0, 0};
    const std::int32_t next = FindNextPageKey(key);
    // The page ends right before the next one, or with the tree. With page starts at 10 and 15,
    // key 12 gives 10 to 14.
    return {m_reader.TreeView(key), (next < 0 ? m_reader.TreeSize() : next) - 1};
}

std::string CLMZidBookStructure::GetAnchor(std::int32_t key) const
{
    // A commentary explains several verses together; below the section of the first one the others have no text.
    constexpr int verseRank = 3;
    const auto name = [](std::int32_t node) { return "T:" + std::to_string(node); };
    // Goes back to the nearest node whose HTML holds its own anchor. If nodes 21 to 23 are verses
    // explained together at 21, key 23 gives "T:21". The rank ends the walk at the latest at the
    // chapter or whatever else stands above.
    while (m_reader.TreeRank(key) > verseRank && !m_reader.RangeHtml(key, key).contains(name(key)))
        --key;
    return name(key);
}

std::optional<std::int32_t> CLMZidBookStructure::ParseAnchor(const std::string& anchor, std::int32_t) const
{
    std::int32_t key = 0;
    const char* end = anchor.data() + anchor.size();
    // The number must fill the rest of the anchor: "T:12" is key 12 if the tree has it, while
    // "T:12a" is none.
    if (anchor.size() < 3 || (anchor[0] != 'T' && anchor[0] != 't') || anchor[1] != ':' ||
        std::from_chars(anchor.data() + 2, end, key).ptr != end)
        return {};
    return FindNode(key);
}

/// Other books have sections about whole chapters that look the same.
bool CLMZidBookStructure::IsBesideVerses(std::int32_t key) const
{
    return m_reader.BookKind() == verseBook && m_reader.TreeInfo(key).isHeading();
}

std::optional<int> CLMZidBookStructure::FindNode(std::int32_t key) const
{
    // Glossary entries have numbers from the size of the tree on, so they are no keys here.
    return key >= 0 && key < m_reader.TreeSize() ? std::optional(key) : std::nullopt;
}

std::shared_ptr<CLMBookReference> CLMZidBookStructure::GetReference(std::int32_t key) const
{
    // A heading is about what follows it; what stands below the last verse is about that.
    const RSync chapter = m_reader.TreeSync(key);
    std::int32_t verse = key;
    while (IsBesideVerses(verse) && verse + 1 < m_reader.TreeSize())
        ++verse;
    // If the walk forward ended in another chapter, the heading stood below the last verse, and
    // the search goes back from the key instead. With heading 30 between verse 29 of this chapter
    // and verse 31 of the next, the reference is that of 29.
    if (const RSync next = m_reader.TreeSync(verse); next.book != chapter.book || next.chapter != chapter.chapter)
        for (verse = key; IsBesideVerses(verse);)
            --verse;
    const RSync sync = m_reader.TreeSync(verse);
    // Without sync values the title is all that can lead back to this place; FindKey() looks
    // titles up.
    if (sync == RSync())
        return std::make_shared<CLMBookReference>(GetTitle(key));
    // Days and chapters of a novel are numbered like verses, but are none.
    const std::uint32_t book = lm::bookOfZid(sync.book);
    return book == 0 ? std::make_shared<CLMBookReference>()
                     : std::make_shared<CLMBookReference>(BCV(book, sync.chapter, sync.verse, m_translation));
}

// The wish for an exact match makes no difference here. Verses are looked up by the start of their
// range, words and paths by title, and other kinds find nothing.
std::optional<std::int32_t> CLMZidBookStructure::FindKey(const CLMBookReference& reference, bool) const
{
    switch (reference.GetKind()) {
    case CLMBookReference::Kind::Verses:
        return m_passages.find(m_map ? lm::startIn(*m_map, reference.GetRange().start, m_translation)
                                     : reference.GetRange().start);
    case CLMBookReference::Kind::Word:
    case CLMBookReference::Kind::Strong:
        return m_reader.TreeFind(reference.GetWord().toStdString(), CCoreDeco::Find::Title);
    case CLMBookReference::Kind::Path:
        return m_reader.TreeFind(reference.GetSecondText().toStdString(), CCoreDeco::Find::Title);
    default:
        return {};
    }
}

std::vector<BCVRange> CLMZidBookStructure::InOwnNumbers(const BCVRange& range) const
{
    // Without a map the range is taken to be in the book's numbers already and comes back as the
    // only part.
    return m_map ? m_map->InTranslation(range, m_translation) : std::vector{range};
}
