/*
 * Shows a parallel book, whose columns stand at one common verse, word or gospel event, depending
 * on its kind. OnOpenDocument() loads the book, and ShowKind() fits the window to it; then
 * ShowPassage() or ShowStart() finds the first place. OnSync() follows other windows, while Move()
 * steps on and leads them. The place is kept in m_verse, in the usual numbering, and is turned
 * into the book's own numbering for titles. m_shown holds what the window was last fitted to, and
 * Refresh() compares it with the book to decide how much must be built anew.
 */
#include "views/parallel/ParaDoc.h"

#include "books/BookCache.h"
#include "books/parallel/ParallelBookFile.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "libraryui/LibraryCommands.h"
#include "libraryui/contents/GospelTree.h"
#include "libraryui/contents/TreeMoves.h"
#include "libraryui/ownbooks/ParallelBookDialog.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "shell/HistoryManager.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/UIEvents.h"
#include "views/ContentsWindow.h"
#include "views/Menus.h"
#include "views/View.h"

#include <QComboBox>
#include <QToolBar>

using LM::services;
using namespace lm;

namespace
{

/// Of each book so many sections are looked at, to find where the window best begins.
constexpr std::int32_t leadingSections = 50;

using References = std::vector<std::shared_ptr<CLMBookReference>>;

// Missing books are skipped, so the result can be shorter than the list and its positions need not
// match. The order stays, and thus the first book that is there supplies the candidates in
// findCommon().
std::vector<References> leadingReferences(const std::vector<std::int32_t>& books)
{
    std::vector<References> result;
    for (const std::int32_t id : books) {
        const CLMBookPtr book = services().m_bookCache->GetBook(BookId(id));
        if (!book)
            continue;
        References references;
        for (std::int32_t key = 0; key < leadingSections; ++key)
            references.push_back(book->GetStructure()->GetReference(key));
        result.push_back(std::move(references));
    }
    return result;
}

/// What the first book begins with and most others have among their first sections, too.
template <class Value>
Value findCommon(const std::vector<References>& books, Value (*valueOf)(const CLMBookReference&))
{
    Value best{};
    std::ptrdiff_t bestCount = 0;
    // With no books the loop runs over an empty list, so begin() + 1 below is reached only when
    // there is a first book.
    for (const auto& candidate : books.empty() ? References() : books.front()) {
        const Value value = valueOf(*candidate);
        if (value == Value())
            continue;
        // The 1 stands for the first book itself. A verse that two of three further books also
        // have counts 3; each book counts once, however often it has the value.
        const auto count = 1 + std::count_if(books.begin() + 1, books.end(), [&](const References& others) {
                               return std::any_of(others.begin(), others.end(),
                                                  [&](const auto& other) { return valueOf(*other) == value; });
                           });
        // Only a higher count replaces the best, so among equals the earliest in the first book
        // wins. A value that no other book has still counts 1 and can be the result.
        if (count > bestCount) {
            best = value;
            bestCount = count;
        }
    }
    return best;
}

/// As parallel pages count, so that the verses of several books can be compared.
BCV inUsualNumbers(const BCV& verse)
{
    const BCV usual = services().m_bookMap->InTranslation(verse, CLMBookMap::usualNumbering);
    // The number of the numbering is set here in any case, so that verses from different books
    // bear the same one. A place without a book becomes an empty BCV, which callers test by its b.
    return verse.b ? BCV(usual.b, usual.c, usual.v, CLMBookMap::usualNumbering) : BCV();
}

BCV verseOf(const CLMBookReference& reference)
{
    return inUsualNumbers(reference.GetRange().start);
}

QString wordOf(const CLMBookReference& reference)
{
    // Other kinds of reference give an empty string, which findCommon() passes over and OnSync()
    // ignores.
    return reference.GetKind() == CLMBookReference::Kind::Word ? reference.GetWord() : QString();
}

} // namespace

