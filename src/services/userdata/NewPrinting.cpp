#include "userdata/NewPrinting.h"

#include "base/FoldDiacritics.h"
#include "books/Book.h"
#include "books/Subjects.h"
#include "locations/BookLocation.h"
#include "userdata/AnnotationStore.h"
#include "userdata/PageWords.h"

#include <QRegularExpression>

#include <ranges>
#include <set>
#include <unordered_map>

using Mark = CLMAnnotationStore::Mark;

namespace lm
{

namespace
{

class Printing
{
public:
    Printing(CLMAnnotationStore& store, const CLMBook& book, const std::string& name)
        : m_store(store)
        , m_book(book)
        , m_id(book.GetInformation()->GetBookId())
        , m_name(name)
        , m_structure(book.GetStructure())
    {
    }

    /// Keeps in mind where a new mark was made.
    void describe(Mark& mark)
    {
        mark.madeIn = m_name;
        mark.madeAt = mark.section;
        mark.madeWord = mark.words.first;
        mark.subject = placeOf(mark.section);
        if (mark.kind == Mark::Kind::Note)
            return;
        const PageWords& words = page(mark.section);
        if (mark.words.last <= words.all().last) {
            mark.around = words.around(mark.words.first) + '\n' + words.around(mark.words.last) + '\n' +
                          placeOf(sectionAt(mark.section, mark.words.first));
            return;
        }
        // Another file was copied over this one, and the reader marked the page that he still saw.
        const PageWords own(mark.text);
        const std::int32_t verse = QString::fromStdString(mark.around).toInt();
        mark.around =
            own.around(1) + '\n' + own.around(own.all().last) + '\n' + (verse ? placeOf(verse) : std::string());
    }

    void find(Mark& mark)
    {
        mark.section = mark.kind == Mark::Kind::Note ? findSection(mark, mark.madeAt, mark.subject) : findWords(mark);
        if (mark.section >= 0)
            mark.subject = placeOf(mark.section);
        else if (mark.kind == Mark::Kind::Note)
            m_lost.push_back(&mark);
    }

    /// Of the notes on parts that are one section now, one can stand there: joined, they would stay so.
    void placeLostNotes(const std::vector<Mark>& marks)
    {
        if (m_lost.empty())
            return;
        std::set<std::int32_t> found;
        std::set<std::int32_t> taken;
        for (const Mark& mark : marks)
            if (mark.kind == Mark::Kind::Note) {
                found.insert(mark.id);
                taken.insert(mark.section);
            }
        for (const CLMAnnotationStore::NotePlace& other : m_store.GetNotePlaces(m_id))
            if (!found.contains(other.note))
                taken.insert(other.section);
        for (Mark* const note : m_lost) {
            const std::int32_t place = findOtherPlace(*note);
            if (place < 0 || !taken.insert(place).second)
                continue;
            note->section = place;
            note->subject = placeOf(note->section);
        }
    }

    /// Whether the file was only copied anew.
    bool isCopyOf(const std::string& former) { return formerOf(former).outline.sections == outline().sections; }

private:
    /// One that marks were made in.
    struct Former {
        Outline outline;
        SameSections now;
        std::set<std::int32_t> taken; ///< those that are the same as one of its sections
        bool isAnotherBook = false;   ///< its marks wait until that is back
    };

    /// The section may be a part of another one. Or the book has changed, printing by printing, more than one
    /// comparison bears.
    std::int32_t findOtherPlace(const Mark& note)
    {
        const std::map<std::int32_t, std::int32_t>& joined = formerOf(note.madeIn).now.joined;
        if (const auto whole = joined.find(note.madeAt); whole != joined.end())
            return whole->second;
        const Former& last = formerOf(note.stoodIn);
        const auto place = last.now.same.find(note.stoodAt);
        if (place == last.now.same.end() || wasJoined(note))
            return -1;
        const auto before = std::ranges::find(last.outline.sections, note.stoodAt, &Outline::Section::key);
        const auto now = std::ranges::find(outline().sections, place->second, &Outline::Section::key);
        return areAlike(*before, *now) ? place->second : -1;
    }

