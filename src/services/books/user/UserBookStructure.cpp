/*
 * Shows a user book as a tree of keys and makes the reader's changes to it, while the shared book
 * manager does the reading and writing. The base class builds the lists of children and does the
 * adding, moving, renaming and deleting; the variants by word, verse and date order or title the
 * items their way and translate between keys and references. A change that takes several steps
 * runs inside Change() of the manager, so that an item and the word or verse it is about are
 * stored together or not at all. The kind of a key, which stands in its top four bits, decides
 * what may be done with it.
 */
#include "books/user/UserBookStructure.h"

#include "base/FoldDiacritics.h"
#include "base/TextOrder.h"
#include "books/user/UserBookManager.h"
#include "locations/Versification.h"
#include "words/HtmlWords.h"

#include <map>
#include <ranges>

using LMUserBook::ItemKind;
using LMUserBook::KindOf;
using Reference = CLMBookReference;

namespace
{

// The manager answers 0 for "no item", but 0 is also the key of the root. Passed on as it is, a
// failed search would look like a hit on the root.
std::optional<std::int32_t> keyOrNothing(std::int32_t key)
{
    return key ? std::optional(key) : std::nullopt;
}

// Guards deleting and renaming: topics and the root stay as they are. A negative key is of kind
// None and is turned away too.
bool isSectionOrSubtopic(std::int32_t key)
{
    return KindOf(key) == ItemKind::Section || KindOf(key) == ItemKind::Subtopic;
}

} // namespace

CLMUserBookStructure::CLMUserBookStructure(std::shared_ptr<LMUserBook::CLMUserBookManager> book, const CLMBookMap* map)
    : m_book(std::move(book))
    , m_map(map)
{
}

// --- the tree

std::vector<CLMBookStructure::Child> CLMUserBookStructure::GetChildKeys(std::int32_t key) const
{
    std::vector<Child> children;
    // The root gets its topics and a topic its subtopics. Sections can stand below either of them
    // as well as below a subtopic, so they are added afterwards and come last. A section gets an
    // empty list.
    if (KindOf(key) == ItemKind::Root)
        children = m_book->GetTopics();
    else if (KindOf(key) == ItemKind::Topic)
        children = m_book->GetSubtopics(key);
    if (IsValidKey(key)) {
        const auto sections = m_book->GetParentLinks(key);
        children.insert(children.end(), sections.begin(), sections.end());
    }
    // In a damaged book, one of a higher level would have itself below it.
    std::erase_if(children, [key](const Child& child) { return KindOf(child.key) >= KindOf(key); });
    return children;
}

// The root is there even in an empty book. Any other key counts only when something stands below
// it, so the answer is false for a section and for an empty topic or subtopic.
bool CLMUserBookStructure::HasKey(std::int32_t key) const
{
    return key == 0 || !GetChildKeys(key).empty();
}

// Tells whether sections can stand below the key, not whether the book has such an item; HasItem()
// of the manager tells that.
bool CLMUserBookStructure::IsValidKey(std::int32_t key) const
{
    return KindOf(key) == ItemKind::Root || KindOf(key) == ItemKind::Topic || KindOf(key) == ItemKind::Subtopic;
}

QString CLMUserBookStructure::GetTitle(std::int32_t key) const
{
    return m_book->GetCaption(key);
}

// A section that is missing or can't be read is counted as an empty text.
std::size_t CLMUserBookStructure::CountWords(std::int32_t section) const
{
    return lm::countedWords(QString::fromStdString(m_book->GetSectionData(section).value_or(""))).size();
}

bool CLMUserBookStructure::HasPictures(std::int32_t section) const
{
    return m_book->GetSectionData(section).value_or("").find("<img") != std::string::npos;
}

std::vector<std::int32_t> CLMUserBookStructure::GetItems(std::int32_t above) const
{
    std::vector<std::int32_t> items;
    // Here 0 asks for all sections of the book, at whatever depth. In GetChildKeys() the same 0 is
    // passed on as a parent and gives only the sections right below the root.
    std::ranges::transform(m_book->GetParentLinks(above ? std::optional(above) : std::nullopt),
                           std::back_inserter(items), &Child::key);
    return items;
}

std::vector<BCV> CLMUserBookStructure::GetSubtopicVerses(std::int32_t subtopic) const
{
    return m_book->GetSectionVerses(subtopic);
}

// --- changes

std::int32_t CLMUserBookStructure::AddItem(std::int32_t parent, const QString& caption, const Reference& reference)
{
    // The new item is one level below its parent: a section in a subtopic, a subtopic in a topic.
    // Any other parent, the root included, gives 0; a section right below the root or a topic is
    // made with AddSection().
    if (KindOf(parent) == ItemKind::Subtopic)
        return AddSection(parent, caption, reference);
    std::int32_t key = 0;
    const bool isAdded = KindOf(parent) == ItemKind::Topic && m_book->Change([&] {
        key = m_book->HasItem(parent) ? m_book->AddSubtopic(parent, caption) : 0;
        return key && AddSync(key, reference);
    });
    // The key may have been set before AddSync() failed and the change was undone, so it counts
    // only when the whole change was made.
    return isAdded ? key : 0;
}

