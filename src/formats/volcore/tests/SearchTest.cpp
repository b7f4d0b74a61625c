/*
 * Checks searching in two small books whose node numbers are known beforehand. initTestCase()
 * saves and opens the first, and later tests search it through the shared reader or open its file
 * again. FindTerm() and FindPhrase() return nodes and word positions; nodesOf() and wordsAt() turn
 * these into lists that a row can state. The second book has words in forms that are harder to
 * match and is opened anew for each row. Two further tests deal with the store of unpacked books
 * and with searches on several threads.
 */
#include "SmallBook.h"

#include "volcore/CoreDeco.h"
#include "volcore/TokenStream.h"
#include "volcore/UnpackedBooks.h"

#include <QTemporaryDir>
#include <QTest>

#include <thread>

namespace
{

/// A Bible of a few verses; node numbers stand beside them.
SmallBook smallBible()
{
    using Kind = SmallBook::Kind;
    // The expected results depend on the order of the nodes and on how often a word occurs. A node
    // put in between shifts the numbers after it.
    SmallBook book;
    book.header[42] = 1;
    const int red = book.styleOf(0, book.font("Times New Roman", 24, 0, book.colour(255, 0, 0)));
    const auto chapter = [&](int number) {
        book.node(1, {number, 0, 0}, SmallBook::Children);
        // Chapter text contains "God" too, but a node with children is searched only with the
        // ParentNodes flag, so a plain search for it must leave these out.
        book.node(2, {number, 1, 0}, SmallBook::Children | SmallBook::Page, "The beginning").words("God heading");
    };
    chapter(1);                                                     // 0, 1
    book.node(3, {1, 1, 1}).style(0).words("In the beginning God"); // 2
    // The number and the comma stand between "God" and "the heaven" so that phrases have something
    // to pass over.
    book.mark(Kind::Join).words("H430", Kind::Strongs).words("created").words(",", Kind::Text).words("the heaven");
    book.node(3, {1, 1, 2}).style(0).words("the king's day and the the the day");                           // 3
    // Books 39 and 40 lie on either side of a border: the rows below count the first to the Old
    // Testament and the second to the Apocrypha.
    chapter(39);                                                                                            // 4, 5
    book.node(3, {39, 1, 1}).style(0).words("God loves Beth-el");                                           // 6
    chapter(40);                                                                                            // 7, 8
    book.node(3, {40, 1, 1}).style(0).words("God and Tobit");                                               // 9
    chapter(58);                                                                                            // 10, 11
    // Holds "God" in black and in red, so that a search for red letters has to find one and leave
    // the other.
    book.node(3, {58, 1, 1}).style(0).words("beloved of God").style(red).words("I love God");               // 12
    book.node(3, {58, 1, 2}).style(0).words("see").link(1, "[1,1,2]").words("Gen 1:2").mark(Kind::LinkEnd); // 13
    book.words("and")
        .link(1, "[1,1,2]")
        .words("there")
        .mark(Kind::LinkEnd)
        .words("\u0395\u0399\u039C\u0399 loving", Kind::Word, 4);
    // Has the word most searched for here, yet no row expects node 14.
    book.glossary("God").words("God"); // 14
    return book;
}

QList<int> nodesOf(const RFindInfo& found)
{
    QList<int> nodes;
    for (const RFindList& hit : found.nodes)
        nodes += hit.node;
    return nodes;
}

/// "w1 w2 … w40 last"
QString manyWords(const QString& last)
{
    QString words;
    for (int i = 1; i <= 40; ++i)
        words += QString("w%1 ").arg(i);
    return words + last;
}

/// Its last verse ends the file, and has more words than a search engine likes.
SmallBook bookWithoutGlossary()
{
    SmallBook book;
    book.node(1, {1, 0, 0}, SmallBook::Children, "Genesis");
    book.node(2, {1, 1, 1}).words("Twenty-five years");
    // The hyphen is a token of its own here, while the verse above has "Twenty-five" as one word.
    book.node(2, {1, 1, 2}).words("the twenty").words("-", SmallBook::Kind::Text).words("five years of Jes\u00FAs");
    book.node(2, {1, 1, 3}).words(manyWords("end").toUtf8()); // 3
    return book;
}

} // namespace

class SearchTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void findsNodes_data();
    void findsNodes();
    void findsWhateverItsForm_data();
    void findsWhateverItsForm();
    void readsPassages_data();
    void readsPassages();
    void showsWhereTheWordsAre();
    void takesAnyOfSeveralWords();
    void keepsTheBooksSearchedLast();
    void searchesOnTwoThreads();

