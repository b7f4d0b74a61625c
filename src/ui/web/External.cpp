/*
 * Answers the scripts of a page. Call() looks up a method by its name, converts the JSON arguments
 * and runs it; most methods hand the request on to the view or emit a signal. Pages name
 * bookmarks, highlights and notes by their index, which refers to the lists last fetched into
 * m_marks and m_notes, while the view wants their ids. An index is therefore valid only until its
 * list is fetched again. The helpers at the top prepare copied text so that verse links and letter
 * sizes survive in other places.
 */
#include "web/External.h"

#include "core/LetterSizes.h"
#include "core/Settings.h"
#include "kit/TypedAhead.h"
#include "locations/LinkInfo.h"
#include "markup/NoteLetters.h"
#include "markup/PassageText.h"
#include "web/Copied.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLocale>
#include <QMetaMethod>
#include <QMimeData>
#include <QRegularExpression>

#include <array>

namespace
{

template <class Record>
const Record* entry(const std::vector<Record>& list, int index)
{
    // The pointer goes into the list itself and is void once the list is assigned anew.
    return index >= 0 && index < static_cast<int>(list.size()) ? &list[index] : nullptr;
}

/// A field of a record that may not be there.
template <class Record, class Value>
Value field(const Record* record, Value Record::*member, Value otherwise = {})
{
    return record ? record->*member : otherwise;
}

QString dateText(const QDateTime& time, const QString& weekday)
{
    // The C locale gives English names whatever language the reader has. With "dddd" a date begins
    // with "Monday", with "ddd" with "Mon".
    return QLocale::c().toString(time, weekday + " MMMM d, yyyy HH:mm:ss");
}

bool isTrue(const QString& text)
{
    return text.compare(u"true", Qt::CaseInsensitive) == 0;
}

QMetaMethod findMethod(const QString& name)
{
    // Built once, from the methods this class itself declares. Signals and slots have other method
    // types and can't be called by a page. Names are kept in lower case, so a page may spell them
    // in any case, but overloads, or names that differ only in case, would replace each other.
    static const QHash<QString, QMetaMethod> methods = [] {
        QHash<QString, QMetaMethod> all;
        const QMetaObject& object = CLMExternal::staticMetaObject;
        for (int i = object.methodOffset(); i < object.methodCount(); ++i)
            if (object.method(i).methodType() == QMetaMethod::Method)
                all.insert(QString::fromLatin1(object.method(i).name()).toLower(), object.method(i));
        return all;
    }();
    return methods.value(name.toLower());
}

/// As the method wants it. Text that doesn't begin with a number is the number 0, and so is a missing value.
QVariant toParameter(const QJsonValue& value, QMetaType type)
{
    QVariant parameter = value.toVariant();
    // By way of text, so "12px" gives 12 and 12.7 gives 12.
    if (type == QMetaType::fromType<int>())
        return std::atoi(parameter.toByteArray());
    // Objects and arrays are taken from the JSON value itself; anything else in their place gives
    // an empty one.
    if (type == QMetaType::fromType<QJsonObject>())
        return value.toObject();
    if (type == QMetaType::fromType<QJsonArray>())
        return value.toArray();
    // If the conversion fails, the variant still gets the wanted type, with an empty value. Call()
    // relies on that, as it passes the type's name to invoke().
    parameter.convert(type);
    return parameter;
}

lm::WordsToMark toWordsToMark(const QJsonObject& words)
{
    // Missing fields become 0 or empty text.
    return {.first = words["first"].toInt(),
            .last = words["last"].toInt(),
            .text = words["text"].toString(),
            .section = words["section"].toString().toStdString(),
            .next = words["next"].toString().toStdString()};
}

/// To other programs these are words; a note that they are pasted into makes them links again.
std::string withMarkedVerses(const std::string& html)
{
    static const QRegularExpression link("<a [^>]*?href=\"([^\"]*)\"[^>]*>(.*?)</a>",
                                         QRegularExpression::DotMatchesEverythingOption);
    const QString text = QString::fromStdString(html);
    QString marked;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& found : link.globalMatch(text)) {
        const std::string address = found.captured(1).toStdString();
        CLMLinkInfo info;
        info.Parse(address);
        // Other links are skipped without moving "done", so they are copied unchanged with the
        // next piece of text or with the rest.
        if (info.GetKind() != ELinkKind::Verses && info.GetKind() != ELinkKind::ZidVerse &&
            !address.starts_with("lm://bcv/"))
            continue;
        const QString url = QString::fromStdString(ConvertBookLinkToUrl(address, {}).value_or(address));
        marked += text.sliced(done, found.capturedStart() - done) + "<span data-lm-verse=\"" + url.toHtmlEscaped() +
                  "\">" + found.captured(2) + "</span>";
        done = found.capturedEnd();
    }
    return (marked + text.sliced(done)).toStdString();
}

