/*
 * Lets the reader pick a word of a book and hands it to the query field. Choices run one way: the
 * book decides the languages, the language decides the words, and the typed letters decide which
 * row is current. Each step ends by calling the next, so a new book goes through ShowLanguages and
 * ShowWords to FindStart. The combo boxes start the same chain by their signals, which are
 * therefore blocked while a box is refilled. The model shares ownership of the word list and keeps
 * sorted keys that point back into it.
 */
#include "searchui/WordListPanel.h"

#include "books/BookCache.h"
#include "books/WordList.h"
#include "kit/Theme.h"
#include "libraryui/BookNames.h"
#include "libraryui/LibrarySelectCtrl.h"
#include "searchui/SearchForm.h"
#include "searchui/SearchServices.h"
#include "searchui/Transliteration.h"
#include "words/Matching.h"

#include <QAbstractListModel>
#include <QComboBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeView>

using namespace lm;

namespace
{

/// The script in which a list has its words, by the name of its language.
Script scriptOf(const QString& language)
{
    // This test comes first, because "Greek Morphology" would also pass the prefix test below and
    // have its letters turned into Greek ones.
    if (language.contains(QLatin1String("Transliterated")) || language == QLatin1String("Greek Morphology"))
        return Script::latin;
    return language.startsWith(QLatin1String("Greek"))    ? Script::greek
           : language.startsWith(QLatin1String("Hebrew")) ? Script::hebrew
                                                          : Script::latin;
}

} // namespace

/// The words in alphabetical order, whatever their capitals and accents. A word itself is read when it is shown.
class lm::WordListModel : public QAbstractListModel
{
public:
    using QAbstractListModel::QAbstractListModel;

    // Takes over a list, or none: null leaves the model without rows. The keys are worked out once
    // here, so that find can compare them without reading the words again.
    void show(std::shared_ptr<const CLMBookWordList> words, int language)
    {
        // A reset makes the view drop its current row, so ShowWords has to call FindStart
        // afterwards.
        beginResetModel();
        m_words = std::move(words);
        m_language = language;
        m_rows.clear();
        for (int i = 0, count = m_words ? m_words->GetWordCount(language) : 0; i < count; ++i)
            m_rows.push_back({wordKey(m_words->GetWord(language, i), {}), i});
        // Stable, so words that differ in capitals or accents alone, and thus share a key, keep
        // the order of the list.
        std::ranges::stable_sort(m_rows, {}, &Row::key);
        endResetModel();
    }
    int rowCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : static_cast<int>(m_rows.size());
    }
    QVariant data(const QModelIndex& index, int role) const override
    {
        // Rows are sorted, so a row number is no word number; Row::word leads back to the place in
        // the list.
        return role == Qt::DisplayRole ? QVariant(m_words->GetWord(m_language, m_rows[index.row()].word)) : QVariant();
    }
    /// Where words that begin like this stand, or would stand.
    int find(const QString& start) const
    {
        // The first key that is not less than the start. With the keys a, c, e, the letter d gives
        // row 2; z would give 3, past the end, and is held at 2. In an empty model size() - 1
        // wraps to a huge number, the minimum is 0, and index(0) is then invalid.
        const auto row = std::ranges::lower_bound(m_rows, wordKey(start, {}), {}, &Row::key);
        return static_cast<int>(std::min<std::size_t>(row - m_rows.begin(), m_rows.size() - 1));
    }
    /// The first Greek word that begins like this in Latin letters; nothing when none does.
    std::optional<int> findSound(const QString& start) const
    {
        // Goes through the rows one by one, since they are sorted by their Greek keys and not by
        // sound. The sound of the start is worked out once, in the capture.
        const auto row = std::ranges::find_if(
            m_rows, [sound = SoundOf(start)](const Row& row) { return SoundOf(row.key).startsWith(sound); });
        return row == m_rows.end() ? std::nullopt : std::optional(static_cast<int>(row - m_rows.begin()));
    }

private:
    // The key is what rows are sorted and searched by; the number is the word's index within
    // m_language.
    struct Row {
        QString key;
        int word;
    };
    std::shared_ptr<const CLMBookWordList> m_words;
    int m_language = 0;
    std::vector<Row> m_rows;
};

CLMWordListDialog::CLMWordListDialog(const SearchServices& services, CLMKeyboardInput& input,
                                     const LMLibrary::BookPtr& only, QWidget* parent)
    : CLMDialogPanel(parent)
    , m_services(services)
    , m_input(input)
    , m_book(new QComboBox)
    , m_language(new QComboBox)
    , m_start(new QLineEdit)
    , m_words(new WordListModel(this))
    , m_list(new QTreeView)
    , m_insert(new QPushButton(tr("Inse&rt")))
{
    m_book->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_book->setPlaceholderText(tr("Choose a book to see its words"));
    m_start->setObjectName(QStringLiteral("start"));
    m_start->setPlaceholderText(tr("first letters, Latin ones will do"));
    // Of a plain list, screen readers ask all its thousands of words before they say anything.
    m_list->setHeaderHidden(true);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setModel(m_words);
    // A dialog around the panel could otherwise make this the button that Enter presses.
    m_insert->setAutoDefault(false);
    form()->addRow(tr("&Book:"), m_book);
    form()->addRow(tr("Lang&uage:"), m_language);
    form()->addRow(tr("Be&gins with:"), m_start);
    form()->addRow(m_list);
    form()->addRow(atLeft(m_insert));
    form()->setContentsMargins(look::gap, look::gap, look::gap, look::gap);

    connect(m_book, &QComboBox::currentIndexChanged, this, &CLMWordListDialog::ShowLanguages);
    connect(m_language, &QComboBox::currentIndexChanged, this, &CLMWordListDialog::ShowWords);
    // textEdited reports what the reader types and not what the program sets.
    connect(m_start, &QLineEdit::textEdited, this, &CLMWordListDialog::FindStart);
    connect(m_insert, &QPushButton::clicked, this, &CLMWordListDialog::InsertWord);
    connect(m_list, &QTreeView::doubleClicked, this, &CLMWordListDialog::InsertWord);
    m_start->installEventFilter(this);
    m_list->installEventFilter(this);
    // Comes last, as it runs the whole chain, which needs the model in place and the fields made.
    FillBooks(only);
}