private:
    QString wordsAt(const std::vector<TokenPosition>& positions) const;

    QTemporaryDir m_folder;
    CCoreDeco m_reader;
};

void SearchTest::initTestCase()
{
    // Qt Test calls this function before the tests. The file must stay as it is, since wordsAt()
    // and searchesOnTwoThreads() open it again.
    QCOMPARE(m_reader.BookOpen(smallBible().save(m_folder.filePath("bible.zid"))), CCoreDeco::Result::Ok);
    QCOMPARE(m_reader.FileOpen(), CCoreDeco::Result::Ok);
}

QString SearchTest::wordsAt(const std::vector<TokenPosition>& positions) const
{
    // Opens the file apart from the reader, so that the positions found are checked against the
    // stored tokens. The token at each position gives the number of a word, which the book turns
    // into text.
    lm::BookFile book(m_folder.filePath("bible.zid"));
    book.load();
    QStringList words;
    for (const TokenPosition position : positions)
        words += QString::fromStdString(std::string(book.word(lm::TokenStream(book, position).next().word)));
    return words.join(' ');
}

void SearchTest::findsNodes_data()
{
    QTest::addColumn<QString>("query");
    QTest::addColumn<FindFlags>("flags");
    QTest::addColumn<QList<int>>("nodes");
    QTest::addColumn<QString>("words");

    using Flag = FindFlag;
    // The last column has the words at the found positions, in the order of the book and not of
    // the query.
    const auto row = [](const char* name, const char* query, FindFlags flags, QList<int> nodes, const char* words) {
        QTest::newRow(name) << query << flags << nodes << words;
    };
    row("first word of a verse", "in", {}, {2}, "In");
    row("a node counts once", "day", {}, {3}, "day day");
    row("letter case", "god", {}, {2, 6, 9, 12}, "God God God God God");
    row("letter case matters", "god", Flag::MatchCase, {}, "");
    row("all words", "heaven GOD", {}, {2}, "God heaven");
    // One word that the book lacks empties the whole result, while with AnyWord it does no harm.
    row("all words, one unknown", "heaven nowhere", {}, {}, "");
    row("any word", "tobit, nowhere day", Flag::AnyWord, {3, 9}, "day day Tobit");
    // Numbers and punctuation in the text are passed over when the query has none; a number that
    // is typed, as in the next row, must stand in its place.
    row("phrase over a Strong's number and a comma", "God created the heaven", Flag::Phrase, {2},
        "God created the heaven");
    row("phrase with a Strong's number", "God H430 created", Flag::Phrase, {2}, "God H430 created");
    // The verse has "the the the day". The search must be able to begin again at each "the", or it
    // would give up before the one that "day" follows.
    row("phrase whose first word comes twice", "the day", Flag::Phrase, {3}, "the day");
    // The matches share the middle word, which is still listed once.
    row("phrase that overlaps itself", "the the", Flag::Phrase, {3}, "the the the");
    row("phrase in the wrong order", "created God", Flag::Phrase, {}, "");
    row("no phrase across verses", "heaven the king's", Flag::Phrase, {}, "");
    row("wildcard", "lov*", {}, {6, 12, 13}, "loves love loving");
    // Strong's numbers begin with H as well, but they are looked at only when a digit follows the
    // letter, as in the next row.
    row("wildcard that means no Strong's numbers", "h*", {}, {2}, "heaven");
    row("wildcard that means some", "h4*", {}, {2}, "H430");
    // A question mark stands for one letter, so "love" itself is not found. A pattern has to fit
    // the whole word.
    row("wildcard in front", "*love?", {}, {6, 12}, "loves beloved");
    row("set", "lov[a-h]", {}, {12}, "love");
    // The set asks for one letter other than s. "loves" fails on its s, and "love" has no letter
    // left.
    row("other letters", "love[!s]", {}, {}, "");
    row("set without an end", "lov[e", {}, {}, "");
    row("apostrophe", "king's", {}, {3}, "king's");
    row("other apostrophe", "king\u2019s", {}, {3}, "king's");
    row("hyphen", "beth-el", {}, {6}, "Beth-el");
    row("another word without it", "bethel", {}, {}, "");
    // In a phrase the parts of the typed word may also be two words of the text.
    row("hyphen between two words", "king's-day", Flag::Phrase, {3}, "king's day");
    row("Greek", "\u03B5\u03B9\u03BC\u03B9", {}, {13}, "\u0395\u0399\u039C\u0399");
    row("nothing", " , ", {}, {}, "");
    row("Old Testament", "God", Flag::OldTestament, {2, 6}, "God God");
    row("Apocrypha", "God", Flag::Apocrypha, {9}, "God");
    row("New Testament", "God", Flag::NewTestament, {12}, "God God");
    row("red letters", "God", Flag::RedLetters, {12}, "God");
    row("parents", "heading", Flag::ParentNodes, {1, 5, 8, 11}, "heading heading heading heading");
    // Titles have no tokens in the text, so there are nodes but no word positions.
    row("titles", "beginning", Flag::Titles, {1, 5, 8, 11}, "");
    // Finds the verse itself and also node 13, whose two links lead to it. The words are those
    // within the links.
    row("passage and links to it", "Genesis 1:2", Flag::Reference, {3, 13}, "Gen 1:2 there");
    row("chapter", "gen 1", Flag::Reference, {1, 2, 3}, "");
    row("no passage", "heaven 1", Flag::Reference, {}, "");
}

