/*
 * Keeps what a search has found as a tree of two levels, with books on top and their hits below.
 * addBook and addNotes fill a group that openGroup has begun, and add() puts it in its place among
 * the others. m_rows tells the row of each book and has to be renewed with every change of
 * m_groups, because parent() relies on it. Books are opened late where possible: bookOf does it
 * when a row is first asked for its text. Previews are also made on demand, and kept until
 * follow() or renewPreviews() drops them.
 */
#include "searchui/ResultModel.h"

#include "base/TextOrder.h"
#include "kit/WholeText.h"
#include "library/Library.h"
#include "libraryui/AnnotLibTree.h"
#include "libraryui/BookNames.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "search/SearchRunner.h"
#include "searchui/QueryReading.h"
#include "shell/SectionName.h"
#include "userdata/AnnotationStore.h"

#include <algorithm>
#include <functional>
#include <map>

using namespace lm;

namespace
{

// With the three dots that show that the text goes on.
constexpr qsizetype previewLength = 255;
constexpr int keptPreviews = 2000;
constexpr qsizetype alwaysSeen = 45; // of a preview, however narrow the list
// How far before a hit the preview looks for a place to start.
constexpr qsizetype beforeHit = 25;

/// Something else in place of the first letters.
void replaceStart(lm::MarkedText& preview, qsizetype length, const QString& start)
{
    preview.text.replace(0, length, start);
    // Has to come before the shift. A hit that begins in the replaced part would get a position
    // before the new text.
    std::erase_if(preview.hits, [=](const lm::TextSpan& hit) { return hit.begin < length; });
    // With 40 letters replaced by three dots, a hit from 50 to 55 moves to 13 to 18.
    for (lm::TextSpan& hit : preview.hits)
        hit = {hit.begin - length + start.size(), hit.end - length + start.size()};
}

/// From shortly before the first hit on, unless that is seen anyway.
lm::MarkedText startAtHit(lm::MarkedText preview)
{
    const auto& [text, hits] = preview;
    // Hits that end within the first 45 letters are visible without a cut, and a text without hits
    // is shown from its start.
    if (hits.empty() || hits.front().end <= alwaysSeen)
        return preview;
    const qsizetype first = hits.front().begin;
    // Starts behind a blank, so that no word is cut: for a hit at 100 the search begins at 75, and
    // a blank at 78 gives 79. If the next blank only comes behind the hit, the text starts at the
    // hit itself, which must not be cut away.
    const qsizetype start = std::min(text.indexOf(u' ', std::max<qsizetype>(first - beforeHit, 0)) + 1, first);
    replaceStart(preview, start, QStringLiteral("..."));
    return preview;
}

// ResultDelegate shows only what stands behind the last " - ", so translations have to keep this
// sign, and nothing after it may contain it.
QString countText(std::size_t hits, bool isInTitles)
{
    return ResultModel::tr("Sections - %1")
        .arg(isInTitles ? ResultModel::tr("%1 + title").arg(hits) : QString::number(hits));
}

/// A word may stand in a section more than once.
QString placesText(std::size_t words, std::size_t sections)
{
    // Begins with a line break, because it is put behind the caption in the tool tip. A count of 0
    // means that it isn't known or doesn't apply.
    return words ? u'\n' + ResultModel::tr("%1 places in %2 sections").arg(words).arg(sections) : QString();
}

/// Those with hyphens are found as several.
bool isForOneWord(const CLMSearchExpression& expression)
{
    const auto joins = [](QChar c) { return c == u'-' || c == maqaf; };
    // Only then does the number of found words equal the number of places. With several terms, or
    // a word that is split at its hyphen, one place would count more than once.
    return expression.size() == 1 && !expression.front().group && std::ranges::none_of(expression.front().text, joins);
}

/// Two books of one title may differ in their format.
QString kindOfFile(const QString& name)
{
    if (name.endsWith(u".zid", Qt::CaseInsensitive))
        return QStringLiteral(" (ZID)");
    if (name.endsWith(u".udf", Qt::CaseInsensitive))
        return QStringLiteral(" (User Book)");
    if (name.endsWith(u".lm", Qt::CaseInsensitive) || name.endsWith(u"book.dat", Qt::CaseInsensitive))
        return QStringLiteral(" (DODI 1.0)");
    return {};
}

/// By the titles of its folders, then by its own name there. What isn't there comes last.
QString placeOf(LMLibrary::CLibrary& library, const LMLibrary::BookPtr& book)
{
    if (!book)
        return QChar(0xFFFF);
    QString place = listedName(*book);
    // Climbs from the folder of the book to the top, putting each title in front: a book in Greek
    // within Bibles gets Bibles, Greek and its own name, each on a line. A folder that is missing
    // or has the key 0 ends the climb.
    for (LMLibrary::FolderPtr folder = library.GetFolderInfo(book->PARENTID); folder && folder->PKID;
         folder = library.GetFolderInfo(folder->PARENTID))
        place.prepend(folder->TITLE + u'\n');
    return place;
}

/// How many of the words the title lacks, then how far behind its start the others stand.
std::pair<int, int> distanceFrom(const QString& title, const QStringList& words)
{
    // Pairs are compared by their first number, so a title with all the words always comes before
    // one that lacks some. For the word faith, the title Faith gives 0 and 0, The Fruit of Faith
    // gives 0 and 3, and Hope gives 1 and 0.
    const QStringList parts = title.simplified().split(u' ');
    std::pair<int, int> distance;
    for (const QString& word : words) {
        // The words must be keys from wordKey already. A part of a word is enough, so faith also
        // fits faithfulness.
        const auto has = [&](const QString& part) { return wordKey(part, {}).contains(word); };
        const auto found = std::ranges::find_if(parts, has);
        if (found == parts.end())
            ++distance.first;
        else
            distance.second += static_cast<int>(found - parts.begin());
    }
    return distance;
}

/// In a book that the reader writes, keys only tell in which order he began.
void sortAsInContents(std::vector<ResultHit>& hits, const CLMBookStructure& structure)
{
    // The place of each section, counted from 0 as the contents are read from top to bottom.
    std::map<std::int32_t, std::size_t> places;
    const std::function<void(std::int32_t)> count = [&](std::int32_t parent) {
        // A key that is there already isn't entered again, and what is below it isn't either, so
        // the walk ends even if a section turned up twice.
        for (const CLMBookStructure::Child& child : structure.GetChildKeys(parent))
            if (places.emplace(child.key, places.size()).second)
                count(child.key);
    };
    count(0);
    std::ranges::stable_sort(hits, {}, [&](const ResultHit& hit) { return places[hit.section]; });
}

/// The articles about a subject come before those that only mention it.
void sortBySubject(std::vector<ResultHit>& hits, const CLMBookStructure& structure, const CLMSearchParams& request)
{
    // Only plain words at the top level count; operators, groups and other kinds have no part in
    // the order.
    QStringList words;
    for (const CLMSearchTerm& term : request.GetExpression())
        if (term.kind == CLMSearchTerm::Kind::Word)
            words += wordKey(term.text, {});
    // The distance is worked out once for each hit and not at every comparison, since it reads and
    // splits the title.
    std::vector<std::pair<std::pair<int, int>, ResultHit>> places;
    for (const ResultHit& hit : hits)
        places.emplace_back(distanceFrom(structure.GetTitle(hit.section), words), hit);
    // Hits with the same distance stay in the order in which they were found.
    std::ranges::stable_sort(places, {}, &decltype(places)::value_type::first);
    std::ranges::transform(places, hits.begin(), &decltype(places)::value_type::second);
}

} // namespace

