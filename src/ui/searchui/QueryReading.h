#pragma once

#include "locations/BibleReference.h"
#include "words/SearchParams.h"

#include <QLabel>

namespace LMLibrary
{
class CLibrary;
}

class CLMBook;
class CLMBookCache;

namespace lm
{

/// The first Latin word of a Greek query that can't be a tag; empty when all can.
QString findForeignWord(const CLMSearchExpression& expression);
/// The word of the Greek New Testament that sounds like this in Latin letters; empty when none does.
QString findGreekWord(const QString& latin, LMLibrary::CLibrary& library, CLMBookCache& books);

/// The passage that was typed where words are searched for; an empty one for anything else.
BCVRange readPassage(const CLMSearchParams& request, CLMBookCache& books);
/// How to go there; empty for anything else.
QString advisePassage(const CLMSearchParams& request, CLMBookCache& books);
/// In a book of his own the reader remembers what he has called an item, and may not have written that in it: the first
/// section whose title has the words; 0 for none.
std::int32_t findTitled(const CLMSearchParams& request, const CLMBook& own);
/// How to go there.
QString adviseTitle(const QString& title);
/// What to do about a search that found nothing.
QString adviseAfter(const CLMSearchParams& request, LMLibrary::CLibrary& library, CLMBookCache& books);

/// How a search reads its request, so that nobody has to guess why it finds what it finds: "(faith OR hope) NOT love;
/// in the New Testament". Empty while the request has an error. A prepared one is expected.
QString readOut(const CLMSearchParams& request);

/// Without what is said of passages where no Bible was searched: in other books it doesn't count.
CLMSearchParams asSearched(CLMSearchParams request, LMLibrary::CLibrary& library);

/// How the name of a search goes on behind its query, such as " in annotations", so that searches for the same words
/// can be told apart. Empty for all of the reader's Bible, and for several books, when nothing else is unusual.
QString readOutPlace(const CLMSearchParams& request, LMLibrary::CLibrary& library);

/// Has room for one line of how a search is read; all of it stands in the tool tip. With setWordWrap() it takes as many
/// lines as it needs.
class ReadingLine : public QLabel
{
public:
    explicit ReadingLine(QWidget* parent = nullptr);
    void tell(const CLMSearchParams& request, const QString& advice = {});

    QSize sizeHint() const override { return {0, fontMetrics().lineSpacing()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void takeLines();
};

} // namespace lm