    /// Whether its text was a part of the section at which it stood last. Nobody knows where that part is then.
    bool wasJoined(const Mark& note)
    {
        const auto [known, isNew] = m_between.try_emplace({note.madeIn, note.stoodIn});
        if (isNew && note.madeIn != note.stoodIn)
            known->second = findSections(formerOf(note.madeIn).outline, formerOf(note.stoodIn).outline);
        return known->second.joined.contains(note.madeAt);
    }

    /// By its number or title, where nobody knows what stood there.
    std::int32_t findSection(const Mark& mark, std::int32_t key, const std::string& subject)
    {
        const auto& [outline, now, taken, isAnotherBook] = formerOf(mark.madeIn);
        const auto found = now.same.find(key);
        if (found != now.same.end())
            return found->second;
        return now.same.empty() && !isAnotherBook ? sections().find(subject, std::max(mark.section, key)).value_or(-1)
                                                  : -1;
    }

    std::int32_t findWords(Mark& mark)
    {
        const QStringList around = QString::fromStdString(mark.around).split(u'\n');
        const std::string verse = around.value(2).toStdString(); // older ones don't tell it
        const Outline::Section* const made = formerOf(mark.madeIn).outline.at(mark.madeAt, mark.madeWord);
        std::int32_t section = findSection(mark, made ? made->key : mark.madeAt, verse.empty() ? mark.subject : verse);
        // A former printing may have had only a part of it.
        const PageWords marked(mark.kind == Mark::Kind::Highlight ? mark.text : std::string()); // or one's notes
        const std::int32_t length = std::max(mark.words.last - mark.words.first, marked.all().last - 1);
        WordRange found{-1, -1};
        WordRange there{-1, -1};
        if (section >= 0) {
            // Other verses may have the same words.
            there = made || !verse.empty() ? wordsOf(section) : page(section).all();
            const std::int32_t near = made ? there.first + mark.madeWord - made->word : mark.words.first;
            const WordRange start{there.first, there.first + length};
            const bool isName =
                made && mark.madeWord == made->word && length <= PageWords::reach && isAt(page(section), around, start);
            // An article's name stays, whatever stands beside it now.
            found = isName ? start : findRange(page(section), marked, around, near, length, there);
        }
        if (made && found.first < 0)
            for (const std::int32_t part : partsOf(formerOf(mark.madeIn), *made)) {
                found = findRange(page(part), marked, around, wordsOf(part).first, length, wordsOf(part));
                if (found.first > 0) {
                    section = part;
                    break;
                }
            }
        if (found.first < 0 && section >= 0 && (made || !verse.empty()) && mark.kind == Mark::Kind::Bookmark)
            found = {there.first, there.first}; // at its verse in whatever words
        else if (found.first < 0 && section >= 0 && made &&
                 isMostOf(*made, formerOf(mark.madeIn).outline, mark, length, there))
            found = there; // the verse has other words now
        if (found.first < 0)
            return -1;
        mark.words = found;
        if (mark.kind == Mark::Kind::Bookmark) {
            mark.title = rename(mark.title, verse, section).value_or(mark.title);
            mark.notes = rename(mark.notes, verse, section).value_or(mark.notes);
        } else if (made || !verse.empty()) {
            mark.title = rename(mark.title, verse, section).value_or(m_structure->GetTitle(section).toStdString());
        }
        mark.around = (around.value(0) + u'\n' + around.value(1) + u'\n').toStdString() + placeOf(section);
        return m_structure->GetPageRange(section).first;
    }

    /// A text that is only the name of its former place, such as "Jona 2:11", as that of the present one. The book's
    /// own name stays as the reader knows it.
    std::optional<std::string> rename(const std::string& text, const std::string& before, std::int32_t section) const
    {
        static const QRegularExpression verse("^((?:\\d\\.? ?)?[\\p{L}\\p{M}]+ )(\\d+):(\\d+)$");
        const auto place = ParseBookLocationUrl(subjectIn(before));
        if (!place)
            return {};
        const QString name = QString::fromStdString(text);
        if (!name.isEmpty() && name == place->GetReference()->GetWord())
            return m_structure->GetTitle(section).toStdString();
        const BCV there = place->GetReference()->GetRange().start;
        const BCV here = m_structure->GetReference(section)->GetRange().start;
        const QRegularExpressionMatch found = verse.match(name);
        const bool isItsName = found.capturedView(2).toUInt() == there.c && found.capturedView(3).toUInt() == there.v;
        if (!found.hasMatch() || !isItsName || here.b != there.b)
            return {};
        return QStringLiteral("%1%2:%3").arg(found.captured(1)).arg(here.c).arg(here.v).toStdString();
    }