// The order of the steps matters, since each moves or drops the hits: first the title goes, then
// the start up to the first hit, and last the end. The title is compared with a blank behind it,
// so that Faith isn't taken off a text that begins with Faithful, while a text that is nothing but
// its title still fits.
lm::MarkedText MakeBookPreviewText(const CLMBook& book, std::int32_t section, RunKey run)
{
    // The location carries the run, by which the hits of this search come marked in the page.
    // Without a page the preview stays empty.
    const CLMMemBufPtr page = book.GetContent(CLMSearchLocation(run, book.GetInformation()->GetBookId(), section), {});
    MarkedText preview = page ? readMarkedText(QString::fromUtf8(page->bytes())) : MarkedText();
    // Many sections begin with their title, which stands above the preview already.
    if (const QString title = book.GetStructure()->GetTitle(section) + u' '; (preview.text + u' ').startsWith(title))
        replaceStart(preview, std::min(title.size(), preview.text.size()), {});
    // Only now, so that the letters which are always seen are counted without the title.
    preview = startAtHit(std::move(preview));
    auto& [text, hits] = preview;
    if (text.size() > previewLength)
        text = text.first(previewLength - 3) + QStringLiteral("...");
    // Hits that reach beyond the cut would mark letters that are no longer there.
    std::erase_if(hits, [&text = text](const TextSpan& hit) { return hit.end > text.size(); });
    return preview;
}

