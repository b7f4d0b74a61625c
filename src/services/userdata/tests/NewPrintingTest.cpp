#include "userdata/NewPrinting.h"

#include "books/tests/BookStandIn.h"
#include "userdata/AnnotationStore.h"

#include <QTemporaryDir>
#include <QtTest>

using lm::BookId;

namespace
{

constexpr BookId joel{7};

/// Its sections are about verses of Joel; 0 is one that is about nothing, such as a preface.
class Printing : public BookStandIn, public CLMBookStructure
{
public:
    explicit Printing(std::vector<std::uint32_t> verses)
        : BookStandIn({.id = joel, .category = ebcBibles})
        , m_verses(std::move(verses))
    {
    }
    std::shared_ptr<CLMBookStructure> GetStructure() const override { return std::make_shared<Printing>(m_verses); }
    QString GetTitle(std::int32_t key) const override { return key == 0 ? "Joel" : "Preface"; }
    std::int32_t FindNextPageKey(std::int32_t key) const override
    {
        return key + 1 < std::int32_t(m_verses.size()) ? key + 1 : -1;
    }
    std::shared_ptr<CLMBookReference> GetReference(std::int32_t key) const override
    {
        const std::uint32_t verse = std::size_t(key) < m_verses.size() ? m_verses[key] : 0;
        return verse ? std::make_shared<CLMBookReference>(BCV(29, 1, verse)) : std::make_shared<CLMBookReference>();
    }

private:
    std::vector<std::uint32_t> m_verses;
};

} // namespace

class NewPrintingTest : public QObject
{
    Q_OBJECT

private slots:
    void marksStayAtTheirVerses()
    {
        const QTemporaryDir folder;
        CLMAnnotationStore store;
        QVERIFY(store.Open(folder.filePath("userdata.db3")));
        for (const std::int32_t section : {1, 2, 4, 5}) {
            CLMNote note({joel, section}, "note");
            note.SetName("verse " + std::to_string(section));
            QVERIFY(store.UpdateNote(note));
        }
        CLMBookMark highlight({joel, 2}, {3, 5}, 0xFF);
        QVERIFY(store.UpdateBookmark(highlight));
        const auto notes = [&store] {
            QStringList places;
            for (const CLMNote& note : store.GetNotesInRange(joel))
                places += QStringLiteral("%1: %2").arg(note.GetSectionKey()).arg(note.GetName().c_str());
            return places.join(", ");
        };
        const QString before = "1: verse 1, 2: verse 2, 4: verse 4, 5: verse 5";

        lm::followNewPrinting(store, Printing({0, 1, 2, 3, 4, 5}));
        QCOMPARE(notes(), before);
        // With a preface of one section, each key is another one's old key.
        lm::followNewPrinting(store, Printing({0, 0, 1, 2, 3, 4, 5}));
        QCOMPARE(notes(), "2: verse 1, 3: verse 2, 5: verse 4, 6: verse 5");
        QCOMPARE(store.GetBookmarks(joel).front().GetSectionKey(), 3);
        CLMNote onPreface({joel, 1}, "note");
        onPreface.SetName("preface");
        QVERIFY(store.UpdateNote(onPreface));
        lm::followNewPrinting(store, Printing({0, 0, 1, 2, 3, 4, 5}));
        // What a printing lacks waits for the next one.
        lm::followNewPrinting(store, Printing({0, 1, 2, 3, 5}));
        QCOMPARE(notes(), "-1: verse 4, -1: preface, 1: verse 1, 2: verse 2, 4: verse 5");
        lm::followNewPrinting(store, Printing({0, 1, 2, 3, 4, 5}));
        QCOMPARE(notes(), "-1: preface, " + before);
    }
};

QTEST_GUILESS_MAIN(NewPrintingTest)
#include "NewPrintingTest.moc"
