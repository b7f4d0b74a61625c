/*
 * Makes a book with a page for each drawing that a list names. The pictures are made on threads of
 * their own while the pages are put together in the order of the list, each waiting for its
 * picture. Sources that end in ".txt" are printed as maps; others are read as images.
 */
#include "starterlibrary/IllustrationsMaker.h"

#include "base/SafeFile.h"
#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/atlas/PrintedMap.h"

#include <QBuffer>
#include <QFileInfo>
#include <QtGui/QImageReader>

#include <future>

namespace lm
{

namespace
{

constexpr int pictureLink = 2;
constexpr int verseLink = 4;

const Run heading{.halfPoints = 32, .bold = true};
const Run small{.halfPoints = 18};
const Placement centred{.alignment = Placement::Centre, .before = 120, .after = 120};

struct Drawing {
    QString source;
    QString title;
    QList<QByteArray> passages; ///< such as "Gen.1.1"
};

/// "Josh.1-24" as the first verses of those chapters.
QList<QByteArray> chapters(const QByteArray& passage)
{
    // "Josh.1-24" has its dot at 4 and its dash at 6, so the first chapter is the "1" between them
    // and the last is 24. The result runs from "Josh.1.1" to "Josh.24.1". A passage without a dash
    // is returned as it is, and a range that runs backwards gives nothing.
    const qsizetype dot = passage.indexOf('.');
    const qsizetype dash = passage.indexOf('-');
    if (dash < 0)
        return {passage};
    QList<QByteArray> verses;
    const int last = passage.mid(dash + 1).toInt();
    for (int chapter = passage.mid(dot + 1, dash - dot - 1).toInt(); chapter <= last; ++chapter)
        verses += passage.left(dot + 1) + QByteArray::number(chapter) + ".1";
    return verses;
}

std::vector<Drawing> readDrawings(const QString& folder)
{
    std::vector<Drawing> drawings;
    for (const QByteArray& line : readFile(folder + "/passages.txt").split('\n')) {
        const QList<QByteArray> fields = line.split(';');
        // The fields are file, title and passages. A line with more or fewer is skipped, so a
        // title can't contain a semicolon.
        if (line.startsWith('#') || fields.size() != 3)
            continue;
        Drawing drawing{folder + u'/' + QString::fromUtf8(fields[0]), QString::fromUtf8(fields[1].trimmed()), {}};
        for (const QByteArray& passage : fields[2].trimmed().split(' '))
            drawing.passages += chapters(passage);
        drawings.push_back(std::move(drawing));
    }
    return drawings;
}

QByteArray toPng(const QImage& picture)
{
    QBuffer file;
    if (!file.open(QIODevice::WriteOnly) || !picture.save(&file, "PNG"))
        throw std::runtime_error("a drawing can't be written");
    return file.data();
}

QByteArray draw(const QString& source)
{
    constexpr int width = 1800;
    QImageReader reader(source);
    // By expanding, the shorter side becomes 1800 and the longer one exceeds it: 400 by 200
    // becomes 3600 by 1800.
    reader.setScaledSize(reader.size().scaled(width, width, Qt::KeepAspectRatioByExpanding));
    const QImage picture = reader.read();
    if (picture.isNull())
        throw FileError(source, reader.errorString());
    return toPng(picture);
}

std::array<quint16, 3> verseOf(const QByteArray& passage)
{
    // "40 5:1" falls into 40, 5 and 1. Whatever doesn't give three parts is refused.
    const QStringList numbers = dodiVerse(passage).replace(u':', u' ').split(u' ');
    if (numbers.size() != 3)
        throw std::runtime_error(passage.toStdString() + " is no passage");
    return {numbers[0].toUShort(), numbers[1].toUShort(), numbers[2].toUShort()};
}

struct DrawnPicture {
    QString name;
    QByteArray file;
    QByteArray small; ///< for the page
};

// Runs on several threads at once, so what it calls must not change shared state. The full picture
// goes into the book as a file; the small one, made from it, stands on the page.
DrawnPicture makePicture(const QString& source)
{
    constexpr int widthOnPage = 520;
    const bool isMap = source.endsWith(".txt");
    const QByteArray picture = isMap ? printMap(source)->picture : draw(source);
    return {QFileInfo(source).completeBaseName() + (isMap ? ".jpg" : ".png"), picture,
            toPng(QImage::fromData(picture).scaledToWidth(widthOnPage, Qt::SmoothTransformation))};
}

/// "Gen 5 9:28", in which a book is named once and chapters stand for their first verses.
QString shortName(const QByteArray& passage, const QByteArray& before)
{
    const QString whole = verseName(passage);
    // "Gen 5:1" becomes "Gen 5", while "Gen 5:11" stays whole. If the passage before was in the
    // same book, what follows the last blank is enough: "Gen 9:28" gives "9:28", and a blank
    // within the name of a book does no harm.
    const QString name = whole.endsWith(":1") ? whole.chopped(2) : whole;
    return passage.split('.').first() == before.split('.').first() ? name.section(u' ', -1) : name;
}

/// The passages stand above the picture: whoever goes to one of them sees it.
void addDrawing(DodiWriter& book, const Drawing& drawing, const DrawnPicture& picture)
{
    book.addFile(picture.name, picture.file);
    book.beginSection(1, drawing.title);
    book.text(drawing.title, heading);
    book.newParagraph();
    const QString target = QStringLiteral("\"%1\", \"%2\"").arg(picture.name, drawing.title);
    QByteArray before;
    for (const QByteArray& passage : drawing.passages) {
        book.beginSection(2, verseName(passage), verseOf(passage));
        // The exchange hands over the passage before and keeps this one for the next round. At
        // first it is empty, so the book is named.
        book.link(verseLink, dodiVerse(passage), shortName(passage, std::exchange(before, passage)), small);
        book.link(pictureLink, target, "▸", {.raised = true}); // not on paper
        book.text(" ", small);
    }
    book.newParagraph(centred);
    book.linkedPicture(pictureLink, target, picture.small);
}

} // namespace

DodiWriter makeIllustrations(const DodiWriter::About& about, const QString& folder)
{
    const std::vector<Drawing> drawings = readDrawings(folder);
    std::vector<std::future<DrawnPicture>> pictures;
    // The threads all start here, before the first page is written. An exception in one of them
    // comes out at its get() below, and the futures that are left wait for their threads when they
    // are destroyed.
    for (const Drawing& drawing : drawings)
        pictures.push_back(std::async(std::launch::async, makePicture, drawing.source));
    DodiWriter book(about);
    book.newParagraph();
    for (std::size_t i = 0; i < drawings.size(); ++i) {
        if (i > 0) // the book opens with its first picture
            book.beginPage();
        addDrawing(book, drawings[i], pictures[i].get());
    }
    return book;
}

} // namespace lm
