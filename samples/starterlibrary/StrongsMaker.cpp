/*
 * Writes two dictionaries into one book with four levels of nodes: the book, a dictionary, a
 * hundred of numbers and an entry. Each entry's text runs through a TagReader. Its marks change
 * style, paragraph, link or flags, and its texts are written as the flags stand at that moment, so
 * the order of the pieces in the source decides the result. The finished book is moved out at the
 * end.
 */
#include "starterlibrary/StrongsMaker.h"

#include "starterlibrary/BibleBooks.h"
#include "starterlibrary/EntryModule.h"
#include "starterlibrary/TagReader.h"

#include <QRegularExpression>

namespace lm
{

namespace
{

class StrongsMaker
{
public:
    explicit StrongsMaker(const ZidWriter::About& about)
        : m_book(about)
    {
        const ZidParagraph plain;
        m_title = m_book.style({.halfPoints = 40, .bold = true}, plain);
        m_headword = m_book.style({.halfPoints = 36}, plain);
        m_text = m_book.style({}, plain);
        m_bold = m_book.style({.bold = true}, plain);
        m_italic = m_book.style({.italic = true}, plain);
        m_book.beginNode({.level = 0, .title = about.title, .startsPage = true});
        m_book.setStyle(m_title);
        m_book.text(about.title);
    }

    void addDictionary(const QString& title, QChar letter, const EntryModule& dictionary);
    // Moves the book out, so nothing may be added afterwards.
    ZidWriter take() { return std::move(m_book); }

private:
    void beginHundred(QChar letter, int hundred);
    void addEntry(const QString& number, QByteArrayView text);
    void addText(const QString& text);
    void readMark(const TagReader& mark);

