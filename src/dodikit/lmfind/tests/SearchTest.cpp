#include "dodiwriter/DodiWriter.h"
#include "lmfind/GreekSearch.h"
#include "lmfind/ReferenceSearch.h"
#include "lmfind/TextSearch.h"

#include <QRandomGenerator>
#include <QtTest>

using namespace lm;
using namespace lm::find;

namespace
{

using Keys = std::set<int>;

/// What a search must find, worked out word by word.
struct PlainBook {
    std::vector<QStringList> sections; ///< their words, by key

    Keys having(const std::function<bool(const QStringList&)>& test, const std::vector<QStringList>& texts) const
    {
        Keys keys;
        for (std::size_t key = 0; key < texts.size(); ++key)
            if (test(texts[key]))
                keys.insert(int(key));
        return keys;
    }
};

Keys combined(const Keys& a, const QString& operation, const Keys& b)
{
    Keys keys;
    for (const int key : a)
        if (operation == "OR" || (operation == "AND") == b.contains(key))
            keys.insert(key);
    for (const int key : b)
        if (operation == "OR" || (operation == "XOR" && !a.contains(key)))
            keys.insert(key);
    return keys;
}

bool hasPhrase(const QStringList& text, const QStringList& phrase, Qt::CaseSensitivity sensitivity)
{
    for (qsizetype start = 0; start + phrase.size() <= text.size(); ++start) {
        bool isHere = true;
        for (qsizetype i = 0; i < phrase.size(); ++i)
            isHere = isHere && text[start + i].compare(phrase[i], sensitivity) == 0;
        if (isHere)
            return true;
    }
    return false;
}

/// "@" stands before a dictionary form and "#" before a tag; operators are English.
cLanguageString inGreek(const QString& query)
{
    cLanguageString text;
    for (const QString& token : query.split(u' ')) {
        const bool isOperator = token == "AND" || token == "NOT";
        if (!text.IsEmpty())
            text += {QStringLiteral(" ")};
        for (const QString& part : token.split(u':')) {
            if (part != token.section(u':', 0, 0))
                text += {QStringLiteral(":")};
            text += part.startsWith(u'@') ? cLanguageString(part.mid(1), LanguageId::Lemma)
                    : part.startsWith(u'#')
                        ? cLanguageString(part.mid(1), LanguageId::Morphology)
                        : cLanguageString(part, isOperator ? LanguageId::English : LanguageId::Greek);
        }
    }
    return text;
}

Keys keysOf(const Results& results)
{
    if (results.books.empty())
        return {};
    const std::vector<int>& keys = results.books.front().GetSections().keys();
    return {keys.begin(), keys.end()};
}

} // namespace

class SearchTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        DodiWriter writer({.publisher = 1, .book = 1, .syncType = "verse", .title = "Small"});
        writer.beginPage();
        begin(writer, 1, "John", {43, 1, 1});
        QRandomGenerator random(7);
        const QStringList words{"grace", "Grace", "law", "love", "God", "sin"};
        for (quint16 chapter = 3; chapter <= 5; ++chapter) {
            writer.beginPage();
            begin(writer, 2, QString("The %1 of love").arg(chapter), {43, chapter, 1});
            for (quint16 verse = 1; verse <= 12; ++verse) {
                begin(writer, 3, QString("Verse %1").arg(verse), {43, chapter, verse});
                for (int i = random.bounded(1, 6); i > 0; --i)
                    add(writer, words[random.bounded(int(words.size()))]);
            }
        }
        writer.beginPage();
        begin(writer, 3, "Links", {43, 6, 1});
        writer.link(4, "45 8:28", "there");
        m_plain.sections.back() += "there";
        writer.write(m_folder.path());
    }

    void agreesWithAPlainSearch()
    {
        const cDodiBook book(m_folder.path());
        QRandomGenerator random(11);
        const QStringList words{"grace", "Grace", "law", "love", "God", "sin", "none"};
        const QStringList operators{"AND", "OR", "NOT", "XOR"};
        for (int round = 0; round < 300; ++round) {
            const bool caseSensitive = random.bounded(2);
            QString query;
            Keys expected;
            for (int term = random.bounded(1, 4), i = 0; i < term; ++i) {
                QStringList phrase;
                for (int length = random.bounded(1, 4); length > 0; --length)
                    phrase += words[random.bounded(int(words.size()))];
                const Keys found = m_plain.having(
                    [&](const QStringList& text) {
                        return hasPhrase(text, phrase, caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive);
                    },
                    m_plain.sections);
                const QString operation = operators[random.bounded(int(operators.size()))];
                query = i == 0 ? phrase.join(u' ') : query + ' ' + operation + " (" + phrase.join(u' ') + ')';
                expected = i == 0 ? found : combined(expected, operation, found);
            }
            const Results results = SearchText({.query = {query}, .books = {book}, .caseSensitive = caseSensitive});
            QVERIFY2(keysOf(results) == expected, qPrintable(query + (caseSensitive ? " with capitals" : "")));
        }
    }

    void hebrewWordsMayBeJoined_data()
    {
        QTest::addColumn<QString>("query");
        QTest::addColumn<QString>("marked");
        QTest::newRow("one") << "פני"
                             << "פני";
        QTest::newRow("both") << "על־פני"
                              << "על־פני";
        QTest::newRow("the other way round") << "פני־על"
                                             << "";
        QTest::newRow("one that is joined to none") << "מים־"
                                                    << "מים";
    }
    void hebrewWordsMayBeJoined()
    {
        QTemporaryDir folder;
        DodiWriter writer({.publisher = 1, .book = 3, .syncType = {}, .title = "Hebrew"});
        writer.beginPage();
        writer.beginSection(1, "Genesis");
        writer.text("on על־פני מים");
        writer.write(folder.path());
        QFETCH(QString, query);
        const Results results = SearchText(
            {.query = {query, LanguageId::Hebrew}, .books = {cDodiBook(folder.path())}, .caseSensitive = true});
        CRtfDoc page;
        const cDodiBook& book = results.books.front().GetBook();
        page.SetText(book.GetViewableArea(book.GetEntry(1)->block));
        results.books.front().HighlightMatches(1, page);
        QTEST(page.hits().empty() ? QString() : page.document().visibleText(page.hits().front()).text(), "marked");
    }

    void asksAsPeopleDo_data()
    {
        QTest::addColumn<QString>("query");
        QTest::addColumn<int>("error");
        const auto row = [](const char* query, QueryError error) {
            QTest::newRow(query) << QString(query) << int(error);
        };
        row("", QueryError::Empty);
        row("grace and law", QueryError::None);
        row("AND love", QueryError::OperatorForTerm);
        row("a ) b", QueryError::MoreBehindIt);
        row("a (b)", QueryError::MoreBehindIt);
        row(")", QueryError::ClosedForTerm);
        row("(a", QueryError::NotClosed);
        row("a AND", QueryError::TermMissing);
        row("((((((((((a))))))))))", QueryError::None);
        row("(((((((((((a)))))))))))", QueryError::TooDeep);
    }
    void asksAsPeopleDo()
    {
        QFETCH(QString, query);
        QFETCH(int, error);
        QCOMPARE(int(SearchText({.query = {query}, .books = {cDodiBook(m_folder.path())}}).error), error);
    }

    void titlesBeginAtAWord()
    {
        QVERIFY(TitleMatches("in the", "In the Beginning", false));
        QVERIFY(!TitleMatches("in the", "Within the Law", false));
        QVERIFY(!TitleMatches("in the", "In the Beginning", true));
        const Results results = SearchText(
            {.query = {"of lov"}, .books = {cDodiBook(m_folder.path())}, .titles = true, .allEndings = true});
        QCOMPARE(results.books.front().GetMatchCount(), 3);
    }

    void passagesLimitASearch()
    {
        const cDodiBook book(m_folder.path());
        const Results all = SearchText({.query = {"grace OR law OR love OR god OR sin"}, .books = {book}});
        const Results some = SearchText({.query = {"grace OR law OR love OR god OR sin"},
                                         .books = {book},
                                         .passages = {Range({43, 4, 2}, {43, 4, 5})}});
        QCOMPARE(all.books.front().GetMatchCount(), 36);
        QCOMPARE(some.books.front().GetMatchCount(), 4);
    }

    void findsWhatSpeaksOfAPassage_data()
    {
        QTest::addColumn<QString>("query");
        QTest::addColumn<bool>("exhaustive");
        QTest::addColumn<int>("count");
        QTest::newRow("verse") << "Romans 8:28" << false << 1;
        QTest::newRow("range") << "Romans 8:20-9:1" << false << 1;
        QTest::newRow("chapter") << "Romans 8" << false << 1;
        QTest::newRow("book") << "Romans" << false << 1;
        QTest::newRow("elsewhere") << "Romans 8:29" << false << 0;
        QTest::newRow("either") << "Romans 8:29 OR Romans 8:28" << false << 1;
        QTest::newRow("but not") << "Romans 8 NOT Romans 8:28" << false << 0;
    }
    void findsWhatSpeaksOfAPassage()
    {
        QFETCH(QString, query);
        QFETCH(bool, exhaustive);
        QFETCH(int, count);
        const Results results =
            SearchReferences({.query = {query}, .books = {cDodiBook(m_folder.path())}, .exhaustive = exhaustive});
        QCOMPARE(int(results.error), 0);
        QCOMPARE(results.books.front().GetMatchCount(), count);
        QCOMPARE(int(SearchReferences({.query = {"nowhere"}, .books = {cDodiBook(m_folder.path())}}).error),
                 int(QueryError::Refused));
    }

    void greekWordsByTheirGrammar_data()
    {
        QTest::addColumn<QString>("word"); // form, then lemma and tag, with colons
        QTest::addColumn<bool>("inOrder");
        QTest::addColumn<QList<int>>("found");
        QTest::newRow("form") << "λογος" << false << QList<int>{1, 2};
        QTest::newRow("lemma") << "@λόγος" << false << QList<int>{1, 2, 3};
        QTest::newRow("tag") << "#N-A" << false << QList<int>{3};
        QTest::newRow("lemma and tag in one word") << "@λόγος:#N-N" << false << QList<int>{1, 2};
        QTest::newRow("phrase") << "@λόγος #V" << false << QList<int>{1};
        QTest::newRow("in one verse") << "#V AND @λόγος" << false << QList<int>{1, 2, 3};
        QTest::newRow("one after the other") << "#V AND @λόγος" << true << QList<int>{2, 3};
        QTest::newRow("not followed") << "@λόγος NOT #V" << true << QList<int>{2, 3};
    }
    void greekWordsByTheirGrammar()
    {
        QTemporaryDir folder;
        DodiWriter writer({.publisher = 1, .book = 2, .syncType = "verse", .title = "Greek"});
        writer.beginPage();
        writer.beginSection(1, "John", {43, 1, 1});
        const auto noun = [&] { writer.greekWord("λόγος", "λόγος", "N-NM-S"); };
        const auto verb = [&] { writer.greekWord("ἦν", "εἰμί", "VIIA--3S"); };
        const std::vector<std::function<void()>> verses{[&] { noun(), writer.text(" "), verb(); },
                                                        [&] { verb(), writer.text(" "), noun(); },
                                                        [&] {
                                                            verb(), writer.text(" ");
                                                            writer.greekWord("λόγον", "λόγος", "N-AM-S");
                                                        }};
        for (std::size_t i = 0; i < verses.size(); ++i) {
            writer.beginSection(3, QString::number(i + 1), {43, 1, quint16(i + 1)});
            verses[i]();
        }
        writer.write(folder.path());

        QFETCH(QString, word);
        QFETCH(bool, inOrder);
        QFETCH(QList<int>, found);
        const Results results =
            SearchGreek({.query = inGreek(word), .books = {cDodiBook(folder.path())}, .inOrder = inOrder});
        QCOMPARE(int(results.error), 0);
        QList<int> sections;
        for (const int key : results.books.front().GetSections().keys())
            sections += results.books.front().GetBook().GetEntry(key)->verse[2];
        QCOMPARE(sections, found);
    }

    void grammarIsFilledUp_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("pattern");
        QTest::newRow("verb") << "V"
                              << "V???????";
        QTest::newRow("case") << "N-NM"
                              << "N-NM??";
        QTest::newRow("person as a letter") << "VPAX"
                                            << "VPA1????";
        QTest::newRow("joined") << "N/V"
                                << "N?????"
                                   "/V???????"; // together "??/" would mean another sign
        QTest::newRow("no grammar") << "4V"
                                    << "4V";
    }
    void grammarIsFilledUp()
    {
        QFETCH(QString, typed);
        QTEST(CompleteTag(typed), "pattern");
    }

private:
    void begin(DodiWriter& writer, int level, const QString& name, std::array<quint16, 3> verse)
    {
        if (m_plain.sections.empty())
            m_plain.sections.emplace_back(); // the title page
        writer.beginSection(level, name, verse);
        m_plain.sections.emplace_back();
    }
    void add(DodiWriter& writer, const QString& word)
    {
        writer.text(word + ' ');
        m_plain.sections.back() += word;
    }

    QTemporaryDir m_folder;
    PlainBook m_plain;
};

QTEST_GUILESS_MAIN(SearchTest)
#include "SearchTest.moc"
