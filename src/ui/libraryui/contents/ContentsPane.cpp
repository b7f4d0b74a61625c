#include "libraryui/contents/ContentsPane.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "kit/ScreenReader.h"
#include "kit/TextKeys.h"
#include "kit/TypedAhead.h"
#include "library/Library.h"
#include "libraryui/contents/TOCTree.h"
#include "locations/BookLocation.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "shell/SyncObject.h"
#include "shell/UIEvents.h"

#include <QVBoxLayout>

using namespace lm;

ContentsPane::ContentsPane(LM::CLMGlobalObjects& services, CLMBookPtr (CLMBookCache::*find)(), CLMTOCTree* tree,
                           QWidget* parent)
    : QWidget(parent)
    , m_services(services)
    , m_find(find)
    , m_tree(tree)
    , m_layout(new QVBoxLayout(this))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
    m_layout->addWidget(m_tree, 1);
    setFocusProxy(m_tree);
    connect(m_tree, &CLMTOCTree::sectionSelected, this, &ContentsPane::OnTreeSelChanged);
    // The keys stay here, so the text itself isn't heard.
    connect(m_tree, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem* item) {
        if (!m_book)
            return;
        if (TypedAhead::isByKeys())
            Show(std::make_shared<CLMBookLocation>(m_book->GetInformation()->GetBookId(), CLMTOCTree::KeyOf(item)));
        say(tr("%1 is open in %2").arg(item->text(0), QString::fromStdString(m_book->GetInformation()->GetTitle())));
    });
    if (services.m_events)
        connect(services.m_events.get(), &LMUI::CEventsManager::libraryChanged, this, &ContentsPane::FindBook);
}

void ContentsPane::FindBook()
{
    CLMBookPtr book = (*m_services.m_bookCache.*m_find)();
    if (book && book == m_book)
        return;
    m_book = std::move(book);
    if (m_book && m_services.m_annotations)
        m_tree->MarkNotes(*m_services.m_annotations, m_book->GetInformation()->GetBookId());
    ShowBook();
}

void ContentsPane::addBar(QWidget* bar)
{
    m_layout->insertWidget(0, bar);
}

/// Whoever looks something up for what he writes keeps that in sight, and comes back to it by Escape. Whoever reads
/// another Bible stays there, though it lacks a book to which the first letters lead.
bool ContentsPane::IsReaderElsewhere() const
{
    const CLMDocBase* const active = GetActiveDocument();
    QWidget* const text = active ? active->GetMainView()->focusWidget() : nullptr;
    const LMLibrary::BookPtr read =
        active ? m_services.m_library->FindBook(active->GetBookId().value_or(BookId())) : nullptr;
    const auto own = m_book->GetInformation();
    return (text && takesText(*text)) ||
           (read && read->BOOKID != own->GetBookId() && read->CATEGORY == own->GetCategory());
}

void ContentsPane::OnTreeSelChanged(std::int32_t section)
{
    const auto place = std::make_shared<CLMBookLocation>(m_book->GetInformation()->GetBookId(), section);
    const bool isWalking = m_tree->hasFocus() && TypedAhead::isByKeys();
    if (isWalking && IsReaderElsewhere())
        m_services.m_syncObject->SyncLocation(place, nullptr); // Return leads him there, too
    else
        Show(place);
}

void ContentsPane::Show(const std::shared_ptr<CLMBookLocation>& place)
{
    const bool hasKeys = m_tree->hasFocus();
    if (CLMDocBase* const window = FindOpenBookDocument(place->GetBookId())) // also one in which he was writing
        window->OnSync(place, true);
    GoToPlace(place);
    if (hasKeys) // who goes on with the arrows is still here, also when the place was in a window behind others
        giveKeys(*m_tree);
}