std::int32_t CLMUserBookStructure::AddSection(std::int32_t parent, const QString& caption, const Reference& reference)
{
    std::int32_t key = 0;
    const bool isAdded = IsValidKey(parent) && m_book->Change([&] {
        // Another window may have deleted the parent.
        key = parent == 0 || m_book->HasItem(parent) ? m_book->InsertSection(parent, caption) : 0;
        return key && AddSync(key, reference);
    });
    return isAdded ? key : 0;
}

bool CLMUserBookStructure::RestoreSection(std::int32_t section, std::int32_t parent, const QString& caption,
                                          const Reference& reference)
{
    return m_book->Change([&] {
        // The section gets its old key back, so that what led to it still does. If its parent was
        // deleted meanwhile, it goes right below the root rather than being lost.
        return m_book->InsertSection(m_book->HasItem(parent) ? parent : 0, caption, section) &&
               AddSync(section, reference);
    });
}

bool CLMUserBookStructure::MoveSection(std::int32_t section, std::int32_t subtopic, const Reference& reference)
{
    return KindOf(section) == ItemKind::Section && KindOf(subtopic) == ItemKind::Subtopic && m_book->Change([&] {
        if (!m_book->HasItem(subtopic) || !m_book->SetSectionParent(section, subtopic))
            return false;
        // UpdateSync() has no result, so unlike AddSync() it can't call off the change.
        UpdateSync(section, reference);
        return true;
    });
}

bool CLMUserBookStructure::DeleteItem(std::int32_t key, std::optional<std::size_t> known)
{
    return isSectionOrSubtopic(key) && m_book->DeleteItem(key, known);
}

std::size_t CLMUserBookStructure::GetItemsMark() const
{
    return m_book->GetItemsMark();
}

std::size_t CLMUserBookStructure::CountOthersChanges() const
{
    return m_book->CountOthersChanges();
}

bool CLMUserBookStructure::RenameItem(std::int32_t key, const QString& caption, const Reference& reference)
{
    return isSectionOrSubtopic(key) && m_book->Change([&] {
        if (!m_book->SetCaption(key, caption))
            return false;
        UpdateSync(key, reference);
        return true;
    });
}

// --- by word

std::vector<CLMBookStructure::Child> CLMWordUserBookStructure::GetChildKeys(std::int32_t key) const
{
    std::vector<Child> children = CLMUserBookStructure::GetChildKeys(key);
    // Topics or subtopics and sections are sorted into one list by title. Because the sort is
    // stable, items with the same title keep the order of the base class.
    std::ranges::stable_sort(children, lm::textOrder(), &Child::title);
    return children;
}

std::shared_ptr<Reference> CLMWordUserBookStructure::GetReference(std::int32_t key) const
{
    const QString word = m_book->GetWordSyncWord(key);
    return word.isEmpty() ? std::make_shared<Reference>() : std::make_shared<Reference>(word);
}

// The second parameter is ignored: a word has no wider place to fall back on, as a verse has its
// chapter.
std::optional<std::int32_t> CLMWordUserBookStructure::FindKey(const Reference& reference, bool) const
{
    if (reference.GetKind() != Reference::Kind::Word)
        return {};
    return keyOrNothing(m_book->FindWordSyncKey(reference.GetWord()));
}

std::optional<std::int32_t> CLMWordUserBookStructure::FindLetterTopic(QChar letter) const
{
    // Greek words stand under the letter with which they are written in Latin.
    static const QString greek = QStringLiteral("αβγδεζηθικλμνξοπρσςτυφχψω"),
                         latin = QStringLiteral("abgdezetiklmnxoprsstypcpo");
    // Decomposing splits a letter from its accents, and the front is the bare letter. The two
    // strings above run in parallel, so they must stay equally long: "Θ" becomes "θ", is found at
    // 7 and gives "t"; "ά" gives "a".
    QChar plain = QString(letter).normalized(QString::NormalizationForm_D).front().toLower();
    if (const qsizetype at = greek.indexOf(plain); at >= 0)
        plain = latin[at];
    for (const auto& [key, caption] : m_book->GetTopics()) {
        if (caption.startsWith(plain, Qt::CaseInsensitive))
            return key;
    }
    return {};
}

std::optional<std::int32_t> CLMWordUserBookStructure::FindLetterTopicOf(const QString& name) const
{
    const QString plain = FoldDiacritics(name); // "Œuvre" stands below "O"
    // Digits, quotes and other signs before the first letter are skipped. A name without letters
    // has no topic.
    const auto letter = std::ranges::find_if(plain, [](QChar c) { return c.isLetter(); });
    return letter == plain.end() ? std::nullopt : FindLetterTopic(*letter);
}

