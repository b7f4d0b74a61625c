/*
 * Opens a book's folder and turns its sections into pages for display, search results and copied
 * passages. OpenFolder has to succeed first, since the other methods use the document and the
 * helpers it builds. A location becomes a section key, the page around that section is read and
 * converted, cut down to the sections wanted, marked with search hits and framed. Passages go
 * through the same reading and cutting, but are joined without marks or frame. The page converted
 * last is remembered in mutable members, so even const calls change shared state.
 */
#include "dodibooks/DiriBookModule.h"

#include "base/BookPath.h"
#include "base/SafeFile.h"
#include "books/BookFrame.h"
#include "books/ContentFormat.h"
#include "books/DiriImageLoader.h"
#include "core/LetterSizes.h"
#include "dodibooks/DiriBookStructure.h"
#include "dodibooks/DiriWordFinder.h"
#include "dodibooks/DiriWordList.h"
#include "locations/BookLocation.h"
#include "locations/LocationKinds.h"
#include "markup/DodiHitMarks.h"
#include "markupconv/Converter.h"
#include "words/PageSections.h"
#include "words/SearchRuns.h"

#include <QFileInfo>

namespace
{

// Case doesn't matter. A name that isn't in the table, or an empty one, gives None, and categoryOf
// then files the book under other books.
SyncType syncTypeOf(const QString& name)
{
    static constexpr std::pair<const char*, SyncType> types[] = {
        {"verse", SyncType::Verse}, {"word", SyncType::Word}, {"date", SyncType::Date}, {"strong", SyncType::Strong}};
    for (const auto& [type, value] : types) {
        if (name.compare(QLatin1String(type), Qt::CaseInsensitive) == 0)
            return value;
    }
    return SyncType::None;
}

// A book that follows verses counts as a Bible only if its summary names a translation, otherwise
// as a commentary. Strong has no case of its own and falls to the default.
_EBookCategory categoryOf(SyncType type, bool isTranslation)
{
    switch (type) {
    case SyncType::Verse:
        return isTranslation ? ebcBibles : ebcCommentaries;
    case SyncType::Word:
        return ebcDictionaries;
    case SyncType::Date:
        return ebcDevotionals;
    default:
        return ebcOtherBooks;
    }
}

/// Some books were published under one number. Here they get their own, so that a library can hold them all.
qint32 bookIdOf(const DIRISummaryInfo& summary)
{
    constexpr quint32 sharedNumber = 72;
    static constexpr std::pair<const char*, quint32> ownNumbers[] = {
        {"The Beatitudes", 1136}, {"A Dissertation Concerning the Nature of True Virtue", 1204}};
    for (const auto& [title, number] : ownNumbers) {
        // Number and title must both fit, for other books may rightly have the number 72. The new
        // id holds the low byte of the edition, then 72, then the book's own number: edition 1 of
        // the first title gives 0x01480470, where 0x48 is 72 and 0x470 is 1136.
        if ((static_cast<quint32>(summary.bookId) & 0xFFFF) == sharedNumber &&
            summary.title.compare(QLatin1String(title), Qt::CaseInsensitive) == 0)
            return static_cast<qint32>((static_cast<quint32>(summary.editionId) & 0xFF) << 24 | sharedNumber << 16 |
                                       number);
    }
    return summary.bookId;
}

lm::BookFacts factsOf(const DIRISummaryInfo& summary)
{
    const SyncType syncType = syncTypeOf(summary.syncType);
    return {
        .id = lm::BookId(bookIdOf(summary)),
        .edition = summary.editionId,
        .syncType = syncType,
        .category = categoryOf(syncType, !summary.translation.isEmpty()),
        .title = summary.title.toStdString(),
        .abbreviation = summary.translation.toStdString(),
        .editionText = summary.edition.toStdString(),
        .copyright = summary.copyright.toStdString(),
        .author = summary.author.toStdString(),
        .publisher = summary.publisher.toStdString(),
        .publisherLocation = summary.publisherLocation.toStdString(),
        .permission = summary.permission.toStdString(),
    };
}

lm::PageWish wishOf(const CLMContentFormat& format)
{
    lm::PageWish wish;
    // The option is counted from the first layout of one enumeration and added to the first of the
    // other. This holds only while both list their layouts in the same order.
    wish.viewMode = static_cast<lm::PageWish::View>(format.GetLayoutOptions().GetSelectedOption() -
                                                    CLMContentFormat::Paragraph + lm::PageWish::Paragraphs);
    wish.fontNameOverride = QString::fromStdString(format.GetFontFace());
    wish.fontSizeOverride = lm::morePoints(format.GetFontSizeOptions().GetSelectedOption());
    return wish;
}

} // namespace

CLMDiriBookModule::CLMDiriBookModule(Program program)
    : m_program(std::move(program))
{
}

CLMDiriBookModule::~CLMDiriBookModule() = default;

