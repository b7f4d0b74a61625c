/*
 * Builds the two books that the tests read, one ordered by verses and one by words. The calls fill
 * a DodiWriter from the beginning to the end of the text, and each beginSection takes the next
 * key, starting at 1 after the title with key 0. The tests rely on these keys, on the pages and on
 * the count of words in a section, so a new word or section in the middle shifts what they expect.
 */
#include "SmallBooks.h"

using lm::DodiWriter;

DodiWriter smallBible()
{
    DodiWriter book({.publisher = 63,
                     .book = 0x01F0,
                     .syncType = "verse",
                     .title = "Greek Gospels",
                     .translation = "KJV",
                     .author = "Zoë {Žižka}",
                     .copyright = {},
                     .versification = 1});
    lm::Run raised;
    raised.raised = true;
    lm::Run red;
    red.colour = 0xFF0000;

    book.beginPage();
    book.beginSection(1, "John", {43, 1, 1});
    book.text("John");
    book.newParagraph();
    // Three sections begin at the same verse, so that a search has to choose among them.
    book.beginSection(2, "John 1", {43, 1, 1});
    book.beginSection(3, "John 1:1", {43, 1, 1});
    book.text("1 ", raised);
    book.greekWord("Ἐν", "ἐν", "P-D");
    book.text(" ");
    book.greekWord("ἀρχῇ", "ἀρχή", "N-DF-S");
    book.text(" ");
    // The fourth argument is a second lemma for the same word.
    book.greekWord("ἦν", "εἰμί", "VIIA--3S", "εἶναι");
    book.text(" ");
    book.greekWord("ὁ", "ὁ", "DNMS");
    book.text(" ");
    book.greekWord("λόγος", "λόγος", "N-NM-S");
    book.text(", the Word");
    book.text("G3056", raised);
    book.text(" was God’s, ");
    // Two runs of the same look split one word, which the index still has to find whole.
    book.text("the L", red);
    book.text("ord’s.", red);
    book.beginSection(3, "John 1:2", {43, 1, 2});
    book.text("2 ", raised);
    book.text("The same was in the beginning with God. ");
    book.link(4, "1 1:1", "Genesis 1:1");
    book.link(4, "45", " Romans");
    book.beginPage();
    book.beginSection(2, "John 2", {43, 2, 1});
    book.beginSection(3, "John 2:1", {43, 2, 1});
    // Has the characters that mean something in rich text, and a line break.
    book.text("And the third day there was a marriage, \\{brackets}\n");
    book.text("דָּבָר word");
    book.link(4, "45 8:28-45 8:30", " see Romans");
    book.newParagraph();
    book.beginPage();
    book.beginSection(1, "Acts", {44, 1, 1});
    book.text("Acts");
    // Verse 0 makes the section stand for the chapter as a whole.
    book.beginSection(2, "Acts 2", {44, 2, 0});
    book.beginGlossaryEntry("Cana");
    book.text("A town of the marriage.");
    return book;
}

DodiWriter smallLexicon()
{
    DodiWriter book({.publisher = 63,
                     .book = 0x01F1,
                     .syncType = "word",
                     .title = "Greek Lexicon",
                     .translation = {},
                     .author = {},
                     .copyright = "1922"});
    // Out of order on purpose of the sorting test, with accents, both alphabets and both cases.
    // Each word is title and key at once.
    for (const char* word : {"λόγος", "Ark", "ἀρχή", "ark of Noah", "ᾧ"}) {
        book.beginPage();
        book.beginSection(1, QString::fromUtf8(word), {}, QString::fromUtf8(word));
        book.text(QString::fromUtf8(word) + ": a word.");
    }
    return book;
}
