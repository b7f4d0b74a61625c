// Writes "thesaurus.db3", English words that mean the same: today's from the thesaurus of the package mythes-en-us,
// those of older Bibles from old-words.txt.
//
// Later meanings of a word are rare ones or slang, so only the first three count. What stands with a remark in brackets
// means more, less or the opposite.
#include "BuildDatabase.h"

#include <QSet>

#include <map>

namespace
{

constexpr int meanings = 3;
const QString thesaurus = QStringLiteral("/usr/share/mythes/th_en_US_v2.dat");

const char* const schema = R"(
    create table ENGLISH (
        WORD text not null,         -- in small letters
        WORDTYPE text not null,     -- "noun", "verb", "adjective", "adverb" or "KJV"
        SYNONYMS text not null,     -- with "|" between them
        primary key (WORD, WORDTYPE)
    ) without rowid;
)";

/// By word and kind of word.
using Table = std::map<std::pair<QString, QString>, QStringList>;

QStringList readLines(const QString& path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw std::runtime_error("can't read " + path.toStdString());
    return QString::fromUtf8(file.readAll()).split(u'\n', Qt::SkipEmptyParts);
}

bool isWord(const QString& text)
{
    return !text.isEmpty() && text[0].isLetter() && !text.contains(u' ') && !text.contains(u'(');
}

/// Gives the old words.
QSet<QString> readOldWords(const std::filesystem::path& path, Table& table)
{
    QSet<QString> old;
    for (const QString& line : readLines(QString::fromStdString(path.string()))) {
        const QStringList words = line.startsWith(u'#') ? QStringList() : line.split(u' ');
        for (const QString& word : words) {
            QStringList others = words;
            others.removeAll(word);
            table[{word, "KJV"}] += others;
            if (word != words.front())
                old.insert(word);
        }
    }
    return old;
}

/// The first line names the encoding. "love|10" tells that ten lines with meanings follow, such as "(noun)|passion|…".
/// An old word means something else today, if anything: "thou" a thousand, "art" a painting.
void readThesaurus(const QSet<QString>& old, Table& table)
{
    static const std::map<QString, QString> kinds = {
        {"(noun)", "noun"}, {"(verb)", "verb"}, {"(adj)", "adjective"}, {"(adv)", "adverb"}};
    const QStringList lines = readLines(thesaurus);
    for (qsizetype i = 1; i < lines.size();) {
        const QString word = lines[i].section(u'|', 0, 0).toLower();
        const qsizetype end = std::min(i + 1 + lines[i].section(u'|', 1, 1).toInt(), lines.size());
        std::map<QString, int> seen;
        for (++i; i < end; ++i) {
            QStringList synonyms = lines[i].split(u'|');
            const auto kind = kinds.find(synonyms.takeFirst());
            if (kind == kinds.end() || !isWord(word) || old.contains(word) || ++seen[kind->second] > meanings)
                continue;
            synonyms.removeIf([&](const QString& text) { return !isWord(text) || old.contains(text); });
            table[{word, kind->second}] += synonyms;
        }
    }
}

void writeThesaurus(const std::filesystem::path& oldWords, sqlite3x::sqlite3_connection& database)
{
    Table table;
    readThesaurus(readOldWords(oldWords, table), table);
    database.run_script(schema);
    sqlite3x::sqlite3_statement insert(database, "insert into ENGLISH values (?, ?, ?)");
    for (auto& [key, synonyms] : table) {
        synonyms.removeDuplicates();
        if (!synonyms.isEmpty())
            insert.bind_all(key.first, key.second, synonyms.join(u'|')).execute();
    }
}

} // namespace

int main(int argc, char** argv)
{
    return buildDatabase(argc, argv, writeThesaurus);
}
