/*
 * Shows the readings of one plan as a tree and keeps the tree, the schedule and the listeners
 * outside in step. FillPlan loads a schedule and builds the items from it; an item carries the
 * number of its first reading in m_schedule.items, and that number leads back to date, passage and
 * read state. Choosing a day or something below it sends the passages to the sync object, adds to
 * the history and refreshes the text that describes them. m_today decides what is bold, so the
 * tree is marked again after filling and when the day changes.
 */
#include "libraryui/plans/DrpTree.h"

#include "books/DefaultBooks.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/NewDay.h"
#include "kit/TaskDialog.h"
#include "locations/DateLocation.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/HistoryManager.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLocale>
#include <QTreeWidgetItemIterator>

#include <algorithm>

using namespace lm;

namespace
{

/// How deep an item lies. Readings lie below a part of the day, or below the day itself.
enum Level { yearLevel, monthLevel, dayLevel };

// Counts the ancestors: a year has none and gives 0, a day gives 2. A reading gives 3, or 4 where
// it lies below a part of the day.
int levelOf(const QTreeWidgetItem* item)
{
    int level = 0;
    while ((item = item->parent()))
        ++level;
    return level;
}

// Having nothing below it is enough to tell a reading, because addItem makes years, months, days
// and parts together with a reading to put into them.
bool isReading(const QTreeWidgetItem* item)
{
    return item->childCount() == 0;
}

/// Addresses don't name the translation.
bool isSame(const BCVRange& one, const BCVRange& other)
{
    return one.start.ToString() == other.start.ToString() && one.end.ToString() == other.end.ToString();
}

/// The last item below the parent, which may be the tree itself.
QTreeWidgetItem* lastOf(const QTreeWidgetItem* parent)
{
    return parent->childCount() ? parent->child(parent->childCount() - 1) : nullptr;
}

} // namespace

CLMDrpTree::CLMDrpTree(LM::CLMGlobalObjects& services, QWidget* parent)
    : Tree(parent)
    , m_services(services)
{
    services.m_syncObject->Register(this);
    connect(this, &Tree::itemChosen, this, &CLMDrpTree::choose);
    connect(&NewDay::watch(), &NewDay::begun, this, &CLMDrpTree::moveOn);
}

CLMDrpTree::~CLMDrpTree()
{
    // Undoes what the constructor registered, so that no location is sent to a tree that is gone.
    m_services.m_syncObject->Unregister(this);
}

// --- the schedule

