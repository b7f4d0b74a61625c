#pragma once

#include "shell/StudyViewEntry.h"

#include <QPixmap>

#include <vector>

class CLMDocBase;

namespace lm
{
class MainWindow;
}

/// A workspace that the user can come back to: the open windows with their places, the docks around them, and a small
/// picture. Kept as two entries of the user archive.
class CLMStudyView
{
public:
    /// The one that is kept when the program ends.
    CLMStudyView();
    /// The name of the entry, and the one that the user gave.
    CLMStudyView(std::string entryName, std::string name);

    /// False when there is none that can be read.
    bool Load();
    /// True when all of it was stored.
    bool Save() const;

    /// All but the picture, which takes a moment: one of former windows doesn't stay.
    void Capture(const lm::MainWindow& window);
    void CaptureThumbnail(lm::MainWindow& window);
    /// Closes all documents and opens those of the study view; what can't be opened any more is left out, with a
    /// sentence for the user among the `problems`. False when the user keeps a document open, and then everything
    /// stays.
    bool Apply(lm::MainWindow& window, QStringList& problems) const;
    /// The last step of that: gives docks and groups of tabs their places and sizes, once more in a window that has
    /// another size by now.
    void Arrange(lm::MainWindow& window) const;

    /// Null when there is none.
    QPixmap GetThumbnail() const;

    std::string m_strEntryName;
    std::string m_name;
    std::vector<CLMStudyViewEntry> m_documents;
    bool m_horizsplit = true; ///< see CLMTabClientWnd::IsHorizSplit()
    std::vector<double> m_wspaceheights;
    std::vector<std::int32_t> m_fronttabs; ///< of each group, counted as the documents' places are
    std::int32_t m_activegroup = -1;
    std::string m_thumbnail; ///< a JPEG picture in Base64
    QByteArray m_layout;     ///< see lm::MainWindow::SaveDockingLayout()
    std::int32_t m_day = 0;  ///< on which it was captured, as a Julian one; 0 in older ones
    LM_RECORD(m_name, m_documents, m_thumbnail, m_horizsplit, m_wspaceheights, m_fronttabs, m_activegroup, m_day)

private:
    using Opened = std::pair<CLMDocBase*, CLMWorkspaceInfo>;
    void showFrontTabs(lm::MainWindow& window, const std::vector<Opened>& opened) const;
    void recallOrder(lm::MainWindow& window, const std::vector<Opened>& opened) const;

    std::string layoutEntryName() const { return m_strEntryName + ".layout"; }
};
