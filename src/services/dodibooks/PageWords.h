#pragma once

#include "markupconv/RichPage.h"

#include <map>

namespace lm
{

struct PageWord {
    QString text;
    bool isRed = false; ///< as the words of Jesus are
};

/// The words of a page by the sections it shows, cut and counted as the book's index and the marks on pages count them:
/// without hidden text, verse numbers and Strong's numbers. Sections go by their anchors. Whether Hebrew words that a
/// maqaf joins are one word is up to the index.
std::map<int, std::vector<PageWord>> wordsOfPage(const RichPage& page, bool joinsHebrew);

} // namespace lm