/// Books are shown larger or smaller than written, as the reader likes. Elsewhere that would count twice.
std::string withOwnSizes(const std::string& html)
{
    static const QRegularExpression size("(?<=font-size:)( ?)(\\d+)(?=pt; font-family:[^;'\"]*LMGreekHebrew)");
    // The points that the reader's setting adds are taken off again: with 4 more, "font-size:16pt"
    // becomes "font-size:12pt". The pattern only meets sizes that are directly followed by a font
    // family with LMGreekHebrew in its name.
    const int more = lm::morePoints(CLMSettings::Instance()->m_bookfontsize);
    const QString text = QString::fromStdString(html);
    QString own;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& found : size.globalMatch(text)) {
        own += text.sliced(done, found.capturedStart() - done) + found.captured(1) +
               QString::number(found.capturedView(2).toInt() - more);
        done = found.capturedEnd();
    }
    return (own + text.sliced(done)).toStdString();
}

} // namespace

std::string CLMExternalImpl::CleanCopy(const std::string& html) const
{
    if (ShowsBible())
        return CleanPassageHtml(html);
    // The order matters: withMarkedVerses() replaces verse links by spans, so markOwnLinks() has
    // to see them before.
    return CleanPassageText(withOwnSizes(withMarkedVerses(ShowsOwnText() ? lm::markOwnLinks(html) : html)));
}

CLMExternal::CLMExternal(CLMExternalImpl& view)
    : m_view(view)
{
}

QJsonValue CLMExternal::Call(const QString& name, const QJsonArray& arguments)
{
    const QMetaMethod method = findMethod(name);
    // An unknown name is answered with null.
    if (!method.isValid())
        return {};

    // There is room for three parameters. A method with more needs larger arrays and further
    // arguments in both calls of invoke().
    std::array<QVariant, 3> parameters;
    std::array<QGenericArgument, 3> generic;
    for (int i = 0; i < method.parameterCount(); ++i) {
        // An argument the page left out is an undefined value here and becomes 0 or empty; surplus
        // ones are ignored. The variants have to live until invoke() returns, since the generic
        // arguments only point to their data.
        parameters[i] = toParameter(arguments[i], method.parameterMetaType(i));
        generic[i] = QGenericArgument(parameters[i].typeName(), parameters[i].constData());
    }
    // Methods without a result run later, from the event loop, with copies of their arguments, and
    // the page goes on at once. Those with a result run right now, so they can overtake a void one
    // that was called before them.
    if (method.returnMetaType() == QMetaType::fromType<void>()) {
        method.invoke(this, Qt::QueuedConnection, generic[0], generic[1], generic[2]);
        return {};
    }
    // Made with the method's return type, so that invoke() has a place of the right kind to write
    // the result to.
    QVariant answer(method.returnMetaType());
    method.invoke(this, Qt::DirectConnection, QGenericReturnArgument(answer.typeName(), answer.data()), generic[0],
                  generic[1], generic[2]);
    return QJsonValue::fromVariant(answer);
}

const lm::PageMark* CLMExternal::GetMark(int index) const
{
    return entry(m_marks, index);
}

const lm::PageNote* CLMExternal::GetNote(int index) const
{
    return entry(m_notes, index);
}

void CLMExternal::GoNextPage()
{
    m_view.GoNextPage();
}

void CLMExternal::GoPrevPage()
{
    m_view.GoPrevPage();
}