    ZidWriter m_book;
    std::uint8_t m_title, m_headword, m_text, m_bold, m_italic;
    bool m_startsPage = false; ///< of the next entry: the first one shares the page of its heading
    bool m_headwordWritten = false;
    bool m_raised = false;
    bool m_definition = false;
    bool m_skipped = false;
    bool m_reference = false; ///< the text is the number of another entry
    bool m_hebrew = false;
};

/// The Hebrew source has lost its commas, "{chief} father" stands for "chief, father", and a letter of its
/// transcription.
QString withoutFaults(QString text)
{
    // The comma goes behind closing brackets and quotation marks: "{father})" becomes "father),".
    // The opening braces are removed first and leave no trace.
    static const QRegularExpression closing("\\}([)\"]*)");
    return text.remove('{').replace(closing, "\\1,").replace(u'ώ', u'ś');
}

/// The words by which the King James Version renders an entry stand behind a dash.
QString withDash(QString text)
{
    text.replace(":--", ": — ").replace(": - ", ": — ");
    return text.startsWith(" - ") ? " — " + text.mid(3) : text;
}

void StrongsMaker::addDictionary(const QString& title, QChar letter, const EntryModule& dictionary)
{
    m_book.beginNode({.level = 1, .title = title, .startsPage = true});
    m_book.setStyle(m_title);
    m_book.text(title);
    m_startsPage = false;
    m_hebrew = letter == 'H';
    // No number gives -1, so the first entry always opens a hundred, even H1 with 1 / 100 = 0.
    int hundred = -1;
    int last = 0;
    for (const EntryModule::Entry& entry : dictionary.entries()) {
        const int number = entry.key.toInt();
        // A few numbers were never used, and one comes twice.
        if (number < 1 || !entry.text.contains("<orth>") || std::exchange(last, number) == number)
            continue;
        if (hundred != number / 100)
            beginHundred(letter, hundred = number / 100);
        addEntry(letter + QString::number(number), entry.text);
    }
}

// Hundred 4 becomes "H400 – H499". There is no entry 0, so hundred 0 becomes "H1 – H99".
void StrongsMaker::beginHundred(QChar letter, int hundred)
{
    const QString first = letter + QString::number(std::max(100 * hundred, 1));
    const QString last = letter + QString::number(100 * hundred + 99);
    const QString title = first + " – " + last;
    m_book.beginNode({.level = 2, .title = title, .startsPage = m_startsPage});
    m_book.setStyle(m_bold);
    m_book.text(title);
    m_startsPage = false;
}

void StrongsMaker::addEntry(const QString& number, QByteArrayView text)
{
    m_book.beginNode({.level = 3, .title = number, .startsPage = m_startsPage});
    m_startsPage = true;
    // These flags belong to one entry. Left over from the last one, they would cost this entry the
    // paragraph breaks behind its headword and before its definition.
    m_headwordWritten = m_definition = m_skipped = false;
    m_book.setStyle(m_bold);
    m_book.text(number + ' ');
    TagReader reader(text);
    while (reader.next()) {
        if (!reader.isText())
            readMark(reader);
        else if (!m_skipped)
            addText(reader.text());
    }
}

void StrongsMaker::addText(const QString& text)
{
    if (m_reference) { // "H0175"; the mark itself may name the wrong language
        // Going through a number drops the zeros in front: "H0175" becomes "H175", the form in
        // which addEntry names its nodes.
        const QString number = text.left(1) + QString::number(text.mid(1).toInt());
        m_book.beginLink(ZidWriter::Link::Strongs, number.toUtf8());
        m_book.text(number);
        m_book.endLink();
    } else if (text.trimmed().startsWith(',')) {
        // Dropping what precedes the comma joins it to the word written before.
        m_book.text(text.mid(text.indexOf(','))); // it stands on a line of its own
    } else {
        m_book.text(withDash(m_hebrew ? withoutFaults(text) : text));
    }
}

void StrongsMaker::readMark(const TagReader& mark)
{
    const QByteArrayView name = mark.name();
    const QByteArrayView type = mark.attribute("type");
    if (name == "orth" && type.isEmpty()) {
        // The first such mark holds the headword; later ones in the same entry get the size of the
        // text.
        m_book.setStyle(m_headwordWritten ? m_text : m_headword);
    } else if (name == "orth" && type == "writing") {
        m_skipped = true; // the word once more, in plain letters
    } else if (name == "orth") {
        m_book.setStyle(m_bold);
    } else if (name == "hi" && mark.attribute("rend") == "super") {
        m_skipped = !m_headwordWritten; // a sign that the word is only written, not read
        m_raised = true;
    } else if (name == "/hi" && std::exchange(m_raised, false)) {
        // A raised piece has set no style, so its end must not set one either; the style around it
        // goes on.
        m_skipped = false;
    } else if (name == "pron" || (name == "hi" && mark.attribute("rend") == "italic")) {
        m_book.setStyle(m_italic);
    } else if (name == "/orth") {
        // A skipped word doesn't count as the headword: the exchange is reached only when
        // something was written. The paragraph ends behind the first one alone.
        if (!m_skipped && !std::exchange(m_headwordWritten, true))
            m_book.newParagraph();
        m_skipped = false;
        m_book.setStyle(m_text);
    } else if (name == "/pron" || name == "/hi") {
        m_book.setStyle(m_text);
    } else if (name == "def" && !std::exchange(m_definition, true)) {
        m_book.newParagraph();
    } else if (name == "ref") {
        if (const auto verse = firstVerse(mark.attribute("osisRef")))
            m_book.beginLink(ZidWriter::Link::Verse, verseTarget(*verse));
        else
            m_reference = true;
    } else if (name == "/ref") {
        // For the number of an entry addText has already closed the link, so only the flag is
        // cleared here.
        if (!std::exchange(m_reference, false))
            m_book.endLink();
    }
}

} // namespace

ZidWriter makeStrongsDictionary(const ZidWriter::About& about, const EntryModule& hebrew, const EntryModule& greek)
{
    StrongsMaker maker(about);
    maker.addDictionary("Hebrew and Aramaic", 'H', hebrew);
    maker.addDictionary("Greek", 'G', greek);
    return maker.take();
}

} // namespace lm
