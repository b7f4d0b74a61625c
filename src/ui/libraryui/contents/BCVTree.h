#pragma once

#include "libraryui/contents/ContentsPane.h"

/// The default Bible as a tree of books, chapters and verses. Another default Bible shows in the next window.
class CLMBCVTree : public lm::ContentsPane
{
    Q_OBJECT

public:
    explicit CLMBCVTree(LM::CLMGlobalObjects& services, QWidget* parent = nullptr);

    enum class Level { books, chapters, verses };
    /// Opens the tree so far that all items of the level can be seen.
    void ExpandLevel(Level level);

private:
    void ShowBook() override;
    void hideFrontMatter();
};