void CLMDiriBookModule::Open(const CLMLibraryLocation& location)
{
    const QString path = QString::fromStdString(location.BookPath());
    // The location may name the main file or the folder itself. For a file, the folder around it
    // is opened.
    const bool namesFile = path.endsWith(QLatin1String(".dat"), Qt::CaseInsensitive);
    OpenFolder(namesFile ? QFileInfo(path).path() : path);
}

void CLMDiriBookModule::OpenFolder(const QString& folder)
{
    // These checks come before any member is set, so a folder that fails them leaves the module as
    // it was.
    if (!QFileInfo::exists(folder))
        throw lm::FileError(folder,
                            QStringLiteral("the folder isn't there. If the book is on a disc or drive, put it in"));
    // A copy that was broken off would open with a title and without pages, and the library would stay with it.
    for (const char* const part : {"sections.idx", "viewable.idx"})
        if (lm::findBookFile(folder, part).isEmpty())
            throw lm::FileError(folder, QStringLiteral("\"%1\" is missing. The book may have been copied only in part")
                                            .arg(QLatin1String(part)));
    m_folder = folder;
    // The order matters: the information is drawn from the document, and the structure needs both.
    // The structure takes its document by value and so works on a copy.
    m_document.emplace(folder);
    m_information = std::make_shared<CLMBookInformation>(lm::asInLibrary(factsOf(m_document->SummaryInfo())));
    m_structure = std::make_shared<CLMDiriBookStructure>(*m_document, m_information, m_program.map);
    m_words = std::make_shared<lm::WordIndex>(m_document->GetBook());
    m_imageLoader = std::make_shared<CLMDiriImageLoader>(folder);
    m_wordList = std::make_shared<CLMBookWordListDIRI>(m_document->GetBook());
}

std::shared_ptr<CLMBookStructure> CLMDiriBookModule::GetStructure() const
{
    return m_structure;
}

std::shared_ptr<const CLMContentFormat> CLMDiriBookModule::GetContentFormat() const
{
    auto format = std::make_shared<CLMContentFormat>();
    // Only Bibles follow the layout in the settings. The format is made anew on each call and is
    // not shared between pages.
    if (m_information->GetCategory() == ebcBibles)
        format->LoadFromSettings();
    else
        format->ApplyDefaultLayout();
    return format;
}

std::shared_ptr<CLMSearchWordFinder> CLMDiriBookModule::GetWordFinder() const
{
    return std::make_shared<CLMSearchWordFinderDIRI>(*m_document, m_words, m_information, m_structure);
}

std::optional<int> CLMDiriBookModule::FindSection(const CLMBookLocation& location) const
{
    // A section number given for this very book is used as it stands. GetContent finds out whether
    // it exists when it looks the section up. Without such a number, the reference is searched for
    // with exact set.
    if (location.GetBookId() == m_information->GetBookId() && location.GetSection() >= 0)
        return location.GetSection();
    return m_structure->FindKey(*location.GetReference(), true);
}

bool CLMDiriBookModule::CanDisplay(const CLMLocation& location) const
{
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location))
        return FindSection(*place).has_value();
    const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(&location);
    return entry && entry->GetBookId() == m_information->GetBookId() && m_document->SectionByKey(entry->GetEntry());
}

/// A disc that was taken out and put in again wants its files opened anew.
const lm::RichPage& CLMDiriBookModule::ReadPage(const cSectionsData& section) const
{
    QByteArray text;
    try {
        text = m_document->SectionData(section);
    } catch (const lm::FileError&) {
        const DIRIDocument again(m_folder);
        const std::optional<cSectionsData> there = again.GetBook().GetEntry(section.key);
        // The text is taken from the reopened files only if the number of sections and the name of
        // this section are unchanged. Otherwise the first error goes on to the caller.
        if (again.GetBook().GetSectionCount() != m_document->GetBook().GetSectionCount() || !there ||
            there->name != section.name)
            throw; // another edition lies there now
        text = again.SectionData(section);
    }
    // The text is read on every call; only the conversion is saved when it is the same as last
    // time. The text is remembered after the page is converted, so a failed conversion leaves the
    // old pair matching. The returned reference shows another page after the next call, which is
    // why WriteSections copies it.
    if (text != m_textOfPage) {
        m_page = lm::ConvertData(text);
        m_textOfPage = text;
    }
    return m_page;
}

QByteArray CLMDiriBookModule::WriteSections(const cSectionsData& first, int last) const
{
    try {
        lm::RichPage page = ReadPage(first);
        const int start = first.firstOfBlock;
        // Places on a page count from its first section, and the end is one past the last. On a
        // page with sections 40 to 49, asking for 42 to 44 passes 2 and 5. Nothing is cut when the
        // whole page is wanted.
        if (first.key > start || last < first.lastOfBlock)
            page = lm::ExtractVerses(std::move(page), first.key - start, last + 1 - start);
        return lm::ApplyTransform(page, wishOf(*GetContentFormat()));
    } catch (const lm::FileError& error) {
        // The message takes the place of the page, so one unreadable page in a passage doesn't
        // cost the others. It is escaped because it may hold characters that mean something in
        // HTML.
        return "<p class='damage'>This page can't be read. " +
               QString::fromUtf8(error.what()).toHtmlEscaped().toUtf8() + "</p>";
    }
}

