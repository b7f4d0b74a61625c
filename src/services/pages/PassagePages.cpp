/*
 * Turns Bible passages, or text selected in a book, into one page made from a template. For
 * passages, each book gets a BibleWriter, which changes the passage to that Bible's numbering,
 * collects its verses in runs and adds an entry with a row for each run. A Format, made from the
 * settings and the action, decides on citations, line breaks and notes for all of them. The
 * entries become the BOOKS rows of the page, book by book. A selection skips the writer and puts
 * its cleaned HTML into a single entry.
 */
#include "pages/PassagePages.h"

#include "base/Progress.h"
#include "base/Resources.h"
#include "books/BookCache.h"
#include "books/Subjects.h"
#include "core/Settings.h"
#include "library/Library.h"
#include "locations/ReferenceFormatter.h"
#include "locations/Versification.h"
#include "markup/NoteLetters.h"
#include "markup/PageFrames.h"
#include "markup/PassageText.h"
#include "markup/Template.h"
#include "userdata/AnnotationStore.h"
#include "words/HtmlWords.h"

#include <QRegularExpression>

#include <array>

using LMEcSettings::CLMEcBibleSettings;
using LMEcSettings::CLMEcBookSettings;
using LMEcSettings::CLMStandardCopySettings;
using LMEcSettings::SettingDesc;

namespace
{

constexpr int passageTemplate = 263;

// An option's value is a pair: its position in the preferences, and whether it is switched on.
bool isOn(const SettingDesc& option)
{
    return option.value.second;
}

// The template gets a flag as text: TRUE when set, empty when not.
void setFlag(lm::TemplateValues& values, const char* name, bool isSet)
{
    values.set(name, isSet ? "TRUE" : "");
}

CLMMemBufPtr fillPassageTemplate(const lm::TemplateValues& values)
{
    const std::string page = lm::fillTemplate(LoadBinaryResource(passageTemplate), values);
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(page));
}

/// The facts of the book that the user wants above its text, in the order of the preferences. It may lack some.
void addBookHeader(lm::TemplateValues& entry, const CLMBookInformation& book, const CLMEcBookSettings& settings)
{
    struct Line {
        const SettingDesc& option;
        const char* label;
        const std::string& value;
    };
    const std::array lines = {
        Line{settings.Title, "Title", book.GetTitle()},
        Line{settings.Author, "Author", book.GetAuthor()},
        Line{settings.Copyright, "Copyright", book.GetCopyright()},
        Line{settings.Edition, "Edition", book.GetEdition()},
        Line{settings.PermissionToQuote, "Permission To Quote", book.GetPermission()},
        Line{settings.Publisher, "Publisher", book.GetPublisher()},
        Line{settings.PublisherLocation, "Publisher Location", book.GetPublisherLocation()},
    };
    for (int position = 0; position < static_cast<int>(lines.size()); ++position) {
        const auto line = std::find_if(lines.begin(), lines.end(), [position](const Line& line) {
            return line.option.value == std::pair(position, true);
        });
        if (line == lines.end() || line->value.empty())
            continue;
        lm::TemplateValues header;
        setFlag(header, "INCLUDELABLES", isOn(settings.bIncludeLables));
        header.set("NAME", line->label);
        header.set("VALUE", lm::toHtml(line->value));
        entry.addRow("ENHANCEDHEADER", std::move(header));
    }
}

/// A verse's text without the break that begins its line.
std::string withoutBreak(const std::string& text)
{
    // The group takes blanks and tags other than breaks and paragraphs, and is put back, so that
    // opening tags before the break survive: <b><br>In becomes <b>In. When a letter comes before
    // the break, nothing matches and the text stays as it is.
    static const QRegularExpression first("^((?:\\s|<(?!br|p\\b)[^>]*>)*)<br>");
    return QString::fromStdString(text).replace(first, QStringLiteral("\\1")).toStdString();
}

// True if a break or paragraph comes before the first letter, with other tags allowed in front.
// DATA must have been set, as its text is dereferenced.
bool beginsLine(const lm::TemplateValues& verse)
{
    static const QRegularExpression start("^(?:\\s|<(?!br|p\\b)[^>]*>)*<(?:br|p)\\b");
    return start.match(QString::fromStdString(*verse.text("DATA"))).hasMatch();
}

