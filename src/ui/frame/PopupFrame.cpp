/*
 * Holds a single HTML view and points it either at the info page of a book entry or at markup
 * handed in. ShowReference keeps the book in m_book, and the link handler reads it to turn a
 * clicked link into a URL before the signal goes out. ShowHtml leaves m_book as it was.
 */
#include "frame/PopupFrame.h"

#include "base/Version.h"
#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "libraryui/WebProviders.h"
#include "locations/InternalUrl.h"
#include "locations/LinkInfo.h"
#include "locations/LocationKinds.h"
#include "markup/PageFrames.h"
#include "web/HtmlCtrl.h"

#include <QGuiApplication>
#include <QScreen>
#include <QVBoxLayout>

static constexpr QSize firstSize{200, 100};
/// Large pictures are seen whole in the small window.
static constexpr char fittingPictures[] = "<style>img { max-width: 94vw; max-height: 90vh }</style>";

CLMSTFrame::CLMSTFrame()
    : QWidget(nullptr, Qt::Window | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus)
    , m_page(new CLMHtmlCtrl)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowTitle(CLMVersion::GetTitle());
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_page);
    connect(m_page, &CLMHtmlView::linkClicked, this, [this](const QString& address) {
        const std::string link = address.toStdString();
        // A link that cannot be converted goes out as it came.
        emit linkClicked(ConvertBookLinkToUrl(link, m_book).value_or(link));
    });
    m_page->SetWebDictionaries(GetQuickDefineTitles());
    connect(m_page, &CLMHtmlCtrl::wordCommandChosen, this, &CLMSTFrame::wordCommandChosen);
    moveTo({{}, firstSize});
}

void CLMSTFrame::moveTo(const QRect& place)
{
    const QScreen* const there = QGuiApplication::screenAt(place.topLeft());
    const QRect screen = (there ? there : QGuiApplication::primaryScreen())->availableGeometry();
    // The size is bounded first, because std::clamp needs a lower limit that is not above the
    // upper one. On a screen from 0 to 1919, a window 400 wide that is wanted at x = 1800 starts
    // at 1919 - 400 + 1 = 1520.
    QRect inside({}, place.size().expandedTo({1, 1}).boundedTo(screen.size()));
    inside.moveTopLeft({std::clamp(place.x(), screen.left(), screen.right() - inside.width() + 1),
                        std::clamp(place.y(), screen.top(), screen.bottom() - inside.height() + 1)});
    setGeometry(inside);
}

void CLMSTFrame::ShowReference(lm::BookId id, const CLMBookReference& reference)
{
    m_book = id;
    const CLMBookPtr book = LM::services().m_bookCache->GetBook(id);
    const auto structure = book ? book->GetStructure() : nullptr;
    const std::optional<std::int32_t> key = structure ? structure->FindKey(reference, true) : std::nullopt;
    // A key is found only through a structure, so structure is not null below.
    if (!key)
        return ShowHtml({});
    m_page->Navigate(
        CLMInfoLocation(MakeBookUrl(id, *key, "info.htm"), structure->GetAnchor(*key), "default").GetURL());
}

void CLMSTFrame::ShowHtml(const QString& page)
{
    // In a page of ours no script of others runs.
    m_page->ShowLocation(lm::makePage(fittingPictures + page.toStdString()));
}
