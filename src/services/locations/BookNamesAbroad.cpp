/*
 * Unpacks three compact lists of Bible book names, one per language, into pairs of book number and
 * name. Entries are parted by semicolons and the names of one book by slashes. The work is done
 * once, on the first call, and later calls return the same vector. Each name is also entered in
 * the spellings that a reader without its accents would type.
 */
#include "locations/BookNamesAbroad.h"

#include <QRegularExpression>
#include <QStringList>

namespace lm
{

namespace
{

/// From Genesis to Revelation, and others behind their numbers.
constexpr const char16_t* lists[] = {
    u"1. Mose/Genesis;2. Mose/Exodus;3. Mose/Levitikus;4. Mose/Numeri;5. Mose/Deuteronomium;Josua;"
    u"Richter/Ri;Ruth;1. Samuel;2. Samuel;1. Könige;2. Könige;1. Chronik;2. Chronik;Esra;Nehemia;Ester;"
    u"Hiob/Ijob;Psalmen;Sprüche/Sprichwörter;Prediger/Kohelet;Hohelied/Hoheslied;Jesaja;Jeremia;Klagelieder;"
    u"Hesekiel/Ezechiel;Daniel;Hosea;Joel;Amos;Obadja;Jona;Micha;Nahum;Habakuk;Zefanja/Zephanja;Haggai;Sacharja;"
    u"Maleachi;Matthäus;Markus;Lukas;Johannes;Apostelgeschichte;Römer;1. Korinther;2. Korinther;Galater;"
    u"Epheser;Philipper;Kolosser;1. Thessalonicher;2. Thessalonicher;1. Timotheus;2. Timotheus;Titus;"
    u"Philemon;Hebräer;Jakobus;1. Petrus;2. Petrus;1. Johannes;2. Johannes;3. Johannes;Judas;Offenbarung;"
    u"72:Weisheit;79:1. Makkabäer;80:2. Makkabäer;81:3. Esra;82:Gebet Manasses/Gebet des Manasse;83:4. Esra;"
    u"84:3. Makkabäer;85:4. Makkabäer",
    u"Génesis;Éxodo;Levítico;Números;Deuteronomio;Josué;Jueces;Rut;1 Samuel;2 Samuel;1 Reyes;2 Reyes;"
    u"1 Crónicas;2 Crónicas;Esdras;Nehemías;Ester;Job;Salmos;Proverbios;Eclesiastés;"
    u"Cantares/Cantar de los Cantares;Isaías;Jeremías;Lamentaciones;Ezequiel;Daniel;Oseas;Joel;Amós;"
    u"Abdías;Jonás;Miqueas;Nahúm;Habacuc;Sofonías;Hageo;Zacarías;Malaquías;Mateo/San Mateo;"
    u"Marcos/San Marcos;Lucas/San Lucas;Juan/San Juan;Hechos;Romanos;1 Corintios;2 Corintios;Gálatas;"
    u"Efesios;Filipenses;Colosenses;1 Tesalonicenses;2 Tesalonicenses;1 Timoteo;2 Timoteo;Tito;Filemón;"
    u"Hebreos/He;Santiago/Stg;1 Pedro;2 Pedro;1 Juan;2 Juan;3 Juan;Judas;Apocalipsis",
    u"Genèse;Exode;Lévitique;Nombres/Nb;Deutéronome;Josué;Juges/Jg;Ruth;1 Samuel;2 Samuel;1 Rois;2 Rois;"
    u"1 Chroniques;2 Chroniques;Esdras;Néhémie/Né;Esther;Job;Psaumes;Proverbes;Ecclésiaste/Qo;"
    u"Cantique des cantiques;Ésaïe/Isaïe/Es;Jérémie;Lamentations;Ézéchiel;Daniel;Osée;Joël;Amos;Abdias;Jonas;"
    u"Michée;Nahum;Habacuc/Ha;Sophonie;Aggée/Ag;Zacharie/Za;Malachie;Matthieu;Marc;Luc;Jean;Actes;Romains;"
    u"1 Corinthiens;2 Corinthiens;Galates;Éphésiens;Philippiens;Colossiens;1 Thessaloniciens;"
    u"2 Thessaloniciens;1 Timothée;2 Timothée;Tite/Tt;Philémon;Hébreux/Hé;Jacques/Jc;1 Pierre;2 Pierre;1 Jean;"
    u"2 Jean;3 Jean;Jude;Apocalypse;69:Tobie;72:Sagesse;73:Siracide;79:1 Maccabées;80:2 Maccabées;"
    u"82:Prière de Manassé;84:3 Maccabées;85:4 Maccabées"};

/// "Römer" is "Roemer" or "Romer" on other keyboards, and "Ésaïe" is "Esaie".
QStringList spellings(const QString& name)
{
    // The combining marks that decomposition splits off from their letters: "é" becomes "e" and a
    // mark, and removing the mark leaves "e".
    static const QRegularExpression marks(QStringLiteral("[\\x{300}-\\x{36F}]"));
    QString apart = name;
    for (const auto& [letter, letters] : {std::pair(u'ä', "ae"), {u'ö', "oe"}, {u'ü', "ue"}})
        apart.replace(letter, QLatin1String(letters));
    // "Römer" gives "Römer", "Roemer" and "Romer". "Ruth" comes out the same three times and is
    // kept once.
    QStringList all{name, apart, name.normalized(QString::NormalizationForm_D).remove(marks)};
    all.removeDuplicates();
    return all;
}

} // namespace

const std::vector<BookNames>& bookNamesAbroad()
{
    static const std::vector<BookNames> languages = [] {
        std::vector<BookNames> all;
        for (const QStringView list : lists) {
            BookNames& names = all.emplace_back();
            std::uint32_t book = 0;
            for (const QStringView entry : list.split(u';')) {
                const qsizetype sign = entry.indexOf(u':');
                // An entry without a number follows the one before it, so the order of a list is
                // its numbering: the 66th entry is book 66. "72:Weisheit" jumps to 72, and an
                // entry after it without a number would be 73.
                book = sign < 0 ? book + 1 : entry.first(sign).toUInt();
                // Without a colon, sign is -1 and the slice starts at 0, which is the whole entry.
                // "1. Mose/Genesis" gives book 1 both names.
                for (const QStringView name : entry.sliced(sign + 1).split(u'/'))
                    for (const QString& spelling : spellings(name.toString()))
                        names.push_back({book, spelling});
            }
        }
        return all;
    }();
    return languages;
}

} // namespace lm