/// Notes are paragraphs.
bool endsWithParagraph(const lm::TemplateValues& verse)
{
    // A row with a note ends in a paragraph whatever its text is, because setNote() sees to it.
    // INCLUDENOTE and DATA must both be set by then.
    const QString text = QString::fromStdString(*verse.text("DATA")).trimmed();
    return !verse.text("INCLUDENOTE")->empty() || text.endsWith(QStringLiteral("</p>"), Qt::CaseInsensitive);
}

/// What stands above a note belongs to its first paragraph: between two, there would be an empty line.
void setNote(lm::TemplateValues& verse, const std::string& note)
{
    // Splits the note behind its opening tag, so that the template can put something between the
    // two. <p class=a>See</p> gives <p class=a> and See</p>; a plain See gives <p> and See</p>.
    // The word boundary keeps <pre> from passing for a paragraph.
    static const QRegularExpression paragraph("^\\s*<p\\b[^>]*>");
    const QString text = QString::fromStdString(note);
    const QString start = paragraph.match(text).captured();
    verse.set("NOTESTART", start.isEmpty() ? "<p>" : start.toStdString());
    verse.set("NOTE", start.isEmpty() ? note + "</p>" : text.mid(start.size()).toStdString());
}

/// How a Bible passage is laid out.
struct Format {
    // Both members refer to the settings, which have to outlive the Format.
    const CLMStandardCopySettings& cleaning;
    const CLMEcBibleSettings* enhanced; ///< null for the standard format

    bool shortNames() const { return enhanced && isOn(enhanced->bAttributesAbbrevBookName); }
    bool hasNotes() const { return enhanced && isOn(enhanced->bIncludeVerseNotes); }
    bool hasLines() const { return isOn(cleaning.bVersePerLine); }
    // With paragraphs, neighbouring verses are fetched as one range; without, each verse becomes a
    // row of its own. Citing each verse rules them out, since a citation must stand before every
    // verse.
    bool hasParagraphs() const { return !isOn(cleaning.bOmitBibleFormatting) && !citesVerses(); }
    bool hasSeparateLines() const { return enhanced && isOn(enhanced->bAttributesSeparateLine); }
    /// Each verse has its own citation.
    bool citesVerses() const
    {
        return enhanced && isOn(enhanced->bIncludeCitation) && !isOn(enhanced->bAttributesAboveText);
    }
    bool citesInLine() const { return citesVerses() && !hasSeparateLines(); }
    /// The passage has one citation, which stands above it.
    bool isHeaded() const { return !enhanced || (isOn(enhanced->bIncludeCitation) && !citesVerses()); }

    /// Of several citations in a row, each says whose numbers it has. The page adds it to the last one.
    std::string nameBehind(const std::string& translation) const
    {
        // For a translation KJV this gives (KJV) or KJV, with a blank in front, or nothing when
        // names are switched off. The standard format has the name in parentheses.
        if (enhanced && !isOn(enhanced->bIncludeTranslationName))
            return {};
        const bool hasParentheses = !enhanced || isOn(enhanced->bAttributesParentheses);
        return hasParentheses ? " (" + translation + ')' : ' ' + translation;
    }

    void setFlags(lm::TemplateValues& entry) const
    {
        // Takes the user's option in the enhanced format and the last argument in the standard
        // one, which ignores these preferences.
        const auto flag = [&](const char* name, SettingDesc CLMEcBibleSettings::*option, bool standard) {
            setFlag(entry, name, enhanced ? isOn(enhanced->*option) : standard);
        };
        flag("BOLD", &CLMEcBibleSettings::bAttributesBold, true);
        flag("ITALIC", &CLMEcBibleSettings::bAttributesItalic, false);
        flag("UNDERLINE", &CLMEcBibleSettings::bAttributesUnderline, false);
        flag("PARENTHESES", &CLMEcBibleSettings::bAttributesParentheses, true);
        flag("TRANSLATIONNAME", &CLMEcBibleSettings::bIncludeTranslationName, true);
        setFlag(entry, "CITATIONABOVETEXT", isHeaded());
        setFlag(entry, "CITATION", citesVerses());
    }
};

