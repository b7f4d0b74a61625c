/*
 * Puts a search request into words for the reader, and suggests one way on when a search has found
 * nothing. The pieces come from the request's terms, its range, its books and its options; readOut
 * joins them for the line under the query, and readOutPlace reuses the same helpers for the name
 * of a search. adviseAfter tries its causes one by one and stops at the first that fits, so the
 * order of its tests is part of its result. ReadingLine shows the reading together with such
 * advice and also has it spoken.
 */
#include "searchui/QueryReading.h"

#include "base/FoldDiacritics.h"
#include "base/WordMatching.h"
#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/WordList.h"
#include "core/GlobalObjects.h"
#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "searchui/Transliteration.h"
#include "views/BookSearch.h"
#include "words/MorphTags.h"

#include <QPainter>
#include <QRegularExpression>
#include <QStyle>

namespace lm
{

namespace
{

using Kind = CLMSearchTerm::Kind;
using Operator = CLMSearchTerm::Operator;

// These are free functions without a class to translate for, so they all share the context of
// ReadingLine. A text is only found in the translations under that context.
QString tr(const char* text)
{
    return QCoreApplication::translate("lm::ReadingLine", text);
}

// The blanks belong to the names, so that readOut can set one between two words as it is.
const char* nameOf(Operator op)
{
    switch (op) {
    case Operator::And:
        return " AND ";
    case Operator::Not:
        return " NOT ";
    case Operator::Xor:
        return " XOR ";
    default:
        return " OR ";
    }
}

// The term keeps a lemma and its tag apart; here they are joined again with the colon.
QString wordOf(const CLMSearchTerm& term)
{
    return term.kind == Kind::LemmaWithTag ? term.text + u':' + term.tag : term.text;
}

/// With the operators that nobody typed, so that a reader sees which to type. The search goes from left to right, and
/// where operators change, brackets show that.
QString readOut(const CLMSearchExpression& expression)
{
    QString text;
    // Two words without an operator between them are joined by OR. An operator is a term of its
    // own, and only sets what joins the next word to those before it.
    Operator op = Operator::Or;
    // What joined the last two words; empty until two have been joined, so that a single operator
    // never leads to brackets.
    std::optional<Operator> last;
    for (const CLMSearchTerm& term : expression) {
        if (term.kind == Kind::Operator) {
            op = term.op;
            continue;
        }
        QString next = wordOf(term);
        if (term.kind == Kind::Phrase) {
            QStringList words;
            // A phrase must have a group, since it is read here without a test. Any other kind may
            // come without one.
            std::ranges::transform(*term.group, std::back_inserter(words), wordOf);
            next = u'"' + words.join(u' ') + u'"';
        } else if (term.group) {
            // A group of one word reads the same without brackets. The group is asked for before
            // the kind, so a lemma that has one is read out by what is in it.
            next = term.group->size() > 1 ? u'(' + readOut(*term.group) + u')' : readOut(*term.group);
        } else if (term.kind == Kind::GreekLemma) {
            next = tr("lemma %1").arg(term.text);
        }
        if (text.isEmpty()) {
            text = next;
            continue;
        }
        // For faith OR hope NOT love, OR was last when NOT comes, so the text so far becomes
        // (faith OR hope) before NOT love is added. With the same operator again, as in a AND b
        // AND c, no brackets are needed.
        if (last && last != op)
            text = u'(' + text + u')';
        text += QLatin1String(nameOf(op)) + next;
        // An operator counts for one word only, and then OR holds again: a AND b c gives (a AND b)
        // OR c.
        last = std::exchange(op, Operator::Or);
    }
    return text;
}

/// Whether there is such a term, be it in brackets or a phrase.
template <typename Test>
bool hasTerm(const CLMSearchExpression& expression, const Test& isSo)
{
    // A term that has a group is tested itself first, and then what is in its group, to any depth.
    return std::ranges::any_of(expression, [&isSo](const CLMSearchTerm& term) {
        return isSo(term) || (term.group && hasTerm(*term.group, isSo));
    });
}

bool hasKind(const CLMSearchExpression& expression, Kind kind)
{
    return hasTerm(expression, [kind](const CLMSearchTerm& term) { return term.kind == kind; });
}

// The sign only counts in a term that is a pattern; elsewhere it is a letter like others and needs
// no explanation.
bool hasSign(const CLMSearchExpression& expression, QChar wildcard)
{
    return hasTerm(expression,
                   [wildcard](const CLMSearchTerm& term) { return term.isPattern && term.text.contains(wildcard); });
}

// Unlike hasKind, this passes over words with wildcards.
bool hasWord(const CLMSearchExpression& expression, Kind kind)
{
    return hasTerm(expression, [kind](const CLMSearchTerm& term) { return term.kind == kind && !term.isPattern; });
}

/// Not every text tells these voices of a verb from middle and passive.
bool hasRareVoice(const CLMSearchExpression& expression)
{
    return hasTerm(expression, [](const CLMSearchTerm& term) {
        // A tag that stands alone is the text of its term, while a lemma has it beside its text.
        // Terms without a tag give an empty one here and fail the test of the size.
        const QString tag = (term.kind == Kind::MorphTag ? term.text : term.tag).toUpper();
        // The fourth sign tells the voice: in V-PNI-3S it is N, so this one counts. The size is
        // tested first, since tag[3] needs four signs.
        return tag.size() > 3 && tag.startsWith(u'V') && QStringLiteral("EDON").contains(tag[3]);
    });
}

/// As typed; but nobody would know what "ηεβ 4" means, for which the Greek keyboard was still on.
QString nameOf(const std::vector<BCVRange>& passages, const QString& typed)
{
    static const QRegularExpression greek("\\p{Greek}");
    // Without passages there is nothing to put in place of what was typed, so even Greek letters
    // stay then.
    if (passages.empty() || !typed.contains(greek))
        return typed;
    QStringList names; // the short ones are those of whole books and chapters, too
    for (const BCVRange& passage : passages)
        names += QString::fromStdString(FormatBCVRangeEx(*LM::services().m_bookMap, passage, true));
    return names.join("; ");
}

bool isGreek(const CLMSearchParams& request)
{
    return request.kind == SearchKind::Greek || request.kind == SearchKind::GreekPhrase;
}

// An empty text means that there is nothing to search for, and readOut then says nothing at all.
QString readOutWords(const CLMSearchParams& request)
{
    const CLMSearchExpression& expression = request.GetExpression();
    // Here the whole request is the phrase, and its words are the terms themselves. A phrase among
    // other words is a term with a group, which readOut takes care of.
    if (request.IsPhrase()) {
        QStringList words;
        std::ranges::transform(expression, std::back_inserter(words), wordOf);
        // A phrase of one word has no order to speak of, and is shown without quotation marks.
        const QString text = words.size() > 1 ? tr("\"%1\" in a row").arg(words.join(u' ')) : words.join(u' ');
        // The first term speaks for all. Two lemmas then read: lemmas "λόγος θεός" in a row.
        const bool isOfLemmas = !expression.empty() && expression.front().kind == Kind::GreekLemma;
        return isOfLemmas ? (words.size() > 1 ? tr("lemmas %1") : tr("lemma %1")).arg(text) : text;
    }
    switch (request.kind) {
    case SearchKind::References:
        return request.GetReferences().empty()
                   ? QString()
                   : tr("%1 and what refers to it").arg(nameOf(request.GetReferences(), request.GetSearchString()));
    case SearchKind::Titles:
        return expression.empty() ? QString() : tr("titles with %1").arg(readOut(expression));
    default:
        return readOut(expression);
    }
}

/// Empty for the whole Bible, and where there is no other text.
QString readOutRange(const CLMSearchParams& request)
{
    if (request.range.isEmpty() || request.range == QLatin1String(wholeBible) ||
        (isGreek(request) && request.range == QLatin1String(newTestament)))
        return {};
    if (request.range == QLatin1String(oldTestament))
        return tr("in the Old Testament");
    return request.range == QLatin1String(newTestament) ? tr("in the New Testament")
                                                        : tr("in %1").arg(nameOf(request.GetScope(), request.range));
}

/// Empty for the reader's Bible, and for several books.
QString readOutBook(const CLMSearchParams& request, LMLibrary::CLibrary& library)
{
    // Without a default Bible there is no usual book, and a single book is named whichever it is.
    const LMLibrary::BookPtr usual = FindDefaultBible(library);
    if (request.books.size() != 1 || (usual && usual->BOOKID == request.books.front()))
        return {};
    const LMLibrary::BookPtr book = library.FindBook(std::int32_t(request.books.front()));
    // The name of the translation is preferred, and the title stands in where that is empty. A
    // book that the library doesn't find is passed over.
    return book ? tr("in %1").arg(book->TRANSLATION.isEmpty() ? book->TITLE : book->TRANSLATION) : QString();
}

/// Where the words have to meet, and in which forms; nothing where that is as usual.
QStringList readOutWishes(const CLMSearchParams& request)
{
    QStringList wishes;
    // The text is made in any case, and only added when it is asked for.
    const auto add = [&](bool isAsked, const QString& text) {
        if (isAsked)
            wishes += text;
    };
    if (request.GetExpression().size() > 1 && !request.IsPhrase()) { // a phrase doesn't go on in the next verse
        // Any other proximity is the usual one and isn't mentioned.
        add(request.proximity == SearchProximity::Chapter, tr("anywhere in a chapter"));
        add(request.proximity == SearchProximity::Book, tr("anywhere in a book"));
    }
    // Of Greek words, only the tagged Greek New Testament knows the forms.
    const bool isWidened = hasWord(request.GetExpression(), Kind::Word);
    // Both options only concern plain words. If all words have wildcards, or are lemmas or tags,
    // neither is mentioned even when it is ticked.
    add(request.wordForms && isWidened, tr("in other forms too"));
    add(request.synonyms && isWidened, tr("words of the same meaning too"));
    add(request.caseSensitive, tr("capitals as typed"));
    add(request.diacritics, tr("accents as typed"));
    add(request.jesusWords, tr("words of Jesus"));
    return wishes;
}

} // namespace

// Goes through the terms in their order and into groups as it meets them, so the first such word
// is the one that is returned. readOut takes any result as an error in the request.
QString findForeignWord(const CLMSearchExpression& expression)
{
    for (const CLMSearchTerm& term : expression) {
        const bool hasTag = term.kind == Kind::MorphTag || term.kind == Kind::LemmaWithTag;
        const QString& tag = term.kind == Kind::MorphTag ? term.text : term.tag;
        // Only the two kinds that carry a tag are tested. A group is judged by its own terms, and
        // everything else counts as right.
        const QString word = term.group ? findForeignWord(*term.group) : hasTag && !IsMorphTag(tag) ? tag : QString();
        if (!word.isEmpty())
            return word;
    }
    return {};
}

// Compares by SoundOf, which both the typed word and each word of the list go through. It reads
// whole word lists, so it is meant for a search that has failed and not for each key that is
// pressed.
QString findGreekWord(const QString& latin, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    const LMLibrary::BookPtr testament = FindTaggedGreekNewTestament(library);
    const CLMBookPtr book = testament ? books.GetBook(testament->BOOKID) : nullptr;
    const auto words = book ? book->GetWordList() : nullptr;
    const QString sound = SoundOf(latin);
    // Lemmas come first: the forms of the text are only looked through when no lemma sounds like
    // the word.
    for (const int language : {greekLemmas, greekWords}) {
        QString commonest; // a word may be written with two accents in some places
        int most = -1;
        // Without the book or its word list the count is 0, so that the search ends with an empty
        // word.
        for (int i = 0, count = words ? words->GetWordCount(language) : 0; i < count; ++i) {
            const QString word = words->GetWord(language, i);
            if (SoundOf(word) != sound)
                continue;
            // Of words that sound alike, the one that stands in the most sections wins, and the
            // earlier one where two are equal. Starting from -1, even a word with a count of 0 is
            // taken.
            if (const int sections = words->CountSections(language, i); sections > most) {
                commonest = word;
                most = sections;
            }
        }
        if (!commonest.isEmpty())
            return commonest;
    }
    return {};
}

/// A word that was looked for among these, and only stands among those: as a form of the text, and dictionaries list
/// it; or the other way round.
QString findStray(const CLMSearchExpression& expression, const CLMBookWordList& words, Kind kind, int these, int those)
{
    // The caller passes a key, and each word of the list is made into one in the same way, so that
    // like is compared with like. The list is read from its start each time.
    const auto isIn = [&words](int language, const QString& key) {
        for (int i = 0, count = words.GetWordCount(language); i < count; ++i)
            if (wordKey(words.GetWord(language, i), {}) == key)
                return true;
        return false;
    };
    for (const CLMSearchTerm& term : expression) {
        if (term.group) {
            if (const QString stray = findStray(*term.group, words, kind, these, those); !stray.isEmpty())
                return stray;
        } else if (term.kind == kind && !term.isPattern) {
            const QString key = wordKey(term.text, {});
            // Both halves are needed: a word that is in neither list is merely unknown, and one
            // that is among these was looked for in the right place.
            if (!isIn(these, key) && isIn(those, key))
                return term.text;
        }
    }
    return {};
}

BCVRange readPassage(const CLMSearchParams& request, CLMBookCache& books)
{
    const QString& query = request.GetSearchString();
    // Two letters, then a digit with at most other signs between, as in John 3:16. A Strong's
    // number such as G3056 has only one letter before its digits and doesn't pass.
    const bool hasNumber = query.contains(QRegularExpression("\\pL{2}\\W*\\d"));
    // The Bible is only fetched when the query may be a passage. In a search for references a
    // passage is just what is expected, so there it is none to advise about.
    const CLMBookPtr bible = hasNumber && request.kind != SearchKind::References ? books.GetDefaultBible() : nullptr;
    return bible ? readTypedPlace(query, *LM::services().m_bookMap, bible->GetInformation()->GetAbbreviation())
                 : BCVRange();
}

QString advisePassage(const CLMSearchParams& request, CLMBookCache& books)
{
    return readPassage(request, books).IsEmpty() ? QString()
                                                 : tr("This is a passage. To go there, press Ctrl+L and type it.");
}

// Looks at each title before the sections below it, so the first one in the order of the contents
// wins. Key 0 is where the walk starts, which leaves it free to mean that nothing was found.
static std::int32_t findTitled(const CLMBookStructure& structure, std::int32_t section, const QString& words)
{
    for (const CLMBookStructure::Child& child : structure.GetChildKeys(section)) {
        // The words must have gone through FoldDiacritics already, as the title does here.
        // Capitals make no difference.
        if (FoldDiacritics(child.title).contains(words, Qt::CaseInsensitive))
            return child.key;
        if (const std::int32_t below = findTitled(structure, child.key, words))
            return below;
    }
    return 0;
}

std::int32_t findTitled(const CLMSearchParams& request, const CLMBook& own)
{
    if (request.kind != SearchKind::Text && request.kind != SearchKind::Phrase)
        return 0;
    // The query is compared as one piece and not word by word: faith hope is found in a title that
    // has just these words side by side, but not in Hope and faith.
    return findTitled(*own.GetStructure(), 0, FoldDiacritics(request.GetSearchString()));
}

QString adviseTitle(const QString& title)
{
    return tr("This stands in the title of \"%1\". A double click on the book in the list leads there. To look in "
              "titles, search for \"Text in Titles\".")
        .arg(title);
}

// The first advice that fits is given, and the rest is not looked at. Special causes stand before
// general ones, so a new test has to go before those that would catch its case as well.
QString adviseAfter(const CLMSearchParams& request, LMLibrary::CLibrary& library, CLMBookCache& books)
{
    if (const QString advice = advisePassage(request, books); !advice.isEmpty())
        return advice;
    if (request.kind == SearchKind::References)
        return tr("Look for a longer passage, or in more books.");
    if (request.jesusWords)
        return tr(
            "This was looked for only in the words of Jesus, and not all Bibles mark them. To look further, search "
            "without \"Jesus Words\".");
    const LMLibrary::BookPtr testament = FindTaggedGreekNewTestament(library);
    // Only when the tagged Greek New Testament is the one book that was searched. With a second
    // book beside it, the words may have been meant for that.
    if (testament && request.books == std::vector{BookId(testament->BOOKID)} &&
        (request.kind == SearchKind::Text || request.kind == SearchKind::Phrase)) {
        // The whole term has to be G or H and digits, in either case: g26 fits, while 26 and g26a
        // do not.
        static const QRegularExpression strongs("^[gh]\\d+$", QRegularExpression::CaseInsensitiveOption);
        if (std::ranges::any_of(request.GetExpression(), [](const auto& term) { return term.text.contains(strongs); }))
            return tr("This Bible has no Strong's numbers. Search one that has them, such as the King James Version.");
        // The first plain word with a Greek one of the same sound gives the advice. Words within
        // groups are not tried.
        for (const CLMSearchTerm& term : request.GetExpression())
            if (const QString greek = term.kind == Kind::Word ? findGreekWord(term.text, library, books) : QString();
                !greek.isEmpty())
                return tr("Greek words are written with Greek letters: %1").arg(greek);
    }
    if (isGreek(request)) {
        const CLMBookPtr book = testament ? books.GetBook(BookId(testament->BOOKID)) : nullptr;
        const auto words = book ? book->GetWordList() : nullptr;
        // Without the book or its word list this gives an empty word, and the tests below get
        // their turn.
        const auto find = [&](Kind kind, int these, int those) {
            return words ? findStray(request.GetExpression(), *words, kind, these, those) : QString();
        };
        if (const QString lemma = find(Kind::GreekWord, greekWords, greekLemmas); !lemma.isEmpty())
            return tr("%1 is the form that dictionaries list. To find all its forms, tick \"Search Lemma\".")
                .arg(lemma);
        if (const QString form = find(Kind::GreekLemma, greekLemmas, greekWords); !form.isEmpty())
            return tr("A lemma is the form that dictionaries list, such as λόγος for λόγου. To find %1 as it stands in "
                      "the "
                      "text, search without \"Search Lemma\".")
                .arg(form);
    }
    // The query may end with a question mark that was not read as a wildcard, so the terms are
    // asked as well.
    if (request.GetSearchString().endsWith(u'?') && hasSign(request.GetExpression(), u'?'))
        return tr("The question mark stood for one more letter. If it only ends a question, search without it.");
    if (request.IsPhrase() && request.GetExpression().size() > 1)
        return tr("The words were looked for as a phrase, one right behind the other in the same verse or article. To "
                  "find them in any order, write AND between them, and don't search for a phrase.");
    static const QRegularExpression foreignLetter("[^\\x00-\\x7F]");
    if (request.diacritics && request.GetSearchString().contains(foreignLetter))
        return tr("The accents were to be exactly as typed. To find the words with any accents, search without \"Exact "
                  "diacritical marks\".");
    // Has to stand before the test for a lemma with a tag, which would also catch one with such a
    // voice and then only speak of the colon.
    if (hasRareVoice(request.GetExpression()))
        return tr("Many texts don't tell deponent verbs apart: search for the same form with the voice \"Middle\" or "
                  "\"Passive\".");
    // Uses the same words as the reading, such as in the New Testament, so they must fit behind
    // "only" too.
    if (const QString range = readOutRange(request); !range.isEmpty())
        return tr("This was looked for only %1. To look further, change \"Search In\".").arg(range);
    if (hasWord(request.GetExpression(), Kind::LemmaWithTag))
        return tr("Before the colon stands the form that dictionaries list, such as λόγος for λόγου.");
    if (hasWord(request.GetExpression(), Kind::GreekLemma))
        return tr("A lemma is the form that dictionaries list, such as λόγος for λόγου. To find a form as it stands in "
                  "the text, search without \"Search Lemma\".");
    return request.origin == SearchOrigin::PreviewDialog
               ? tr("Search for fewer or shorter words, or for other forms of them.")
               : tr("Search for fewer or shorter words, for other forms of them, or in more books.");
}

QString readOut(const CLMSearchParams& request)
{
    // A word that should be a tag but is none makes the whole request wrong, and half a reading
    // would mislead.
    if (!findForeignWord(request.GetExpression()).isEmpty())
        return {};
    // The words come first, and what limits or widens them follows. For grace* in the New
    // Testament this gives: grace*; * stands for any letters; in the New Testament.
    QStringList parts = {readOutWords(request)};
    if (parts.front().isEmpty())
        return {};
    const auto add = [&](bool isAsked, const QString& text) {
        if (isAsked)
            parts += text;
    };
    add(hasSign(request.GetExpression(), u'*'), tr("* stands for any letters"));
    add(hasSign(request.GetExpression(), u'?'), tr("? stands for one letter"));
    const QString range = readOutRange(request);
    add(!range.isEmpty(), range);
    parts += readOutWishes(request);
    // The option is ticked but does nothing for Greek words, so this is said instead of leaving
    // the reader to expect other forms.
    add(request.wordForms && hasWord(request.GetExpression(), Kind::GreekWord),
        tr("Greek words only as typed (for all their forms, take \"Search Lemma\" in Analytical Greek Search)"));
    add(request.origin == SearchOrigin::NoteDialog, tr("in annotations"));
    add(!request.within.isEmpty(), tr("only in what \"%1\" has found").arg(request.within));
    return parts.join(QStringLiteral("; "));
}

CLMSearchParams asSearched(CLMSearchParams request, LMLibrary::CLibrary& library)
{
    // A book that isn't found counts as one with passages, so that the request is left as it is
    // when in doubt.
    const auto hasPassages = [&library](BookId id) {
        const LMLibrary::BookPtr book = library.FindBook(std::int32_t(id));
        return !book || book->CATEGORY == ebcBibles;
    };
    // One Bible among the books is enough to keep range and proximity. A request without books is
    // left alone, since none_of would be true for an empty list.
    if (!request.books.empty() && std::ranges::none_of(request.books, hasPassages)) {
        request.range.clear();
        request.proximity = SearchProximity::Section;
    }
    return request;
}

QString readOutPlace(const CLMSearchParams& typed, LMLibrary::CLibrary& library)
{
    // First without what doesn't count in these books, or the name would speak of a range that had
    // no effect.
    const CLMSearchParams request = asSearched(typed, library);
    QStringList places{readOutRange(request), readOutBook(request, library)};
    // An earlier search or the annotations take the place of both range and book.
    if (!request.within.isEmpty())
        places = {tr("in \"%1\"").arg(request.within)};
    else if (request.origin == SearchOrigin::NoteDialog)
        places = {tr("in annotations")};
    // From here on each part is put in front of those before, so the last one added is read first:
    // in a row stands before in all its forms.
    if (hasKind(request.GetExpression(), Kind::GreekLemma))
        places.prepend(tr("in all its forms"));
    else if (hasKind(request.GetExpression(), Kind::LemmaWithTag))
        places.prepend(tr("in these forms"));
    if (request.kind == SearchKind::Titles)
        places.prepend(tr("in titles"));
    const bool isInRow =
        request.IsPhrase() ? request.GetExpression().size() > 1 : hasKind(request.GetExpression(), Kind::Phrase);
    if (isGreek(request) && isInRow) // usually any of them will do
        places.prepend(tr("in a row"));
    places += readOutWishes(request);
    // The range and the book are often empty, and would leave commas with nothing between them.
    places.removeAll(QString());
    // Begins with a blank, so that it can be put right behind the query.
    return places.isEmpty() ? QString() : u' ' + places.join(QStringLiteral(", "));
}

ReadingLine::ReadingLine(QWidget* parent)
    : QLabel(parent)
{
    // The line repeats what was typed, and a query with angle brackets must not be taken for
    // markup.
    setTextFormat(Qt::PlainText);
    // The size hint has a width of 0, so a long reading never widens the window; the line takes
    // what room the layout has.
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    setForegroundRole(QPalette::PlaceholderText);
}

void ReadingLine::tell(const CLMSearchParams& request, const QString& advice)
{
    const QString reading = cutMiddle(readOut(request));
    QString line = reading.isEmpty() ? QString() : tr("Finds %1").arg(reading);
    if (!advice.isEmpty())
        line += QStringLiteral(". ") + advice;
    // Compared before setText(), while the label still has the old line. The same reading isn't
    // spoken again when nothing has changed.
    if (line != text())
        sayAtPause(line);
    setText(line);
    // The tags make this rich text, which Qt wraps in a tool tip, where plain text would be one
    // long line. For that the text has to be escaped.
    setToolTip(reading.isEmpty() ? QString() : QStringLiteral("<span>%1</span>").arg(text().toHtmlEscaped()));
    // After setText(), since the height depends on the new text.
    takeLines();
}

void ReadingLine::takeLines()
{
    // The height follows the text up and down, but never goes below two lines.
    if (wordWrap()) // two from the start, so that what stands below doesn't move away from the pointer
        setMinimumHeight(std::max(2 * sizeHint().height(), heightForWidth(width())));
}

void ReadingLine::resizeEvent(QResizeEvent* event)
{
    QLabel::resizeEvent(event);
    // A narrower label needs more lines for the same text, so the height is worked out again for
    // the new width.
    takeLines();
}

void ReadingLine::paintEvent(QPaintEvent* event)
{
    // Wrapped text is left to QLabel. A single line is drawn below, since QLabel would cut it off
    // without the dots that show that it goes on.
    if (wordWrap())
        return QLabel::paintEvent(event);
    QPainter painter(this);
    style()->drawItemText(&painter, contentsRect(), Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
                          fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width()), foregroundRole());
}

} // namespace lm
