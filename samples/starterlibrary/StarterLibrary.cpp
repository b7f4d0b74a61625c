#include "starterlibrary/StarterLibrary.h"

#include "starterlibrary/BibleMaker.h"
#include "starterlibrary/VerseModule.h"

namespace lm
{

namespace
{

const QString publicDomain = "Public domain";

QString texts(const char* folder)
{
    return "/usr/share/sword/modules/" + QString(folder);
}

void writeKingJames(const QStringList& texts, const QString& path)
{
    const BibleEdition edition{.about = {.id = 0x03190114, // the default Bible of the settings
                                         .edition = 3,
                                         .kind = ZidWriter::Kind::Verses,
                                         .title = "King James Version",
                                         .abbreviation = "KJV",
                                         .category = "Bibles",
                                         .syncType = "verse",
                                         .copyright = publicDomain},
                               .fullTitle = "The Holy Bible, King James Version"};
    makeBible(edition, VerseModule(texts.first())).write(path);
}

} // namespace

bool StarterBook::canBeMade() const
{
    return std::all_of(texts.begin(), texts.end(), [](const QString& text) {
        return QFileInfo(text).isDir() || QFileInfo::exists(text + ".idx");
    });
}

void StarterBook::make(const QString& folder) const
{
    write(texts, folder + u'/' + name + ".zid");
}

const std::vector<StarterBook>& starterBooks()
{
    static const std::vector<StarterBook> books{
        {"kjv", {texts("texts/ztext/engKJV2006eb")}, writeKingJames},
    };
    return books;
}

} // namespace lm
