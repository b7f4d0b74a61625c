/*
 * Chooses the frame for a piece of book text from the kind of place and the category of the book,
 * and leaves the wrapping to framePage().
 */
#include "books/BookFrame.h"

#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"

CLMMemBufPtr lm::frameBookText(const QByteArray& text, const CLMLocation& location, const CLMBookInformation& book,
                               CLMPageRequest request)
{
    if (text.isEmpty())
        return nullptr;
    const bool isSimple = location.GetContent() && location.GetContent()->GetName() == CLMSimpleContent().GetName();
    const bool isPlain = isSimple || !dynamic_cast<const CLMBookLocation*>(&location);
    // Being plain is asked first, so a search hit in a Bible doesn't get the Bible's frame.
    const Frame frame = isPlain ? Frame::Plain : book.GetCategory() == ebcBibles ? Frame::Bible : Frame::Book;
    return framePage(text, frame, request.withHead, request.withTail);
}
