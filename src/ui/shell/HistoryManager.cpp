/*
 * Keeps the list of places the reader has been to, and leads back to them. A caller hands in an
 * event; it gets a number, the time, an address to show and, where its book has one, the subject
 * of its section, and goes to the end of the list. Replaying looks up a function by the event's
 * type, which opens a document or moves one there. The subject links the two halves: it is taken
 * down when the event is added and finds the section again if the book has changed since. What the
 * windows report during a replay is dropped, and the replayed event itself then moves to the end.
 */
#include "shell/HistoryManager.h"

#include "books/BookCache.h"
#include "books/Subjects.h"
#include "books/parallel/GospelList.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "locations/BookLocation.h"
#include "locations/DateLocation.h"
#include "locations/LocationKinds.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"
#include "shell/SectionName.h"

#include <QLocale>
#include <QScopedValueRollback>

#include <algorithm>
#include <iterator>

namespace
{

// The number of an event type is the index here, so order and repeated entries count: type 0 is
// the first, type 24 the last. Taking one out would rename those that follow.
const char* const typeNames[] = {
    "Open Book Window",
    "Open User Book Window",
    "Activate Book Window",
    "Navigate Verse Reference",
    "Navigate Word",
    "Navigate Date",
    "Navigate Internet URL",
    "Navigate Strong",
    "Navigate Book",
    "Show Verse Pop-Up Window",
    "Show Glossary",
    "Show Quick Define",
    "Show Morphology",
    "Show WorkBook",
    "Show Picture",
    "Show Picture",
    "Play Sound",
    "Navigate Book Section",
    "Search",
    "Open daily reading plan",
    "Navigate date",
    "Open Parallel Gospels",
    "Navigate Parallel Gospels",
    "Navigate by BCV",
    "Open Parallel View",
};

/// As the book there counts its verses. Only Bibles have numbers of their own.
QString nameIn(const LMLibrary::BookPtr& book, const CLMBookReference& place)
{
    // Other kinds of place, and verses whose book isn't found, take the general name, without a
    // change of numbering.
    if (place.GetKind() != CLMBookReference::Kind::Verses || !book)
        return GetPlaceName(place);
    const CLMBookMap& map = *LM::services().m_bookMap;
    const bool hasOwn = book->CATEGORY == ebcBibles && !book->TRANSLATION.isEmpty();
    const std::string numbering = hasOwn ? book->TRANSLATION.toStdString() : CLMBookMap::usualNumbering;
    return QString::fromStdString(FormatBCVRanges(map, map.InTranslation(place.GetRange(), numbering)));
}

// Tries one kind of location after the other. A null location fails each cast and ends at the
// unknown address.
QString addressOf(const CLMLocation* location)
{
    const LM::CLMGlobalObjects& services = LM::services();
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(location)) {
        // A negative section means that the place is a reference and not a section of the book.
        if (place->GetSection() < 0)
            return nameIn(services.m_library->FindBook(place->GetBookId()), *place->GetReference());
        const CLMBookPtr book = services.m_bookCache->GetBook(place->GetBookId());
        return book ? GetSectionName(*book->GetStructure(), place->GetSection()) : QString();
    }
    // The C locale keeps the month's name the same in whatever language the reader has, as in
    // 2024-Mar-05.
    if (const auto* day = dynamic_cast<const CLMDateLocation*>(location))
        return QLocale::c().toString(day->GetDate(), "yyyy-MMM-dd");
    if (const auto* verse = dynamic_cast<const CLMParallelLocation*>(location))
        return QString::fromStdString(FormatBCV(*services.m_bookMap, verse->GetBCV()));
    if (const auto* event = dynamic_cast<const CLMGospelLocation*>(location))
        return QString::fromStdString(services.m_gospels->GetSectionName(event->GetPair().section));
    return QStringLiteral("<Unknown Address>");
}

