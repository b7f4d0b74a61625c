/*
 * Keeps the notes on a self-written book with their items, by what the items are called and
 * contain. followOwnBook() goes once over the marks: one without a section is looked up by its
 * description, one with a section learns its description, and just the changed ones go back to the
 * store. Items does both jobs, with describe() and find() as counterparts, so a change to the form
 * of the description has to be made in both. Its index of names is filled when a direct look at
 * the key fails, and isn't renewed afterwards, so an Items object serves for one pass over an
 * unchanged book.
 */
#include "userdata/OwnBookNotes.h"

#include "books/Book.h"
#include "locations/BookLocation.h"
#include "userdata/AnnotationStore.h"
#include "userdata/PageWords.h"

#include <algorithm>
#include <functional>
#include <map>

using Mark = CLMAnnotationStore::Mark;

namespace lm
{

namespace
{

constexpr std::int32_t farWord = 25; ///< many handouts begin alike

class Items
{
public:
    explicit Items(const CLMBook& book)
        : m_book(book)
        , m_structure(book.GetStructure())
    {
    }

    /// Its name as an address, and words of its text; empty when it is gone.
    std::string describe(std::int32_t key) const
    {
        const std::string name = nameOf(key);
        const PageWords text = textOf(key);
        // The second sample lies as far in as the text allows: with 10 words it is around word 6,
        // with 100 around word 25. Without any words, last is 0 and the clamp gives 1, so that
        // both samples are blank.
        const std::int32_t far = std::clamp(text.all().last - PageWords::reach, 1, farWord);
        return name.empty() ? name : name + '\t' + text.around(1) + '\t' + text.around(far);
    }

    /// The item of that description; of several, the one that has the key.
    std::optional<std::int32_t> find(const std::string& description, std::int32_t key)
    {
        const QStringList parts = QString::fromStdString(description).split(u'\t');
        const std::string name = parts[0].toStdString();
        // A blank sample fits every item, so an item described without text is told by its name
        // alone. Otherwise more than half of the sample's words must be there.
        const auto has = [&](std::int32_t item, const QString& words) {
            const PageWords text = textOf(item);
            return words.trimmed().isEmpty() || text.find(words, 1, text.all()) > 0;
        };
        const auto hasAll = [&](std::int32_t item) {
            return std::all_of(parts.begin() + 1, parts.end(), std::bind_front(has, item));
        };
        // The cheap case comes first: if the key still has that name and those words, the book
        // needn't be walked. This is also what decides between several items that are alike.
        const bool isNameThere = !name.empty() && nameOf(key) == name;
        if (isNameThere && hasAll(key))
            return key;
        if (m_items.empty())
            collect(0);
        std::vector<std::int32_t> found;
        std::ranges::copy_if(m_items[name], std::back_inserter(found), hasAll);
        if (found.size() == 1)
            return found.front();
        const bool hasText = std::any_of(parts.begin() + 1, parts.end(),
                                         [](const QString& words) { return !words.trimmed().isEmpty(); });
        // The name must be gone from the whole book, and the words must fit this one item only.
        // Counting reads the text of all titled items, so it stands last in the condition.
        if (m_items[name].empty() && hasText && !nameOf(key).empty() && hasAll(key) && countItems(hasAll) == 1)
            return key; // it was renamed
        // One of the two may have written on in it.
        const bool isRevised =
            found.empty() && isNameThere && std::any_of(parts.begin() + 1, parts.end(), std::bind_front(has, key));
        return isRevised ? std::optional(key) : std::nullopt;
    }

private:
    std::string nameOf(std::int32_t key) const { return addressOf(m_structure->GetTitle(key)); }

    static std::string addressOf(const QString& title)
    {
        return title.isEmpty() ? std::string() : CLMBookLocation(std::make_shared<CLMBookReference>(title)).GetURL();
    }

    // A list gets no words at all, so its samples are blank and changes below it don't alter its
    // description.
    PageWords textOf(std::int32_t key) const
    {
        const bool isList = m_structure->IsValidKey(key); // of what is below it, which changes
        const CLMBookLocation place(m_book.GetInformation()->GetBookId(), key);
        return PageWords(isList ? nullptr : m_book.GetContent(place, {}));
    }

    // Looks only through the index, so collect() has to come first; untitled items aren't counted.
    std::ptrdiff_t countItems(const std::function<bool(std::int32_t)>& has) const
    {
        std::ptrdiff_t count = 0;
        for (const auto& [name, items] : m_items)
            count += std::ranges::count_if(items, has);
        return count;
    }

    void collect(std::int32_t parent)
    {
        for (const CLMBookStructure::Child& child : m_structure->GetChildKeys(parent)) {
            // An untitled item can't be found by name, but those below it still can.
            if (!child.title.isEmpty())
                m_items[addressOf(child.title)].push_back(child.key);
            collect(child.key);
        }
    }

    const CLMBook& m_book;
    const std::shared_ptr<CLMBookStructure> m_structure;
    std::map<std::string, std::vector<std::int32_t>> m_items; ///< by their names
};

} // namespace

void followOwnBook(CLMAnnotationStore& notes, const CLMBook& book, bool anew)
{
    Items items(book);
    // No printing is called that, so these are all.
    std::vector<Mark> marks = notes.GetMarksOfOtherPrintings(book.GetInformation()->GetBookId(), "-");
    // True drops a mark from those to be written; the marks that stay are altered in place.
    std::erase_if(marks, [&](Mark& note) {
        if (note.section < 0) {
            const std::optional<std::int32_t> found =
                note.subject.empty() ? std::nullopt : items.find(note.subject, note.madeAt);
            note.section = found.value_or(-1);
            note.isNew = false;
            return !found;
        }
        if (!note.subject.empty() && !anew)
            return true;
        const std::string description = items.describe(note.section);
        if (description.empty() || description == note.subject)
            return true;
        note.subject = description;
        // A note that already has a madeIn keeps its madeAt, the key that find() is given later.
        if (note.madeIn.empty())
            note.madeAt = note.section;
        note.madeIn = ownBook;
        return false;
    });
    if (!marks.empty())
        notes.PlaceMarks(marks, {});
}

std::ptrdiff_t countItems(const CLMBook& book, const std::vector<std::pair<std::string, std::int32_t>>& notes)
{
    // One object for all notes, so that they share the index.
    Items items(book);
    return std::ranges::count_if(
        notes, [&items](const auto& note) { return items.find(note.first, note.second).has_value(); });
}

} // namespace lm