    /// Whether the mark covers nearly all of the section in which it begins. What ends its page is taken to be as long
    /// as now.
    static bool isMostOf(const Outline::Section& made, const Outline& outline, const Mark& mark, std::int32_t length,
                         WordRange now)
    {
        const auto next = outline.sections.begin() + (&made - outline.sections.data()) + 1;
        const bool isLast = next == outline.sections.end() || next->isPage;
        const std::int32_t count = isLast ? now.last - now.first + 1 : next->word - made.word;
        const std::int32_t marked = isLast ? length + 1 : std::min(length + 1, next->word - mark.madeWord);
        return 4 * marked > 3 * count;
    }

    static WordRange findRange(const PageWords& words, const PageWords& marked, const QStringList& around,
                               std::int32_t near, std::int32_t length, WordRange within)
    {
        std::int32_t first = words.find(around.value(0), near, within);
        std::int32_t last = words.find(around.value(1), first + length, reachOf(first, length));
        if (first > 0 && last > 0)
            return {first, last};
        if (first > 0 && first + length > words.all().last) // the rest begins another chapter now
            return {first, words.all().last};
        if (length > PageWords::reach && !marked.words().isEmpty()) { // older ones may lack their text
            const WordRange most = words.findMost(marked, {std::max(within.first, near - PageWords::moved),
                                                           std::min(within.last, near + PageWords::moved) + length});
            return most.first <= within.last ? most : WordRange{-1, -1};
        }
        if (first < 0)
            first = words.findAltered(around.value(0), near, within);
        if (last < 0)
            last = words.findAltered(around.value(1), first + length, reachOf(first, length));
        return first > 0 && last > 0 ? WordRange{first, last} : WordRange{-1, -1};
    }

    /// Whether a mark's first and last word stand there.
    static bool isAt(const PageWords& words, const QStringList& around, WordRange place)
    {
        const auto isSame = [&words](const QString& beside, std::int32_t word) {
            return FoldDiacritics(beside.split(u' ').value(PageWords::reach)) ==
                   FoldDiacritics(words.words().value(word - 1));
        };
        return isSame(around.value(0), place.first) && isSame(around.value(1), place.last);
    }

    static WordRange reachOf(std::int32_t first, std::int32_t length)
    {
        return {first, first + 2 * length + PageWords::reach};
    }

    /// The sections that have the rest of its text, when it has been divided or joined with another one.
    std::vector<std::int32_t> partsOf(const Former& former, const Outline::Section& made)
    {
        if (const auto whole = former.now.joined.find(made.key); whole != former.now.joined.end())
            return {whole->second};
        const auto place = former.now.same.find(made.key);
        if (place == former.now.same.end())
            return {};
        const std::vector<Outline::Section>& now = outline().sections;
        const auto isNew = [&former](const Outline::Section& section) { return !former.taken.contains(section.key); };
        const auto own = std::ranges::find(now, place->second, &Outline::Section::key);
        const auto end = std::find_if_not(own + 1, now.end(), isNew);
        const auto start = std::find_if_not(std::make_reverse_iterator(own), now.rend(), isNew).base();
        std::vector<std::int32_t> parts;
        for (auto part = start; part != end; ++part)
            if (part != own)
                parts.push_back(part->key);
        return parts;
    }

    const Former& formerOf(const std::string& printing)
    {
        const auto [known, isNew] = m_formers.try_emplace(printing);
        Former& former = known->second;
        if (isNew)
            former.outline = printing == m_name ? outline() // back after a time with another edition
                                                : Outline::unpack(m_store.GetOutline(m_id, printing));
        if (isNew && !former.outline.sections.empty()) {
            former.now = findSections(former.outline, outline());
            former.isAnotherBook = isAnotherBook(former.outline, outline(), former.now);
            if (former.isAnotherBook)
                former.now = {};
            for (const std::int32_t key : former.now.same | std::views::values)
                former.taken.insert(key);
        }
        return former;
    }

    const Outline& outline()
    {
        if (m_outline.sections.empty())
            m_outline = outlineOf(m_store, m_book, m_name);
        return m_outline;
    }