void CLMExternal::AnchorChanged(const QString& anchor, bool isChosen)
{
    m_view.AnchorChanged(anchor.toStdString(), isChosen);
}

void CLMExternal::VerseContextMenu(const QString& anchor)
{
    m_view.VerseContextMenu(anchor.toStdString());
    lm::TypedAhead::release(&m_view);
}

void CLMExternal::ReadingPlaceChanged(const QString& place)
{
    m_view.ReadingPlaceChanged(place.toStdString());
}

void CLMExternal::FireSelectionChange()
{
    m_view.OnSelectionChange();
}

void CLMExternal::FireMoveEnd(double latitude, double longitude)
{
    // Without a listener the map's events are dropped, here and in the two methods below.
    if (m_view.m_mapListener)
        m_view.m_mapListener->OnMoveEnd(latitude, longitude);
}

void CLMExternal::FireZoomEnd(double zoom)
{
    if (m_view.m_mapListener)
        m_view.m_mapListener->OnZoomEnd(zoom);
}

void CLMExternal::FireGeoLookup(double latitude, double longitude)
{
    if (m_view.m_mapListener)
        m_view.m_mapListener->OnGeoLookup(latitude, longitude);
}

QJsonObject CLMExternal::GetPageState()
{
    // Fetches both lists on the way, so the indexes of these marks and notes fit the calls that
    // follow.
    return {{"anchor", GetDefaultAnchor()},
            {"place", QString::fromStdString(m_view.GetReadingPlace())},
            {"marks", GetPageMarks()},
            {"notes", GetNotePlaces()},
            {"comments", CommentsEnabled()}};
}

QJsonArray CLMExternal::GetPageMarks()
{
    // The order of the answer is that of m_marks, and the page's index is the position in it.
    m_marks = m_view.GetBookmarks();
    QJsonArray list;
    for (const lm::PageMark& mark : m_marks)
        list.append(QJsonObject{
            {"position", mark.position}, {"start", mark.start}, {"end", mark.end}, {"colour", mark.colour}});
    return list;
}

/// A word has one bookmark: asking for another changes the first.
int CLMExternal::AddBookmark(int word)
{
    // A mark with a negative position stands at no word, and so isn't found even when the page
    // asks for -1.
    const auto isHere = [word](const lm::PageMark& mark) { return mark.position >= 0 && mark.position == word; };
    m_marks = m_view.GetBookmarks();
    const auto found = std::find_if(m_marks.begin(), m_marks.end(), isHere);
    if (found != m_marks.end()) {
        m_view.EditBookmark(found->id);
        // Here -1 means that no mark was added, as it does when the view creates none.
        return -1;
    }
    if (!m_view.CreateBookmark(word))
        return -1;
    // Fetched again, because the view decides where the new mark stands in the list. If the words
    // 3 and 8 had marks and the view now lists 3, 5, 8, adding one at 5 returns 1.
    m_marks = m_view.GetBookmarks();
    const auto added = std::find_if(m_marks.begin(), m_marks.end(), isHere);
    return added == m_marks.end() ? -1 : static_cast<int>(added - m_marks.begin());
}

bool CLMExternal::RemoveBookmark(int index)
{
    const lm::PageMark* mark = GetMark(index);
    // The list isn't fetched again, so the other indexes keep their meaning until the page asks
    // for the marks.
    return mark && m_view.DeleteBookmark(mark->id);
}

bool CLMExternal::EditBookmark(int index)
{
    const lm::PageMark* mark = GetMark(index);
    return mark && m_view.EditBookmark(mark->id);
}

int CLMExternal::AddHighlight(const QJsonObject& selected)
{
    const lm::WordsToMark words = toWordsToMark(selected);
    if (!m_view.CreateHighlight(words))
        return -1;
    m_marks = m_view.GetBookmarks();
    // The new highlight is recognised by its first and last word. If the view lists none with just
    // these ends, the answer is -1, though one was created.
    const auto isNew = [&](const lm::PageMark& mark) { return mark.start == words.first && mark.end == words.last; };
    const auto added = std::find_if(m_marks.begin(), m_marks.end(), isNew);
    return added == m_marks.end() ? -1 : static_cast<int>(added - m_marks.begin());
}

