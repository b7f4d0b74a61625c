/*
 * Builds a dialog of three strips, one below the other: a body with sign, texts and fields, a band
 * of buttons, and details that fold out. The constructor makes them all, and the setters fill and
 * show the sign and text parts, which start hidden. Just before the window appears, setVisible()
 * orders the focus, fits the dialog to the screen, and then chooses size and place where nobody
 * has set them. While it is open, event() lets it grow for wrapped lines, and partsChanged()
 * measures it anew. On a small screen fitScreen() may move the body into a scroll area, where it
 * then stays.
 */
#include "kit/VistaDialog.h"

#include "base/Version.h"
#include "kit/DoubleClicks.h"
#include "kit/Help.h"
#include "kit/Icons.h"
#include "kit/LinkLabel.h"
#include "kit/PartNames.h"
#include "kit/ScreenReader.h"
#include "kit/Sign.h"
#include "kit/Theme.h"
#include "kit/WindowPos.h"

#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

using namespace lm;

namespace
{

// Hidden until setText() gives it words, so that an unused text takes no room in its layout.
QLabel* makeText(QWidget* parent, const QFont& font = {})
{
    auto* const label = new LinkLabel(parent);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setFont(font);
    label->hide();
    return label;
}

void setText(QLabel* label, const QString& text)
{
    // A sentence may begin with a word in Hebrew.
    label->setText(text.isRightToLeft() ? QChar(0x200E) + text : text);
    // An empty text takes the label out of the layout again, together with the spacing around it.
    label->setVisible(!text.isEmpty());
    // Without a link, the keyboard has nothing to do there.
    if (text.contains(u"<a "))
        label->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
}

} // namespace

// Without margins, as the layout around it has its own. It has no parent yet: the caller must put
// it into a layout or a widget, which then owns it.
QFormLayout* lm::makeForm()
{
    auto* const form = new QFormLayout;
    form->setContentsMargins(0, 0, 0, 0);
    form->setHorizontalSpacing(look::gap);
    form->setVerticalSpacing(look::gap);
    form->setLabelAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    return form;
}

// Blanks alone don't count as text: "  " leaves the button disabled, " a" enables it.
void lm::needText(QPushButton* button, const QLineEdit* field)
{
    const auto update = [=] { button->setEnabled(!field->text().trimmed().isEmpty()); };
    // With the button as its context, the connection ends when either of the two is gone, so
    // neither pointer is used after that.
    QObject::connect(field, &QLineEdit::textChanged, button, update);
    // The signal tells of changes alone, so the text that is there already has to be looked at
    // once.
    update();
}

CLMVistaDialog::CLMVistaDialog(QWidget* parent)
    : QDialog(parent)
{
    setWindowTitle(CLMVersion::GetTitle());
    // Room for the window's title, which no layout knows of.
    setMinimumWidth(350);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    // Has to be the first item: fitScreen() takes item 0 for the page that it lets scroll. The
    // stretch gives it whatever height is left over.
    layout->addWidget(createBody(), 1);
    layout->addWidget(createBand());
    layout->addWidget(createDetails());
}

QWidget* CLMVistaDialog::createBody()
{
    auto* const page = new QWidget(this);
    page->setObjectName(QStringLiteral("dialogBody"));
    page->setAttribute(Qt::WA_StyledBackground);
    auto* const layout = new QVBoxLayout(page);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setSpacing(look::margin);

    m_icon = new Sign(look::largeIcon, page);
    m_icon->hide();
    m_instruction = makeText(page, look::heading());
    m_instruction->setObjectName(QStringLiteral("mainInstruction"));
    m_explanation = makeText(page);
    connect(m_explanation, &QLabel::linkActivated, this, &CLMVistaDialog::linkActivated);

    auto* const top = new QHBoxLayout;
    top->setSpacing(look::gap + look::tight);
    top->addWidget(m_icon, 0, Qt::AlignTop);
    m_besideIcon = new QVBoxLayout;
    m_besideIcon->setSpacing(look::gap);
    m_besideIcon->addWidget(m_instruction);
    m_besideIcon->addWidget(m_explanation);
    top->addLayout(m_besideIcon, 1);
    layout->addLayout(top);

    // Below sign and texts, and empty at first. form() puts its rows here.
    m_body = new QVBoxLayout;
    m_body->setSpacing(look::gap);
    layout->addLayout(m_body, 1);
    return page;
}

