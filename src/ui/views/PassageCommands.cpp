// How text leaves the window of a book: copied, printed and mailed.

#include "core/GlobalObjects.h"
#include "locations/ReferenceFormatter.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/SectionName.h"
#include "views/BookDoc.h"
#include "views/PassageDialog.h"

using namespace lm;

namespace
{

using Purpose = PassageDialog::Purpose;

/// Whole verses out of a Bible, else the text itself: what a commentary says of a chapter would come with every verse,
/// and a word of a heading with the whole chapter.
void takeSelection(CLMView& view, const std::string& place, bool (*take)(const CLMMemBufPtr& page))
{
    const auto information = view.GetBook()->GetInformation();
    const BookId book = information->GetBookId();
    const BCVRange verses = view.GetSelectedVerseRange();
    const bool hasVerse = verses.start.v > 0 || verses.end.v > 0;
    const bool isPassage = information->GetCategory() == ebcBibles && hasVerse;
    if (const CLMMemBufPtr passage = isPassage ? BuildPassageHtml(verses, book) : nullptr)
        take(passage);
    else
        view.AskPageScript("GetSelectedHtml", {}, [=](const QVariant& html) {
            take(BuildSelectionPassageHtml(html.toString().toStdString(), book, place));
        });
}

/// The reader may change the proposed passage into any others.
void takePassages(const CLMView& view, Purpose purpose, BCVRange proposed)
{
    const CLMBookMap& map = *LM::services().m_bookMap;
    const std::string translation = view.GetBook()->GetInformation()->GetAbbreviation();
    if (proposed.IsEmpty())
        proposed.start = BCV(1, 1, 1, translation);
    PassageDialog dialog(MainWindow::get(), purpose, map, translation,
                         QString::fromStdString(FormatBCVRange(map, proposed)));
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto take = purpose == Purpose::copy ? CopySelectedPassages : SendSelectedPassages;
    take(dialog.passages(), dialog.action(), dialog.source());
}

/// Those that are selected, else the one that the reader is at, or has clicked. From the cover on, it is the first that
/// the book has.
BCVRange currentVerses(const CLMView& view)
{
    BCVRange verses = view.GetSelectedVerseRange();
    for (std::int32_t page = view.GetClickedSection(); verses.IsEmpty() && page >= 0;
         page = view.GetBook()->GetStructure()->FindNextPageKey(page))
        verses = view.GetVerseRange(page);
    return verses;
}

} // namespace

/// The chapter or the item; the verse when the reader prints his note on it.
QString CLMBookDoc::GetPaperTitle() const
{
    const std::int32_t section = m_view->GetSection();
    const auto structure = GetBook()->GetStructure();
    return GetPageToPrint() == m_view ? GetPageName(*structure, section) : GetSectionName(*structure, section);
}

QString CLMBookDoc::GetPaperSource() const
{
    return QString::fromStdString(GetBook()->GetInformation()->GetTitle());
}

void CLMBookDoc::AddPassageCommands()
{
    const auto hasSelection = [this] { return HasSelection(); };
    connect(m_view, &CLMView::selectionChanged, this, &CLMBookDoc::RefreshCommands);
    const auto addTaking = [&](int command, bool (*take)(const CLMMemBufPtr& page)) {
        const auto run = [this, take] { takeSelection(*m_view, GetPaperTitle().toStdString(), take); };
        AddCommand(command, {.run = [this, run] { m_view->AfterKeys(run); }, .isEnabled = hasSelection});
    };
    addTaking(enhancedCopyCommand, copyPage);
    addTaking(enhancedPrintCommand, printPage);

    const auto addChoice = [this](int command, Purpose purpose, std::function<bool()> isEnabled) {
        const auto choose = [this, purpose] { takePassages(*m_view, purpose, currentVerses(*m_view)); };
        AddCommand(command, {.run = [this, choose] { m_view->AfterKeys(choose); }, .isEnabled = std::move(isEnabled)});
    };
    addChoice(copyPassageCommand, Purpose::copy, [this] { return GetBook() && GetBookType() == ebcBibles; });
    addChoice(sendPassageCommand, Purpose::send, [this] { return GetBook() != nullptr; });

    const auto addVerseChoice = [this](int command, Purpose purpose) {
        AddCommand(command,
                   {.run = [this, purpose] { takePassages(*m_view, purpose, m_view->GetVerseRange(m_menuVerse)); },
                    .isEnabled = [this] { return !m_view->GetVerseRange(m_menuVerse).IsEmpty(); }});
    };
    addVerseChoice(copyVersesCommand, Purpose::copy);
    addVerseChoice(sendVersesCommand, Purpose::send);
}
