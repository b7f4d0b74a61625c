/*
 * Reads the table of a map, draws it and packs the picture as a JPEG, once for each cleaned path:
 * the first caller starts print on a thread of its own, and the others share its future.
 */
#include "starterlibrary/atlas/PrintedMap.h"

#include "starterlibrary/atlas/MapPainter.h"

#include <QBuffer>

#include <future>
#include <mutex>

namespace lm
{

namespace
{

using Printed = std::shared_ptr<const PrintedMap>;

Printed print(const QString& table)
{
    constexpr int quality = 88;
    auto map = std::make_shared<PrintedMap>();
    map->sheet = readAtlasSheet(table);
    const DrawnMap drawn = drawMap(map->sheet);
    map->places = writeMap(drawn.places);
    QBuffer file(&map->picture);
    if (!file.open(QIODevice::WriteOnly) || !drawn.picture.save(&file, "JPG", quality))
        throw std::runtime_error("the picture of a map can't be written");
    return map;
}

} // namespace

Printed printMap(const QString& table)
{
    static std::mutex mutex;
    static std::map<QString, std::shared_future<Printed>> maps;
    std::shared_future<Printed> map;
    {
        const std::lock_guard lock(mutex);
        std::shared_future<Printed>& known = maps[QDir::cleanPath(table)];
        if (!known.valid())
            known = std::async(std::launch::async, print, table).share();
        map = known;
    }
    // Waits outside the lock, so other maps can be requested meanwhile. An exception from print
    // stays in the future and reaches each caller.
    return map.get();
}

} // namespace lm
