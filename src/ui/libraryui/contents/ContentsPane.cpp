#include "libraryui/contents/ContentsPane.h"

#include "core/GlobalObjects.h"
#include "libraryui/contents/TOCTree.h"
#include "locations/BookLocation.h"
#include "shell/HistoryManager.h"
#include "shell/SyncObject.h"

#include <QVBoxLayout>

using namespace lm;

ContentsPane::ContentsPane(LM::CLMGlobalObjects& services, CLMBookPtr book, QWidget* parent)
    : QWidget(parent)
    , m_services(services)
    , m_book(std::move(book))
    , m_tree(new CLMTOCTree)
    , m_layout(new QVBoxLayout(this))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
    m_layout->addWidget(m_tree, 1);
    setFocusProxy(m_tree);
    if (m_book && services.m_annotations)
        m_tree->MarkNotes(*services.m_annotations, m_book->GetInformation()->GetBookId());
    connect(m_tree, &CLMTOCTree::sectionSelected, this, &ContentsPane::goTo);
}

void ContentsPane::addBar(QWidget* bar)
{
    m_layout->insertWidget(0, bar);
}

void ContentsPane::goTo(std::int32_t section)
{
    OnTreeSelChanged();
    const auto place = std::make_shared<CLMBookLocation>(m_book->GetInformation()->GetBookId(), section);
    m_services.m_syncObject->SyncLocation(place);
    m_services.m_history->AddEvent({.m_lType = htBook, .m_location = place});
}
