/*
 * Lets the reader pick a verse from three lists, or type its place over the list of books. Two
 * places are kept apart: m_selection is what the lists are filled from, m_pointed is what the
 * caption shows and accept() takes. A choice in the first two lists leads on to the next tab,
 * while pointing at an item changes the caption alone. FillChapters() has to run before
 * FillVerses(), which reads the verses and the chapter that it leaves behind.
 */
#include "libraryui/contents/BCVFinder.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "kit/Theme.h"
#include "libraryui/contents/NumberList.h"
#include "locations/BookLocation.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"
#include "shell/SyncObject.h"

#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QSignalBlocker>
#include <QTabWidget>
#include <QVBoxLayout>

#include <algorithm>

using lm::NumberList;

/// So that the eye finds 57 at once.
static constexpr int numberColumns = 10;

CLMBCVFinder::CLMBCVFinder(QWidget* parent, const CLMBookMap& map, const std::string& translation, const BCV& place)
    : CLMVistaDialog(parent)
    , m_map(map)
    , m_selection(1, 1, 1, translation)
    , m_caption(new QLabel)
    , m_pages(new QTabWidget)
{
    setWindowTitle(tr("BCV Finder"));
    SetMainInstruction(tr("Select a book, a chapter, and a verse"));
    SetMainIcon(QStringLiteral("bcv-finder"));
    SetFooterText(tr("On the Book tab, select a Book (i.e., Genesis). Once you have selected a book, Lanternist will "
                     "automatically move to the Chapter tab\nOn the Chapter tab, select a Chapter (i.e., 1). Once you "
                     "have selected a chapter, Lanternist will automatically move to the Verse tab\nOn the Verse tab, "
                     "choose a Verse."));
    SetExpandoTexts(tr("Show Details"), tr("Hide Details"));

    m_caption->setFont(lm::look::strong());
    body()->addWidget(m_caption);
    body()->addWidget(m_pages, 1);
    m_books = addPage(tr("BOOK"), new NumberList(4, QListView::TopToBottom));
    m_chapters = addPage(tr("CHAPTER"), new NumberList(numberColumns, QListView::LeftToRight));
    m_verseList = addPage(tr("VERSE"), new NumberList(numberColumns, QListView::LeftToRight));
    m_books->setReader([this](const QString& typed) { return ReadPlace(typed); });
    connect(m_books, &NumberList::chosen, this, &CLMBCVFinder::OnBookChosen);
    connect(m_chapters, &NumberList::chosen, this, &CLMBCVFinder::OnChapterChosen);
    connect(m_verseList, &NumberList::chosen, this, &CLMBCVFinder::OnVerseChosen);
    // A click on another book or chapter chooses its first verse.
    connect(m_books, &NumberList::pointedAt, this, [this](std::uint32_t book) {
        // The selected book gets its full place back: with John 3:16 selected, passing over Mark
        // shows Mark 1:1, and returning to John shows John 3:16 again.
        PointAt(book == m_selection.b ? m_selection : BCV(book, 1, 1, m_selection.translation));
    });
    connect(m_chapters, &NumberList::pointedAt, this, [this](std::uint32_t chapter) {
        const BCV start(m_selection.b, chapter, 1, m_selection.translation);
        PointAt(chapter == m_selection.c ? m_selection : start);
    });
    connect(m_verseList, &NumberList::pointedAt, this, [this](std::uint32_t verse) {
        PointAt({m_selection.b, m_selection.c, verse, m_selection.translation});
    });

    addButton(tr("Go"), Accepted)->setDefault(true);
    addButton(tr("Exit"), Rejected);
    setHelpTopic(221);

    const BCV start = map.InTranslation(place.b ? place : GetReadersPassage(), translation);
    // A place for which this translation has no verse is dropped, and the dialog begins at the 1,
    // 1, 1 of the initializer list.
    if (!map.GetVerses(translation, {start, start}).empty())
        m_selection = start;
    FillBooks();
    FillChapters();
    FillVerses();
    // Comes last, since the fills above may have put chapter or verse back to 1 while their lists
    // were kept silent.
    PointAt(m_selection);
    m_books->setFocus();
    resize(860, 640);
}

NumberList* CLMBCVFinder::addPage(const QString& title, NumberList* list)
{
    list->setFrameShape(QFrame::NoFrame);
    m_pages->addTab(list, title);
    return list;
}

void CLMBCVFinder::FillBooks()
{
    const QSignalBlocker quiet(m_books);
    const std::string& translation = m_selection.translation;
    const LMLibrary::BookPtr record = LM::services().m_library->FindBookByTrans(QString::fromStdString(translation));
    const CLMBookPtr bible = record ? LM::services().m_bookCache->GetBook(record->BOOKID) : nullptr;
    for (const CLMBookMap::Book& book : m_map.GetBookList(translation)) {
        const BCV whole(book.number, 0, 0, translation);
        if (!bible || bible->GetStructure()->FindKey(CLMBookReference(whole), true)) // it may be a New Testament only
            m_books->add(book.number, QString::fromStdString(FormatReadingRange(m_map, whole)));
    }
    m_books->setCurrentNumber(m_selection.b);
}

