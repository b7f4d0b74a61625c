#include "views/View.h"

#include "locations/BookLocation.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "markup/PageFrames.h"

namespace
{

/// Whether only headings stand above the section in its page: the reader then wants to see them.
bool isAtTop(const CLMBookStructure& structure, std::int32_t key)
{
    std::int32_t above = structure.GetPageRange(key).first;
    while (above < key && structure.HasKey(above))
        ++above;
    return above >= key;
}

} // namespace

CLMView::CLMView(CLMBookCache& books, QWidget* parent)
    : CLMHtmlView(parent)
    , m_books(books)
{
}

std::string CLMView::GetLinkTarget(const std::string& link) const
{
    const lm::BookId book = m_book ? m_book->GetInformation()->GetBookId() : lm::BookId();
    return ConvertBookLinkToUrl(link, book).value_or(link);
}

void CLMView::Open(const std::string& url)
{
    const CLMLocationPtr location = CreateLocationFromUrl(url);
    if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get()))
        OpenBook(*place);
    else if (location)
        Navigate(url);
    else
        ShowPage(lm::makeMessagePage(tr("This address is not known"), QString::fromStdString(url)));
}

void CLMView::OpenBook(const CLMBookLocation& location)
{
    std::string reason;
    const CLMBookPtr book = m_books.GetBook(location.GetBookId(), &reason);
    if (book != m_book) {
        m_book = book;
        m_structure = book ? book->GetStructure() : nullptr;
        emit bookChanged();
    }
    if (!book) {
        ShowPage(lm::makeMessagePage(tr("This book can't be opened"), reason.empty() ? tr("It is not in the library.")
                                                                                     : QString::fromStdString(reason)));
        return;
    }
    std::optional<std::int32_t> key = location.GetSection();
    if (*key < 0 && m_structure)
        key = m_structure->FindKey(*location.GetReference(), false);
    if (key)
        GoToSection(*key);
    else
        ShowPage(lm::makeMessagePage(tr("This book doesn't have the passage"),
                                     QString::fromStdString(book->GetInformation()->GetTitle())));
}

void CLMView::GoToSection(std::int32_t key)
{
    SetSection(key);
    std::string url = GetAddress();
    if (m_structure && !isAtTop(*m_structure, key))
        url += '#' + m_structure->GetAnchor(key);
    Navigate(url);
}

void CLMView::SetSection(std::int32_t key)
{
    m_section = key;
    emit sectionChanged(key);
}

QString CLMView::GetSectionTitle() const
{
    return m_structure ? m_structure->GetTitle(m_section) : QString();
}

std::string CLMView::GetAddress() const
{
    return m_book ? MakeBookUrl(m_book->GetInformation()->GetBookId(), m_section, GetSectionTitle().toStdString())
                  : std::string();
}

bool CLMView::HasNextPage() const
{
    return m_structure && m_structure->GetNextPage(m_section) != m_section;
}

bool CLMView::HasPreviousPage() const
{
    return m_structure && m_structure->GetPreviousPage(m_section) != m_section;
}

void CLMView::GoNextPage()
{
    if (HasNextPage())
        GoToSection(m_structure->GetNextPage(m_section));
}

void CLMView::GoPrevPage()
{
    if (HasPreviousPage())
        GoToSection(m_structure->GetPreviousPage(m_section));
}

void CLMView::AnchorChanged(const std::string& anchor)
{
    if (!m_structure)
        return;
    if (const std::optional<std::int32_t> key = m_structure->ParseAnchor(anchor, m_section))
        SetSection(*key);
}

std::string CLMView::GetDefaultAnchor()
{
    return m_structure ? m_structure->GetAnchor(m_section) : std::string();
}
