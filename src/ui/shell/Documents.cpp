/*
 * Opens, activates and closes documents, and keeps them in two lists: m_documents in the order of
 * opening, and m_recent with the one used last in front. A path picks a kind, which creates the
 * document; it enters the lists only once it could be opened. Closing takes it out of both before
 * the signals go out, and if it was active, the reader returns to the front of m_recent. What is
 * registered for syncing must be unregistered before it ends.
 */
#include "shell/Documents.h"

#include <QAccessible>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace lm;

namespace
{

/// What stands behind the last "/" or "\".
QString lastPart(const QString& path)
{
    return path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

bool isFileName(const QString& name)
{
    return !name.endsWith(".lanternist", Qt::CaseInsensitive);
}

/// Equal for paths that lead to the same document.
QString identity(const QString& path)
{
    const QString name = lastPart(path);
    // File paths are cleaned but keep their letters, so "a/../b" equals "b" while "B" does not.
    return isFileName(name) ? QDir::cleanPath(path) : name.toLower();
}

} // namespace

bool DocumentKind::hasFile() const
{
    return isFileName(name);
}

Documents::Documents(CLMSyncObject& syncObject)
    : m_syncObject(syncObject)
{
}

Documents::~Documents()
{
    // The documents themselves are children and end after this body; their widgets go first, while
    // they are still whole.
    for (CLMDocBase* document : m_documents) {
        m_syncObject.Unregister(document);
        delete document->GetMainView();
    }
}

CLMDocBase* Documents::open(const QString& path, QString* reason)
{
    QString problem;
    if (!reason)
        reason = &problem;
    const DocumentKind* const kind = kindOf(path, reason);
    if (!kind)
        return nullptr;
    if (CLMDocBase* const open = kind->severalWindows ? nullptr : findOpen(path)) {
        activate(open);
        return open;
    }

    std::unique_ptr<CLMDocBase> document = kind->create();
    document->m_kind = kind->type;
    document->m_path = path;
    document->m_icon = kind->icon;
    document->SetTitle(kind->title);
    m_syncObject.Register(document.get());
    try {
        document->OnOpenDocument(path);
    } catch (const std::exception& error) {
        m_syncObject.Unregister(document.get());
        delete document->GetMainView();
        *reason = QString::fromUtf8(error.what());
        return nullptr;
    }
    // Ends with this object if nothing else ends it.
    document->setParent(this);
    m_documents.push_back(document.get());
    emit opened(document.get());
    activate(document.get());
    return document.release();
}

const DocumentKind* Documents::kindOf(const QString& path, QString* reason) const
{
    const QString name = lastPart(path);
    const bool isFile = isFileName(name);
    if (isFile && !QFileInfo::exists(path)) {
        *reason = tr("There is no file \"%1\". Is its disc or drive there?").arg(path);
        return nullptr;
    }
    const DocumentKind* best = nullptr;
    for (const DocumentKind& kind : m_kinds) {
        const bool claims = isFile ? kind.hasFile() && name.endsWith(kind.name, Qt::CaseInsensitive)
                                   : !name.compare(kind.name, Qt::CaseInsensitive);
        // The longest ending wins: of two kinds named ".xml" and ".notes.xml", both claim
        // "a.notes.xml", and the second gets it. At equal length, the first in the table stays.
        if (claims && (!best || kind.name.size() > best->name.size()))
            best = &kind;
    }
    if (!best)
        *reason = tr("No window can show \"%1\".").arg(path);
    return best;
}

CLMDocBase* Documents::findOpen(const QString& path) const
{
    const auto found = std::ranges::find(m_documents, identity(path),
                                         [](const CLMDocBase* document) { return identity(document->GetPathName()); });
    return found == m_documents.end() ? nullptr : *found;
}

bool Documents::close(CLMDocBase* document)
{
    if (!document->CanClose())
        return false;
    end(document);
    return true;
}

void Documents::end(CLMDocBase* document)
{
    m_syncObject.Unregister(document);
    std::erase(m_documents, document);
    std::erase(m_recent, document);
    const bool wasActive = document == m_active;
    if (wasActive) {
        m_active = nullptr;
        emit activated(nullptr);
    }
    // Noted before the signal, whose listeners may activate or end others. That is why it is
    // looked up among the open ones below before it is used.
    CLMDocBase* const before = m_recent.empty() ? nullptr : m_recent.front();
    emit closed(document);
    // The tab beside it may have come forward. The reader goes back to where he was, be it a window of its own.
    CLMDocBase* next = m_active;
    if (std::ranges::find(m_documents, before) != m_documents.end())
        next = before;
    else if (!next && !m_documents.empty())
        next = m_documents.back();
    // If another document was active, closing this one moves the reader nowhere.
    if (wasActive && next != m_active)
        activate(next);
    // The command that closes it may come from its own window.
    document->GetMainView()->deleteLater();
    document->deleteLater();
}

bool Documents::allAgree(const std::function<bool(CLMDocBase&)>& ask) const
{
    // By index, and with the size read anew each time: a question to the user may change the list
    // meanwhile, and iterators would break.
    for (std::size_t i = 0; i < m_documents.size(); ++i)
        if (!ask(*m_documents[i]))
            return false;
    return true;
}

bool Documents::closeAll()
{
    // All are asked before the first one ends, so a single refusal leaves everything open.
    if (!allAgree(&CLMDocBase::CanClose))
        return false;
    missing.clear();
    while (!m_documents.empty())
        end(m_documents.back());
    return true;
}

void Documents::activate(CLMDocBase* document)
{
    m_active = document;
    if (document) {
        std::erase(m_recent, document);
        m_recent.insert(m_recent.begin(), document);
    }
    emit activated(document);
}

void Documents::passTo(CLMDocBase* document)
{
    const int moment = QAccessible::isActive() ? 4000 : 1000; // in milliseconds: who only hears waits for each name
    // Passing quickly through several documents counts as one step. From A B C, passing to B gives
    // B A C. If C follows in time, B first goes back to its place, and then C comes to the front:
    // C A B, so the way back from C leads to A.
    if (m_sincePassed.isValid() && !m_sincePassed.hasExpired(moment) && !m_recent.empty()) {
        // Documents may have been closed since, so the place is held within the list.
        const auto place = m_recent.begin() + std::min(m_placePassed, std::ssize(m_recent) - 1);
        std::rotate(m_recent.begin(), m_recent.begin() + 1, place + 1);
    }
    m_placePassed = std::ranges::find(m_recent, document) - m_recent.begin();
    m_sincePassed.start();
    activate(document);
}
