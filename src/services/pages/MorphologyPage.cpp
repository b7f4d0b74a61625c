/*
 * Builds the page about a Greek word from its location, a lexicon and a grammar. The lexicon is
 * searched by the word's own forms; the grammar is searched by each term that the morphology code
 * decodes to. Both books are optional: without them the page still shows the word, its code and
 * its terms, only with no entry or no links.
 */
#include "pages/MorphologyPage.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "markup/Template.h"
#include "words/GreekFont.h"
#include "words/MorphTags.h"

namespace
{

constexpr int morphologyTemplate = 423;

/// The lexicon goes by words in the old Greek font, such as "<Greek:lo/gos".
CLMBookReference lexiconEntry(const QString& word)
{
    // The key has no closing bracket. Blanks around the word are cut off first, as they would
    // become part of the key.
    return CLMBookReference("<Greek:" + QString::fromLatin1(ConvertUnicodeToGreekFont(word.trimmed())));
}

std::string findDictionaryEntry(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    const LMLibrary::BookPtr record = FindGreekMorphologyText(library);
    const CLMBookPtr lexicon = record ? books.GetBook(record->BOOKID) : nullptr;
    if (!lexicon)
        return {};
    // The lemma is tried before the inflected form. The first form that has a section decides,
    // even if that section turns out to have no content. A blank form is skipped, since its key
    // would be the bare prefix.
    for (const QString& form : {word.GetThirdText(), word.GetInflected()}) {
        if (form.trimmed().isEmpty())
            continue;
        if (const auto section = lexicon->GetStructure()->FindKey(lexiconEntry(form), true)) {
            const CLMBookLocation place(record->BOOKID, *section);
            const CLMMemBufPtr entry = lexicon->GetContent(place, {});
            return entry ? entry->ToString() : std::string();
        }
    }
    return {};
}

/// Where the grammar explains the term; empty when it doesn't.
std::string findGrammarEntry(const std::string& term, lm::BookId grammarId, const CLMBook& grammar)
{
    const auto section = grammar.GetStructure()->FindKey(CLMBookReference(term), true);
    return section ? MakeBookUrl(grammarId, *section, {}) : std::string();
}

} // namespace

CLMMemBufPtr BuildMorphologyPage(const CLMMorphoLocation& word, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    lm::TemplateValues values;
    values.set("INFLECTION", lm::toHtml(word.GetInflected().toStdString()));
    values.set("MORPHO", lm::toHtml(word.GetCode().toStdString()));
    values.set("LEMMA", lm::toHtml(word.GetThirdText().toStdString()));
    // This goes in without toHtml(), because it is the content of a book and its markup has to
    // survive.
    values.set("DICTIONARY", findDictionaryEntry(word, library, books));

    const LMLibrary::BookPtr record = FindLemmaDictionary(library);
    // The empty id is never used for a link: without a record there is no grammar either, and the
    // loop asks for links only when there is one.
    const lm::BookId grammarId = record ? record->BOOKID : lm::BookId();
    const CLMBookPtr grammar = record ? books.GetBook(grammarId) : nullptr;
    for (const std::string& term : DecodeMorphTag(word.GetCode().toStdString())) {
        lm::TemplateValues part;
        part.set("NAME", term);
        // A term that the grammar lacks gets an empty URL, and its row is added all the same.
        if (grammar)
            part.set("URL", findGrammarEntry(term, grammarId, *grammar));
        values.addRow("PARTS", std::move(part));
    }
    return lm::fillPage(morphologyTemplate, values);
}