bool CLMExternal::ClearHighlights(const QJsonObject& words)
{
    return m_view.ClearHighlights(toWordsToMark(words));
}

bool CLMExternal::RemoveHighlight(int index)
{
    // Highlights stand in the same list as bookmarks and are deleted by the same ids.
    return RemoveBookmark(index);
}

int CLMExternal::GetBookmarkCount()
{
    // Counts the list as last fetched, whereas GetNotesCount() fetches its own anew.
    return static_cast<int>(m_marks.size());
}

int CLMExternal::GetBookmarkPos(int index)
{
    return field(GetMark(index), &lm::PageMark::position, -1);
}

QString CLMExternal::GetBookmarkName(int index)
{
    return field(GetMark(index), &lm::PageMark::name);
}

QString CLMExternal::GetBookmarkText(int index)
{
    return field(GetMark(index), &lm::PageMark::text);
}

int CLMExternal::GetBookmarkCategory(int index)
{
    return field(GetMark(index), &lm::PageMark::category, -1);
}

QString CLMExternal::GetBookmarkDatetime(int index)
{
    const lm::PageMark* mark = GetMark(index);
    return mark ? dateText(mark->created, "dddd") : QString();
}

int CLMExternal::GetHighlightStartPos(int index)
{
    return field(GetMark(index), &lm::PageMark::start, -1);
}

int CLMExternal::GetHighlightEndPos(int index)
{
    return field(GetMark(index), &lm::PageMark::end, -1);
}

int CLMExternal::GetHighlightColor(int index)
{
    return field(GetMark(index), &lm::PageMark::colour, -1);
}

int CLMExternal::GetDefaultHighlightColor()
{
    return m_view.GetHighlightColor();
}

int CLMExternal::GetNotesCount()
{
    // From here on the indexes mean this new list of notes.
    m_notes = m_view.GetNotes();
    return static_cast<int>(m_notes.size());
}

QJsonArray CLMExternal::GetNotePlaces()
{
    m_notes = m_view.GetNotes();
    QJsonArray places;
    for (const lm::PageNote& note : m_notes)
        places.append(QString::fromStdString(note.anchor));
    return places;
}

int CLMExternal::GetNotePos(int index)
{
    return field(GetNote(index), &lm::PageNote::position, -1);
}

QString CLMExternal::GetNoteName(int index)
{
    return field(GetNote(index), &lm::PageNote::name);
}

QString CLMExternal::GetNoteText(int index)
{
    return field(GetNote(index), &lm::PageNote::html);
}

QString CLMExternal::GetNoteDatetime(int index)
{
    const lm::PageNote* note = GetNote(index);
    return note ? dateText(note->created, "ddd") : QString();
}

QString CLMExternal::GetNoteAnchor(int index)
{
    return QString::fromStdString(field(GetNote(index), &lm::PageNote::anchor));
}

bool CLMExternal::AddNote(const QString& html)
{
    return m_view.CreateNote(html);
}

bool CLMExternal::UpdateNoteText(int index, const QString& html)
{
    const lm::PageNote* note = GetNote(index);
    // Only the view gets the new text; m_notes keeps the old one until the notes are fetched
    // again.
    return note && m_view.UpdateNote(note->id, html);
}

bool CLMExternal::RemoveNote(int index)
{
    const lm::PageNote* note = GetNote(index);
    return note && m_view.DeleteNote(note->id);
}

void CLMExternal::FireEditNote(int index)
{
    if (const lm::PageNote* note = GetNote(index))
        m_view.EditNote(note->id);
    // Told even when there is no note with this index.
    emit ledElsewhere();
}

/// The note itself has been stored before.
void CLMExternal::FireSaveEditor(const QString& /*html*/) {}

void CLMExternal::FireToggleCommentBar(const QString& show)
{
    m_view.SetCommentBarVisible(isTrue(show));
}

void CLMExternal::FireToggleEditor(const QString& show)
{
    m_view.ShowEditor(isTrue(show));
}