void lm::sortAsInLibrary(std::vector<BookId>& books, LMLibrary::CLibrary& library)
{
    // The place is found once for each book, since this asks the library for every folder above
    // it. Books that the library doesn't have end up last, in the order they came in.
    std::vector<std::pair<QString, BookId>> places;
    for (const BookId book : books)
        places.emplace_back(placeOf(library, library.FindBook(book)), book);
    std::ranges::stable_sort(places, textOrder(), &std::pair<QString, BookId>::first);
    std::ranges::transform(places, books.begin(), &std::pair<QString, BookId>::second);
}

ResultModel::ResultModel(CLMBookCache& books, LMLibrary::CLibrary& library, const CLMAnnotationStore& notes,
                         QObject* parent)
    : QAbstractItemModel(parent)
    , m_books(books)
    , m_library(library)
    , m_notes(notes)
    , m_previews(keptPreviews)
{
}

// Keeps a pointer to the runs, which therefore have to live as long as the model uses them. The
// previews are marked for one run, so those of the run before must go.
void ResultModel::follow(const SearchRuns& runs, RunKey run)
{
    m_runs = &runs;
    m_run = run;
    m_previews.clear();
}

void ResultModel::renewPreviews()
{
    m_previews.clear();
    // The rows are the same as before; this makes the views ask for their texts again.
    emit layoutChanged();
}

ResultModel::Group ResultModel::openGroup(BookId id, bool waits) const
{
    std::string reason;
    Group group;
    group.id = id;
    const LMLibrary::BookPtr record = m_library.FindBook(id);
    group.place = placeOf(m_library, record);
    // Only a book with a record can wait, as its title then comes from there and not from the
    // book.
    group.waits = waits && record;
    if (!group.waits)
        group.book = m_books.GetBook(id, &reason);
    // A waiting book is described by its record, an opened one by its own title and the record,
    // and one that can't be opened by whatever is still known of it. Only the last gets a problem,
    // and always a text for it, so that a group without a problem either has its book or waits for
    // it.
    if (group.waits) {
        group.title = group.caption = record->TITLE;
        group.kind = kindOfFile(record->LOCATION);
    } else if (group.book) {
        const bool isOwn = record && record->CATEGORY == ebcUserBooks; // it may have been renamed since
        group.title = isOwn ? record->TITLE : QString::fromStdString(group.book->GetInformation()->GetTitle());
        group.caption = group.title;
        group.kind = record ? kindOfFile(record->LOCATION) : QString();
    } else {
        const LMLibrary::BookPtr known = record ? record : m_library.FindRemovedBook(id);
        group.title = group.caption = known ? known->TITLE : tr("A book that is gone");
        group.problem = reason.empty() ? tr("It is not in the library.") : QString::fromStdString(reason);
    }
    return group;
}

const CLMBookPtr& ResultModel::bookOf(const Group& group) const
{
    // The flag is cleared at once, so the book is tried only the first time. After that the group
    // has either a book or a problem, and callers have to be ready for an empty pointer.
    if (std::exchange(group.waits, false)) {
        group.problem = findProblem(m_books, {.book = group.id, .sectionCount = group.sectionCount});
        group.book = group.problem.isEmpty() ? m_books.GetBook(group.id) : nullptr;
    }
    return group.book;
}

