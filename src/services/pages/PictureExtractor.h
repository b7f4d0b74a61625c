#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"

#include <QSize>

#include <memory>

class CLMBookCache;
class CLMMediaLocation;
class QTemporaryFile;
namespace LMLibrary
{
class CLibrary;
}

/// Makes a picture of a book one that any program can show: a JPEG file, which stays as long as the extractor.
class CLM9PictureExtractor
{
public:
    CLM9PictureExtractor();
    ~CLM9PictureExtractor();

    /// A picture beside the file of a book, or a "file://" name with a folder of its own. The ending of its name
    /// doesn't count. False when there is no such picture or it can't be read.
    bool SetPicture(const QString& name, const QString& bookFile);

    /// The picture in the middle of a table as large as these percentages say; a text when there is none.
    QString GetPictureHtml(int width, int height) const;
    QString GetPicturePage(int width, int height) const;
    /// Empty when there is no picture.
    QString GetImagePath() const;
    QSize GetSize() const { return m_size; }

private:
    QString m_name;
    QSize m_size;
    std::unique_ptr<QTemporaryFile> m_jpeg;
};

/// The first picture or map that a section of the book links to; null when it has none.
std::shared_ptr<CLMMediaLocation> FindPictureOfSection(CLMBookCache& books, lm::BookId book, std::int32_t section);
/// The same for the section about a verse.
std::shared_ptr<CLMMediaLocation> FindPictureOfVerse(CLMBookCache& books, lm::BookId book, const BCV& verse);

/// Sets the picture that the book's page for a verse links to, or for a place that the verse names. False when it has
/// none, or none that can be read.
bool ExtractPicturePage(CLM9PictureExtractor& extractor, LMLibrary::CLibrary& library, CLMBookCache& books,
                        lm::BookId book, const BCV& verse);
