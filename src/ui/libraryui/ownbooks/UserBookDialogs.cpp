/*
 * Asks for a new item in a book the user writes: one dialog each for a day, a verse, an item under
 * a word and a word itself. The shared base sets the caption, and the constructors add their
 * fields and then the buttons. While the user types or chooses, the dialogs work out anew whether
 * the input is complete. They change nothing in the book; the caller reads the name, the reference
 * and the place after exec and adds the item itself. The dialogs for words hold the book by
 * reference, so it must outlive them.
 */
#include "libraryui/ownbooks/UserBookDialogs.h"

#include "books/user/UserBookStructure.h"
#include "kit/ScreenReader.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QRegularExpression>

namespace
{

/// What the user can read here, but not change. The keys don't come to it, so screen readers say it with the dialog.
QLineEdit* addFixedField(QDialog& dialog, QFormLayout& form, const QString& label, const QString& text)
{
    auto* const field = new QLineEdit(text);
    field->setEnabled(false);
    form.addRow(label, field);
    // Built from the window title, which must be set by now; the constructor of
    // CLMUserBookAddItemDialog does that. A second fixed field in the same dialog would replace
    // what the first one set here.
    dialog.setAccessibleName(dialog.windowTitle() + QStringLiteral(", %1 %2").arg(label, text));
    return field;
}

// Signals are held back, so the slots don't run for a half-filled list, and callers must update
// what depends on it. A key that isn't among the items selects the first row; an empty list stays
// without a choice.
void fill(QComboBox& choices, const std::vector<CLMBookStructure::Child>& items, std::int32_t chosen)
{
    const QSignalBlocker quiet(choices);
    choices.clear();
    for (const auto& [key, title] : items)
        choices.addItem(title, key);
    choices.setCurrentIndex(std::max(choices.findData(chosen), 0));
}

} // namespace

CLMUserBookAddItemDialog::CLMUserBookAddItemDialog(QWidget* parent, const QString& caption)
    : CLMEditItemBaseDialog(parent)
{
    setWindowTitle(caption);
    SetMainInstruction(caption);
    SetMainIcon(QStringLiteral("add"));
}

CLMUserBookAddDateDialog::CLMUserBookAddDateDialog(QWidget* parent, const QString& date)
    : CLMUserBookAddItemDialog(parent, tr("Add New Item"))
{
    addFixedField(*this, *form(), tr("Date:"), date);
    addNameField(tr("&Caption:"))->setText(tr("New Item"));
    addNameButtons(tr("OK"), 452);
}

CLMUserBookAddVerseDialog::CLMUserBookAddVerseDialog(QWidget* parent, const QString& chapter, std::vector<BCV> verses,
                                                     std::uint32_t number, std::vector<BCV> written)
    : CLMUserBookAddItemDialog(parent, tr("Add New Item"))
    , m_verses(std::move(verses))
    , m_written(std::move(written))
    , m_verse(new QComboBox)
{
    for (const BCV& verse : m_verses)
        m_verse->addItem(QString::number(verse.v));
    // In a mere list, the number of a verse that isn't offered would choose another one.
    m_verse->setEditable(true);
    // A verse that already has its item is missing from the rows but found in m_written, so its
    // number stays in the field. The default 0 normally matches nothing and leads to the first
    // row.
    m_verse->setCurrentText(QString::number(number));
    if (!FindChosen())
        m_verse->setCurrentIndex(0);
    // Otherwise Return would add the typed text as a new row.
    m_verse->setInsertPolicy(QComboBox::NoInsert);
    // The completer that an editable box brings along would fill in the rest while he types: with
    // 1 already written and so not in the list, "1" could turn into "10".
    m_verse->setCompleter(nullptr);
    form()->addRow(chapter + ':', m_verse);
    QLineEdit* const name = addNameField(tr("Caption:"));
    name->setEnabled(false); // the contents call it so
    name->setPlaceholderText(tr("The chapter doesn't have this verse"));
    // Brings the caption and the buttons in line with the typed number. In chapter "John 3", 16
    // gives "John 3:16", with a note added if that verse has its item already; a number not found
    // empties the caption, so that the placeholder shows.
    const auto update = [=, this] {
        const BCV* const chosen = FindChosen();
        const bool isWritten = chosen && std::ranges::find(m_written, chosen->v, &BCV::v) != m_written.end();
        const QString caption = isWritten ? tr("%1:%2 (go on with what is there)") : QStringLiteral("%1:%2");
        name->setText(chosen ? caption.arg(chapter).arg(chosen->v) : QString());
        updateButtons();
    };
    addNameButtons(tr("OK"), 456);
    connect(m_verse, &QComboBox::currentTextChanged, name, update);
    connect(m_verse->lineEdit(), &QLineEdit::returnPressed, name, [=, this] {
        if (FindChosen())
            return;
        lm::say(name->placeholderText()); // what he writes on would go nowhere, in silence
        m_verse->lineEdit()->selectAll();
    });
    // The connections came after the first number was set, so the first update is made by hand.
    update();
    m_verse->setFocus();
    m_verse->lineEdit()->selectAll();
}