void ResultModel::addBook(const BookHits& hits, const CLMSearchParams& request)
{
    // These kinds are sorted by titles, which only the opened book can give.
    const bool isSorted = request.kind == SearchKind::Subject || request.kind == SearchKind::BookPhrase;
    const LMLibrary::BookPtr record = m_library.FindBook(hits.book);
    const bool isOwn = record && record->CATEGORY == ebcUserBooks;
    // The store has compared its file with the one that was searched.
    const bool isSame = hits.problem.isEmpty() && !hits.printing.empty() && !m_books.GetPrinting(hits.book).empty();
    // Opening a book takes time, so it waits if its file is known to be the same and nothing below
    // needs what is in it. Sorting by subject does, and so does a book of the reader's own, for
    // its contents.
    Group group = openGroup(hits.book, isSame && !isSorted && !isOwn);
    group.sectionCount = hits.sectionCount;
    // For a book that waits, bookOf makes this check later.
    if (group.problem.isEmpty() && !group.waits)
        group.problem = findProblem(m_books, hits);
    // A book with a problem stays in the list without hits, so that the reader sees that it wasn't
    // searched.
    if (group.problem.isEmpty()) {
        for (const std::int32_t section : hits.sections)
            group.hits.push_back({.book = hits.book, .section = section});
        if (isForOneWord(request.GetExpression()))
            group.wordCount = hits.words.size();
        // The book is there in both cases: neither kind may wait, and one that failed to open has
        // a problem.
        if (isSorted)
            sortBySubject(group.hits, *group.book->GetStructure(), request);
        else if (isOwn)
            sortAsInContents(group.hits, *group.book->GetStructure());
        // 0 means that no title has the words. Otherwise the section is kept beside the hits and
        // isn't counted among them.
        if (const std::int32_t titled = isOwn ? findTitled(request, *group.book) : 0) {
            group.titled = {.book = hits.book, .section = titled};
            group.advice = adviseTitle(GetSectionName(*group.book->GetStructure(), titled));
        }
    }
    add(std::move(group));
}

// May be called again with a new list: books without notes in it are removed, and the others are
// replaced by add(). The removal goes from the last row to the first, because removing a row
// shifts those behind it.
void ResultModel::addNotes(const SectionList& notes)
{
    // Grouped by the book that each note belongs to now. Numbers for which there is no note any
    // more are left out.
    std::map<std::int32_t, std::vector<ResultHit>> books;
    for (const std::int32_t id : notes)
        if (const std::optional<CLMNote> note = m_notes.GetNote(id))
            books[note->GetBookId()].push_back(
                {.book = note->GetBookId(), .section = note->GetSectionKey(), .note = id});
    // They may have gone along with their book to a new edition, which has another number.
    for (int row = rowCount() - 1; row >= 0; --row)
        if (!books.contains(m_groups[row].id))
            removeBook(index(row, 0));
    for (auto& [book, hits] : books) {
        // The notes can be read without their book.
        Group group = openGroup(BookId(book));
        // The problem is cleared along with the test, or the row would say that it wasn't
        // searched. The book is then named by what the library and the notes know of it.
        if (!std::exchange(group.problem, {}).isEmpty())
            group.caption = CLMAnnotLibTree::NameBook(BookId(book), m_library, m_notes);
        // In the order of the sections, and within one section in the order of the list.
        std::ranges::stable_sort(hits, {}, &ResultHit::section);
        group.hits = std::move(hits);
        add(std::move(group));
    }
}

/// Books of one title say what else they are known by.
void ResultModel::tellApart(const QString& title)
{
    // Looks for the title and not for the caption, since the caption of an earlier book may have
    // been changed here already.
    std::vector<int> rows;
    std::vector<LMLibrary::BookPtr> books;
    for (int row = 0; row < rowCount(); ++row)
        if (const LMLibrary::BookPtr book =
                m_groups[row].title == title ? m_library.FindBook(m_groups[row].id) : nullptr) {
            rows.push_back(row);
            books.push_back(book);
        }
    // The names come in the order of the books, so that names[i] belongs to rows[i].
    const std::vector<QString> names = listedNames(books);
    for (std::size_t i = 0; rows.size() > 1 && i < rows.size(); ++i) {
        m_groups[rows[i]].caption = names[i];
        // The longer name already tells the books apart, so the format isn't added to it.
        m_groups[rows[i]].kind.clear();
        emit dataChanged(index(rows[i], 0), index(rows[i], 0));
    }
}