/// Writes the passages of one Bible.
class BibleWriter
{
public:
    // The writer keeps references to all but the abbreviation, so it must not outlive what it is
    // given. A translation that the map doesn't know is counted as KJV.
    BibleWriter(const CLMBook& book, std::string abbreviation, const Format& format, const CLMBookMap& map,
                const CLMAnnotationStore& notes)
        : m_book(book)
        , m_abbreviation(std::move(abbreviation))
        , m_numbering(map.GetBookList(m_abbreviation).empty() ? "KJV" : m_abbreviation)
        , m_format(format)
        , m_map(map)
        , m_notes(notes)
    {
    }

    /// `goOn` is asked before each chapter. Nothing when it says no.
    std::optional<lm::TemplateValues> write(const BCVRange& passage, const std::function<bool()>& goOn) const
    {
        // One entry for the whole passage, even if this Bible's numbering breaks it into several
        // parts. An entry without VERSES rows means that the book has none of it.
        lm::TemplateValues entry;
        entry.set("BIBLE", "TRUE");
        m_format.setFlags(entry);
        entry.set("TRANSLATION", lm::toHtml(m_abbreviation));
        std::string reference;
        for (const BCVRange& part : partsOf(passage)) {
            const std::optional<BCVRange> present = addVerses(entry, m_map.GetVerses(m_numbering, part), goOn);
            if (!present)
                return std::nullopt;
            // Parts are joined so that each but the last names its translation: A and B in KJV,
            // with parentheses, become A (KJV); B. A part that the book lacks leaves no trace in
            // the reference.
            if (!present->IsEmpty())
                reference += (reference.empty() ? "" : m_format.nameBehind(m_abbreviation) + "; ") +
                             FormatBCVRangeEx(m_map, *present, m_format.shortNames());
        }
        entry.set("REFERENCE", lm::toHtml(reference));
        return entry;
    }

private:
    /// What follows in the passage follows in the copy, wherever this Bible has it.
    std::vector<BCVRange> partsOf(const BCVRange& passage) const
    {
        // The map may split the passage when it changes the numbering. The parts are sorted by
        // where their starts lie in the numbering of the request, so the copy reads in the order
        // that was asked for, not in that of this Bible.
        std::vector<BCVRange> parts = m_map.InTranslation(passage, m_numbering);
        std::ranges::stable_sort(parts, {}, [&](const BCVRange& part) {
            const BCV asked = m_map.InTranslation(part.start, passage.start.translation);
            return std::tuple(asked.b, asked.c, asked.v);
        });
        return parts;
    }

    /// From the first to the last that the book has, as the copy is headed by them. Nothing when `goOn` says no.
    std::optional<BCVRange> addVerses(lm::TemplateValues& entry, std::vector<BCV> verses,
                                      const std::function<bool()>& goOn) const
    {
        // `present` spans all verses found so far and becomes the reference; `together` is the run
        // that hasn't been written yet.
        BCVRange present, together;
        std::string text;
        // Writes the run and begins a new one. A single verse uses the text already at hand; a
        // longer run is fetched again as a whole, so that the book delivers it as connected text.
        // An empty run writes nothing, which makes extra calls harmless.
        const auto write = [&](const std::string& note) {
            if (!together.IsEmpty())
                addText(entry, together, together.start == together.end ? text : textOf(together), note);
            together = {};
        };
        BCV last;
        for (BCV& verse : verses) {
            verse.translation = m_numbering;
            // A run never crosses into another chapter. What is pending is written before goOn()
            // is asked.
            if (verse.b != last.b || verse.c != last.c) {
                write({});
                if (!goOn())
                    return std::nullopt;
                verse = lm::findFirst(*m_book.GetStructure(), verse);
            }
            // Only verse 1 can stand for more than itself; the run then reaches to the end of the
            // chapter.
            const BCV end = verse.v == 1 ? endOfFirst(verse) : verse;
            last = verse;
            const std::string own = textOf({verse, verse});
            const std::string note = m_format.hasNotes() ? findNote(verse) : std::string();
            // Of a verse that the translators left out, Bibles have the number.
            if (note.empty() && HtmlToPlainText(QString::fromStdString(own)).isEmpty()) {
                write({});
                continue;
            }
            text = own;
            present = {present.IsEmpty() ? verse : present.start, end};
            together = {together.IsEmpty() ? verse : together.start, end};
            // A note closes the run, as it has to follow the verse it is about. With paragraphs
            // and a note at verse 2 of 1 to 4, the runs are 1 to 2 with the note, then 3 to 4.
            if (!note.empty() || !m_format.hasParagraphs())
                write(note);
        }
        // The last run has no following verse to close it.
        write({});
        return present;
    }