void CLMWordListDialog::FillBooks(const LMLibrary::BookPtr& only)
{
    std::vector<LMLibrary::BookPtr> books = only ? std::vector{only} : m_services.library.GetBooks();
    // What the reader writes himself has no list.
    std::erase_if(books, [](const auto& book) {
        return !CLMLibrarySelectCtrl::IsSearchable(book->CATEGORY) || book->CATEGORY == ebcUserBooks;
    });
    {
        // Without this, a change of the current row would call ShowLanguages for a half-filled
        // box; it runs once, below.
        const QSignalBlocker quiet(m_book);
        for (const NamedBook& book : listByName(books))
            m_book->addItem(book.name, int(book.id));
        // Row -1 shows the placeholder. If the one book was sorted out above, the box is empty and
        // row 0 comes to -1 too.
        m_book->setCurrentIndex(only ? 0 : -1);
        m_book->setEnabled(!only);
    }
    ShowLanguages();
}

void CLMWordListDialog::ShowLanguages()
{
    // No book chosen, or a book without a list, gives null here, and then the language box stays
    // empty and ShowWords clears the rows.
    const CLMBookPtr book =
        m_book->currentIndex() < 0 ? nullptr : m_services.books.GetBook(BookId(m_book->currentData().toInt()));
    const auto words = book ? book->GetWordList() : nullptr;
    {
        const QSignalBlocker quiet(m_language);
        m_language->clear();
        for (const int language : words ? words->GetLanguages() : std::vector<int>())
            m_language->addItem(QString::fromLatin1(wordListLanguages[language].name), language);
        // Each number moves with its name, being the data of the same item. Sorting comes before
        // the choice below, which takes a row. findText wants the whole name, so "Greek
        // Morphology" doesn't count as "Greek"; its -1 for no match becomes row 0, the first by
        // name.
        m_language->model()->sort(0);
        // A book that has Greek words is read for them; its English ones are headings and remarks.
        m_language->setCurrentIndex(std::max(m_language->findText(QStringLiteral("Greek")), 0));
        m_language->setEnabled(m_language->count() > 1);
    }
    ShowWords();
}

void CLMWordListDialog::ChooseLanguage(int language)
{
    // A language that the book lacks leaves the choice as it is. A new row reaches ShowWords by
    // the box's signal.
    if (const int row = m_language->findData(language); row >= 0)
        m_language->setCurrentIndex(row);
}

void CLMWordListDialog::ShowWords()
{
    const CLMBookPtr book =
        m_language->currentIndex() < 0 ? nullptr : m_services.books.GetBook(BookId(m_book->currentData().toInt()));
    // An empty box has no data and gives language 0, which is not looked up, because the list is
    // null then.
    m_words->show(book ? book->GetWordList() : nullptr, m_language->currentData().toInt());
    for (QWidget* const field : std::initializer_list<QWidget*>{m_start, m_list, m_insert})
        field->setEnabled(m_words->rowCount() > 0);
    // The letters stay when book or language change, and are looked up anew in the new words.
    FindStart(m_start->text());
}

void CLMWordListDialog::FindStart(const QString& typed)
{
    const Script script = scriptOf(m_language->currentText());
    // Greek is tried by its sound first. When no word sounds like that, the letters are turned
    // into Greek ones and find gives the nearest place in the alphabet.
    const std::optional<int> heard = script == Script::greek ? m_words->findSound(typed) : std::nullopt;
    const QModelIndex word = m_words->index(heard ? *heard : m_words->find(Transliterate(script, typed)));
    // Making the row current is what lets Enter in the letters field insert it without a visit to
    // the list.
    m_list->setCurrentIndex(word);
    m_list->scrollTo(word, QAbstractItemView::PositionAtTop);
}

/// Enter takes the word; the arrows lead from the letters into the list.
bool CLMWordListDialog::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return CLMDialogPanel::eventFilter(receiver, event);
    switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        InsertWord();
        // Taken here, so that Enter doesn't also reach the dialog and start the search.
        return true;
    case Qt::Key_Down:
        // In the list itself the arrow keeps its usual work of going one row down.
        if (receiver == m_list)
            break;
        m_list->setFocus();
        return true;
    default:
        break;
    }
    return CLMDialogPanel::eventFilter(receiver, event);
}

void CLMWordListDialog::InsertWord()
{
    // Without a current row the index is invalid and its text empty, so nothing is added and no
    // signal goes out.
    const QString word = m_list->currentIndex().data().toString();
    if (word.isEmpty())
        return;
    m_input.AddWord(word);
    emit wordTaken(BookId(m_book->currentData().toInt()));
}