/// Chapter and verse stay what they were as far as the book has them.
void CLMBCVFinder::FillChapters()
{
    const BCV book(m_selection.b, 0, 0, m_selection.translation);
    m_verses = m_map.GetVerses(m_selection.translation, {book, book});
    const auto isChosen = [this](const BCV& verse) { return verse.c == m_selection.c; };
    if (std::none_of(m_verses.begin(), m_verses.end(), isChosen))
        m_selection.c = m_selection.v = 1;

    // setCurrentNumber() would otherwise emit pointedAt and change the caption before the verses
    // are filled in and m_selection is settled.
    const QSignalBlocker quiet(m_chapters);
    m_chapters->clear();
    std::uint32_t last = 0;
    // A chapter is added where the number changes, so 1, 1, 1, 2, 2 gives two items. That needs
    // the verses of a chapter to stand together; a leading chapter 0 gets no item.
    for (const BCV& verse : m_verses)
        if (verse.c != std::exchange(last, verse.c))
            m_chapters->add(verse.c, tr("Chapter %1").arg(verse.c));
    m_chapters->setCurrentNumber(m_selection.c);
}

void CLMBCVFinder::FillVerses()
{
    const QSignalBlocker quiet(m_verseList);
    m_verseList->clear();
    bool hasChosen = false;
    for (const BCV& verse : m_verses) {
        if (verse.c != m_selection.c)
            continue;
        m_verseList->add(verse.v, tr("Verse %1").arg(verse.v));
        hasChosen |= verse.v == m_selection.v;
    }
    if (!hasChosen)
        m_selection.v = 1;
    m_verseList->setCurrentNumber(m_selection.v);
}

/// Behind the name of a book. What the book doesn't have, such as its chapter 99, leaves the choice open.
bool CLMBCVFinder::ReadPlace(const QString& typed)
{
    // A letter and, somewhere behind it, a digit: "john 3" and "1 john 3" fit, "1 john" doesn't
    // and is left to the list's search for names.
    static const QRegularExpression place("\\pL.*\\d");
    if (!typed.contains(place))
        return false;
    const BCVRange verses = lm::readTypedPlace(typed, m_map, m_selection.translation);
    if (!verses.IsEmpty()) {
        // Moving the current item can emit pointedAt, which points at a verse of the book and
        // clears m_isTyped. So the exact place is set after it, and the flag last of all, as
        // PointAt() clears it too.
        m_books->setCurrentNumber(verses.start.b);
        PointAt({verses.start.b, std::max(verses.start.c, 1u), std::max(verses.start.v, 1u), m_selection.translation});
        m_isTyped = true;
    } else if (typed.back().isDigit()) {
        // When "john 9" becomes "john 99", this goes back to John 1:1, no longer as a typed place,
        // so Enter opens the chapters. Unreadable text that ends in a colon keeps the place read
        // before, as the verse may follow.
        PointAt({m_pointed.b, 1, 1, m_selection.translation});
    }
    return true;
}

void CLMBCVFinder::OnBookChosen(std::uint32_t book)
{
    // Enter behind a whole typed place finishes at once, at m_pointed and not at the book's first
    // verse. Pointing at something else has cleared the flag, and then the chapters come next.
    if (m_isTyped && book == m_pointed.b)
        return accept();
    m_selection = BCV(book, 1, 1, m_selection.translation);
    FillChapters();
    FillVerses();
    PointAt(m_selection);
    m_pages->setCurrentWidget(m_chapters);
    m_chapters->setFocus();
}

void CLMBCVFinder::OnChapterChosen(std::uint32_t chapter)
{
    m_selection.c = chapter;
    m_selection.v = 1;
    FillVerses();
    PointAt(m_selection);
    m_pages->setCurrentWidget(m_verseList);
    m_verseList->setFocus();
}

void CLMBCVFinder::OnVerseChosen(std::uint32_t verse)
{
    PointAt({m_selection.b, m_selection.c, verse, m_selection.translation});
    accept();
}

void CLMBCVFinder::PointAt(const BCV& verse)
{
    m_pointed = verse;
    m_isTyped = false;
    m_caption->setText(QString::fromStdString(verse.translation + " - " + FormatBCV(m_map, verse)));
}

void CLMBCVFinder::accept()
{
    // OpenSelection() reads m_selection, so this comes before it. After Exit, GetSelection() may
    // hold a half-made choice, since choosing a book or a chapter changes it already.
    m_selection = m_pointed;
    if (m_bNavigateOnFinish)
        OpenSelection();
    CLMVistaDialog::accept();
}

void CLMBCVFinder::OpenSelection() const
{
    if (!GoToReference(CLMBookReference(m_selection)))
        return;
    if (const CLMDocBase* const document = GetActiveDocument())
        document->GetMainView()->setFocus(); // he reads on there, and not in the note below it
}