void CLMDrpTree::FillPlan(const LMDRP::_sPlan& plan)
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
    setUpdatesEnabled(false);
    // Refers into m_schedule, which is replaced further down. What is needed of the old schedule
    // and the old items has to be worked out before that.
    const LMDRP::_sPlan& before = m_schedule.plan;
    // CanToggleRead() makes sure that there is a current item at day level or below. Without it,
    // readingOf and dataOf would be asked about no item at the first filling.
    const bool isSame = before.PKID == plan.PKID && before.STARTDATE == plan.STARTDATE && CanToggleRead();
    const QDate lookedAt = isSame ? readingOf(currentItem()).STARTDATE : m_today;
    // Someone who looked at the day marked as today goes along when the date has changed since.
    // With m_today at 3 March and the clock at 4 March, a reader on 3 March is taken to the 4th,
    // while one on 1 March stays there.
    const bool stays = isSame && (lookedAt != m_today || m_today == QDate::currentDate());
    const int chosenLevel = isSame ? levelOf(currentItem()) : dayLevel;
    const int chosen = isSame ? dataOf(currentItem()).toInt() : 0;
    const std::size_t count = m_schedule.items.size();
    {
        // Silences the tree while its items go and come. The guard ends with this block, so the
        // choice made afterwards is signalled again.
        const QSignalBlocker guard(this);
        clear();
        m_days.clear();
        m_selectedRangeText.clear();
        const bool isMorningEvening = CLMSettings::Instance()->m_drpsettings.m_isMorningEvening;
        // A schedule that can't be made becomes an empty one: the tree and m_days stay empty, and
        // goToDay then chooses nothing.
        m_schedule = m_services.m_plans->CreateSchedule(plan.PKID, isMorningEvening).value_or(LMDRP::CLMPlanSchedule());
        // Has to stand between the new schedule and the items: it reads the plan's Bible from the
        // one and sets m_translation, which the tooltips of the others use.
        findBible();
        for (int number = 0; number < int(m_schedule.items.size()); ++number)
            addItem(m_schedule.items[number], number);
    }
    if (const auto day = m_days.find(lookedAt); stays && day != m_days.end()) {
        markDays(QDate::currentDate());
        QTreeWidgetItem* item = day->second;
        // Goes down from the day to the level chosen before. An unchanged number of readings is
        // taken as the sign that the old numbers still fit.
        while (levelOf(item) < chosenLevel && count == m_schedule.items.size()) { // else the day has other parts now
            // Takes the last child that doesn't begin after the chosen reading. With parts that
            // begin at 40 and 42 and 43 chosen before, the second part is taken, and below it the
            // reading 43.
            int part = item->childCount() - 1;
            while (part > 0 && dataOf(item->child(part)).toInt() > chosen)
                --part;
            item = item->child(part);
        }
        chooseItem(item);
    } else {
        goToDay(QDate::currentDate());
    }
    setUpdatesEnabled(true);
    QApplication::restoreOverrideCursor();
}

/// Behind the one before it: years, months and days are made with their first reading.
void CLMDrpTree::addItem(const LMDRP::_sScheduleItem& reading, int number)
{
    const QDate& date = reading.STARTDATE;
    // A reading is compared with just the one before it, so the schedule has to be in order of
    // date and part of the day. Otherwise the same month or day would get a second item.
    const LMDRP::_sScheduleItem* const before = number ? &m_schedule.items[number - 1] : nullptr;
    const QLocale english = QLocale::c();
    QTreeWidgetItem* parent = invisibleRootItem();
    // Moves parent one level down, into the last item there or into a new one. The new one gets
    // the number of this reading, which makes an item's number that of the first reading below it;
    // readingsOf counts on that.
    const auto descend = [&](bool isSame, const QString& text, TreeIcon icon) {
        parent = isSame ? lastOf(parent) : Tree::addItem(parent, text, icon, number);
        return isSame;
    };
    // The answer is handed from level to level, so that a new year also gets a new month: after 31
    // March 2008, a reading on 1 March 2009 doesn't land in the March before. It also keeps the
    // later comparisons from touching before when there is none.
    bool isSame =
        descend(before && before->STARTDATE.year() == date.year(), tr("Year %1").arg(date.year()), TreeIcon::year);
    isSame =
        descend(isSame && before->STARTDATE.month() == date.month(), english.monthName(date.month()), TreeIcon::month);
    isSame = descend(isSame && before->STARTDATE == date,
                     QStringLiteral("%1, %2").arg(date.day()).arg(english.dayName(date.dayOfWeek())), TreeIcon::day);
    // The first item of a date stays. Further readings of that date arrive with the same parent,
    // so nothing is lost.
    m_days.try_emplace(date, parent);
    // With 0 the reading goes straight below the day. 1 is the morning, and other values count as
    // the evening.
    if (reading.PARTOFTHEDAY)
        descend(isSame && before->PARTOFTHEDAY == reading.PARTOFTHEDAY,
                reading.PARTOFTHEDAY == 1 ? tr("Morning reading") : tr("Evening reading"), TreeIcon::partOfDay);
    // SEGMENT counts from 1, the vector of segments from 0.
    QTreeWidgetItem* const item = Tree::addItem(
        parent, QString::fromStdString(m_schedule.segments[reading.SEGMENT - 1].NAME), TreeIcon::reading, number);
    item->setToolTip(0, nameInBible({reading.RANGE}));
}