    /// The chapter's last verse where none is marked, as in the story of Susanna in many Bibles.
    BCV endOfFirst(const BCV& verse) const
    {
        // Verse 0 at both ends means the chapter. ResolveRange() has to come first, as it puts the
        // real last verse into `whole.end`. If looking that verse up in the book leads to a
        // different one, the book doesn't mark it, and verse 1 stands for the chapter.
        const BCV chapter(verse.b, verse.c, 0, m_numbering);
        BCVRange whole{chapter, chapter};
        const bool isWhole = m_map.ResolveRange(whole) && lm::findFirst(*m_book.GetStructure(), whole.end) != whole.end;
        return isWhole ? whole.end : verse;
    }

    // Missing content becomes empty text, which addVerses() takes for a verse that the book lacks.
    std::string textOf(const BCVRange& passage) const
    {
        const CLMMemBufPtr content = m_book.GetRangeContent(passage);
        return content ? CleanPassageText(content->ToString(), &m_format.cleaning) : std::string();
    }

    /// The note is about the last verse.
    void addText(lm::TemplateValues& entry, const BCVRange& passage, const std::string& text,
                 const std::string& note) const
    {
        // This refers to rows inside the entry, so it must not be used after addRow() below.
        const std::vector<lm::TemplateValues>& before = entry.rows("VERSES");
        // Whether the text starts on a fresh line anyway: at the top of an entry without a
        // heading, or after a paragraph.
        const bool hasLine = before.empty() ? !m_format.isHeaded() : endsWithParagraph(before.back());
        const bool isCited = m_format.citesVerses();
        lm::TemplateValues verse;
        // A leading break is dropped where it would do harm: between a citation and its verse when
        // both share a line, or on a fresh line, where it would leave an empty one.
        verse.set("DATA", (isCited ? m_format.citesInLine() : hasLine) ? withoutBreak(text) : text);
        // A passage may begin within a paragraph: it stands below its citation, too.
        const bool isBelow = before.empty() && m_format.hasParagraphs();
        const bool isNextLine = m_format.hasLines() && isCited;
        // A break is added only where one is wanted and the line isn't fresh already. Without a
        // citation, text that brings its own break needs no second one; with a citation, that
        // break would come too late, behind the citation. beginsLine() reads DATA, so DATA is set
        // before this.
        setFlag(verse, "NEWLINE",
                (isBelow || isNextLine || m_format.hasSeparateLines()) && !hasLine && (isCited || !beginsLine(verse)));
        verse.set("REFERENCE", lm::toHtml(FormatBCVRangeEx(m_map, passage, m_format.shortNames())));
        setFlag(verse, "INCLUDENOTE", !note.empty());
        verse.set("NOTEREFERENCE", lm::toHtml(FormatBCVEx(m_map, passage.end, m_format.shortNames())));
        setNote(verse, note);
        entry.addRow("VERSES", std::move(verse));
    }

    std::string findNote(const BCV& verse) const
    {
        // Notes belong to sections, so the verse is first turned into the section of this book
        // that holds it.
        const auto section = m_book.GetStructure()->FindKey(CLMBookReference(verse), true);
        if (!section)
            return {};
        const auto note = m_notes.GetSectionNotesAt({m_book.GetInformation()->GetBookId(), *section});
        return note ? CleanPassageText(lm::fitLetters(note->GetText())) : std::string();
    }

    const CLMBook& m_book;
    // Must stay declared before m_numbering, whose initial value is read from this member after
    // the constructor's argument has been moved away.
    std::string m_abbreviation;
    std::string m_numbering; ///< of a translation that the map knows
    const Format& m_format;
    const CLMBookMap& m_map;
    const CLMAnnotationStore& m_notes;
};

} // namespace

CLMPassagePages::CLMPassagePages(LMLibrary::CLibrary& library, CLMBookCache& books, const CLMBookMap& map,
                                 const CLMAnnotationStore& notes)
    : m_library(library)
    , m_books(books)
    , m_map(map)
    , m_notes(notes)
{
}