// No book is open yet while this runs. What is connected or enabled here therefore tests m_book
// first, or is reached when there is a book.
CLMParaDoc::CLMParaDoc()
    : m_verseCounts(new QComboBox)
{
    AddMoveCommands();
    AddLayoutCommands();
    QToolBar& bar = *GetWindow().toolBar();
    fillToolBar(bar, *this,
                {previousChapterCommand, previousSectionCommand, nextSectionCommand, nextChapterCommand, 0});
    m_verseCounts->setToolTip(tr("Number of Verses"));
    m_verseCounts->setAccessibleName(m_verseCounts->toolTip());
    m_verseCounts->setFocusPolicy(Qt::TabFocus); // who chooses by mouse goes on in the text
    bar.addWidget(m_verseCounts);
    // What doesn't fit goes into a menu, which can't show a box.
    fillToolBar(bar, *this,
                {0, toggleContentsCommand, toggleSyncCommand, 0, verticalLayoutCommand, horizontalLayoutCommand,
                 editParallelBookCommand, 0});
    AddEventName();
    // The signal comes from the reader's choice and not from setCurrentIndex(), so
    // FillVerseCounts() can set the row without writing the settings again.
    connect(m_verseCounts, &QComboBox::activated, this, [this](int row) {
        const int count = m_verseCounts->itemData(row).toInt();
        ChangeSettings([count](CLMParallelSettings& settings) { settings.m_verseCount = count; });
    });
    // One of its books may have been missing, or is another edition now.
    connect(services().m_events.get(), &LMUI::CEventsManager::libraryChanged, this, [this] {
        if (m_book && m_shown.printings != DescribeBook().printings)
            Refresh();
    });
    // Behind other windows it is at the verse that was read there when the reader comes back, as Bibles are.
    connect(services().m_events.get(), &LMUI::CEventsManager::verseRead, this,
            [this](const BCV& read, const CLMDocBase* window) {
                const BCV verse = inUsualNumbers(read);
                // The hidden window moves within the same book and chapter only: from 3:1 it goes
                // to 3:16 but not to 4:1. Both sides are in the usual numbering, or the chapters
                // could differ for the same text.
                if (window != this && !GetMainView()->isVisible() && verse.b == m_verse.b && verse.c == m_verse.c)
                    OnSync(std::make_shared<CLMParallelLocation>(verse), false);
            });
}

void CLMParaDoc::OnOpenDocument(const QString& path)
{
    std::string reason;
    m_book = std::dynamic_pointer_cast<CLMParallelBook>(
        services().m_bookCache->OpenBook(CLMLibraryLocation(path.toStdString()), &reason));
    // The cast gives null both for a book that couldn't be opened and for one of another type; the
    // second case may bring no reason, hence the general message.
    if (!m_book)
        throw std::runtime_error(reason.empty() ? tr("This is no parallel book.").toStdString() : reason);
    // The id must be set before anything is shown, because the addresses of verses, words and
    // events are built from *GetBookId().
    SetBookId(m_book->GetInformation()->GetBookId());
    ShowKind();
    // Whoever opens the window may know what it is to show.
    const BCV passage = GetReadersPassage();
    // Runs once control is back in the event loop. If an address has been set by then, it stays;
    // otherwise the passage that was read above is shown. With this as the context, the call is
    // dropped when the window is gone.
    QTimer::singleShot(0, this, [this, passage] {
        if (GetURL().empty())
            ShowPassage(passage);
    });
    services().m_history->AddEvent(
        {.m_lType = htOpenParallel, .m_location = std::make_shared<CLMParallelLocation>(*GetBookId(), passage)});
}

_ParallelBookType CLMParaDoc::GetKind() const
{
    // Needs an open book, which is why the commands ask for m_book before they ask for the kind.
    return m_book->GetParallelBookFile()->GetDescriptor().m_eType;
}

CLMParaDoc::Shown CLMParaDoc::DescribeBook() const
{
    const CLMParallelBookFile& file = *m_book->GetParallelBookFile();
    const std::vector<std::int32_t>& books = file.GetSettings().m_TranslationList;
    std::vector<std::string> printings;
    for (const std::int32_t book : books)
        printings.push_back(services().m_bookCache->GetPrinting(BookId(book)));
    // A copy by value, so that it can be compared later, after the file's settings have changed.
    // The printings stand in the order of the books, one for each.
    return {GetKind(), file.GetDescriptor().m_cTitle, books, std::move(printings)};
}