// Empty for a section of 0 or less, for a book that the cache doesn't give, and for the reader's
// own books. Without a subject, goToPlace relies on the section number alone.
std::string subjectAt(const CLMLocation* location)
{
    const auto* const place = dynamic_cast<const CLMBookLocation*>(location);
    const CLMBookPtr book =
        place && place->GetSection() > 0 ? LM::services().m_bookCache->GetBook(place->GetBookId()) : nullptr;
    const bool isOwn = book && book->GetInformation()->GetCategory() == ebcUserBooks; // keeps its keys
    return book && !isOwn ? lm::subjectOf(*book->GetStructure(), place->GetSection()) : std::string();
}

bool openBook(const CLMHistoryEvent& event)
{
    const auto* const place = dynamic_cast<const CLMBookLocation*>(event.m_location.get());
    return place && OpenBookById(place->GetBookId());
}

// Where the event has a subject and its book is found, the section is looked up anew by that
// subject. If the subject is gone, the book is opened without going to a section, since the old
// number may now belong to another text.
bool goToPlace(const CLMHistoryEvent& event)
{
    auto place = std::dynamic_pointer_cast<CLMBookLocation>(event.m_location);
    if (!place)
        return false;
    if (const CLMBookPtr book =
            event.m_subject.empty() ? nullptr : LM::services().m_bookCache->GetBook(place->GetBookId())) {
        const lm::BookId present = book->GetInformation()->GetBookId(); // a new edition has another one
        const auto section = lm::findSubject(*book->GetStructure(), event.m_subject, place->GetSection());
        if (!section) // another section has its key there
            return OpenBookById(present);
        // A new location, because the old one is shared with the event, which keeps the id and
        // section it was recorded with.
        place = std::make_shared<CLMBookLocation>(present, *section);
    }
    if (CLMDocBase* const document = OpenBookById(place->GetBookId()))
        document->OnSync(place, true);
    else if (place->GetSection() >= 0)
        return false;
    else // another book will do
        return GoToReference(*place->GetReference());
    return GoToPlace(place);
}

bool openParallelBook(const CLMHistoryEvent& event)
{
    const auto* const place = dynamic_cast<const CLMParallelLocation*>(event.m_location.get());
    CLMDocBase* const document = place ? OpenBookById(place->GetBookId()) : nullptr;
    if (document)
        document->OnSync(event.m_location, true);
    return document;
}

CLMDocBase* openKind(_DocType type)
{
    return OpenDocumentByType(type, nullptr);
}

bool openReadingPlan(const CLMHistoryEvent& event)
{
    // With -1 the plan in the settings stays. Another id must be there before the document is
    // opened and refreshed.
    if (event.m_lPlanId != -1)
        CLMSettings::Instance()->m_drpsettings.m_planId = event.m_lPlanId;
    CLMDocBase* const document = openKind(dtReadingPlan);
    if (document)
        document->Refresh();
    return document;
}

bool goToDay(const CLMHistoryEvent& event)
{
    if (!dynamic_cast<const CLMDateLocation*>(event.m_location.get()) || !openKind(dtReadingPlan))
        return false;
    LM::services().m_syncObject->SyncLocation(event.m_location);
    return true;
}

bool goToGospel(const CLMHistoryEvent& event)
{
    const auto* const place = dynamic_cast<const CLMGospelLocation*>(event.m_location.get());
    if (!place)
        return false;
    // A book id of 0 stands for the Gospels document itself. An event that merely opened it moves
    // nothing in it.
    CLMDocBase* const document = place->GetBookId() ? OpenBookById(place->GetBookId()) : openKind(dtGospels);
    if (document && event.m_lType == htGospel)
        document->OnSync(event.m_location, true);
    return document;
}

/// Who chooses a place once more is still there.
bool isSame(const CLMHistoryEvent& one, const CLMHistoryEvent& other)
{
    // An event without a location compares as an empty address, so two such events can still be
    // the same.
    const auto urlOf = [](const CLMHistoryEvent& event) {
        return event.m_location ? event.m_location->GetURL() : std::string();
    };
    return one.m_lType == other.m_lType && one.m_lPlanId == other.m_lPlanId && one.m_address == other.m_address &&
           urlOf(one) == urlOf(other);
}