    std::string placeOf(std::int32_t key)
    {
        // A Bible has many verses, and only the title above one may have the same address.
        const std::string subject = subjectOf(*m_structure, key);
        const auto [first, last] = m_structure->GetPageRange(key);
        const bool isAlone = m_book.GetInformation()->GetCategory() == ebcBibles &&
                             m_structure->GetReference(key)->GetKind() == CLMBookReference::Kind::Verses &&
                             (key == first || subjectOf(*m_structure, key - 1) != subject) &&
                             (key == last || subjectOf(*m_structure, key + 1) != subject);
        return isAlone ? subject : sections().placeOf(key);
    }

    /// Those of its page, where a section has none of its own.
    WordRange wordsOf(std::int32_t key)
    {
        WordRange found = page(key).all();
        for (const PageWords::Section& section : page(key).sections()) {
            const std::optional<std::int32_t> other = m_structure->ParseAnchor(section.anchor, key);
            if (other == key)
                found.first = section.word;
            else if (other && *other > key)
                return {found.first, section.word - 1};
        }
        return found;
    }

    std::int32_t sectionAt(std::int32_t key, std::int32_t word)
    {
        std::int32_t found = key;
        for (const PageWords::Section& section : page(key).sections()) {
            if (section.word <= word)
                found = m_structure->ParseAnchor(section.anchor, key).value_or(found);
        }
        return found;
    }

    const Sections& sections()
    {
        if (!m_sections)
            m_sections.emplace(*m_structure);
        return *m_sections;
    }

    const PageWords& page(std::int32_t section)
    {
        section = m_structure->GetPageRange(section).first;
        const auto known = m_pages.find(section);
        if (known != m_pages.end())
            return known->second;
        const CLMBookLocation place(m_id, section);
        return m_pages.emplace(section, m_book.GetContent(place, {.wholePage = true})).first->second;
    }

    CLMAnnotationStore& m_store;
    const CLMBook& m_book;
    const BookId m_id;
    const std::string m_name;
    const std::shared_ptr<CLMBookStructure> m_structure;
    Outline m_outline;
    std::map<std::string, Former> m_formers;
    std::map<std::pair<std::string, std::string>, SameSections>
        m_between; ///< from the one former printing to the other
    std::vector<Mark*> m_lost;
    std::optional<Sections> m_sections;
    std::unordered_map<std::int32_t, PageWords> m_pages;
};

} // namespace

Outline outlineOf(CLMAnnotationStore& store, const CLMBook& book, const std::string& name)
{
    const BookId id = book.GetInformation()->GetBookId();
    Outline outline = Outline::unpack(store.GetOutline(id, name));
    if (outline.sections.empty()) {
        outline = readOutline(book);
        store.KeepOutline(id, name, outline.pack());
    }
    return outline;
}

std::optional<SameSections> findFormerSections(CLMAnnotationStore& store, BookId edition, const std::string& former,
                                               const CLMBook& book, const std::string& name)
{
    Outline before = Outline::unpack(store.GetOutline(edition, former));
    if (before.sections.empty()) // it has gone over to the present edition with the marks
        before = Outline::unpack(store.GetOutline(book.GetInformation()->GetBookId(), former));
    if (before.sections.empty())
        return {};
    return findSections(before, outlineOf(store, book, name));
}

bool followNewPrinting(CLMAnnotationStore& store, const CLMBook& book, const std::string& name)
{
    const auto information = book.GetInformation();
    // What the reader writes himself keeps its keys, whatever he makes of a section.
    if (information->GetCategory() == ebcUserBooks || information->GetCategory() == ebcParallelBooks)
        return false;
    std::vector<Mark> marks = store.GetMarksOfOtherPrintings(information->GetBookId(), name);
    Printing printing(store, book, name);
    for (Mark& mark : marks)
        mark.isNew ? printing.describe(mark) : printing.find(mark);
    printing.placeLostNotes(marks);
    if (!marks.empty() && !store.PlaceMarks(marks, name)) { // as on a full disk
        std::set<std::string> formers;
        for (const Mark& mark : marks)
            formers.insert(mark.stoodIn);
        for (const std::string& former : formers)
            if (printing.isCopyOf(former))
                store.ShowAsPresent(information->GetBookId(), former);
    }
    return store.NeedsOutline(information->GetBookId(), name);
}

} // namespace lm