void ResultModel::add(Group group)
{
    // Copied first, because the group is moved into the list before tellApart needs its title.
    const QString title = group.title;
    // A book has one row only. New results take the place of the old ones.
    if (const auto known = m_rows.find(group.id); known != m_rows.end())
        removeBook(index(known->second, 0));
    const auto isBefore = [isEarlier = textOrder()](const Group& one, const Group& other) {
        const auto hasNothing = [](const Group& group) { return group.hits.empty() && group.problem.isEmpty(); };
        // Books with neither hits nor a problem stand behind all others, and within both parts the
        // place in the library decides.
        return hasNothing(one) != hasNothing(other) ? hasNothing(other) : isEarlier(one.place, other.place);
    };
    // A book with the same place as another goes behind it, so that rows don't change places as
    // results arrive.
    const auto place = std::ranges::upper_bound(m_groups, group, isBefore);
    const int row = static_cast<int>(place - m_groups.begin());
    beginInsertRows({}, row, row);
    m_groups.insert(place, std::move(group));
    // Before endInsertRows(), since views then ask for parents at once, and these are looked up in
    // m_rows.
    countGroups();
    endInsertRows();
    tellApart(title);
}

void ResultModel::countGroups()
{
    // Counted anew from the start, because one row more or less shifts all that follow.
    m_rows.clear();
    for (int row = 0; const Group& group : m_groups)
        m_rows[group.id] = row++;
}

void ResultModel::removeHit(const QModelIndex& hit)
{
    // Fetched before anything changes, as the row of the book is needed to the end.
    const QModelIndex book = hit.parent();
    beginRemoveRows(book, hit.row(), hit.row());
    std::vector<ResultHit>& hits = m_groups[book.row()].hits;
    hits.erase(hits.begin() + hit.row());
    // The number counted the places in all sections and can't be split up, so the tool tip leaves
    // it out from now on.
    m_groups[book.row()].wordCount = 0;
    endRemoveRows();
    // The row of the book shows how many hits it has, and must be painted again.
    emit dataChanged(book, book);
}

void ResultModel::removeBook(const QModelIndex& book)
{
    beginRemoveRows({}, book.row(), book.row());
    m_groups.erase(m_groups.begin() + book.row());
    countGroups();
    endRemoveRows();
}

std::optional<ResultHit> ResultModel::hitAt(const QModelIndex& index) const
{
    // A row without a parent is a book, and this is how the other methods tell the two levels
    // apart.
    if (!index.parent().isValid())
        return {};
    return m_groups[index.parent().row()].hits[index.row()];
}

QModelIndex ResultModel::find(const ResultHit& hit) const
{
    const auto row = m_rows.find(hit.book);
    if (row == m_rows.end())
        return {};
    const std::vector<ResultHit>& hits = m_groups[row->second].hits;
    // Compares whole hits, so that two notes on the same section are told apart by their number.
    const auto found = std::ranges::find(hits, hit);
    return found == hits.end() ? QModelIndex()
                               : index(static_cast<int>(found - hits.begin()), 0, index(row->second, 0));
}

int ResultModel::hitCount() const
{
    std::size_t count = 0;
    for (const Group& group : m_groups)
        count += group.hits.size();
    return static_cast<int>(count);
}

// --- The rows. A hit knows its book by the id, since the groups move while others arrive; 0 is for the groups.

QModelIndex ResultModel::index(int row, int column, const QModelIndex& parent) const
{
    if (row < 0 || column != 0 || row >= rowCount(parent))
        return {};
    // One is added so that even a book with the id 0 differs from a group: the hits of book 7
    // carry 8, and parent() takes one off again. The cast to 32 bits keeps a negative id from
    // filling the upper half of the number.
    return createIndex(row, column, parent.isValid() ? quintptr(std::uint32_t(m_groups[parent.row()].id)) + 1 : 0);
}