/// Who types a word into the contents, or walks there, comes through other places and reads none of them.
bool isPassedThrough(const CLMHistoryEvent& last, const CLMHistoryEvent& next)
{
    constexpr int glance = 1000; // in milliseconds
    const auto* const from = dynamic_cast<const CLMBookLocation*>(last.m_location.get());
    const auto* const to = dynamic_cast<const CLMBookLocation*>(next.m_location.get());
    const bool isChosen = last.m_lType == htBook && next.m_lType == htBook && !last.m_isClosed && !next.m_isClosed;
    // Both events must be choices in the same book, neither marked as closed. Places reached at 0,
    // 400 and 900 ms leave just the last, as each is measured against the one before; a gap of
    // exactly 1000 ms keeps both.
    return isChosen && from && to && from->GetBookId() == to->GetBookId() && last.m_time.msecsTo(next.m_time) < glance;
}

} // namespace

QString CLMHistoryEvent::GetTypeName(std::int32_t type)
{
    return type >= 0 && type < std::ssize(typeNames) ? typeNames[type] : "Generic Event";
}

// A type that isn't listed here can't be replayed: ReplayEvent returns false for it.
CLMHistoryManager::CLMHistoryManager()
    : m_replays{{htOpenBook, openBook},
                {htOpenUserBook, openBook},
                {htActivateBook, openBook},
                {htVerse, goToPlace},
                {htWord, goToPlace},
                {htDate, goToPlace},
                {htStrong, goToPlace},
                {htBook, goToPlace},
                {htSection, goToPlace},
                {htParallelVerse, goToPlace},
                {htOpenReadingPlan, openReadingPlan},
                {htReadingPlanDate, goToDay},
                {htOpenGospels, goToGospel},
                {htGospel, goToGospel},
                {htOpenParallel, openParallelBook}}
{
}

void CLMHistoryManager::AddEvent(CLMHistoryEvent event)
{
    if (m_isReplaying)
        return;
    const bool isNew = event.m_lSequence == 0;
    event.m_lSequence = m_lNextSequence++;
    event.m_time = QDateTime::currentDateTime();
    if (event.m_address.isEmpty())
        event.m_address = addressOf(event.m_location.get());
    if (event.m_subject.empty()) // else it was replayed, and its book may have been printed anew
        event.m_subject = subjectAt(event.m_location.get());
    // The address and the time must be set by now, since these comparisons read them. A replayed
    // event may replace an equal neighbour, but never counts as one that came by in passing.
    // Listeners hear of the removal before the new event is in the list.
    if (!m_events.empty() && (isSame(m_events.back(), event) || (isNew && isPassedThrough(m_events.back(), event))))
        RemoveEvent(m_events.back().m_lSequence);
    m_events.push_back(event);
    emit eventAdded(event);
}

// Points into the list itself, so don't hold it across a call that adds or removes events.
const CLMHistoryEvent* CLMHistoryManager::GetEventBySequence(std::int32_t sequence) const
{
    const auto found = std::ranges::find(m_events, sequence, &CLMHistoryEvent::m_lSequence);
    return found == m_events.end() ? nullptr : &*found;
}

bool CLMHistoryManager::RemoveEvent(std::int32_t sequence)
{
    if (!std::erase_if(m_events, [=](const CLMHistoryEvent& event) { return event.m_lSequence == sequence; }))
        return false;
    emit changed();
    return true;
}

void CLMHistoryManager::Clear()
{
    m_events.clear();
    emit changed();
}

// On success the event gets a new number: with 5, 6 and 7 in the list and 8 next, replaying 5
// leaves 6, 7 and 8, unless 7 was the same place and goes too. On failure the list stays as it
// was.
bool CLMHistoryManager::ReplayEvent(std::int32_t sequence)
{
    const CLMHistoryEvent* const found = GetEventBySequence(sequence);
    if (!found || !m_replays.contains(found->m_lType))
        return false;
    // A copy, as the removal below destroys the one in the list.
    const CLMHistoryEvent event = *found;
    {
        // What the windows would record on the way is this very event.
        const QScopedValueRollback guard(m_isReplaying, true);
        if (!m_replays.at(event.m_lType)(event))
            return false;
    }
    // The guard has to be gone by here, or AddEvent would return at once and the event would be
    // lost.
    RemoveEvent(sequence);
    AddEvent(event);
    return true;
}