CLMMemBufPtr CLMPassagePages::BuildPassagePageForAction(const std::vector<BCVRange>& passages,
                                                        const std::vector<lm::BookId>& ids, Action action,
                                                        ILMProgressHandler* progress,
                                                        std::vector<BCVRange>* missing) const
{
    const auto settings = CLMSettings::Instance();
    const LMEcSettings::CLMEcSettings& options = settings->m_enhanced;
    // Only EnhancedCopy uses the enhanced options; Print is laid out like StandardCopy.
    const Format format{options.StandardCopySettings,
                        action == Action::EnhancedCopy ? &options.BibleSettings : nullptr};
    lm::TemplateValues page;
    // Begins with all passages and loses each one as soon as some book has it.
    std::vector<BCVRange> lacking = passages;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const LMLibrary::BookPtr record = m_library.FindBook(ids[i]);
        // A book that has left the library or can't be opened is passed over, and its passages
        // stay in `lacking`.
        const CLMBookPtr book = record ? m_books.GetBook(ids[i]) : nullptr;
        if (!book)
            continue;
        // Progress counts books, not chapters: throughout the second of four it is 25. Without a
        // handler the work always goes on.
        const auto goOn = [&] { return !progress || progress->OnProgress(100.0F * i / ids.size(), record->TITLE); };
        const BibleWriter bible(*book, record->TRANSLATION.toStdString(), format, m_map, m_notes);
        bool isFirst = true;
        for (const BCVRange& passage : passages) {
            auto entry = bible.write(passage, goOn);
            // A stop throws away the entries made so far and leaves `missing` untouched.
            if (!entry)
                return nullptr;
            if (entry->rows("VERSES").empty())
                continue;
            std::erase(lacking, passage);
            // The facts about the book stand once, above the first passage it really has. The
            // standard format has none.
            if (std::exchange(isFirst, false) && format.enhanced)
                addBookHeader(*entry, *book->GetInformation(), *format.enhanced);
            // Has to be set before the entry is added, as it tells whether others stand in front
            // of it.
            setFlag(*entry, "NEXT", !page.rows("BOOKS").empty());
            page.addRow("BOOKS", std::move(*entry));
        }
    }
    // Set before the return below, so the caller learns what is missing even when there is no
    // page.
    if (missing)
        *missing = std::move(lacking);
    if (page.rows("BOOKS").empty())
        return nullptr;
    // Two Bibles that number one passage alike give the same reference, which is then the whole
    // title. It was made fit for HTML when the entry was written.
    const std::string first = *page.rows("BOOKS").front().text("REFERENCE");
    const bool isOnly = first == *page.rows("BOOKS").back().text("REFERENCE");
    page.set("TITLE", isOnly ? first : first + " and others"); // it stands below each sheet
    return fillPassageTemplate(page);
}

CLMMemBufPtr CLMPassagePages::BuildPassageHtml(const BCVRange& passage, lm::BookId book) const
{
    // With no handler nobody can stop this, so null means that there is nothing to show.
    return BuildPassagePageForAction({passage}, {book}, Action::EnhancedCopy);
}

CLMMemBufPtr CLMPassagePages::BuildSelectionPassageHtml(const std::string& html, lm::BookId id,
                                                        const std::string& place) const
{
    // Only the cache is asked here, not the library.
    const CLMBookPtr book = m_books.GetBook(id);
    if (!book)
        return nullptr;
    const auto settings = CLMSettings::Instance();
    const auto information = book->GetInformation();
    const LMEcSettings::CLMEcSettings& options = settings->m_enhanced;
    const bool isBible = information->GetCategory() == ebcBibles;
    lm::TemplateValues entry;
    addBookHeader(entry, *information, isBible ? options.BibleSettings : options.NonBibleSettings);
    // Even a Bible's selection goes here, as it has no verses to cite; only a Bible's text is
    // cleaned by the user's copy settings.
    entry.set("NONBIBLEDATA", CleanPassageText(html, isBible ? &options.StandardCopySettings : nullptr));
    lm::TemplateValues page;
    // A place named Chapter 3 in a book called Acts gives the title Chapter 3, Acts.
    const std::string above = place.empty() ? std::string() : lm::toHtml(place) + ", ";
    page.set("TITLE", above + lm::toHtml(information->GetTitle()));
    setFlag(page, "OWN", information->GetCategory() == ebcUserBooks);
    page.addRow("BOOKS", std::move(entry));
    return fillPassageTemplate(page);
}