QModelIndex ResultModel::parent(const QModelIndex& index) const
{
    if (!index.isValid() || !index.internalId())
        return {};
    // The row is looked up each time and not stored in the index, which would be wrong as soon as
    // another book is put in above.
    const auto row = m_rows.find(static_cast<std::int32_t>(index.internalId() - 1));
    return row == m_rows.end() ? QModelIndex() : createIndex(row->second, 0, quintptr(0));
}

int ResultModel::rowCount(const QModelIndex& parent) const
{
    if (!parent.isValid())
        return static_cast<int>(m_groups.size());
    // Only groups have rows below them, and their indexes carry 0.
    return parent.internalId() ? 0 : static_cast<int>(m_groups[parent.row()].hits.size());
}

QVariant ResultModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    // A screen reader gets the title with the preview for a hit, and the caption with the count
    // for a book.
    if (role == Qt::AccessibleTextRole) // all that is painted
        return index.data().toString() + ", " + index.data(hitAt(index) ? previewRole : countRole).toString();
    const Group& group = m_groups[bookOf(index).row()];
    const std::optional<ResultHit> hit = hitAt(index);
    if (!hit) {
        if (role == countRole)
            return group.problem.isEmpty() ? countText(group.hits.size(), !group.advice.isEmpty()) : tr("Not searched");
        if (role == titleRole)
            return group.caption;
        // A problem takes the place of all else in the tool tip, since counts and advice mean
        // nothing for a book that wasn't searched.
        if (role == Qt::ToolTipRole)
            return plainTip(group.problem.isEmpty()
                                ? group.caption + group.kind + placesText(group.wordCount, group.hits.size()) +
                                      (group.advice.isEmpty() ? QString() : u'\n' + group.advice)
                                : group.problem);
        return role == Qt::DisplayRole ? group.caption + group.kind : QVariant();
    }
    if (role == Qt::DisplayRole) {
        // Here a book that has waited is opened, so only for rows that are really shown.
        const CLMBookPtr& book = bookOf(group);
        const QString title = book ? GetSectionName(*book->GetStructure(), hit->section) : QString();
        // An empty title alone doesn't prove that a section is gone, as it may simply have none.
        // The book has to refuse to show it as well.
        const bool isGone = title.isEmpty() && book && !book->CanDisplay(CLMBookLocation(hit->book, hit->section));
        if (isGone)
            return hit->note ? tr("Not in this printing of the book") : tr("Deleted item");
        return title;
    }
    if (role == Qt::ToolTipRole)
        return plainTip(previewOf(group, *hit).text);
    if (role == previewRole)
        return previewOf(group, *hit).text;
    // The marks are positions in the text that previewRole gives, and both come from the same
    // preview.
    return role == marksRole ? QVariant::fromValue(previewOf(group, *hit).hits) : QVariant();
}

// The result belongs to the cache and may be dropped when others are added, so it should be used
// at once and not be kept.
const MarkedText& ResultModel::previewOf(const Group& group, const ResultHit& hit) const
{
    // Notes have 0 in the place of the book, so that a note isn't mistaken for a section with the
    // same number.
    const std::pair<std::int32_t, std::int32_t> key =
        hit.note ? std::pair(0, hit.note) : std::pair(std::int32_t(hit.book), hit.section);
    if (const MarkedText* const known = m_previews.object(key))
        return *known;
    auto preview = std::make_unique<MarkedText>();
    if (!hit.note) {
        // Without the book, its problem is shown where the text would be. bookOf comes first, as
        // it may only now find out that there is one.
        const CLMBookPtr& book = bookOf(group);
        *preview = book ? MakeBookPreviewText(*book, hit.section, m_run) : MarkedText{.text = group.problem};
    } else if (const std::optional<CLMNote> note = m_notes.GetNote(hit.note)) {
        const QString text = QString::fromStdString(note->GetText());
        // Before follow() was called there are no runs to mark hits from, and the note is shown
        // without marks.
        const CLMSearchLocation place(m_run, {}, hit.note);
        *preview = startAtHit(readMarkedText(m_runs ? MarkHits(text, place, *m_runs) : text));
    }
    // The reference is taken before the pointer is handed over, because the cache owns the preview
    // from then on.
    const MarkedText& made = *preview;
    m_previews.insert(key, preview.release());
    return made;
}
