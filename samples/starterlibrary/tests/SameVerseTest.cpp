/*
 * Opens four Bibles with the program's own book classes and checks that the verses the map puts
 * side by side really say the same. initTestCase() reads the dictionary first, then stores for
 * each verse of each Bible a set of Strong's numbers or Greek lemmas and a set of words. The
 * comparison goes through beside(), which asks the map for the matching verses of another
 * translation and unites their sets. The search test uses the same opened books to see which
 * sections a passage covers.
 */
#include "starterlibrary/StarterLibrary.h"

#include "base/ProgramData.h"
#include "books/WordFinder.h"
#include "books/zid/ZidBook.h"
#include "dodibooks/DiriBookModule.h"
#include "locations/Versification.h"
#include "words/HtmlWords.h"
#include "words/SearchRuns.h"
#include "zidwriter/tests/ZidText.h"

#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>
#include <QtTest>

namespace
{

using Words = QSet<QString>;
using Place = std::array<std::uint32_t, 3>;

/// How much of the smaller one the other has, too.
double likeness(const Words& one, const Words& other)
{
    // With 4 of 5 words found in a verse of 20 the result is 0.8, so a longer wording doesn't
    // count against a pair. An empty set is like nothing and gives 0.
    const auto& [less, more] = one.size() < other.size() ? std::tie(one, other) : std::tie(other, one);
    const auto common = std::ranges::count_if(less, [&more](const QString& word) { return more.contains(word); });
    return less.isEmpty() ? 0 : double(common) / double(less.size());
}

/// Without accents, since texts and dictionaries write them in other ways.
QString plain(const QString& word)
{
    static const QRegularExpression marks("[^\\p{L}]");
    // The decomposition has to come first: it parts ό into letter and accent, and then the accent
    // can be removed as no letter. λόγος becomes λογος.
    return word.normalized(QString::NormalizationForm_D).remove(marks).toLower();
}

} // namespace

/// Bibles that stand side by side show the same verse: Strong's numbers tell, the lemmas of Greek words, and for two
/// English texts their words.
class SameVerseTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void besideEachVerseStandsTheSame_data();
    void besideEachVerseStandsTheSame();
    void searchesFindTheSame_data();
    void searchesFindTheSame();

private:
    using Texts = std::map<Place, Words>;
    struct Bible {
        std::shared_ptr<CLMBook> book;
        Texts numbers; ///< Strong's, of each verse; lemmas for those of Greek words
        // In lower case, and without words of three letters or fewer, which nearly any two verses
        // share.
        Texts words;
    };
    void read(const lm::StarterBook& book, std::shared_ptr<CLMBook> opened);
    void readLemmas(const lm::StarterBook& strongs);
    Words numbersIn(const QString& html) const;
    /// All verses that stand beside this one.
    Words beside(const BCV& verse, const std::string& translation, Texts Bible::*texts) const;

    // The books get the runs and the map when they are made, and their files lie in the folder.
    // These members stand before m_bibles so that they are destroyed after it.
    lm::SearchRuns m_runs;
    CLMBookMap m_map;
    QTemporaryDir m_folder;
    std::map<std::string, Bible> m_bibles;
    std::map<QString, QString> m_lemmas; ///< of Strong's numbers
};

void SameVerseTest::initTestCase()
{
    QVERIFY(m_map.Open(lm::programDataFile("bookmap.db3")));
    const auto& books = lm::starterBooks();
    const auto book = [&books](const QString& name) {
        return *std::ranges::find_if(books, [&](const lm::StarterBook& each) { return each.name == name; });
    };
    for (const char* name : {"strongs", "kjv", "web", "rv1909", "greek"})
        if (!book(name).canBeMade())
            QSKIP("its text is not installed");
    // The lemmas must be there before any Bible is read, because numbersIn() looks them up.
    readLemmas(book("strongs"));
    for (const char* name : {"kjv", "web", "rv1909"})
        read(book(name), std::make_shared<CLMZidBook>(m_runs, &m_map));
    // English words are compared with English ones only; elsewhere the King James Version speaks for this one.
    for (const auto& [place, words] : m_bibles["WEB"].words)
        m_bibles["WEB"].numbers[place] = beside(BCV(place[0], place[1], place[2], "WEB"), "KJV", &Bible::numbers);
    read(book("greek"), std::make_shared<CLMDiriBookModule>(CLMDiriBookModule::Program{m_runs, m_map, {}}));
}

