#pragma once

#include "libraryui/downloads/DownloadDialog.h"
#include "libraryui/downloads/DownloadLibrary.h"

#include <set>

class QModelIndex;
class QStandardItemModel;
class QTextBrowser;
namespace LM
{
class CLMGlobalObjects;
}
namespace lm
{
class ReportTable;
class Tree;
} // namespace lm

/// The books that can be downloaded, by their types. Those that the reader ticks are fetched and installed.
class CLMBookManagerDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    CLMBookManagerDialog(QWidget* parent, LM::CLMGlobalObjects& services);

    /// To be called before the window is shown. Without a list the user is told, and the answer is false.
    bool ReloadBookList();
    /// Fetches the list anew. The old one stays unless the new one can be read.
    void OnUpdateBookList();
    void DownloadAndInstall();

    void accept() override { DownloadAndInstall(); }
    void done(int result) override;

private:
    void MakePanes();
    void FillBookList();
    void ShowDescription(const QModelIndex& row);
    void CheckAll(bool checked);
    void ShowListMenu(const QPoint& position);
    QStringList InstallAll(const std::vector<CLMDownloadResult>& results, const std::vector<int>& books);
    QString Install(const QString& package) const;

    LM::CLMGlobalObjects& m_services;
    CLMDownloadLibrary m_library;
    std::set<int> m_checked; ///< indexes of books, of all types
    lm::Tree* m_types;
    lm::ReportTable* m_books;
    QStandardItemModel* m_rows;
    QTextBrowser* m_description;
    QPushButton* m_downloadButton;
    bool m_isFilling = false;
};
