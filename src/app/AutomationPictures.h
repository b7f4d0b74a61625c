#pragma once

#include "app/RemoteObject.h"
#include "pages/PictureExtractor.h"

/// The picture and the map for a verse. It keeps the one asked for last.
class CLM12PictureBook : public lm::RemoteObject
{
public:
    CLM12PictureBook();

private:
    enum class Source { pictures, maps };
    const CLM9PictureExtractor& find(Source source, const lm::RemoteCall& call);

    lm::BookId m_book;
    BCV m_verse;
    std::unique_ptr<CLM9PictureExtractor> m_picture; ///< null when nothing is kept
};
