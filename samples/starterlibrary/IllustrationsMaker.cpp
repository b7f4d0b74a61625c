#include "starterlibrary/IllustrationsMaker.h"

#include "starterlibrary/BibleBooks.h"

#include <QBuffer>
#include <QtGui/QImageReader>

namespace lm
{

namespace
{

constexpr int pictureLink = 2;

const Run heading{.halfPoints = 32, .bold = true};
const Placement centred{.alignment = Placement::Centre, .before = 120, .after = 120};

struct Drawing {
    QString file; ///< without ending
    QString title;
    /// Each verse, and those after it in the chapter up to the next one that has a drawing.
    QList<QByteArray> passages;
};

const std::vector<Drawing>& drawings()
{
    static const std::vector<Drawing> all = {
        {"ark-of-noah", "The ark of Noah", {"Gen.6.14", "Gen.7.1", "Gen.8.1"}},
        {"ark-of-the-covenant",
         "The ark of the covenant",
         {"Exod.25.10", "Exod.37.1", "Josh.3.1", "1Sam.4.1", "1Sam.5.1", "1Sam.6.1", "2Sam.6.1", "1Chr.13.1"}},
        {"candlestick", "The golden candlestick", {"Exod.25.31", "Exod.37.17", "Lev.24.1", "Num.8.1", "Zech.4.1"}},
        {"tabernacle",
         "The tabernacle and its court",
         {"Exod.26.1", "Exod.27.1", "Exod.30.1", "Exod.36.1", "Exod.38.1", "Exod.40.1", "Lev.16.1", "Heb.9.1"}},
        {"breastplate", "The breastplate of judgment", {"Exod.28.15", "Exod.39.8"}},
        {"camp", "The camp of Israel", {"Num.2.1", "Num.10.11"}},
        {"temple",
         "The temple of Solomon",
         {"1Kgs.6.1", "1Kgs.7.13", "1Kgs.8.1", "1Chr.28.11", "2Chr.3.1", "2Chr.4.1", "2Chr.5.1"}},
    };
    return all;
}

/// As a PNG file of that width.
QByteArray draw(const QString& path, int width)
{
    QImageReader reader(path);
    reader.setScaledSize(reader.size().scaled(width, width, Qt::KeepAspectRatioByExpanding));
    const QImage picture = reader.read();
    QBuffer file;
    if (picture.isNull() || !file.open(QIODevice::WriteOnly) || !picture.save(&file, "PNG"))
        throw std::runtime_error(path.toStdString() + ": " + reader.errorString().toStdString());
    return file.data();
}

std::array<quint16, 3> verseOf(const QByteArray& passage)
{
    const QStringList numbers = dodiVerse(passage).replace(u':', u' ').split(u' ');
    return {numbers[0].toUShort(), numbers[1].toUShort(), numbers[2].toUShort()};
}

} // namespace

DodiWriter makeIllustrations(const DodiWriter::About& about, const QString& folder)
{
    constexpr int width = 1800;
    constexpr int widthOnPage = 520;
    DodiWriter book(about);
    for (const Drawing& drawing : drawings()) {
        const QString source = folder + u'/' + drawing.file + ".svg";
        const QString file = drawing.file + ".png";
        book.addFile(file, draw(source, width));
        book.beginPage();
        book.beginSection(1, drawing.title);
        book.text(drawing.title, heading);
        book.newParagraph(centred);
        book.picture(draw(source, widthOnPage));
        for (const QByteArray& passage : drawing.passages) {
            book.newParagraph();
            book.beginSection(2, verseName(passage), verseOf(passage));
            book.text(verseName(passage) + ": ");
            book.link(pictureLink, QStringLiteral("\"%1\", \"%2\"").arg(file, drawing.title), "the whole drawing");
        }
    }
    return book;
}

} // namespace lm