void SameVerseTest::readLemmas(const lm::StarterBook& strongs)
{
    // A Greek letter and the letters and marks that follow it. The first match in an entry is its
    // headword: G2316 begins with θεός and is stored as θεος.
    static const QRegularExpression greek("\\p{Greek}[\\p{Greek}\\p{M}]*");
    const ZidText entries(std::get<0>(strongs.make)(strongs.texts).bytes());
    for (const ZidText::Node& node : entries.nodes())
        if (node.title.startsWith(u'G'))
            m_lemmas[node.title] = plain(greek.match(node.text).captured());
}

Words SameVerseTest::numbersIn(const QString& html) const
{
    // Numbers count without leading zeros, as H430 or G2316.
    static const QRegularExpression number("\\b[GH][1-9]\\d*\\b");
    static const QRegularExpression lemma("<span id=\"lemma\"[^>]*>(?:<!--)?([^<]+)");
    Words found;
    // A Greek number is replaced by its lemma, so that a Bible with numbers can be compared with a
    // Greek text that has lemmas. Hebrew numbers are not in the map and stay as they are.
    for (const auto& match : number.globalMatch(html)) {
        const auto greek = m_lemmas.find(match.captured());
        found += greek == m_lemmas.end() ? match.captured() : greek->second;
    }
    for (const auto& match : lemma.globalMatch(html))
        found += plain(match.captured(1));
    return found;
}

void SameVerseTest::read(const lm::StarterBook& made, std::shared_ptr<CLMBook> book)
{
    book->Open(CLMLibraryLocation(made.write(m_folder.path()).toStdString()));
    // The abbreviation serves as the key in m_bibles and as the name of the translation for the
    // map, so both must use the same one.
    const std::string numbering = book->GetInformation()->GetAbbreviation();
    Bible& bible = m_bibles[numbering];
    bible.book = book;
    for (const CLMBookMap::Book& each : m_map.GetBookList(numbering)) {
        const BCV whole(each.number, 0, 0, numbering);
        for (BCV verse : m_map.GetVerses(numbering, {whole, whole})) {
            verse.translation = numbering;
            const CLMMemBufPtr text = book->GetRangeContent({verse, verse});
            const QString html = text ? QString::fromStdString(text->ToString()) : QString();
            // A verse that the map lists but the book doesn't show is left out, so it is never
            // compared.
            if (html.isEmpty())
                continue;
            const Place place{verse.b, verse.c, verse.v};
            bible.numbers[place] = numbersIn(html);
            for (const QString& word : lm::countedWords(html))
                if (word.size() > 3)
                    bible.words[place] += word.toLower();
        }
    }
}

Words SameVerseTest::beside(const BCV& verse, const std::string& translation, Texts Bible::*texts) const
{
    // The translation must have been read before, or at() throws.
    const Texts& all = m_bibles.at(translation).*texts;
    Words words;
    // One verse may correspond to several in the other translation, or to a part of another
    // chapter. The words of all of them are united, and verses without a stored set add nothing.
    for (const BCVRange& there : m_map.InTranslation(BCVRange{verse, verse}, translation))
        for (const BCV& each : m_map.GetVerses(translation, there))
            if (const auto text = all.find({each.b, each.c, each.v}); text != all.end())
                words += text->second;
    return words;
}

void SameVerseTest::besideEachVerseStandsTheSame_data()
{
    QTest::addColumn<std::string>("bible");
    QTest::addColumn<std::string>("other");
    // Both directions get a row, since the map is asked from the first Bible to the second. The
    // rows depend on initTestCase(), which Qt runs before this.
    for (const auto& [bible, verses] : m_bibles)
        for (const auto& [other, otherVerses] : m_bibles)
            if (bible != other)
                QTest::addRow("%s and %s", bible.c_str(), other.c_str()) << bible << other;
}

