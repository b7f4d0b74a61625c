#pragma once

#include "books/Book.h"

#include <QWidget>

class CLMBookCache;
class CLMBookLocation;
class CLMTOCTree;
class QVBoxLayout;
namespace LM
{
class CLMGlobalObjects;
}

namespace lm
{

/// A pane with the contents of one book. What the reader chooses there, all windows go to.
class ContentsPane : public QWidget
{
    Q_OBJECT

protected:
    /// Its book is what `find` answers, whenever the library or the default books change.
    ContentsPane(LM::CLMGlobalObjects& services, CLMBookPtr (CLMBookCache::*find)(), CLMTOCTree* tree, QWidget* parent);

    const CLMBookPtr& book() const { return m_book; }
    CLMTOCTree* tree() const { return m_tree; }
    void addBar(QWidget* bar);
    /// Also without a book. Called again for each other one.
    virtual void ShowBook() = 0;
    void FindBook();

private:
    void OnTreeSelChanged(std::int32_t section);
    bool IsReaderElsewhere() const;
    void Show(const std::shared_ptr<CLMBookLocation>& place);

    LM::CLMGlobalObjects& m_services;
    CLMBookPtr (CLMBookCache::*const m_find)();
    CLMBookPtr m_book;
    CLMTOCTree* m_tree;
    QVBoxLayout* m_layout;
};

} // namespace lm