// The stretch stands between the expander on the left and what addButton() appends on the right.
QWidget* CLMVistaDialog::createBand()
{
    auto* const band = new QWidget(this);
    band->setObjectName(QStringLiteral("buttonBand"));
    band->setAttribute(Qt::WA_StyledBackground);
    m_buttons = new QHBoxLayout(band);
    m_buttons->setContentsMargins(look::margin, look::gap + look::tight, look::margin, look::gap + look::tight);
    m_buttons->setSpacing(look::gap);

    m_expander = new QPushButton(band);
    m_expander->setFlat(true);
    m_expander->setProperty(DoubleClicks::isOneClick, true);
    m_expander->hide();
    connect(m_expander, &QPushButton::clicked, this, [this] {
        ShowDetails(!detailsShown());
        if (detailsShown())
            sayNow(*m_footer);
    });
    m_buttons->addWidget(m_expander);
    m_buttons->addStretch(1);
    return band;
}

QWidget* CLMVistaDialog::createDetails()
{
    m_details = new QWidget(this);
    m_details->setObjectName(QStringLiteral("details"));
    m_details->setAttribute(Qt::WA_StyledBackground);
    auto* const layout = new QHBoxLayout(m_details);
    layout->setContentsMargins(look::margin, look::gap, look::margin, look::gap);
    layout->setSpacing(look::gap);

    m_footerIcon = new Sign(look::smallIcon, m_details);
    m_footerIcon->hide();
    m_footer = makeText(m_details);
    connect(m_footer, &QLabel::linkActivated, this, &CLMVistaDialog::linkActivated);
    layout->addWidget(m_footerIcon, 0, Qt::AlignTop);
    layout->addWidget(m_footer, 1);
    // Hidden explicitly, or it would appear along with the dialog. detailsShown() relies on this,
    // too.
    m_details->hide();
    return m_details;
}

void CLMVistaDialog::SetMainInstruction(const QString& text)
{
    setText(m_instruction, text);
}

void CLMVistaDialog::SetMainIcon(const QString& name)
{
    // The cast holds because createBody() makes a Sign here.
    static_cast<Sign*>(m_icon)->setIcon(name);
    m_icon->show();
}

void CLMVistaDialog::setExplanation(const QString& text)
{
    setText(m_explanation, text);
}

void CLMVistaDialog::SetFooterText(const QString& text)
{
    setText(m_footer, text);
}

void CLMVistaDialog::SetFooterIcon(const QString& name)
{
    static_cast<Sign*>(m_footerIcon)->setIcon(name);
    m_footerIcon->show();
}

void CLMVistaDialog::SetExpandoTexts(const QString& collapsed, const QString& expanded)
{
    m_collapsedText = collapsed;
    m_expandedText = expanded;
    m_expander->setVisible(!collapsed.isEmpty());
    // Called with the state as it is: this changes the button's text and icon, and returns before
    // any resizing.
    ShowDetails(detailsShown());
}

void CLMVistaDialog::ShowDetails(bool show)
{
    // Comes before the early return, as SetExpandoTexts() needs it also when nothing folds.
    m_expander->setText(show ? m_expandedText : m_collapsedText);
    m_expander->setIcon(icon(show ? QStringLiteral("collapse") : QStringLiteral("expand")));
    if (show == detailsShown())
        return;

    // The window grows and shrinks by the details alone, whatever size the user gave it.
    if (!show) {
        // Measured while the details still have their height: 400 with details of 60 leaves 340.
        // The layout must be activated before resize(), or the old least height would still hold
        // the window open.
        const int without = height() - m_details->height();
        m_details->hide();
        layout()->activate();
        resize(width(), without);
    } else {
        // Hidden details have no height to go by yet, so it is worked out from the window's width,
        // which they fill. 400 and 60 then make 460.
        const int room = m_details->heightForWidth(width());
        // Taken before show() and fitScreen(), as both may change height().
        const int with = height() + room;
        m_details->show();
        if (isVisible()) {
            fitScreen();
            setGeometry(onScreen({geometry().topLeft(), QSize(width(), with)}));
        }
    }
}

bool CLMVistaDialog::detailsShown() const
{
    // Not isVisible(), which is false for each part as long as the dialog itself isn't shown.
    return !m_details->isHidden();
}

// Made at the first call, so it stands below whatever was put into the body before. Later calls
// return the same one.
QFormLayout* CLMVistaDialog::form()
{
    if (!m_form) {
        m_form = makeForm();
        m_body->addLayout(m_form);
    }
    return m_form;
}

