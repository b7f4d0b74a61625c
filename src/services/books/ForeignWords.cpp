/*
 * Looks up a Greek or Hebrew word in a book through its word finder, then reads the HTML of the
 * sections found to get from the spelling in the text to the lemma or the Strong's number. The
 * finder's hits are only candidates: both lookups compare the words again by their key before they
 * answer, and whatever is absent on the way ends in an empty string.
 */
#include "books/ForeignWords.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/WordFinder.h"
#include "locations/BookLocation.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

namespace
{

/// The sections that hold a Greek or Hebrew word, in any spelling.
SectionList findForeignWord(const QString& word, const CLMBook& book)
{
    // The first character decides: a word that begins with punctuation has the script Common and
    // finds nothing.
    const QChar::Script script = word.isEmpty() ? QChar::Script_Common : word.front().script();
    const bool isGreek = script == QChar::Script_Greek;
    const auto finder = isGreek || script == QChar::Script_Hebrew ? book.GetWordFinder() : nullptr;
    if (!finder)
        return {};
    finder->SetSearchRange({});
    using Kind = CLMSearchTerm::Kind;
    return finder->FindWord(lm::plainWord(word), isGreek ? Kind::GreekWord : Kind::HebrewWord).sections;
}

QString readSection(const CLMBook& book, std::int32_t section)
{
    const CLMMemBufPtr page = book.GetContent(CLMBookLocation(book.GetInformation()->GetBookId(), section), {});
    return page ? QString::fromUtf8(page->bytes()) : QString();
}

} // namespace

QString FindLemma(const QString& word, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    const LMLibrary::BookPtr record = FindTaggedGreekNewTestament(library);
    const CLMBookPtr testament = record ? books.GetBook(record->BOOKID) : nullptr;
    const SectionList verses = testament ? findForeignWord(word, *testament) : SectionList();
    // Sections are found only where there is a testament, so it isn't null when it is read here.
    // One verse is enough.
    const QString html = verses.empty() ? QString() : readSection(*testament, verses.front());
    static const QRegularExpression lemma("<span id=\"lemma\"[^>]*>([^<]*)<");
    for (lm::HtmlWords words(html); words.next();)
        if (lm::wordKey(words.word(), {}) == lm::wordKey(word, {}))
            return lemma.match(html, words.end()).captured(1).trimmed();
    return {};
}

/// Behind the number stand all the spellings of its word, each with its sound; other words have their own numbers.
QString FindStrongsNumber(const QString& word, const CLMBook& book)
{
    static const QRegularExpression strongsNumber("^[GH]\\d+$");
    for (const std::int32_t section : findForeignWord(word, book)) {
        const QString number = book.GetStructure()->GetTitle(section);
        const QString html = number.contains(strongsNumber) ? readSection(book, section) : QString();
        lm::HtmlWords words(html);
        while (words.next() && words.word() != number) {
        }
        // The words between the entry's own number and the next one are compared: after G25 the
        // list ends where G26 stands.
        while (words.next() && !words.word().contains(strongsNumber))
            if (lm::wordKey(words.word(), {}) == lm::wordKey(word, {}))
                return number;
    }
    return {};
}