void CLMDrpTree::markDays(QDate today)
{
    // Must be set before the items are marked, because showState compares their dates with it.
    m_today = today;
    for (int i = 0; i < topLevelItemCount(); ++i)
        showState(topLevelItem(i));
}

void CLMDrpTree::goToDay(QDate today)
{
    markDays(today);
    // The first day with readings that isn't before today. If the plan has readings on the 1st and
    // the 3rd, the 2nd leads to the 3rd.
    const auto day = m_days.lower_bound(today);
    // After the last day nothing is chosen. The text goes first, so that it no longer describes an
    // old passage when the choice changes.
    if (day == m_days.end())
        m_selectedRangeText.clear();
    chooseItem(day == m_days.end() ? nullptr : day->second);
}

/// Whoever looks at another day stays there.
void CLMDrpTree::moveOn(QDate before, QDate today)
{
    // Only a reader who is still on the day that has just ended is taken along; for others the
    // marks change and the choice stays.
    if (CanToggleRead() && readingOf(currentItem()).STARTDATE == before)
        goToDay(today);
    else
        markDays(today);
}

const LMDRP::_sScheduleItem& CLMDrpTree::readingOf(const QTreeWidgetItem* item) const
{
    // Works for years, months, days and parts as well, and then gives the first reading below
    // them. The item must not be null.
    return m_schedule.items[std::size_t(dataOf(item).toInt())];
}

/// Those of an item and all below it follow each other in the schedule.
std::span<LMDRP::_sScheduleItem> CLMDrpTree::readingsOf(const QTreeWidgetItem* item)
{
    // Follows the last children down to the last reading. A month with number 31 whose last
    // reading is 60 gives 30 readings from 31 on. The span looks into m_schedule.items, so writing
    // through it changes the schedule, and it is void once a new schedule is loaded.
    const QTreeWidgetItem* last = item;
    while (!isReading(last))
        last = lastOf(last);
    return std::span(m_schedule.items)
        .subspan(dataOf(item).toUInt(), dataOf(last).toUInt() - dataOf(item).toUInt() + 1);
}

/// One of each segment: what is read of it in the evening goes on where the morning ended.
std::vector<BCVRange> CLMDrpTree::passagesOf(const QTreeWidgetItem* item)
{
    // The map puts the passages in order of their segments. The first reading of a segment gives
    // the start, and each later one moves the end: Genesis 1-2 in the morning and Genesis 3 in the
    // evening become Genesis 1-3.
    std::map<int, BCVRange> ofSegment;
    for (const LMDRP::_sScheduleItem& reading : readingsOf(item))
        ofSegment.try_emplace(reading.SEGMENT, reading.RANGE).first->second.end = reading.RANGE.end;
    std::vector<BCVRange> passages;
    for (const auto& [segment, passage] : ofSegment)
        passages.push_back(passage);
    return passages;
}

// --- what is chosen

void CLMDrpTree::choose(const QTreeWidgetItem* item)
{
    // A year or a month is not passed on, and the text stays as it was. The signal at the end is
    // still sent, because CanToggleRead() may now answer differently.
    if (item && levelOf(item) >= dayLevel) {
        // Comes before describe, which names the passages in the translation that is set here.
        const LMLibrary::BookPtr book = findBible();
        describe(item);
        const QDate date = readingOf(item).STARTDATE;
        m_services.m_syncObject->SyncLocation(
            std::make_shared<CLMDrpRangeLocation>(passagesOf(item), book ? book->BOOKID : BookId(),
                                                  CLMSettings::Instance()->m_drpsettings.m_alternateTranslations),
            this);
        // Stores the new date and compares the old one in a single step. Going from the morning to
        // the evening of a day therefore adds nothing to the history.
        if (std::exchange(m_lastDate, date) != date)
            m_services.m_history->AddEvent(
                {.m_lType = htReadingPlanDate, .m_location = std::make_shared<CLMDateLocation>(date)});
    }
    emit chosen();
}

