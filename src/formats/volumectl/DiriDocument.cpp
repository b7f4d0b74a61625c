/*
 * Reads what a book says about itself and finds its sections by key or by path. The summary is
 * read once, when the document is made; sections are asked of the book each time. ChildKeys()
 * turns the links between neighbours into lists, and SectionByPath() goes down through those lists
 * one name at a time.
 */
#include "volumectl/DiriDocument.h"

namespace
{

/// A book that was published without its title.
constexpr quint32 untitledCommentary = 1011;

DIRISummaryInfo readSummary(const cDodiBook& book, const QString& folder)
{
    const auto text = [&book](const char* name) { return book.GetHeaderControlWordData(name).trimmed(); };
    // A text that is no number gives 0. Going through 64 bits lets "-1" come out as -1 again in
    // editionId.
    const auto number = [&text](const char* name) { return static_cast<quint32>(text(name).toLongLong()); };
    DIRISummaryInfo summary{
        .title = text("Title"),
        .author = text("Author"),
        .editors = text("Editors"),
        .copyright = text("Copyright"),
        .edition = text("Edition"),
        .publisher = text("Publisher"),
        .publisherLocation = text("PublisherLoc"),
        .isbn = text("ISBN"),
        .acknowledgment = text("Acknowlegment"), // as books spell it
        .permission = text("Permission"),
        .translation = text("Translation"),
        .syncType = text("SyncType"),
        .editionId = static_cast<qint32>(number("EditionID")),
        .publisherId = static_cast<qint32>(number("PublisherID")),
        .location = "file://" + folder,
    };
    if (summary.title.isEmpty())
        summary.title = number("BookID") == untitledCommentary ? QStringLiteral("Bible Commentary")
                                                               : QStringLiteral("Book name is unavailable");
    // Edition 1, publisher 2 and number 3 give 0x01020003. The masks keep a large value out of its
    // neighbour's bits, so edition 257 counts as 1.
    summary.bookId = static_cast<qint32>((number("EditionID") & 0xFF) << 24 | (number("PublisherID") & 0xFF) << 16 |
                                         (number("BookID") & 0xFFFF));
    return summary;
}

} // namespace

// The summary is read from m_book, so m_book must stay declared before m_summary.
DIRIDocument::DIRIDocument(const QString& folder)
    : m_folder(folder)
    , m_book(folder)
    , m_summary(readSummary(m_book, folder))
{
}

std::vector<int> DIRIDocument::ChildKeys(int key) const
{
    std::vector<int> children;
    const auto parent = SectionByKey(key);
    if (!parent)
        return children;
    // The top level are the root's neighbours; some makers hang it below the root.
    int next = key == 0 && parent->next >= 0 ? parent->next : parent->child;
    // Keys from SectionCount() on belong to the glossary, which is no part of this tree; 0 or less
    // means no further neighbour.
    while (next > 0 && next < SectionCount()) {
        children.push_back(next);
        next = SectionByKey(next)->next;
    }
    return children;
}

std::optional<int> DIRIDocument::SectionByPath(const QString& path) const
{
    int key = 0;
    for (const QString& name : path.split(u'\\', Qt::SkipEmptyParts)) {
        const std::vector<int> children = ChildKeys(key);
        // Of neighbours with the same name the first is taken, and there is no way back to try the
        // second.
        const auto found = std::ranges::find_if(
            children, [&](int child) { return SectionByKey(child)->name.compare(name, Qt::CaseInsensitive) == 0; });
        if (found == children.end())
            return {};
        key = *found;
    }
    // A path without names ends at the root, which doesn't count as a section found.
    return key > 0 ? std::optional(key) : std::nullopt;
}
