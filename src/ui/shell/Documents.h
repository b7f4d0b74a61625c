#pragma once

#include "shell/Document.h"

#include <QElapsedTimer>

namespace lm
{

/// A kind of document. The room that has it enters it when the program starts:
///
///     window.documents().add({.type = dtBookmarks,
///                             .name = "bookmarks.lanternist",
///                             .title = tr("Bookmarks and Highlights"),
///                             .create = [&notes] { return std::make_unique<CLMBookmarksDoc>(notes); }});
struct DocumentKind {
    _DocType type = dtNone;
    /// "NAME.lanternist" for a window that has no file; the ending of the files that it opens, such as ".pdf"; empty
    /// for all files that no other kind claims.
    QString name = {};
    QString title = {}; ///< until the document gives itself another
    QIcon icon = {};
    bool severalWindows = false; ///< else opening the same path again goes to the open window
    std::function<std::unique_ptr<CLMDocBase>()> create = {};
    QString fileFilter = {}; ///< for the dialog that opens files, such as "PDF files (*.pdf)"

    bool hasFile() const;
};

/// The kinds of document there are, and the documents that are open.
class Documents : public QObject
{
    Q_OBJECT

public:
    explicit Documents(CLMSyncObject& syncObject);
    ~Documents() override;

    void add(DocumentKind kind) { m_kinds.push_back(std::move(kind)); }
    const std::vector<DocumentKind>& kinds() const { return m_kinds; }

    /// Opens a file, a folder that is a book, or a name such as "bookmarks.lanternist", and makes it the active
    /// document. Null when that fails; `reason` then takes a sentence for the user.
    CLMDocBase* open(const QString& path, QString* reason = nullptr);
    /// False when the user keeps it open.
    bool close(CLMDocBase* document);
    /// All or none.
    bool closeAll();
    /// Asks one after the other until one says no. While a question is on the screen others may open, which are asked,
    /// too.
    bool allAgree(const std::function<bool(CLMDocBase&)>& ask) const;

    /// Windows whose file is missing or damaged today. Study views keep them until it is back, or the user closes all.
    std::vector<CLMStudyViewEntry> missing;

    /// In the order in which they were opened.
    const std::vector<CLMDocBase*>& all() const { return m_documents; }
    /// The one that the user worked with last; null when none is open.
    CLMDocBase* active() const { return m_active; }
    /// From that one back to the one with which he worked longest ago.
    const std::vector<CLMDocBase*>& recent() const { return m_recent; }
    /// With what has come to sight since then, as a tab behind one that was moved, he hasn't worked.
    void recall(std::vector<CLMDocBase*> recent) { m_recent = std::move(recent); }
    /// Also brings it to sight: the active one may lie behind others.
    void activate(CLMDocBase* document);
    /// The same for keys that lead from one to the next: with those that he only passes he hasn't worked.
    void passTo(CLMDocBase* document);

    template <class Document>
    Document* find() const
    {
        for (CLMDocBase* document : m_documents)
            if (auto* found = dynamic_cast<Document*>(document))
                return found;
        return nullptr;
    }

signals:
    /// Its widget has no place yet.
    void opened(CLMDocBase* document);
    /// Null when the last one has closed.
    void activated(CLMDocBase* document);
    /// It still answers, but is no longer among the open ones.
    void closed(CLMDocBase* document);

private:
    const DocumentKind* kindOf(const QString& path, QString* reason) const;
    CLMDocBase* findOpen(const QString& path) const;
    void end(CLMDocBase* document);

    CLMSyncObject& m_syncObject;
    std::vector<DocumentKind> m_kinds;
    std::vector<CLMDocBase*> m_documents;
    std::vector<CLMDocBase*> m_recent;
    std::ptrdiff_t m_placePassed = 0; ///< among the recent ones, of the last that he has passed
    QElapsedTimer m_sincePassed;
    CLMDocBase* m_active = nullptr;
};

} // namespace lm
