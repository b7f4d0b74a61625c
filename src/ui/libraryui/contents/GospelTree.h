#pragma once

#include "kit/Tree.h"
#include "locations/GospelLocation.h"

#include <optional>

class CLMBookMap;
class CLMGospelList;

/// The events of the gospels in their order, each with the passages that tell it.
class CLMGospelTree : public lm::Tree
{
    Q_OBJECT

public:
    CLMGospelTree(const CLMGospelList& gospels, const CLMBookMap& map, QWidget* parent = nullptr);

    /// Tells nobody.
    void SelectLocation(const CLMGospelPair& place);
    /// Nothing before the first choice.
    std::optional<CLMGospelPair> GetSelectedPair() const;

signals:
    /// By the reader, or by a move through the tree.
    void chosen(CLMGospelPair place);

private:
    QTreeWidgetItem* Find(const CLMGospelPair& place) const;
};
