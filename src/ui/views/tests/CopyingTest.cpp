#include "ReadingDesk.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "library/Library.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "shell/CommandIds.h"
#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/StarterLibrary.h"
#include "starterlibrary/VerseModule.h"
#include "views/BookDoc.h"
#include "views/Passages.h"
#include "views/QuickFind.h"

#include <QClipboard>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>

namespace
{

/// What the reader sees, letter by letter, told by the page as it is drawn.
const char* const eyes = R"js(
window.eyes ??= (() => {
    const blocks = /^(P|DIV|BR|TABLE|TR|TD)$/;
    let letters = [];
    let gap = false;
    let verse = 0;
    let releases = 0;
    addEventListener("mouseup", () => ++releases, true);

    function read(node, isRaised) {
        if (node.nodeType === Node.TEXT_NODE)
            [...node.data].forEach((letter, at) => {
                letters.push({ letter, node, at, gap, verse, isRaised });
                gap = false;
            });
        if (node.nodeType !== Node.ELEMENT_NODE || getComputedStyle(node).display === "none")
            return;
        if (node.name)
            verse = parseInt(node.textContent) || 0; // of a heading none
        gap ||= blocks.test(node.tagName);
        node.childNodes.forEach(child => read(child, isRaised || node.tagName === "SUP"));
        gap ||= blocks.test(node.tagName);
    }

    /** The edge of a letter at about that place of the window. */
    function findEdge(x, y, isRight) {
        const caret = document.caretRangeFromPoint(x * innerWidth, y * innerHeight);
        const index = letters.findIndex(({ node, at }) => node === caret?.startContainer && at >= caret.startOffset);
        if (index < 0 || !letters[index].letter.trim())
            return null;
        const { node, at } = letters[index];
        const range = document.createRange();
        range.setStart(node, at);
        range.setEnd(node, at + 1);
        const { left, right, top, bottom } = range.getBoundingClientRect();
        const place = [Math.floor(isRight ? right - 1 : left + 1), Math.round((top + bottom) / 2)];
        const isClear = right - left > 6 && top > 20 && bottom < innerHeight - 20;
        return isClear && document.elementFromPoint(...place) === node.parentElement ? { place, index: index + isRight } : null;
    }

    function choose(seed) {
        getSelection().removeAllRanges();
        letters = [];
        read(bookView, false);
        const chance = () => (seed = seed * 16807 % 2147483647) / 2147483647;
        const edges = [];
        for (let i = 0; i < 200 && edges.length < 2; ++i)
            edges.push(...[findEdge(chance(), chance(), chance() < 0.5)].filter(edge => edge));
        const [from, to] = edges.map(({ index }) => index).sort((a, b) => a - b);
        const words = letters.slice(from, to).filter(({ isRaised }) => !isRaised);
        const verses = words.filter(({ letter, verse }) => verse && /[\p{L}\p{N}]/u.test(letter)).map(({ verse }) => verse);
        const text = words.map(({ letter, gap }) => (gap ? " " : "") + letter).join("");
        return [edges.flatMap(({ place }) => place), text, verses.at(0) ?? 0, verses.at(-1) ?? 0];
    }
    return { choose, countReleases: () => releases };
})();
)js";

struct Verse {
    BCV place;
    QString text;
};

/// The words of a Bible as its source has them, without what the books leave out.
std::vector<Verse> readSource(const QString& folder, const std::string& translation)
{
    using Option = QRegularExpression::PatternOption;
    static const QRegularExpression notes("<(note|title|speaker)\\b[^>]*(?<!/)>.*?</\\1>|The following words used in.*",
                                          Option::DotMatchesEverythingOption);
    static const QRegularExpression marks("<[^>]*>|¶");
    std::vector<Verse> verses;
    const lm::VerseModule module(folder);
    for (const lm::VerseModule::Passage& passage : module.passages()) {
        const std::uint32_t book = lm::bibleBook(passage.book);
        constexpr std::uint32_t lastOfOld = 39, firstOfNew = 58;
        constexpr std::uint32_t song = 22; // its speakers are named within verses
        if (passage.verse > 0 && book > 0 && book != song && (book <= lastOfOld || book >= firstOfNew))
            verses.push_back({BCV(book <= lastOfOld ? book : book - 18, passage.chapter, passage.verse, translation),
                              QString::fromUtf8(passage.text).remove(notes).remove(marks).simplified()});
    }
    return verses;
}

