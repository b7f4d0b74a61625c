/*
 * Shows a picture below its caption, with a tool bar to zoom, print and copy it. SetPicture and
 * SetProblem both fill m_picture, which the area draws, and then call show to set the caption, fit
 * the picture to the window and enable or disable the commands. SetDescription alone changes the
 * caption and keeps the zoom. The widget's own list of actions feeds the tool bar and the context
 * menu.
 */
#include "views/panes/ImageViewCtrl.h"

#include "kit/Icons.h"
#include "views/panes/PictureArea.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QToolBar>
#include <QVBoxLayout>

#include <cmath>

namespace
{

constexpr double wheelFactor = 1.25;
constexpr double buttonFactor = 2;

// Each step multiplies, so steps up and down cancel each other: two up from 1 give 1.5625, one
// down gives 0.8.
double stepZoom(double zoom, int steps)
{
    return zoom * std::pow(wheelFactor, steps);
}

} // namespace

CLMImageViewCtrl::CLMImageViewCtrl()
    : m_area(new lm::PictureArea(m_picture, {.step = stepZoom}, Qt::LeftButton))
    , m_caption(new QLabel)
{
    m_caption->setObjectName(QStringLiteral("pictureCaption"));
    m_caption->setTextFormat(Qt::PlainText);
    m_caption->setWordWrap(true);
    m_caption->setMargin(6);
    m_caption->setAlignment(Qt::AlignCenter);

    auto* const bar = new QToolBar;
    bar->setIconSize({16, 16});
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_caption);
    layout->addWidget(m_area, 1);

    addCommand("zoom-in", tr("Zoom In"), [this] { m_area->setZoom(m_area->zoom() * buttonFactor); });
    addCommand("zoom-out", tr("Zoom Out"), [this] { m_area->setZoom(m_area->zoom() / buttonFactor); });
    addCommand("print", tr("Print..."), [this] { Print(); });
    addCommand("copy", tr("Copy"), [this] { Copy(); });
    addCommand("zoom-original", tr("Original Size"), [this] { m_area->setZoom(1); });
    addCommand("zoom-fit", tr("Fit to Image"), [this] { m_area->showWhole(); });
    bar->addActions(actions());
    // The places count in the order of the addCommand calls: one separator before Print (2), one
    // before Original Size (4). The first doesn't shift the second, as it goes into the bar and
    // not into this widget's actions.
    for (const int place : {2, 4})
        bar->insertSeparator(actions()[place]);
    // The same commands are the picture's menu.
    m_area->addActions(actions());
    m_area->setContextMenuPolicy(Qt::ActionsContextMenu);
    SetProblem(tr("Not Available"), {});
}

void CLMImageViewCtrl::addCommand(const char* icon, const QString& text, const std::function<void()>& run)
{
    auto* const action = new QAction(lm::icon(icon), text, this);
    connect(action, &QAction::triggered, this, run);
    addAction(action);
}

void CLMImageViewCtrl::SetPicture(QImage picture, const QString& description)
{
    m_picture.SetBitmap(std::move(picture));
    show(description);
}

void CLMImageViewCtrl::SetDescription(const QString& description)
{
    m_caption->setText(description);
    m_area->setAccessibleName(description);
}

void CLMImageViewCtrl::SetProblem(const QString& description, const QString& problem)
{
    m_picture.SetBitmap({}, problem);
    show(description);
}

// Hides QWidget::show() by its name, so a plain show() doesn't compile within this class. After a
// problem the bitmap is null, which disables the commands.
void CLMImageViewCtrl::show(const QString& description)
{
    SetDescription(description);
    m_area->showWhole();
    for (QAction* const action : actions())
        action->setEnabled(!m_picture.GetBitmap().isNull());
}

void CLMImageViewCtrl::Copy() const
{
    QGuiApplication::clipboard()->setImage(m_picture.GetBitmap());
}

/// As large as the paper.
void CLMImageViewCtrl::Print()
{
    lm::printSheet(this, m_caption->text(), [this](QPainter& paper) {
        const QImage& picture = m_picture.GetBitmap();
        // The largest size of the same shape that the page holds: 400 x 200 on a page of 1000 x
        // 1500 becomes 1000 x 500.
        QRect place(QPoint(), picture.size().scaled(paper.viewport().size(), Qt::KeepAspectRatio));
        place.moveCenter(paper.viewport().center());
        paper.setRenderHint(QPainter::SmoothPixmapTransform);
        paper.drawImage(place, picture);
    });
}
