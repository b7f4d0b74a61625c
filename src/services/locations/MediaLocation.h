#pragma once

#include "locations/LocationKinds.h"
#include "locations/Remembered.h"

enum _EMediaType {
    emtImage = 0,
    emtSound = 1,
    emtVideo = 2,
    emtWorkbook = 3,
    emtMap = 4, ///< a picture with a map file beside it
    emtOther = 5,
};

/// A picture, map, sound, video clip or workbook that a book links to. GetPath() is what the link says: any letter
/// case, "/" or "\", relative to the book's folder.
class CLMMediaLocation : public CLMFileLocation
{
public:
    CLMMediaLocation(lm::BookId book, std::string path, std::string caption);

    lm::BookId GetBookId() const { return m_book; }
    /// For a workbook the number that its dialog takes.
    const std::string& GetCaption() const { return m_caption; }
    /// The folder of the book's file; empty without a known book, and then the path stands alone.
    QString GetFullPath() const;
    /// The file itself, which never lies outside the book's folder; empty when it isn't there.
    QString FindFile() const;
    _EMediaType GetMediaType() const;

private:
    std::optional<_EMediaType> WorkOutType() const;
    bool HasMap() const;

    lm::BookId m_book;
    std::string m_caption;
    lm::Remembered<QString> m_folder;
    lm::Remembered<_EMediaType> m_type;
};