/// Where a copy has other letters than the source, or words joined to the next one; empty when it is right. Where a
/// source has a note, it may lack the blank.
QString findFault(QString copied, const QString& source)
{
    copied.replace(u'’', u'\''); // sources have either
    qsizetype at = 0;
    for (qsizetype i = 0; i < source.size(); ++i) {
        at += source[i] != ' ' && copied.mid(at, 1) == " ";
        if (copied.mid(at++, 1) != source.mid(i, 1))
            return QString("\"%1\" is copied as \"%2\"")
                .arg(source.mid(std::max<qsizetype>(0, i - 20), 60), copied.mid(std::max<qsizetype>(0, at - 21), 60));
    }
    return at < copied.size() ? "more is copied: " + copied.mid(at) : QString();
}

} // namespace

/// Text is drawn over with the mouse from any letter to any other, and passages are copied with any options. What
/// arrives is that stretch of the Bible and nothing else, whatever stands between its words in the window.
///
///     LM_SEED=7 LM_STEPS=500 build/release/tests/views-CopyingTest
class CopyingTest : public DeskTest
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        const auto book = std::ranges::find(lm::starterBooks(), "web", &lm::StarterBook::name);
        if (!book->canBeMade())
            QSKIP("its text is not installed");
        DeskTest::initTestCase();
        LMLibrary::_sBook entry;
        entry.BOOKID = bible;
        entry.CATEGORY = ebcBibles;
        entry.TRANSLATION = "WEB";
        entry.LOCATION = book->write(m_folder.path());
        entry.PARENTID = LM::services().m_library->CategoryFolder(ebcBibles);
        LM::services().m_library->AddBook(entry);
        m_verses = readSource(book->texts.first(), "WEB");
        const auto number = [](const char* name, int otherwise) {
            return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
        };
        m_chance.seed(number("LM_SEED", 1));
        m_steps = number("LM_STEPS", 25);
    }

    void whatIsSelectedIsCopied()
    {
        CLMBookDoc* const document = m_program->open(bible);
        CLMView* const view = FindDocView<CLMView>(document);
        auto& header = CLMSettings::Instance()->m_enhanced.BibleSettings;
        for (auto* const fact : {&header.Title, &header.Edition, &header.Copyright})
            fact->value.second = false;
        BCV place;
        for (int step = 0; step < m_steps; ++step) {
            if (step % 10 == 0) {
                CLMSettings::Instance()->m_bookbibleview = 469 + m_chance.bounded(3); // layouts
                place = anyVerse().place;
                document->Refresh();
                QVERIFY(QuickFind(QString::fromStdString(FormatBCV(*LM::services().m_bookMap, place))));
                QTRY_VERIFY_WITH_TIMEOUT(view->ShowsBook() && !view->IsLoading(), patience);
                QTest::qWait(200); // it comes to rest at its verse
            }
            const QVariantList chosen =
                askPage(*document, eyes + QString("eyes.choose(%1)").arg(1 + m_chance.bounded(1000000))).toList();
            QCOMPARE(chosen.size(), 4);
            const QString text = chosen[1].toString().simplified();
            if (text.isEmpty())
                continue;
            draw(*document, chosen[0].toList());
            QTRY_VERIFY_WITH_TIMEOUT(view->HtmlHasTextSelection(), patience);
            QCOMPARE(copy(lm::copyCommand), text);

            // Whole verses, those in which words are selected.
            place.v = chosen[2].toUInt();
            BCV last = place;
            last.v = chosen[3].toUInt();
            if (place.v > 0)
                QCOMPARE(findFault(copy(lm::enhancedCopyCommand), cite({place, last}) + textOf({place, last})), "");
        }
    }

    void passagesAreCopiedAsAsked()
    {
        using Action = CLMPassagePages::Action;
        CLMSettings& settings = *CLMSettings::Instance();
        settings.m_booksettings.m_passagebibles = {{std::int32_t(bible), true}};
        auto& cleaning = settings.m_enhanced.StandardCopySettings;
        auto& citing = settings.m_enhanced.BibleSettings;
        for (int step = 0; step < m_steps; ++step) {
            for (LMEcSettings::CBaseSettings* const options :
                 std::initializer_list<LMEcSettings::CBaseSettings*>{&cleaning, &citing})
                for (auto* const option : options->GetOptions())
                    option->value.second = m_chance.bounded(2);
            cleaning.bRemoveVerseMarks.value.second = true;
            for (auto* const fact : {&citing.Title, &citing.Edition, &citing.Copyright})
                fact->value.second = false;
            const Action action = m_chance.bounded(2) ? Action::EnhancedCopy : Action::StandardCopy;
            std::vector<BCVRange> passages;
            QString wanted;
            for (int i = 0; i < 3; ++i) {
                const BCV first = anyVerse().place;
                const BCV last(first.b, first.c, first.v + m_chance.bounded(9), first.translation);
                const BCVRange passage = LM::services().m_bookMap->ClipRange("WEB", {first, last});
                if (textOf(passage).isEmpty() || textOf({passage.end, passage.end}).isEmpty())
                    continue;
                passages.push_back(passage);
                wanted += action == Action::StandardCopy ? cite(passage) + textOf(passage) : write(passage);
            }
            QVERIFY(CopySelectedPassages(passages, action, PassageSource::bibleList));
            const QString copied = QApplication::clipboard()->text();
            QCOMPARE(findFault(copied.simplified(), wanted.simplified()), "");
            // An empty line between two passages, and no other.
            QCOMPARE(copied.count("\n\n"), qsizetype(passages.size()) - 1);
            QVERIFY(!copied.contains("\n\n\n") && !copied.endsWith('\n'));
        }
    }

