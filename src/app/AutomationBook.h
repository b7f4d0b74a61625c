#pragma once

#include "app/RemoteObject.h"
#include "locations/BibleReference.h"
#include "locations/Ids.h"

class CLMBook;

/// Passages of one book as HTML, as the user's preferences for other programs say.
class CLM12Book : public lm::RemoteObject
{
public:
    /// 0 is the default Bible at the time of each call.
    explicit CLM12Book(lm::BookId book);
};

/// Whether a text names a passage, and which, in the default Bible.
class CLM12RefRecognizer : public lm::RemoteObject
{
public:
    CLM12RefRecognizer();
};

namespace lm
{

/// 0 is the default Bible. Throws RemoteError when the book can't be opened.
std::shared_ptr<CLMBook> requireBook(BookId book);
/// The first passage that the text names, as the default Bible counts it. Both throw RemoteError when there is none.
BCVRange readPassage(const QString& text);
/// Book, chapter and verse, from that argument on, as the translation counts them; without one, the default Bible.
BCV requireVerse(const RemoteCall& call, int first, std::string translation = {});

/// A text out of a book as another program gets it, with what the user wants along: colours and fonts, where it comes
/// from, and his notes on the sections.
QString makeAnswer(const std::string& text, const CLMBook& book, const QString& place, std::int32_t first,
                   std::int32_t last);

} // namespace lm
