#pragma once

#include "views/PageDocument.h"

#include <QFileSystemWatcher>

namespace lm
{
class OnlineWindow;
}

/// A window with a page of the web. It goes where its reader goes, whatever is read in the others.
class CLMSimpleOnlineDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    CLMSimpleOnlineDoc();

    void SetBookRecord(const LMLibrary::BookPtr& record) override;
    void ShowLocation(const CLMLocationPtr& location) override;
    void OnSync(const CLMLocationPtr&, bool) override {}
    /// Comes back to the page after a restart.
    void Sync(const std::string& url, bool force) override;
    std::string GetURL() const override;
    /// The preferences are about other pages. The reader loads this one anew with the key for it.
    void Refresh() override {}
    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

protected:
    lm::OnlineWindow& GetWindow() const { return *m_window; }
    void ShowAddress(const std::string& url);

private:
    explicit CLMSimpleOnlineDoc(lm::OnlineWindow* window);

    lm::OnlineWindow* m_window;
};

/// A PDF file of the disk or the web, which the browser's own viewer shows. Back and forward turn its pages. What is
/// printed over the file comes into sight.
class CLMPdfDoc : public CLMSimpleOnlineDoc
{
    Q_OBJECT

public:
    CLMPdfDoc();

    void OnOpenDocument(const QString& path) override;
    void SetBookRecord(const LMLibrary::BookPtr& record) override;
    /// Of a book, the library knows where its file lies now.
    void Sync(const std::string& url, bool force) override;

private:
    void ShowFile(const QString& path);
    void Print();

    QFileSystemWatcher m_file;
};

/// A Bible on the web. The place of each verse that the other windows show is put into its address.
class CLMBibleOnlineDoc : public CLMSimpleOnlineDoc
{
    Q_OBJECT

public:
    void SetBookRecord(const LMLibrary::BookPtr& record) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;
    bool IsAt(const CLMLocation& location) const override;

private:
    /// Empty for what is no verse.
    std::string GetAddressOf(const CLMLocation& location) const;

    QString m_urlPattern; ///< with "%1%" for the place
    std::string m_asked;  ///< the page itself may call its address otherwise
};