private:
    static constexpr int patience = 30000; ///< the machine may be busy with other tests
    static constexpr lm::BookId bible{0x01190115};

    const Verse& anyVerse()
    {
        for (;;)
            if (const Verse& verse = m_verses[m_chance.bounded(int(m_verses.size()))]; !verse.text.isEmpty())
                return verse;
    }

    /// Of verses in one chapter.
    QString textOf(const BCVRange& passage) const
    {
        QString text;
        for (const auto& [place, words] : m_verses)
            if (place.b == passage.start.b && place.c == passage.start.c && place.v >= passage.start.v &&
                place.v <= passage.end.v)
                text += words + ' ';
        return text.simplified().replace(u'’', u'\'');
    }

    static QString cite(const BCVRange& passage)
    {
        return QString::fromStdString(FormatBCVRange(*LM::services().m_bookMap, passage)) + " (WEB) ";
    }

    /// With the citations that the reader wants.
    QString write(const BCVRange& passage) const
    {
        const auto& options = CLMSettings::Instance()->m_enhanced.BibleSettings;
        const auto isOn = [](const auto& option) { return option.value.second; };
        const auto name = [&](const std::string& reference) {
            if (!isOn(options.bIncludeCitation))
                return QString();
            const char* const bible = isOn(options.bAttributesParentheses) ? " (WEB) " : " WEB ";
            return QString::fromStdString(reference) + (isOn(options.bIncludeTranslationName) ? bible : " ");
        };
        const CLMBookMap& map = *LM::services().m_bookMap;
        const bool isShort = isOn(options.bAttributesAbbrevBookName);
        if (isOn(options.bAttributesAboveText))
            return name(FormatBCVRangeEx(map, passage, isShort)) + textOf(passage) + ' ';
        QString text;
        for (BCV verse = passage.start; verse.v <= passage.end.v; ++verse.v)
            if (const QString words = textOf({verse, verse}); !words.isEmpty())
                text += name(FormatBCVEx(map, verse, isShort)) + words + ' ';
        return text;
    }

    static void draw(const CLMBookDoc& document, const QVariantList& places)
    {
        const QPoint start(places[0].toInt(), places[1].toInt()), end(places[2].toInt(), places[3].toInt());
        QWidget* const page = FindDocView<CLMView>(&document)->focusProxy();
        const int releases = askPage(document, "eyes.countReleases()").toInt();
        QTest::mousePress(page, Qt::LeftButton, {}, start);
        for (const QPoint point : {(start + end) / 2, end}) {
            QMouseEvent move(QEvent::MouseMove, point, page->mapToGlobal(point), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(page, &move);
            QTest::qWait(30);
        }
        QTest::mouseRelease(page, Qt::LeftButton, {}, end);
        QTRY_VERIFY_WITH_TIMEOUT(askPage(document, "eyes.countReleases()").toInt() > releases, patience);
    }

    QString copy(int command)
    {
        QSignalSpy copied(QGuiApplication::clipboard(), &QClipboard::dataChanged);
        m_program->commands().run(command);
        return copied.wait(patience) ? QGuiApplication::clipboard()->text().simplified() : "nothing copied";
    }

    QTemporaryDir m_folder;
    std::vector<Verse> m_verses;
    QRandomGenerator m_chance;
    int m_steps = 0;
};

int main(int argc, char** argv)
{
    return runTest<CopyingTest>(argc, argv);
}
#include "CopyingTest.moc"