// Needs a chosen verse: FindChosen is dereferenced without a check. isComplete asks for the same,
// so call this after the dialog was accepted.
CLMBookReference CLMUserBookAddVerseDialog::CreateReference() const
{
    const BCV& verse = *FindChosen();
    return CLMBookReference(BCVRange{verse, verse});
}

/// What is written on a passage, as "11-32", stands where that begins.
const BCV* CLMUserBookAddVerseDialog::FindChosen() const
{
    // Takes the first number, with or without a dash and a second one: "11-32" and "11-" give 11.
    // Text such as "11a" doesn't match, and its empty capture becomes 0, as does a number too
    // large for the type.
    static const QRegularExpression first("^\\s*(\\d+)\\s*(?:[-\u2010-\u2015]\\s*\\d*\\s*)?$");
    const std::uint32_t number = first.match(m_verse->currentText()).captured(1).toUInt();
    // The offered verses come first, then the written ones. The pointer leads into these const
    // members and is good as long as the dialog lives.
    for (const std::vector<BCV>* const verses : {&m_verses, &m_written})
        if (const auto found = std::ranges::find(*verses, number, &BCV::v); found != verses->end())
            return &*found;
    return nullptr;
}

CLMUserBookAddWordItemDialog::CLMUserBookAddWordItemDialog(QWidget* parent, const CLMWordUserBookStructure& book,
                                                           std::int32_t letter, std::int32_t topic)
    : CLMUserBookAddItemDialog(parent, tr("Add New Item"))
    , m_book(book)
    , m_letters(new QComboBox)
    , m_topics(new QComboBox)
{
    form()->addRow(tr("&Alpha:"), m_letters);
    form()->addRow(tr("Topic &Name:"), m_topics);
    addNameField(tr("Item &Title:"))->setText(tr("New Item"));
    fill(*m_letters, m_book.GetChildKeys(0), letter);
    fillTopics();
    m_topics->setCurrentIndex(std::max(m_topics->findData(topic), 0));
    addNameButtons(tr("OK"), 490);
    // Another letter brings other topics. As fill keeps m_topics quiet, the connection below
    // doesn't hear of it and the buttons are updated here.
    connect(m_letters, &QComboBox::currentIndexChanged, this, [this] {
        fillTopics();
        updateButtons();
    });
    connect(m_topics, &QComboBox::currentTextChanged, this, [this] { updateButtons(); });
}

// A letter without topics turns the box into a field for a new name; one with topics makes it a
// mere list again. The line edit exists only while the box is editable, hence the test.
void CLMUserBookAddWordItemDialog::fillTopics()
{
    fill(*m_topics, m_book.GetChildKeys(m_letters->currentData().toInt()), 0);
    m_topics->setEditable(!m_topics->count());
    if (QLineEdit* const name = m_topics->lineEdit())
        name->setPlaceholderText(tr("The name of a new topic"));
}

std::int32_t CLMUserBookAddWordItemDialog::GetTopic() const
{
    return m_topics->currentData().toInt();
}

QString CLMUserBookAddWordItemDialog::GetNewTopic() const
{
    return m_topics->isEditable() ? m_topics->currentText().trimmed() : QString();
}

// Any listed topic will do. Without one, the typed name must have a letter in the book, and that
// letter counts, not the one chosen above: a name with T belongs under T even if the list stands
// at S.
bool CLMUserBookAddWordItemDialog::isComplete() const
{
    const QString topic = GetNewTopic();
    const bool hasTopic = m_topics->count() > 0 || m_book.FindLetterTopicOf(topic);
    return CLMUserBookAddItemDialog::isComplete() && hasTopic;
}

CLMUserBookAddWordTopicDialog::CLMUserBookAddWordTopicDialog(QWidget* parent, const CLMWordUserBookStructure& book,
                                                             const QString& letter)
    : CLMUserBookAddItemDialog(parent, tr("Add Topic"))
    , m_book(book)
{
    QLineEdit* const alpha = addFixedField(*this, *form(), tr("Alpha:"), letter);
    alpha->setPlaceholderText(tr("A name needs a letter from A to Z"));
    QLineEdit* const name = addNameField(tr("Topic &Name:"));
    name->setText(tr("%1 - New Item").arg(letter));
    // Connected after the name was preset, so the given letter shows until the first change.
    // isComplete makes sure that there is a letter before GetLetter is dereferenced.
    connect(name, &QLineEdit::textChanged, alpha,
            [=, this] { alpha->setText(isComplete() ? m_book.GetTitle(*GetLetter()) : QString()); });
    addNameButtons(tr("OK"), 489);
}

std::optional<std::int32_t> CLMUserBookAddWordTopicDialog::GetLetter() const
{
    return m_book.FindLetterTopicOf(GetName());
}