void CLMParaDoc::ShowKind()
{
    const bool isGospels = GetKind() == ParallelGospels;
    GetWindow().SetTOCVisible(isGospels);
    if (!isGospels)
        GetEvents().setCurrentItem(nullptr);
    GetPassages().SetHoldsOthers(GetKind() == ParallelBiblesPlus || GetKind() == ParallelDictionariesPlus);
    m_verseCounts->setEnabled(!isGospels && GetKind() != ParallelDictionariesPlus);
    FillVerseCounts();
    // Renewed together with the window, so that the next Refresh() compares with what is visible
    // now.
    m_shown = DescribeBook();
    const QString kind = GetParallelBookKindName(GetKind());
    const QString title = QString::fromStdString(m_shown.title);
    // A book that is named just like its kind gets the name once instead of twice.
    SetTitle(title == kind ? kind : kind + " : " + title);
}

void CLMParaDoc::FillVerseCounts()
{
    m_verseCounts->clear();
    const CLMParallelSettings& settings = m_book->GetParallelBookFile()->GetSettings();
    for (int count = 1; count <= settings.m_verseMaxCount; ++count)
        m_verseCounts->addItem(count == 1 ? tr("1 verse") : tr("%1 verses").arg(count), count);
    // Each row carries its count as data, and 0 stands for the full chapter; GetPaperTitle() reads
    // it the same way.
    m_verseCounts->addItem(tr("Full Chapter"), 0);
    // The row is found by its data. A count that isn't offered gives -1, which leaves the box
    // without a choice.
    m_verseCounts->setCurrentIndex(m_verseCounts->findData(settings.m_verseCount.m_value));
}

/// Or the beginning, where its books lack it.
void CLMParaDoc::ShowPassage(const BCV& passage)
{
    const std::string before = GetURL();
    if (passage.b)
        OnSync(std::make_shared<CLMParallelLocation>(passage), true);
    // OnSync() doesn't tell whether it showed anything, so an address that hasn't changed is taken
    // as the sign that it didn't.
    if (GetURL() == before)
        ShowStart();
}

void CLMParaDoc::ShowStart()
{
    const auto books = leadingReferences(m_book->GetParallelBookFile()->GetSettings().m_TranslationList);
    if (GetKind() == ParallelGospels) {
        ShowEvent({0, -1});
    } else if (GetKind() == ParallelDictionariesPlus) {
        ShowWord(findCommon(books, wordOf).toStdString());
    } else {
        const BCV start = findCommon(books, verseOf);
        // There is no start when no listed book could be opened or the first names no verse in its
        // leading sections; then 1, 1, 1 serves.
        ShowVerse(start.b ? start : BCV(1, 1, 1));
    }
}

// --- following and leading

void CLMParaDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    if (!Follows(force))
        return;
    BCV verse;
    QString word;
    if (const auto* event = dynamic_cast<const CLMGospelLocation*>(location.get())) {
        if (GetKind() == ParallelGospels)
            ShowEvent(event->GetPair());
        // Windows of the other kinds ignore an event and stay where they are.
        return;
    }
    if (const auto* parallel = dynamic_cast<const CLMParallelLocation*>(location.get())) {
        // Taken as it comes, while the place in a book below is converted by verseOf().
        // ShowVerse() converts in either case, through SetVerse().
        verse = parallel->GetBCV();
        word = QString::fromStdString(parallel->GetWord());
    } else if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get())) {
        verse = verseOf(*place->GetReference());
        word = wordOf(*place->GetReference());
    }
    if (GetKind() == ParallelDictionariesPlus) {
        if (!word.isEmpty())
            ShowWord(word.toStdString());
    } else if (verse.b && GetKind() == ParallelGospels) {
        ShowEventOf(verse);
    } else if (verse.b && HasVerse(verse)) {
        // Reached by the kinds that show verses. The page stays where it is when none of the books
        // has the verse, so that the reader doesn't get empty columns.
        ShowVerse(verse);
    }
}

bool CLMParaDoc::HasVerse(const BCV& verse) const
{
    const CLMBookReference place(BCV(verse.b, std::max(verse.c, 1u), std::max(verse.v, 1u), verse.translation));
    const std::vector<BookId> books = GetSearchedBooks();
    // An empty list of books counts as having the verse; a book that the cache doesn't return
    // counts as lacking it.
    return books.empty() || std::ranges::any_of(books, [&](BookId id) {
               const CLMBookPtr book = services().m_bookCache->GetBook(id);
               return book && book->GetStructure()->FindKey(place, true);
           });
}