void SearchTest::findsNodes()
{
    QFETCH(QString, query);
    QFETCH(FindFlags, flags);
    QFETCH(QList<int>, nodes);
    QFETCH(QString, words);

    const RFindInfo found = m_reader.FindTerm(query.toStdString(), flags);
    QCOMPARE(nodesOf(found), nodes);
    QCOMPARE(wordsAt(found.words), words);
}

void SearchTest::findsWhateverItsForm_data()
{
    QTest::addColumn<QString>("query");
    QTest::addColumn<FindFlags>("flags");
    QTest::addColumn<QList<int>>("nodes");

    using Flag = FindFlag;
    const auto row = [](const char* name, const QString& query, FindFlags flags, QList<int> nodes) {
        QTest::newRow(name) << query << flags << nodes;
    };
    // Verse 1 has the word in one piece, verse 2 in three tokens, and both must be found.
    row("hyphenated, one word here and two there", "twenty-five", {}, {1, 2});
    row("the same in a phrase", "twenty-five years", Flag::Phrase, {1, 2});
    row("parts out of order", "five-twenty", {}, {});
    row("no accent typed", "jesus", {}, {2});
    row("accent typed", "Jes\u00FAs", {}, {2});
    row("accents count", "jesus", Flag::MatchAccents, {});
    row("accents count and are there", "jes\u00FAs", Flag::MatchAccents, {2});
    row("accents and letter case count", "jes\u00FAs", Flag::MatchAccents | Flag::MatchCase, {});
    // The section ends with the file, so there is no later node to mark where its text stops.
    row("last section", "end", {}, {3});
    row("its text is no title", "end", Flag::Titles, {});
    row("long phrase", manyWords("end"), Flag::Phrase, {3});
    // Differs from the text in the 41st word alone. A search that compared just the first part of
    // the phrase would find node 3.
    row("long phrase with another end", manyWords("w1"), Flag::Phrase, {});
}

void SearchTest::findsWhateverItsForm()
{
    QFETCH(QString, query);
    QFETCH(FindFlags, flags);
    QFETCH(QList<int>, nodes);
    // The book has its own file name and reader, which leaves the Bible of the other tests open.
    CCoreDeco reader;
    reader.BookOpen(bookWithoutGlossary().save(m_folder.filePath("short.zid")));
    reader.FileOpen();
    QCOMPARE(nodesOf(reader.FindTerm(query.toStdString(), flags)), nodes);
}

void SearchTest::readsPassages_data()
{
    QTest::addColumn<QString>("query");
    QTest::addColumn<int>("node");

    // The number belongs to the name of the book, which this Bible does not contain; it must not
    // be read as a chapter.
    QTest::newRow("number in front") << "1 John 1" << -1;
    QTest::newRow("short name that begins a long one") << "Mat 1:1" << 12;
    QTest::newRow("letters after the name") << "Matth 1:1" << 12;
    QTest::newRow("no space") << "gen1:2" << 3;
    // The hyphen joins two chapters, so the result begins with the chapter node 11 and not with
    // verse 12.
    QTest::newRow("chapters are no verses") << "Matthew 1-2" << 11;
    // Kept in a single byte, 257 would become 1 and lead to the first chapter.
    QTest::newRow("too large") << "Genesis 257:1" << -1;
}