QPushButton* CLMVistaDialog::addButton(const QString& text, int result)
{
    auto* const button = new QPushButton(text, this);
    m_buttons->addWidget(button);
    // By accept() and reject(), so that a subclass which overrides them has its say. Other
    // numbers, such as 2, become the dialog's result as they are.
    connect(button, &QPushButton::clicked, this, [this, result] {
        if (result == Accepted)
            accept();
        else if (result == Rejected)
            reject();
        else
            done(result);
    });
    return button;
}

// Enter in a field presses OK, as it is the default. It is returned so that it can be given to
// needText(), for example.
QPushButton* CLMVistaDialog::addOkCancel()
{
    QPushButton* const ok = addButton(tr("OK"), Accepted);
    ok->setDefault(true);
    addButton(tr("Cancel"), Rejected);
    return ok;
}

// To be called once, as each call adds a button. It goes to the far left, before the expander. The
// topic is read when help is asked for, not here.
void CLMVistaDialog::setHelpTopic(int topic)
{
    m_helpTopic = topic;
    auto* const button = new QPushButton(icon(QStringLiteral("help")), tr("Help"), this);
    connect(button, &QPushButton::clicked, this, [this] { ShowHelpTopic(this, m_helpTopic); });
    m_buttons->insertWidget(0, button);
}

void CLMVistaDialog::setVisible(bool visible)
{
    // All this needs the finished parts, so it waits until the dialog is about to appear. One that
    // is visible already is left as it is.
    if (visible && !isVisible()) {
        orderFocus();
        nameParts(*this);
        fitScreen();
        // A place or size that was set before stands. If fitScreen() had to resize, this counts as
        // set, too. The size comes before the place, since the centre depends on it.
        if (parentWidget() && !testAttribute(Qt::WA_Moved)) {
            if (!testAttribute(Qt::WA_Resized))
                resizeToParts();
            // Windows beside the main one have its commands, and may stand on another screen.
            const QWidget* const active = QApplication::activeWindow();
            // Beside means having the same window as parent. The parent's own window doesn't count
            // as such, and the dialog is centred on its parent then.
            const bool isBeside = active && active->parentWidget() == parentWidget()->window();
            centerOn(*this, isBeside ? *active : *parentWidget());
        }
    }
    QDialog::setVisible(visible);
}

void CLMVistaDialog::resizeToParts()
{
    // Qt keeps a third of the screen free, whatever that cuts.
    const QSize room = roomOn(*screen());
    const QSize wanted = sizeHint().boundedTo(room);
    adjustSize();
    const int wide = std::max(width(), wanted.width());
    // Wrapped lines need less height in a wider window, so the height is asked for the width that
    // was just chosen.
    const int high = layout()->hasHeightForWidth() ? layout()->totalHeightForWidth(wide) : wanted.height();
    // On a screen with 900 free, adjustSize() stops at 600. If 800 are needed, the window gets
    // 800; if 1,000 are, it gets 900.
    resize(wide, std::max(height(), std::min(high, room.height())));
}

/// By itself, a window doesn't grow for lines that wrap.
bool CLMVistaDialog::event(QEvent* event)
{
    const bool isDone = QDialog::event(event);
    if (event->type() == QEvent::LayoutRequest && isVisible() && layout()->hasHeightForWidth()) {
        // The least height for the present width, but no more than the screen has. The window
        // grows up to it and is never made smaller here, so a larger size that the user chose
        // stays.
        const int least = std::min(layout()->totalMinimumHeightForWidth(width()), roomOn(*screen()).height());
        if (height() < least)
            resize(width(), least);
    }
    return isDone;
}

// For parts that came, went or changed while the dialog is open. Unlike event(), it can also
// shrink the window. Before it is shown there is nothing to do, as setVisible() measures then.
void CLMVistaDialog::partsChanged()
{
    if (!isVisible())
        return;
    // Parts that have changed post their requests for later. Delivered now, they keep the steps
    // below from measuring old sizes.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    fitScreen();
    resizeToParts();
    setGeometry(onScreen(geometry()));
}