bool CLMParaDoc::IsAt(const CLMLocation& location) const
{
    const auto* const place = dynamic_cast<const CLMBookLocation*>(&location);
    if (!place || GetKind() == ParallelGospels)
        return HarmonyDocument::IsAt(location);
    if (GetKind() == ParallelDictionariesPlus) {
        const std::string word = wordOf(*place->GetReference()).toStdString();
        // Words are compared by the address they would have here. The empty word is ruled out
        // first, as a place without one would otherwise be compared too.
        return !word.empty() && CLMParallelLocation(*GetBookId(), word).GetURL() == GetURL();
    }
    const BCV verse = verseOf(*place->GetReference());
    // SetVerse() keeps chapter and verse at 1 or more, so the zeros of the other place must be
    // raised before comparing: 3:0 is at 3:1.
    return verse.b && m_verse == BCV(verse.b, std::max(verse.c, 1u), std::max(verse.v, 1u), verse.translation);
}

void CLMParaDoc::FollowPage(const std::string& url)
{
    HarmonyDocument::FollowPage(url);
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    const auto* const place = dynamic_cast<const CLMParallelLocation*>(location.get());
    // The page has already moved, so only m_verse and the title are brought after it. Without this
    // the next step would start from the verse that was left.
    if (place && place->GetWord().empty())
        SetVerse(place->GetBCV());
}

void CLMParaDoc::ShowVerse(const BCV& verse)
{
    // Must come first: the address is made from m_verse, with its numbering converted and its
    // zeros raised.
    SetVerse(verse);
    GetPassages().Navigate(CLMParallelLocation(*GetBookId(), m_verse).GetURL());
}

void CLMParaDoc::SetVerse(const BCV& verse)
{
    const BCV usual = inUsualNumbers(verse);
    // Keeps the rule on which FindNext() and IsAt() rely: usual numbering, and neither chapter nor
    // verse 0.
    m_verse = {usual.b, std::max(usual.c, 1u), std::max(usual.v, 1u), usual.translation};
    const CLMBookMap& map = *services().m_bookMap;
    const BCV named = map.InTranslation(m_verse, m_book->GetNumbering());
    // The title names the verse as the parallel book counts it, or in the usual numbering where
    // the conversion gives no book.
    SetTitle(QString::fromStdString(m_book->GetInformation()->GetTitle() + " : " +
                                    FormatBCVEx(map, named.b ? named : m_verse, true)));
}

void CLMParaDoc::ShowWord(const std::string& word)
{
    GetPassages().Navigate(CLMParallelLocation(*GetBookId(), word).GetURL());
}

/// The passage or the word that all columns have.
QString CLMParaDoc::GetPaperTitle() const
{
    if (GetKind() == ParallelGospels)
        return HarmonyDocument::GetPaperTitle();
    if (GetKind() == ParallelDictionariesPlus) {
        const auto place = std::dynamic_pointer_cast<CLMParallelLocation>(CreateLocationFromUrl(GetURL()));
        return place ? QString::fromStdString(place->GetWord()) : GetTitle();
    }
    const CLMBookMap& map = *services().m_bookMap;
    const std::int32_t count = m_book->GetParallelBookFile()->GetSettings().m_verseCount;
    if (count <= 0)
        return QString::fromStdString(FormatReferenceText(FormatReadingRange(map, m_verse), m_verse.c, 0));
    BCVRange passage{m_verse, m_verse};
    // The first verse is among the count: from verse 16 with a count of 3 the end is 18. The sum
    // may pass the end of the chapter, so the range goes through ClipRange() before it is
    // converted to the book's numbering.
    passage.end.v += count - 1;
    passage = map.ClipRange(m_verse.translation, passage);
    return QString::fromStdString(FormatBCVRanges(map, map.InTranslation(passage, m_book->GetNumbering())));
}

std::string CLMParaDoc::MakeEventUrl(CLMGospelPair place) const
{
    return MakeGospelPlusUrl(GetHarmonyBook(), place);
}

BookId CLMParaDoc::GetHarmonyBook() const
{
    return *GetBookId();
}

std::vector<BookId> CLMParaDoc::GetSearchedBooks() const
{
    // The order of the columns is kept, since GoToVerse() and Move() prefer the first book that
    // fits. Books that can't be opened stay in the list, so callers must test what the cache
    // returns.
    std::vector<BookId> books;
    for (const std::int32_t book : m_book->GetParallelBookFile()->GetSettings().m_TranslationList)
        books.emplace_back(book);
    return books;
}