LMLibrary::BookPtr CLMDrpTree::findBible()
{
    // The plan's own Bible comes first, then the default one if none is set or it can't be found.
    // Without either, m_translation becomes empty and null is returned, which callers have to
    // expect.
    const BookId chosen = m_schedule.plan.SOURCEBOOK;
    LMLibrary::BookPtr bible = chosen ? m_services.m_library->FindBook(chosen) : nullptr;
    if (!bible)
        bible = FindDefaultBible(*m_services.m_library);
    m_translation = bible ? bible->TRANSLATION.toStdString() : std::string();
    return bible;
}

/// As the page does it.
QString CLMDrpTree::nameInBible(const std::vector<BCVRange>& passages) const
{
    // A passage may turn into several ranges in the numbering of the translation, so they are
    // gathered first and then formatted as one list.
    std::vector<BCVRange> own;
    for (const BCVRange& passage : passages)
        std::ranges::copy(m_services.m_bookMap->InTranslation(passage, m_translation), std::back_inserter(own));
    return QString::fromStdString(FormatBCVRanges(*m_services.m_bookMap, own));
}

void CLMDrpTree::describe(const QTreeWidgetItem* item)
{
    const QDate date = readingOf(item).STARTDATE;
    const QLocale english = QLocale::c();
    // The first day of the plan is day 1, hence the added one. A plan that starts on 2008-Jan-01
    // has 59 days to 2008-Feb-29, which is day 60.
    m_selectedRangeText = tr("Day %1: %2, %3 (%4)")
                              .arg(m_schedule.plan.STARTDATE.daysTo(date) + 1)
                              .arg(english.dayName(date.dayOfWeek()), english.toString(date, "yyyy-MMM-dd"),
                                   nameInBible(passagesOf(item)));
}

void CLMDrpTree::SelectPassages(const std::vector<BCVRange>& passages)
{
    // Distance is counted in readings, from the chosen item or from the start of the schedule if
    // there is none.
    const int last = currentItem() ? dataOf(currentItem()).toInt() : 0;
    const auto distance = [last](const QTreeWidgetItem* item) { return std::abs(dataOf(item).toInt() - last); };
    QTreeWidgetItem* nearest = nullptr;
    // The iterator meets a day before what lies below it, and a later item has to be strictly
    // nearer to win. Where a day has a single reading, both have the same number and passages, and
    // the day is taken.
    for (QTreeWidgetItemIterator i(this); *i; ++i)
        if (levelOf(*i) >= dayLevel && std::ranges::equal(passagesOf(*i), passages, isSame) &&
            (!nearest || distance(*i) < distance(nearest)))
            nearest = *i;
    if (!nearest)
        return;
    // Doesn't go through choose, which would send the passages out again and write to the history.
    // The text and the signal are therefore seen to here.
    setCurrentItem(nearest);
    describe(nearest);
    emit chosen();
}

void CLMDrpTree::GoToPart(const std::vector<BCVRange>& passages)
{
    const auto hasThem = [&](const QTreeWidgetItem* item) {
        return std::ranges::equal(passagesOf(item), passages, isSame);
    };
    // Acts when a whole day is chosen and its passages are different ones. A reader who is already
    // on a part, or on a day that fits, isn't moved.
    const QTreeWidgetItem* const day = currentItem();
    if (!day || levelOf(day) != dayLevel || hasThem(day))
        return;
    for (int i = 0; i < day->childCount(); ++i)
        if (hasThem(day->child(i)))
            return chooseItem(day->child(i));
}