/// Large letters on a small screen leave less room than some dialogs need: what stands above the buttons scrolls then.
void CLMVistaDialog::fitScreen()
{
    // Room is gained in three steps, each if the one before doesn't suffice: narrower combo boxes
    // if the width is short, lower lists, and at last a body that scrolls.
    const QSize room = roomOn(*screen());
    const QSize wanted = sizeHint().expandedTo(size()); // what scrolls asks for less
    // Pages behind others don't say by themselves that they need less now.
    const auto makeRoomAround = [this](const QWidget* part) {
        // From the inside out, as each layout asks those within it. The part must lie within the
        // dialog, or the loop would run past the topmost parent.
        for (QWidget* around = part->parentWidget(); around != this; around = around->parentWidget())
            if (around->layout())
                around->layout()->activate();
    };
    if (layout()->totalMinimumSize().width() > room.width())
        for (QComboBox* const list : findChildren<QComboBox*>()) {
            // Reckoned from the hint and not from the present least width, so another call doesn't
            // halve it again: a hint of 300 gives 150 each time.
            list->setMinimumWidth(list->minimumSizeHint().width() / 2); // it can do with a part of its longest entry
            makeRoomAround(list);
        }
    // Lines that wrap need more height than they say, as a message on hundreds of books.
    const auto getLeast = [this] {
        QSize least = layout()->totalMinimumSize();
        if (layout()->hasHeightForWidth())
            least.setHeight(layout()->totalMinimumHeightForWidth(
                (testAttribute(Qt::WA_Resized) ? size() : sizeHint()).expandedTo(least).width()));
        return least;
    };
    QSize least = getLeast();
    // What scrolls by itself gives way first.
    constexpr int leastOfList = 120;
    for (QAbstractScrollArea* const list : findChildren<QAbstractScrollArea*>()) {
        // With 800 free and 900 needed, a list of at least 300 gives min(180, 100) = 100 and keeps
        // 200. With 1,200 needed it gives 180 and keeps 120. Lists that are at 120 or less give
        // nothing.
        const int spare = std::min(list->minimumHeight() - leastOfList, least.height() - room.height());
        if (spare <= 0)
            continue;
        list->setMinimumHeight(list->minimumHeight() - spare);
        makeRoomAround(list);
        // Measured again, so that the next list gives just what is still lacking, or nothing.
        least = getLeast();
    }
    // Done once: afterwards item 0 is the scroll area itself, which mustn't be put into another.
    if (least.height() > room.height() && !m_scroller) {
        QWidget* const page = layout()->itemAt(0)->widget();
        m_scroller = new QScrollArea;
        m_scroller->setFrameShape(QFrame::NoFrame);
        m_scroller->setWidgetResizable(true);
        // What comes back is the layout's item for the page, which belongs to the caller now. The
        // page itself lives on and moves into the scroll area.
        delete layout()->replaceWidget(page, m_scroller);
        m_scroller->setWidget(page);
        const int bar = m_scroller->verticalScrollBar()->sizeHint().width();
        // Wide enough for the scroll bar beside the page, so that the bar doesn't take its width
        // from the text and fields.
        m_scroller->setMinimumWidth(std::min(least.width() + bar, room.width()));
    }
    layout()->activate(); // it may have set a least height before, when nothing scrolled
    // A body that scrolls gets the size that was wanted before it did, cut to the screen: 1,000
    // wanted and 800 free make 800. Otherwise a size that was set is merely cut.
    if (testAttribute(Qt::WA_Resized) || m_scroller)
        resize((m_scroller ? wanted.expandedTo(layout()->totalMinimumSize()) : size()).boundedTo(room));
}

/// The keyboard reaches the buttons behind everything else, whatever was made first.
void CLMVistaDialog::orderFocus()
{
    // Goes back from the end of the focus chain, past the band's parts and those that take no
    // focus, to the last other part. If there is none, it ends at the dialog itself.
    QWidget* last = previousInFocusChain();
    while (last != this && (last->focusPolicy() == Qt::NoFocus || last->parentWidget() == m_buttons->parentWidget()))
        last = last->previousInFocusChain();
    // Backwards, because each button is put directly behind the same part: Cancel, then OK before
    // it, then Help before both. The stretch has no widget and is passed over.
    for (int index = m_buttons->count() - 1; index >= 0; --index) {
        if (QWidget* const button = m_buttons->itemAt(index)->widget())
            setTabOrder(last, button);
    }
}

void CLMVistaDialog::keyPressEvent(QKeyEvent* event)
{
    auto* const button = qobject_cast<QPushButton*>(focusWidget());
    // Topic 0 stands for no help, and F1 goes on to QDialog then.
    if (event->key() == Qt::Key_F1 && m_helpTopic)
        ShowHelpTopic(this, m_helpTopic);
    else if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click(); // also one that never becomes the default one, which Qt would press
    else
        QDialog::keyPressEvent(event);
}

// A widget that is nothing but a form. It comes from makeForm(), as the dialog's own does, so
// spacing and alignment are the same in both.
CLMVistaChildDialog::CLMVistaChildDialog(QWidget* parent)
    : QWidget(parent)
    , m_form(makeForm())
{
    // From here on the widget owns the form, which was made without a parent.
    setLayout(m_form);
}