QByteArray CLMDiriBookModule::MarkHits(QByteArray text, const CLMSearchLocation& hit,
                                       CLMBookStructure::KeyRange shown) const
{
    // If the run has no request, the text is returned without marks.
    const auto request = m_program.runs.request(hit.GetRun());
    if (!request)
        return text;
    // For these two kinds the result is a page built from the request and the text, and no marks
    // are set in it afterwards.
    if (request->kind == SearchKind::Subject || request->kind == SearchKind::BookPhrase)
        return BuildVerseListPage(*request, text, m_program.findBook, m_program.map);
    const auto isOneWord = [this](const QString& word) { return m_words->isOneWord(word); };
    const auto hasHits = [&](std::int32_t key) {
        // A search for references marks every section shown, without asking for single hits.
        return request->kind == SearchKind::References ||
               !m_program.runs.sectionHits(hit.GetRun(), hit.GetBookId(), key).empty();
    };
    QString page = QString::fromUtf8(text);
    for (std::int32_t key = shown.first; key <= shown.last; ++key) {
        if (!hasHits(key))
            continue;
        const CLMDodiSection section{.anchor = QString::fromStdString(m_structure->GetAnchor(key)),
                                     .isOneWord = isOneWord};
        // Marking changes the length of the page, so the bounds of each section are looked for
        // anew instead of being worked out beforehand.
        const qsizetype start = FindSectionStart(page, section.anchor);
        const qsizetype length = FindSectionEnd(page, start) - start;
        const CLMSearchLocation place(hit.GetRun(), hit.GetBookId(), key);
        page.replace(start, length, MarkDodiHits(page.sliced(start, length), section, place, m_program.runs));
    }
    return page.toUtf8();
}

CLMMemBufPtr CLMDiriBookModule::GetContent(const CLMLocation& location, CLMPageRequest request) const
{
    std::optional<int> key;
    const auto* const hit = dynamic_cast<const CLMSearchLocation*>(&location);
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(&location)) {
        key = FindSection(*place);
    } else if (hit) {
        key = hit->GetSection();
    } else if (const auto* entry = dynamic_cast<const CLMGlossaryLocation*>(&location)) {
        key = entry->GetEntry();
        // An entry of the glossary is shown as a whole page with head and tail, whatever the
        // caller asked for.
        request = {.withHead = true, .withTail = true, .wholePage = true};
    }
    const auto section = key ? m_document->SectionByKey(*key) : std::nullopt;
    if (!section)
        return nullptr;

    // For key 42 on a page with sections 40 to 49, a whole page writes 40 to 49, otherwise 42
    // alone.
    QByteArray text = request.wholePage
                          ? WriteSections(*m_document->SectionByKey(section->firstOfBlock), section->lastOfBlock)
                          : WriteSections(*section, *key);
    // The range has to match the sections just written, since MarkHits looks for the anchor of
    // each one in the text.
    if (hit)
        text = MarkHits(std::move(text), *hit,
                        request.wholePage ? m_structure->GetPageRange(*key) : CLMBookStructure::KeyRange{*key, *key});
    return lm::frameBookText(text, location, *m_information, request);
}

CLMMemBufPtr CLMDiriBookModule::GetRangeContent(const BCVRange& range) const
{
    auto text = std::make_shared<CLMMemBuf>();
    // Sections of one page that follow each other are one text.
    std::optional<cSectionsData> first;
    int last = 0;
    // Writes out the sections gathered so far and starts afresh. With nothing gathered it does
    // nothing, so it can be called at every possible end.
    const auto write = [&] {
        if (!first)
            return;
        text->Append(std::make_shared<CLMMemBuf>(WriteSections(*first, last)));
        first.reset();
    };
    for (const auto& keys : m_structure->FindRange(range)) {
        for (int key = keys.first; key <= keys.last; ++key) {
            const auto section = m_document->SectionByKey(key);
            // In a Bible, a section with others below it is a heading. It is left out and ends the
            // text before it.
            const bool isHeading = m_information->GetCategory() == ebcBibles && section->child >= 0;
            // Writing comes before "last" moves on, so the gathered text ends with the section
            // before this one. With 11 to 13 on one page and 14 on the next, 11 to 13 are written
            // when 14 is reached.
            if (first && (isHeading || section->block != first->block))
                write();
            if (!isHeading && !first)
                first = section;
            last = key;
        }
        // Each range ends its own text, even if the next one goes on upon the same page.
        write();
    }
    return text;
}