void CLMParaDoc::AddMoveCommands()
{
    // The command of the base class is copied with its action and gets a new condition: the tree
    // of events has a use for gospels alone.
    Command events = GetCommands().at(toggleContentsCommand);
    events.isEnabled = [this] { return m_book && GetKind() == ParallelGospels; };
    AddCommand(toggleContentsCommand, std::move(events));
    // Pairs each command with its step through a book and its step through the tree of events.
    // Pages of a book serve as chapters, keys as sections.
    struct Move {
        int command;
        Step inBible;
        void (*inEvents)(Tree&);
    };
    for (const Move& move : {Move{previousChapterCommand, &CLMBookStructure::GetPreviousPage, TreeGoToPreviousChapter},
                             Move{nextChapterCommand, &CLMBookStructure::GetNextPage, TreeGoToNextChapter},
                             Move{previousSectionCommand, &CLMBookStructure::GetPreviousKey, TreeGoToPreviousSection},
                             Move{nextSectionCommand, &CLMBookStructure::GetNextKey, TreeGoToNextSection}})
        AddCommand(move.command, {.run =
                                      [this, move] {
                                          // The kind is asked at each call, because editing may
                                          // change it while the window is open.
                                          if (GetKind() == ParallelGospels)
                                              move.inEvents(GetEvents());
                                          else
                                              this->Move(move.inBible);
                                      },
                                  .isEnabled = [this] { return m_book && GetKind() != ParallelDictionariesPlus; }});
}

/// Where that book goes on from the verse. What stands between verses, such as the title of a chapter, is stepped over.
BCV CLMParaDoc::FindNext(const CLMBookStructure& structure, Step step) const
{
    const auto find = [&structure](const BCV& verse) { return structure.FindKey(CLMBookReference(verse), true); };
    // The walk starts at the section that holds m_verse. A book without it can't guide and returns
    // an empty BCV, which Move() reads as no way on.
    const std::optional<std::int32_t> start = find(m_verse);
    if (!start)
        return {};
    std::int32_t key = *start;
    BCV verse;
    bool isElsewhere = false; // as the end of Romans, where its old place is still counted
    do {
        const std::int32_t next = (structure.*step)(key);
        // A step that stays on its key has reached the end of the book in that direction; without
        // this the loop wouldn't end.
        if (next == key)
            return {};
        key = next;
        BCV place = structure.GetReference(key)->GetRange().start;
        // It may end a chapter of the others, or have a text without marked verses.
        if (place.b && !place.v && (step == Step(&CLMBookStructure::GetNextKey) || !structure.HasKey(key)))
            place = BCV(place.b, std::max(place.c, 1U), 1, place.translation);
        verse = inUsualNumbers(place);
        // Compares the section of the book's own place with the one found for its usual number. If
        // they differ, the text is counted at another place, and the walk goes on.
        isElsewhere = place.v && find(place) != find(verse);
        // A book and a chapter begin with their headings.
        if (verse.b && !verse.v && step != Step(&CLMBookStructure::GetPreviousKey))
            verse = BCV(verse.b, std::max(verse.c, 1U), 1, verse.translation);
    } while (!verse.v || verse == m_verse || isElsewhere);
    // Never m_verse itself: sections that come to the same usual verse were stepped over, so a
    // step does move. Going back by sections, a heading is passed too, so that from 4:1 the last
    // verse of chapter 3 is reached.
    return verse;
}

