/*
 * Makes an atlas as a book from tables of places. makeAtlas prints the maps in parallel, adds
 * their pictures and ".map" files to the book, and gathers the places of all maps by name. It then
 * writes the places in order, with a page for each first letter, and addPlace gives each its
 * position, its Bible passages and links to the maps that show it. findMapsOfPlaces reads the same
 * tables without drawing and uses the same picture names, so its results match the files in the
 * book.
 */
#include "starterlibrary/AtlasMaker.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/atlas/PrintedMap.h"

#include <QFileInfo>

#include <cmath>
#include <future>

namespace lm
{

namespace
{

constexpr int pictureLink = 2;
constexpr int verseLink = 4;

const Run heading{.halfPoints = 32, .bold = true};
const Placement indented{.left = 320, .after = 80};

struct Mention {
    QString map;  ///< its title
    QString file; ///< its picture
    AtlasSheet::Place place;
};

QString pictureOf(const QString& table)
{
    return QFileInfo(table).completeBaseName() + ".jpg";
}

// Rounds to whole minutes before dividing, so that 60 minutes can't appear: 31.995 gives 1920
// minutes and "32°00'". The side comes from the caller, not from the sign, so the angle must not
// be negative.
QString toText(double angle, QChar side)
{
    const int minutes = int(std::round(angle * 60));
    return QStringLiteral("%1°%2'%3").arg(minutes / 60).arg(minutes % 60, 2, 10, QLatin1Char('0')).arg(side);
}

void linkToMap(DodiWriter& book, const QString& file, const QString& place, const QString& text)
{
    book.link(pictureLink, QStringLiteral("\"%1\", \"%2\"").arg(file, place), text);
}

void addPlace(DodiWriter& book, const QString& name, const std::vector<Mention>& mentions)
{
    book.beginSection(2, name, {}, name);
    book.text(name, {.bold = true});
    // The position is that of the first map, so there must be at least one mention.
    const QPointF at = mentions.front().place.at;
    book.text(QStringLiteral("  %1 %2").arg(toText(at.y(), u'N'), toText(at.x(), u'E')));
    book.newParagraph(indented);
    QByteArray last;
    for (const Mention& mention : mentions) {
        // std::exchange gives the passage before and keeps the new one, so a passage is left out
        // if the mention just before had it too: A, A, B become A, B, but A, B, A stay three.
        if (const QByteArray& passage = mention.place.passage; std::exchange(last, passage) != passage) {
            book.link(verseLink, dodiVerse(passage), verseName(passage));
            book.text(". ");
        }
    }
    for (const Mention& mention : mentions) {
        book.text("On the map: ");
        linkToMap(book, mention.file, name, mention.map);
        book.text(". ");
    }
    book.newParagraph();
}

} // namespace

DodiWriter makeAtlas(const DodiWriter::About& about, const QStringList& tables)
{
    std::vector<std::future<std::shared_ptr<const PrintedMap>>> maps;
    // One thread for each table. The results are fetched in the order of the tables, so the book
    // doesn't depend on which is ready first, and an exception from printMap comes out at get().
    for (const QString& table : tables)
        maps.push_back(std::async(std::launch::async, printMap, table));

    DodiWriter book(about);
    std::map<QString, std::vector<Mention>> places;
    book.newParagraph(indented);
    book.beginSection(1, "Maps");
    book.text("Maps", heading);
    for (qsizetype i = 0; i < tables.size(); ++i) {
        const auto map = maps[i].get();
        const QString file = pictureOf(tables[i]);
        book.addFile(file, map->picture);
        // Has the base name of the picture, which is how the two belong together.
        book.addFile(QFileInfo(file).completeBaseName() + ".map", map->places);
        book.newParagraph();
        linkToMap(book, file, map->sheet.title, map->sheet.title);
        for (const AtlasSheet::Place& place : map->sheet.places)
            places[place.name].push_back({map->sheet.title, file, place});
    }
    // A null character differs from the first letter of the first name, so that name opens a page.
    // The map is sorted, so equal letters stand together. Names must not be empty.
    QChar letter;
    for (const auto& [name, mentions] : places) {
        if (name.front() != letter) {
            letter = name.front();
            book.beginPage();
            book.beginSection(1, letter);
            book.text(letter, heading);
            book.newParagraph();
        }
        addPlace(book, name, mentions);
    }
    return book;
}

std::multimap<QString, QString> findMapsOfPlaces(const QStringList& tables, const QString& folder)
{
    std::multimap<QString, QString> maps;
    // The folder is put straight before the file name, so it must end with its separator. A place
    // on two maps gets two entries.
    for (const QString& table : tables)
        for (const AtlasSheet::Place& place : readAtlasSheet(table).places)
            maps.emplace(place.name, folder + pictureOf(table));
    return maps;
}

} // namespace lm