// A reference of another kind is no failure: the item is then added without a word. When there is
// a word, the result decides whether the new item stays.
bool CLMWordUserBookStructure::AddSync(std::int32_t key, const Reference& reference)
{
    return reference.GetKind() != Reference::Kind::Word || m_book->AddWordSync(key, reference.GetWord());
}

void CLMWordUserBookStructure::UpdateSync(std::int32_t key, const Reference& reference)
{
    if (reference.GetKind() != Reference::Kind::Word)
        return;
    // An item is about one word at most, so the old one has to go before the new one is stored.
    // With a reference that is no word, the method has returned above and the old word stays.
    m_book->DeleteWordSync(key);
    m_book->AddWordSync(key, reference.GetWord());
    // A word that begins otherwise now stands under that letter, if the book has it.
    const auto letter = FindLetterTopicOf(reference.GetWord());
    // Only a subtopic stands below a letter; a section stays where it was put. Without a topic for
    // the letter, the subtopic stays too.
    if (letter && KindOf(key) == ItemKind::Subtopic)
        m_book->SetSubtopicParent(key, *letter);
}

// --- by verse

std::vector<CLMBookStructure::Child> CLMVerseUserBookStructure::GetChildKeys(std::int32_t key) const
{
    std::vector<Child> children = CLMUserBookStructure::GetChildKeys(key);
    if (KindOf(key) != ItemKind::Subtopic)
        return children;
    // Below a subtopic the verse number alone gives the order. Sections on the same verse keep
    // their order, since a multimap holds equal keys as they were inserted: verses 5, 2, 5 become
    // 2, first 5, second 5. The map has as many entries as the list, so they can be copied back
    // over it.
    std::multimap<std::uint32_t, Child> byVerse;
    for (Child& child : children)
        byVerse.emplace(m_book->GetVerseSync(child.key).v, std::move(child));
    std::ranges::copy(std::views::values(byVerse), children.begin());
    return children;
}

std::shared_ptr<Reference> CLMVerseUserBookStructure::GetReference(std::int32_t key) const
{
    const BCV verse = m_book->GetVerseSync(key);
    return verse.b ? std::make_shared<Reference>(BCVRange{verse, verse}) : std::make_shared<Reference>();
}

std::optional<std::int32_t> CLMVerseUserBookStructure::FindKey(const Reference& reference, bool exact) const
{
    if (reference.GetKind() != Reference::Kind::Verses)
        return {};
    const BCV& place = reference.GetRange().start;
    // The book may number its verses otherwise than the reference does, so the place is translated
    // first. Without a map it is looked up as given.
    const BCV verse = m_map ? m_map->InTranslation(place, m_book->GetNumbering()) : place;
    // A place that is empty after this leads to the root, even when an exact match is asked for.
    if (verse.IsEmpty())
        return 0;
    if (const std::int32_t key = m_book->FindVerseSyncKey(verse))
        return key;
    if (exact)
        return {};
    // Goes from the narrow to the wide: for chapter 3, verse 16, first the item of chapter 3 with
    // verse 0, then that of the whole book, with chapter and verse 0.
    for (const BCV& around : {BCV(verse.b, verse.c, 0), BCV(verse.b, 0, 0)})
        if (const std::int32_t key = m_book->FindVerseSyncKey(around))
            return key;
    return {}; // a book of the Bible that this one has no place for
}

// Of a range only the first verse is stored, the same end that FindKey() looks up.
bool CLMVerseUserBookStructure::AddSync(std::int32_t key, const Reference& reference)
{
    return reference.GetKind() != Reference::Kind::Verses || m_book->AddVerseSync(key, reference.GetRange().start);
}

// --- by date

QString CLMDateUserBookStructure::GetWholeTitle(std::int32_t key) const
{
    // A section is titled with its parent before it, as "parent, section". One right below the
    // root has parent 0 and keeps its own title, as do items that aren't sections.
    const std::int32_t day = KindOf(key) == ItemKind::Section ? m_book->GetParent(key) : 0;
    return day ? GetTitle(day) + QStringLiteral(", ") + GetTitle(key) : GetTitle(key);
}

std::shared_ptr<Reference> CLMDateUserBookStructure::GetReference(std::int32_t key) const
{
    const QDate date = m_book->GetDateSync(key);
    return date.isValid() ? std::make_shared<Reference>(date) : std::make_shared<Reference>();
}

std::optional<std::int32_t> CLMDateUserBookStructure::FindKey(const Reference& reference, bool) const
{
    if (reference.GetKind() != Reference::Kind::Date)
        return {};
    return m_book->FindDateSyncKey(reference.GetDate());
}