void SearchTest::readsPassages()
{
    QFETCH(QString, query);
    QFETCH(int, node);
    const RFindInfo found = m_reader.FindTerm(query.toStdString(), FindFlag::Reference);
    QCOMPARE(found.nodes.empty() ? -1 : found.nodes.front().node, node);
}

void SearchTest::showsWhereTheWordsAre()
{
    const auto line = [&](const char* query, FindFlags flags = {}) {
        // Takes the first hit, so the query must have one. The 40 limits the length of the line:
        // the first line below has 38 characters, and " heaven" would make it 45.
        return QString::fromStdString(m_reader.FindLine(m_reader.FindTerm(query, flags).nodes.front().position, 40));
    };
    QCOMPARE(line("beginning"), "In the beginning GodH430 created , the");
    QCOMPARE(line("heaven"), "created , the heaven");
    QCOMPARE(line("in"), "In the beginning GodH430 created , the");
    QCOMPARE(line("beginning", FindFlag::Titles), "The beginning");

    // "This chapter" and "this section" lie around the start node.
    QCOMPARE(m_reader.FindTerm("god", FindFlag::ThisChapter, 6).nodes.size(), 1u);
    // Node 7 is the book above the hit, so a section may also be given by a node that has the text
    // further down.
    QCOMPARE(m_reader.FindTerm("god", FindFlag::ThisSection, 7).nodes.front().node, 9);
    // Spaces, tabs and line ends separate words. The two bytes of an accented letter do not.
    QCOMPARE(CCoreDeco::WordScan(" one two\tthr\u00E9\u00E9 \r\n"), 3);
}

void SearchTest::takesAnyOfSeveralWords()
{
    // Each inner list has the words allowed at one place of the phrase, and the places follow one
    // another.
    const auto find = [this](const std::vector<QStringList>& words) {
        const RFindInfo found = m_reader.FindPhrase(words);
        return std::pair(nodesOf(found), wordsAt(found.words));
    };
    QCOMPARE(find({{"nowhere", "tobit", "lov*"}}), std::pair(QList{6, 9, 12, 13}, QString("loves Tobit love loving")));
    QCOMPARE(find({{"God"}, {"nowhere", "loves", "and"}}), std::pair(QList{6, 9}, QString("God loves God and")));
    // A place for which the book has none of the words leaves no match at all.
    QCOMPARE(find({{"God"}, {"nowhere"}}), std::pair(QList<int>(), QString()));
}

void SearchTest::keepsTheBooksSearchedLast()
{
    const lm::BookFile files[3];
    const auto book = std::make_shared<const lm::UnpackedBook>(files[0]);
    // Room for two books. The same book is stored under three files, so each entry has the same
    // size.
    lm::UnpackedBooks books(2 * book->bytes());
    books.add(files[0], book);
    books.add(files[1], book);
    // More than a check: it makes files[0] the one used last. Adding the third book then drives
    // out files[1], although that was added later.
    QVERIFY(books.find(files[0]));
    books.add(files[2], book);
    QVERIFY(books.find(files[0]));
    QVERIFY(!books.find(files[1]));
    // Frees the room of one book, so that files[1] can come back without driving out files[2].
    books.remove(files[0]);
    books.add(files[1], book);
    QVERIFY(!books.find(files[0]));
    QVERIFY(books.find(files[1]) && books.find(files[2]));
}

void SearchTest::searchesOnTwoThreads()
{
    CCoreDeco fresh;
    fresh.BookOpen(m_folder.filePath("bible.zid"));
    fresh.FileOpen();
    std::vector<std::size_t> counts(8);
    {
        std::vector<std::jthread> threads;
        // Each thread adds to its own element and has its own copy of the reader. The vector keeps
        // its size, so the references stay valid.
        for (std::size_t& count : counts)
            threads.emplace_back([&count, reader = fresh] {
                for (int i = 0; i < 100; ++i)
                    count += reader.FindTerm("god").nodes.size() + !reader.TreeHtml(2).isEmpty();
            });
    }
    // The threads were joined at the end of the block above, so the counts are complete. "god" is
    // found in 4 nodes and the page adds 1, which makes 500 in 100 rounds.
    QCOMPARE(counts, std::vector<std::size_t>(8, 500));
}

QTEST_GUILESS_MAIN(SearchTest)
#include "SearchTest.moc"