void SameVerseTest::besideEachVerseStandsTheSame()
{
    QFETCH(std::string, bible);
    QFETCH(std::string, other);
    const std::set<std::string> english{"KJV", "WEB"};
    // Words are compared for the two English texts alone; any other pair shares no vocabulary but
    // numbers and lemmas.
    Texts Bible::*const texts = english.contains(bible) && english.contains(other) ? &Bible::words : &Bible::numbers;
    const Texts& verses = m_bibles.at(bible).*texts;
    const auto besideVerse = [&](auto verse) {
        const auto& [b, c, v] = verse->first;
        return beside(BCV(b, c, v, bible), other, texts);
    };
    QStringList confused;
    int alike = 0;
    for (auto verse = verses.begin(); verse != verses.end(); ++verse) {
        const Words here = besideVerse(verse);
        const double same = likeness(verse->second, here);
        // Two fifths in common are enough, and then the neighbours need no look.
        if (same >= 0.4) {
            ++alike;
            continue;
        }
        // Would it be better the other way round?
        for (auto neighbour : {verse == verses.begin() ? verse : std::prev(verse), std::next(verse)}) {
            if (neighbour == verses.end())
                continue;
            const Words there = besideVerse(neighbour);
            // Compares the crossed pairing with the straight one. With 0.1 and 0.2 straight and
            // 0.6 and 0.5 crossed, 1.1 is more than 0.8, and the verse is reported. The margin of
            // 0.5 keeps small differences out.
            if (likeness(verse->second, there) + likeness(neighbour->second, here) >
                same + likeness(neighbour->second, there) + 0.5)
                confused += QStringLiteral("%1 %2:%3").arg(verse->first[0]).arg(verse->first[1]).arg(verse->first[2]);
        }
    }
    QVERIFY2(confused.isEmpty(), qPrintable(confused.join(", ")));
    // The Greek text has the New Testament only, so far fewer verses can agree.
    const bool isWhole = bible != "GNT" && other != "GNT";
    QVERIFY2(alike > (isWhole ? 29'000 : 7'800), qPrintable(QString::number(alike)));
}

void SameVerseTest::searchesFindTheSame_data()
{
    QTest::addColumn<std::string>("bible");
    QTest::addColumn<BCVRange>("passage");
    QTest::addColumn<QString>("found");
    // Verse 0 means the whole chapter. Both places are given in the numbering "ZID", not in that
    // of the Bible that is searched.
    const BCV jonah(32, 2, 1, "ZID"), revelation12(66, 12, 0, "ZID");
    // The text found is the start of the first and of the last section. Jonah 2:1 is 2:2 in this
    // Bible, and one verse gives the same place twice.
    QTest::newRow("a verse counted otherwise") << std::string("RV1909") << BCVRange{jonah, jonah} << "32,2,2 32,2,2";
    QTest::newRow("a chapter that others end earlier")
        << std::string("WEB") << BCVRange{revelation12, revelation12} << "66,12,0 66,13,1";
    QTest::newRow("the later end") << std::string("GNT") << BCVRange{revelation12, revelation12} << "66,12,1 66,12,18";
}

void SameVerseTest::searchesFindTheSame()
{
    QFETCH(std::string, bible);
    QFETCH(BCVRange, passage);
    const CLMBook& book = *m_bibles.at(bible).book;
    const auto finder = book.GetWordFinder();
    finder->SetSearchRange({});
    const SectionList sections = finder->FindReferences({passage}, m_map, "KJV").sections;
    // front() and back() below need at least one section.
    QVERIFY(!sections.empty());
    const auto place = [&](std::int32_t section) {
        return QString::fromStdString(book.GetStructure()->GetReference(section)->GetRange().start.ToString());
    };
    QTEST(place(sections.front()) + ' ' + place(sections.back()), "found");
}

QTEST_GUILESS_MAIN(SameVerseTest)
#include "SameVerseTest.moc"