void CLMDrpTree::OnSync(const CLMLocationPtr& location, bool)
{
    const auto* const place = dynamic_cast<const CLMDateLocation*>(location.get());
    if (!place)
        return;
    // Asks for the exact date, unlike goToDay: a day without readings brings a message and leaves
    // the choice alone.
    const auto day = m_days.find(place->GetDate());
    if (day == m_days.end())
        ShowAppTaskDialog(window(), QStringLiteral("DRPDateNotFound"));
    else
        chooseItem(day->second);
}

// --- what has been read

bool CLMDrpTree::CanToggleRead() const
{
    return currentItem() && levelOf(currentItem()) >= dayLevel;
}

bool CLMDrpTree::isRead(const QTreeWidgetItem* item) const
{
    // A reading answers for itself. Other items are read once everything below them is, and the
    // first unread child settles it.
    if (isReading(item))
        return readingOf(item).READ;
    for (int i = 0; i < item->childCount(); ++i)
        if (!isRead(item->child(i)))
            return false;
    return true;
}

void CLMDrpTree::ToggleRead()
{
    if (!CanToggleRead())
        return;
    // Something unread below makes the whole item read; only a fully read one is turned back. A
    // day with two of three readings done gets all three ticked, and the next call clears all
    // three.
    const bool read = !isRead(currentItem());
    std::vector<std::uint32_t> ids;
    for (const LMDRP::_sScheduleItem& reading : readingsOf(currentItem()))
        ids.push_back(reading.PKID);
    // The database comes first. If it refuses, schedule and icons stay as they are, and the tree
    // goes on showing what is stored.
    if (!m_services.m_plans->SetItemsRead(ids, read))
        return;
    for (LMDRP::_sScheduleItem& reading : readingsOf(currentItem()))
        reading.READ = read;
    // Bold print climbs from a reading up to its year, so the whole year is marked anew. Other
    // years can't have changed.
    QTreeWidgetItem* year = currentItem();
    while (year->parent())
        year = year->parent();
    showState(year);
    emit chosen();
}

/// Ticks what has been read, here and below. What should have been read by now is bold.
void CLMDrpTree::showState(QTreeWidgetItem* item)
{
    // The children are done first, because their bold font is what tells the parent that something
    // below was missed.
    bool isMissed = false;
    for (int i = 0; i < item->childCount(); ++i) {
        showState(item->child(i));
        isMissed |= item->child(i)->font(0).bold();
    }
    const int level = levelOf(item);
    // Years and months get no tick, even when everything in them has been read.
    const bool read = level >= dayLevel && isRead(item);
    // Has to be asked before the level: without parts of the day, a reading lies as deep as a part
    // would.
    if (isReading(item))
        setTreeIcon(item, read ? TreeIcon::readingRead : TreeIcon::reading);
    else if (level == dayLevel)
        setTreeIcon(item, read ? TreeIcon::dayRead : TreeIcon::day);
    else if (level > dayLevel)
        setTreeIcon(item, read ? TreeIcon::partOfDayRead : TreeIcon::partOfDay);
    QFont font; // in all else the list's own
    // A reading becomes bold from the day after its own, so today's stay plain. Items above it
    // take it over through isMissed.
    font.setBold(isMissed || (isReading(item) && !read && readingOf(item).STARTDATE < m_today));
    item->setFont(0, font);
}

void CLMDrpTree::keyPressEvent(QKeyEvent* event)
{
    // A blank between words ticks nothing: they were meant for a text that the reader has just left.
    constexpr int pause = 2000;
    // A blank 1500 ms after a letter only emits typedInVain, one after 2500 ms toggles. The blank
    // itself doesn't start the time again, and before the first letter the timer isn't valid, so a
    // blank counts at once.
    const bool isAmongWords = m_sinceLetter.isValid() && !m_sinceLetter.hasExpired(pause);
    if (!event->text().isEmpty() && event->text().front().isLetter())
        m_sinceLetter.start();
    if (event->key() != Qt::Key_Space)
        Tree::keyPressEvent(event);
    else if (!isAmongWords)
        ToggleRead();
    else
        emit typedInVain();
}
