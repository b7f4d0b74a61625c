#pragma once

#include "library/Library.h"
#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <QObject>

class CLMDocBase;
class CLMSearchParams;
class ILMStatusBar;

/// How windows that don't know each other tell and ask each other about the library.
namespace LMUI
{

class CEventsManager : public QObject
{
    Q_OBJECT

public:
    /// The main window's status bar, for long work that shows how far it is; null without a main window.
    ILMStatusBar* GetProgressHost() const { return m_progressHost; }
    void SetProgressHost(ILMStatusBar* host) { m_progressHost = host; }

    /// From now on libraryChanged() tells of the catalogue's changes.
    void Follow(LMLibrary::CLibrary& library);

signals:
    void bookAdded(lm::BookId book);
    /// A window has opened it, or a new printing of it.
    void bookShown(lm::BookId book);
    /// The reader has read on to it in that window, or only clicked there. Others that he sees stay where they are.
    void verseRead(const BCV& verse, const CLMDocBase* window, bool isClicked);
    /// Whatever it was, and whoever did it: the catalogue itself tells, once for many changes in a row. Other default
    /// books count as a change.
    void libraryChanged();

private:
    ILMStatusBar* m_progressHost = nullptr;
};

/// Answered by the library pane.
class CUILibraryProvider
{
public:
    virtual ~CUILibraryProvider() = default;
    virtual LMLibrary::FolderPtr GetSelectedFolder() const = 0;
};

/// Answered by the room that shows search results.
class CUISearchDocumentProvider
{
public:
    virtual ~CUISearchDocumentProvider() = default;
    /// Opens a window that takes the hits as they come. `within`: keep only what that run found.
    virtual CLMDocBase* RunSearch(const CLMSearchParams& request, lm::RunKey within = {}) = 0;
    /// Lets the user go on from these words in the form for searches.
    virtual void AskForSearch(const QString& words) = 0;
};

/// Asks whoever can answer; null when nobody does. A provider leaves before it ends.
class CUIQuery
{
public:
    void RegisterProvider(CUILibraryProvider* provider) { m_library = provider; }
    void RegisterProvider(CUISearchDocumentProvider* provider) { m_searchDocument = provider; }
    void UnregisterProvider(const CUILibraryProvider* provider);
    void UnregisterProvider(const CUISearchDocumentProvider* provider);

    LMLibrary::FolderPtr GetSelectedFolder() const;
    CLMDocBase* RunSearch(const CLMSearchParams& request, lm::RunKey within = {}) const;
    void AskForSearch(const QString& words) const;

private:
    CUILibraryProvider* m_library = nullptr;
    CUISearchDocumentProvider* m_searchDocument = nullptr;
};

} // namespace LMUI