/// The default Bible knows the way, or else the first one here that does. Where it joins verses or lacks one, the
/// others have theirs one after the other.
void CLMParaDoc::Move(Step step)
{
    std::vector<CLMBookPtr> books{services().m_bookCache->GetDefaultBible()};
    for (const BookId book : GetSearchedBooks())
        books.push_back(services().m_bookCache->GetBook(book));
    // The default Bible or a listed book may not be there, and the searches below use each pointer
    // untested.
    std::erase(books, nullptr);
    BCV verse;
    // The test also fills verse. When it finds a guide, verse holds that book's next place, and
    // the search stops before another book can overwrite it.
    const auto guide = std::ranges::find_if(
        books, [&](const CLMBookPtr& book) { return (verse = FindNext(*book->GetStructure(), step)).b != 0; });
    if (guide == books.end())
        return;
    const bool isForward = step == Step(&CLMBookStructure::GetNextKey);
    // Only steps by sections are refined. For chapters the guide's answer stands.
    if (isForward || step == Step(&CLMBookStructure::GetPreviousKey)) {
        const auto find = [structure = (*guide)->GetStructure()](const BCV& place) {
            return structure->FindKey(CLMBookReference(place), true);
        };
        const auto comesFirst = [isForward](const BCV& one, const BCV& other) {
            const auto place = std::tie(one.b, one.c, one.v), otherPlace = std::tie(other.b, other.c, other.v);
            return isForward ? place < otherPlace : otherPlace < place;
        };
        const auto here = find(m_verse), there = find(verse);
        // minmax() returns references here, so both values need names that outlive the loop. The
        // two keys bound the guide's stretch between the old and the new verse, in either
        // direction.
        const auto [first, last] = std::minmax(here, there);
        for (auto other = std::next(guide); other != books.end(); ++other) {
            const BCV next = FindNext(*(*other)->GetStructure(), step);
            // Another book counts only if its next verse lies strictly between. As verse moves
            // nearer with each find, the closest one remains at the end.
            if (!next.b || !comesFirst(m_verse, next) || !comesFirst(next, verse))
                continue;
            // If the guide joins verses 5 and 6 and goes from 5 to 7, a book with its own verse 6
            // brings the reader to 6. It is accepted where the guide lacks it or has it within the
            // stretch, but not where the guide puts it elsewhere.
            if (const auto key = find(next); !key || (first <= key && key <= last))
                verse = next;
        }
    }
    ShowVerse(verse);
    services().m_syncObject->SyncLocation(std::make_shared<CLMParallelLocation>(verse), this);
    const auto reference = std::make_shared<CLMBookReference>(verse);
    // Recorded with the id of the parallel book, not with that of the Bible that showed the way.
    services().m_history->AddEvent(
        {.m_lType = htParallelVerse, .m_location = std::make_shared<CLMBookLocation>(*GetBookId(), reference)});
}

// --- the arrangement

void CLMParaDoc::AddLayoutCommands()
{
    for (const auto& [command, layout] :
         {std::pair(verticalLayoutCommand, ParallelTable), std::pair(horizontalLayoutCommand, ParallelList)})
        AddCommand(command,
                   {.run =
                        [this, layout = layout] {
                            // The layout is captured by value, since the loop's variables are gone
                            // when the command runs.
                            ChangeSettings([layout](CLMParallelSettings& settings) { settings.m_layout = layout; });
                        },
                    .isEnabled = [this] { return m_book && GetKind() != ParallelGospels; },
                    .isChecked =
                        [this, layout = layout] {
                            return m_book && m_book->GetParallelBookFile()->GetSettings().m_layout == layout;
                        }});
    AddCommand(editParallelBookCommand, {[this] { Edit(); }});
}

void CLMParaDoc::ChangeSettings(const std::function<void(CLMParallelSettings&)>& change)
{
    CLMParallelBookFile& file = *m_book->GetParallelBookFile();
    // The change is made on a copy and then set as a whole. The page is rearranged before saving,
    // so the reader sees the new arrangement even when the file can't be written and the message
    // appears.
    CLMParallelSettings settings = file.GetSettings();
    change(settings);
    file.SetSettings(std::move(settings));
    GetPassages().Rearrange();
    if (!file.Save())
        ShowAppTaskDialog(GetMainView(), QStringLiteral("ErrorParallelFile"));
}

void CLMParaDoc::Edit()
{
    if (EditParallelBook(GetMainView()->window(), *GetBookId()))
        Refresh();
}

void CLMParaDoc::Refresh()
{
    // Copied first, because ShowKind() overwrites m_shown and the comparisons below need the old
    // state.
    const Shown before = m_shown;
    if (before != DescribeBook())
        ShowKind();
    if (before.kind != m_shown.kind) {
        const BCV passage = GetReadersPassage();
        // Words and events don't set m_verse. An old verse left here would return as the title at
        // the next Refresh().
        m_verse = {};
        return ShowPassage(passage);
    }
    if (m_verse.b)
        SetVerse(m_verse);
    if (before.books != m_shown.books)
        GetPassages().Rearrange();
    else
        HarmonyDocument::Refresh();
}
