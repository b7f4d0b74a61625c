#include "userdata/NotesManager.h"

#include <QFile>
#include <QRegularExpression>

#include <algorithm>

namespace lmnotes
{

namespace
{

/// Whether the reader has taken away all that he wrote.
bool isBlank(const std::string& html)
{
    const QString text = QString::fromStdString(html);
    static const QRegularExpression tags("<(?!img|hr)[^>]*>|&nbsp;|\\s", QRegularExpression::CaseInsensitiveOption);
    return QString(text).remove(tags).isEmpty();
}

std::string textOf(const std::optional<CLMNote>& note)
{
    return note ? note->GetText() : std::string();
}

struct Change {
    qsizetype start, end; ///< of the letters that are no longer there
    QString text;
};

Change findChange(const QString& before, const QString& now)
{
    const auto start = std::ranges::mismatch(before, now).in1 - before.begin();
    const qsizetype most = std::min(before.size(), now.size()) - start;
    qsizetype same = 0;
    while (same < most && before[before.size() - same - 1] == now[now.size() - same - 1])
        ++same;
    return {start, before.size() - same, now.mid(start, now.size() - same - start)};
}

/// What two have made of one text, each without knowing of the other. Where they wrote at one place, both stays.
std::string join(const std::string& known, const std::string& theirs, const std::string& mine)
{
    if (known.empty() || known == theirs || mine == theirs)
        return mine;
    if (known == mine)
        return theirs;
    const QString text = QString::fromStdString(known);
    Change first = findChange(text, QString::fromStdString(theirs));
    Change second = findChange(text, QString::fromStdString(mine));
    if (second.start < first.start)
        std::swap(first, second);
    const QString between = text.mid(first.end, std::max<qsizetype>(0, second.start - first.end));
    return (text.left(first.start) + first.text + between + second.text + text.mid(std::max(first.end, second.end)))
        .toStdString();
}

bool write(CLMAnnotationStore& store, const CLMNote& written, const std::string& known, bool isWriting)
{
    std::optional<CLMNote> note =
        written.GetId() ? store.GetNote(written.GetId()) : store.GetSectionNotesAt(written.GetLocation());
    const std::string text = note ? join(known, note->GetText(), written.GetText()) : written.GetText();
    if (isBlank(text) && !(note && isWriting))
        return !note || store.DeleteNote(*note);
    if (!note)
        note = CLMNote(written.GetLocation());
    note->SetText(text);
    return store.UpdateNote(*note);
}

} // namespace

CNotesManager::CNotesManager(CLMAnnotationStore& store)
    : m_store(store)
{
    m_writer.setMaxThreadCount(1);
    const auto showNote = [this](const CLMNote& note) { show(note.GetLocation(), note.GetText()); };
    connect(&store, &CLMAnnotationStore::noteAdded, this, showNote);
    connect(&store, &CLMAnnotationStore::noteChanged, this, showNote);
    connect(&store, &CLMAnnotationStore::noteDeleted, this,
            [this](const CLMNote& note) { RefreshListenersAt(note.GetLocation()); });
    connect(&store, &CLMAnnotationStore::opened, this, [this] {
        for (CNoteEditor* const editor : std::vector(m_editors))
            if (const std::shared_ptr<CLMBookLocation> section = editor->GetLocation())
                editor->ShowNote(textOf(m_store.GetSectionNotesAt(*section)));
    });
}

void CNotesManager::Register(CNoteEditor* editor)
{
    m_editors.push_back(editor);
}

void CNotesManager::Unregister(CNoteEditor* editor)
{
    std::erase(m_editors, editor);
}

bool CNotesManager::SaveNoteText(const CLMNote& note, const CNoteEditor* sender, const std::string& known)
{
    m_writer.waitForDone();
    m_sender = sender;
    const bool isStored = store(m_store, note, known, false);
    m_sender = nullptr;
    showProblem(isStored ? QString() : m_store.GetProblem(), sender);
    return isStored;
}

bool CNotesManager::store(CLMAnnotationStore& store, const CLMNote& note, const std::string& known, bool isWriting)
{
    const auto place = std::tuple(std::int32_t(note.GetBookId()), note.GetSectionKey(), note.GetId());
    // Whoever goes on writing takes for stored what isn't, if the last time failed.
    const std::string& before = m_unstored.emplace(place, known).first->second;
    const bool isStored = store.IsOpen() && write(store, note, before, isWriting);
    if (isStored)
        m_unstored.erase(place);
    return isStored;
}

bool CNotesManager::showProblem(const QString& problem, const CNoteEditor* writer) const
{
    const auto editor = std::ranges::find(m_editors, writer);
    if (editor != m_editors.end())
        (*editor)->ShowProblem(problem);
    return editor != m_editors.end();
}

void CNotesManager::KeepNoteText(const CLMNote& note, const CNoteEditor* sender, const std::string& known)
{
    m_writer.start([this, path = m_store.GetPath(), note, known, sender] {
        QString problem;
        if (QFile::exists(path)) {
            // With a connection of its own, so that nobody who reads notes waits either.
            CLMAnnotationStore own;
            for (const Signal signal :
                 {&CLMAnnotationStore::noteAdded, &CLMAnnotationStore::noteChanged, &CLMAnnotationStore::noteDeleted})
                connect(&own, signal, this, [=, this](const CLMNote& stored) { tell(signal, stored, sender); });
            own.Open(path);
            if (!store(own, note, known, true))
                problem = own.GetProblem();
        } else {
            // Opened now, a deleted file would begin anew with this note only. The connection that had it knows why.
            if (!m_isFailing)
                store(m_store, note, known, true);
            problem = m_store.GetProblem();
        }
        m_isFailing = !problem.isEmpty();
        QMetaObject::invokeMethod(this, [=, this] {
            if (!showProblem(problem, sender) && !problem.isEmpty())
                emit m_store.failed(problem);
        });
    });
}

/// By now the note may have been changed again.
void CNotesManager::tell(Signal signal, const CLMNote& note, const CNoteEditor* sender)
{
    const std::optional<CLMNote> current = m_store.GetNote(note.GetId());
    if (current.has_value() == (signal == &CLMAnnotationStore::noteDeleted))
        return;
    m_sender = sender;
    emit(m_store.*signal)(current.value_or(note));
    m_sender = nullptr;
}

void CNotesManager::RefreshListenersAt(const CLMBookLocation& section)
{
    show(section, textOf(m_store.GetSectionNotesAt(section)));
}

void CNotesManager::show(const CLMBookLocation& section, const std::string& html)
{
    // A copy: an editor may come or go while others are told.
    for (CNoteEditor* editor : std::vector(m_editors)) {
        const bool isThere = std::ranges::find(m_editors, editor) != m_editors.end();
        if (!isThere || editor == m_sender)
            continue;
        const std::shared_ptr<CLMBookLocation> location = editor->GetLocation();
        if (location && location->GetBookId() == section.GetBookId() && location->GetSection() == section.GetSection())
            editor->ShowNote(html);
    }
}

} // namespace lmnotes
