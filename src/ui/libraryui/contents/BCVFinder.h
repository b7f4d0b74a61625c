#pragma once

#include "kit/VistaDialog.h"
#include "locations/BibleReference.h"

#include <vector>

class CLMBookMap;
class QLabel;
class QTabWidget;
namespace lm
{
class NumberList;
}

/// Picks a verse in three clicks: book, chapter, verse. Or its place is typed, as in the find box. All windows that
/// follow then go there.
class CLMBCVFinder : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// Books and verses are those of the translation. Begins at that place, or else where the reader is.
    CLMBCVFinder(QWidget* parent, const CLMBookMap& map, const std::string& translation, const BCV& place = {});

    /// Cleared by callers that only want the choice.
    bool m_bNavigateOnFinish = true;
    const BCV& GetSelection() const { return m_selection; }

    void accept() override;

private:
    lm::NumberList* addPage(const QString& title, lm::NumberList* list);
    void FillBooks();
    void FillChapters();
    void FillVerses();
    void OnBookChosen(std::uint32_t book);
    void OnChapterChosen(std::uint32_t chapter);
    void OnVerseChosen(std::uint32_t verse);
    void PointAt(const BCV& verse);
    bool ReadPlace(const QString& typed);
    void OpenSelection() const;

    const CLMBookMap& m_map;
    BCV m_selection;
    BCV m_pointed;             ///< as the caption says; Go leads there
    bool m_isTyped = false;    ///< as a whole place
    std::vector<BCV> m_verses; ///< of the book
    QLabel* m_caption;
    QTabWidget* m_pages;
    lm::NumberList* m_books;
    lm::NumberList* m_chapters;
    lm::NumberList* m_verseList;
};
