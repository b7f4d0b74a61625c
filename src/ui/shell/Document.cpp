/*
 * Holds what open documents have in common and owns the widget that shows each. A new title goes
 * to the widget first and then out as a signal, and what the document knows of itself is copied
 * into an entry from which it can come back after a restart.
 */
#include "shell/Document.h"

#include "shell/CommandIds.h"

CLMDocBase::CLMDocBase(QWidget* view)
    : m_view(view)
{
}

CLMDocBase::~CLMDocBase()
{
    // The widget may be gone already; the QPointer is null then, and deleting null does nothing.
    delete m_view;
}

void CLMDocBase::SetTitle(const QString& title)
{
    if (title == m_title)
        return;
    m_title = title;
    m_view->setWindowTitle(title); // what stands in it is called so
    emit titleChanged();
}

void CLMDocBase::SetBookRecord(const LMLibrary::BookPtr& record)
{
    if (record && !GetBookId()) // books know it themselves, also those that have become another edition
        SetBookId(record->BOOKID);
}

std::optional<CLMStudyViewEntry> CLMDocBase::CreateStudyViewEntry() const
{
    CLMStudyViewEntry entry;
    entry.m_strFileName = m_path.toStdString();
    entry.m_strURL = GetURL();
    entry.m_strDesc = m_title.toStdString();
    entry.m_eDocType = m_kind;
    entry.m_lBookId = GetBookId().value_or(lm::BookId());
    return entry;
}

void CLMDocBase::AddSyncCommand()
{
    AddCommand(lm::toggleSyncCommand, {.run = [this] { SetSyncEnabled(!IsSyncEnabled()); },
                                       .isEnabled = [] { return GetGlobalSyncMode() == SyncMode::individual; },
                                       .isChecked = [this] { return Follows(false); }});
}