bool CLMExternal::CommentsEnabled()
{
    return m_view.CommentsEnabled();
}

bool CLMExternal::EnableInplaceEditor()
{
    return m_view.IsInplaceEditorEnabled();
}

QString CLMExternal::GetDefaultAnchor()
{
    return QString::fromStdString(m_view.GetDefaultAnchor());
}

QString CLMExternal::WordPronounceUrl(const QString& word)
{
    return word.isEmpty() ? QString() : QString::fromStdString(m_view.GetPronounceUrl(word.toStdString()));
}

QString CLMExternal::CleanCopy(const QString& html)
{
    return QString::fromStdString(m_view.CleanCopy(html.toStdString()));
}

QString CLMExternal::FitLetters(const QString& copied, const QString& note) const
{
    // The copied text is fitted to the letter size that the note begins with.
    return QString::fromStdString(lm::fitLetters(copied.toStdString(), lm::begunSize(note.toStdString())));
}

int CLMExternal::GetBegunSize(const QString& note) const
{
    return lm::begunSize(note.toStdString());
}

/// The page knows its bookmarks by their index, everybody else by their id.
bool CLMExternal::SetHitInfo(const QJsonObject& hit)
{
    QJsonObject known = hit;
    // A hit without a bookmark, or with an unknown index, gets the id -1, so listeners always find
    // the field.
    known["bookmark"] = field(GetMark(hit["bookmark"].toInt(-1)), &lm::PageMark::id, -1);
    emit hitChanged(known);
    return true;
}

void CLMExternal::HoverLink(const QString& address)
{
    emit linkHovered(address);
}

void CLMExternal::OpenLink(const QString& address)
{
    // Listeners get the address first, and only then hear that the reader is led elsewhere.
    emit linkClicked(address);
    emit ledElsewhere();
}

void CLMExternal::EditorStarted()
{
    emit editorStarted();
}

void CLMExternal::SetEditorState(const QJsonObject& state)
{
    emit editorStateChanged(state);
}

/// Told at once: the window may close before the next event.
bool CLMExternal::TouchEditorText()
{
    emit editorTextTouched();
    return true;
}

int CLMExternal::AddEditorPicture(const QString& source)
{
    // Views without a text to write have no such function, and the page gets 0.
    return m_view.m_addEditorPicture ? m_view.m_addEditorPicture(source) : 0;
}

QString CLMExternal::ReadPicture(const QString& address) const
{
    // Only the reader's own texts take any, and not those of books.
    return m_view.m_addEditorPicture ? lm::readPicture(address) : QString();
}

QString CLMExternal::ReadCopiedPicture() const
{
    const QMimeData* const copied = QGuiApplication::clipboard()->mimeData();
    // Text alone gives nothing here. A picture alone, or one that comes along with HTML, is read.
    if (!copied || !m_view.m_addEditorPicture || (!copied->hasHtml() && copied->hasText())) // the engine pastes that
        return {};
    return lm::readPicture(*copied);
}

bool CLMExternal::TellEditorText(const QJsonArray& change)
{
    if (m_view.m_changeEditor)
        m_view.m_changeEditor(change);
    // The result makes Call() run this at once. As a void method it would be queued, and
    // AnswerEditor() could overtake an earlier change.
    return true;
}

QJsonArray CLMExternal::AnswerEditor(const QJsonArray& change, int knock)
{
    // The change is handed over before the next one is asked for, so the answer can already take
    // it into account.
    TellEditorText(change);
    return m_view.m_nextForEditor ? m_view.m_nextForEditor(knock) : QJsonArray();
}

QJsonValue CLMExternal::LinkReferenceAtCaret(const QString& textBeforeCaret)
{
    const auto found = m_view.m_findReference ? m_view.m_findReference(textBeforeCaret) : std::nullopt;
    if (!found)
        return {};
    // The page gets positions in the text it sent: for "as in John 3:16 " the start is 6 and the
    // end 15. If nothing is found, or the view has no function for it, the answer above is null.
    return QJsonObject{{"start", found->start},
                       {"end", found->end},
                       {"url", QString::fromStdString(found->url)},
                       {"isVerse", found->isVerse}};
}
