/*
 * Shows menus as a scrolling column of groups, each with a title that opens and closes the widget
 * below it. LoadFromMenu() empties the panel and makes a group for each submenu, AddMenuItems()
 * fills it with links, and addGroup() puts it into the column and its controls into the Tab order.
 * The layout ends in a stretch, which addGroup() inserts before and clear() leaves. m_captions and
 * m_lastPart point into the groups, so they must be reset when groups are deleted.
 */
#include "kit/TaskPanel.h"

#include "kit/Icons.h"
#include "kit/RibbonButton.h"
#include "kit/Theme.h"

#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

using namespace lm;

CLMTaskPanel::CLMTaskPanel(QWidget* parent)
    : QScrollArea(parent)
{
    setObjectName(QStringLiteral("taskPanel"));
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus); // its entries have the keys
    auto* const page = new QWidget(this);
    page->setObjectName(QStringLiteral("taskPanelPage"));
    m_groups = new QVBoxLayout(page);
    m_groups->setContentsMargins(look::gap, look::gap, look::gap, look::gap);
    m_groups->setSpacing(look::tight);
    m_groups->addStretch(1);
    setWidget(page);
}

void CLMTaskPanel::clear()
{
    m_captions.clear();
    m_lastPart = nullptr;
    // The stretch at the end stays.
    while (m_groups->count() > 1) {
        QLayoutItem* const item = m_groups->takeAt(0);
        // A layout item doesn't own its widget, so both are deleted; the widget takes its title
        // and content along.
        delete item->widget();
        delete item;
    }
}

void CLMTaskPanel::LoadFromMenu(const QMenu& menu)
{
    clear();
    for (const QAction* const action : menu.actions()) {
        // An entry without a submenu makes no group, so it doesn't count in the numbers for
        // setGroupIcon() either.
        if (!action->menu())
            continue;
        auto* const content = new QWidget;
        auto* const links = new QVBoxLayout(content);
        links->setContentsMargins(0, 0, 0, 0);
        links->setSpacing(0);
        AddMenuItems(links, *action->menu());
        addGroup(CleanMenuText(action->text()), action->icon(), content);
    }
}

void CLMTaskPanel::AddMenuItems(QVBoxLayout* group, const QMenu& menu)
{
    // As in menus, lines stand only between things.
    bool isSeparated = false;
    for (QAction* const action : menu.actions()) {
        if (action->isSeparator()) {
            // Only noted here and drawn once something follows: separator, A, separator,
            // separator, B, separator gives A, a line, B.
            isSeparated = group->count() > 0;
            continue;
        }
        if (std::exchange(isSeparated, false)) {
            auto* const line = new QFrame;
            line->setObjectName(QStringLiteral("separator"));
            line->setFixedHeight(1);
            group->addSpacing(look::tight);
            group->addWidget(line);
            group->addSpacing(look::tight);
        }
        if (action->menu())
            AddMenuItems(group, *action->menu());
        else
            group->addWidget(new RibbonButton(action, nullptr, RibbonButton::link, nullptr));
    }
}

void CLMTaskPanel::addGroup(const QString& caption, const QIcon& icon, QWidget* content)
{
    auto* const group = new QWidget;
    auto* const layout = new QVBoxLayout(group);
    layout->setContentsMargins(0, 0, 0, look::gap);
    layout->setSpacing(look::tight);

    auto* const title = new QToolButton(group);
    title->setText(caption);
    title->setFont(look::strong());
    title->setIcon(icon);
    title->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    title->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    title->setCheckable(true);
    title->setChecked(true);
    title->setObjectName(QStringLiteral("groupTitle"));
    connect(title, &QToolButton::toggled, content, &QWidget::setVisible);
    layout->addWidget(title);
    layout->addWidget(content);
    m_captions.push_back(title);
    // With two groups the count is 3, and the new one goes in at 2, before the stretch. This must
    // precede orderParts(), as Qt orders only widgets of one window.
    m_groups->insertWidget(m_groups->count() - 1, group);
    orderParts(*group);
}

/// Qt puts what is new behind all else in the window. There keys would come to it last, from elsewhere.
void CLMTaskPanel::orderParts(const QWidget& group)
{
    std::vector<QWidget*> parts;
    // Collected first, because setTabOrder() changes the chain that this loop follows.
    for (QWidget* part = group.nextInFocusChain(); group.isAncestorOf(part); part = part->nextInFocusChain())
        if (part->focusPolicy() != Qt::NoFocus && !part->focusProxy())
            parts.push_back(part);
    setFocusPolicy(Qt::TabFocus); // Qt orders nothing else
    for (QWidget* const part : parts) {
        // The first part follows the panel itself, and the first of a later group follows the last
        // of the group before.
        setTabOrder(m_lastPart ? m_lastPart : this, part);
        m_lastPart = part;
    }
    setFocusPolicy(Qt::NoFocus);
}

void CLMTaskPanel::setGroupIcon(int group, const QIcon& icon)
{
    // Groups are numbered from 0 in the order they were added. A number past the last is ignored;
    // a negative one must not be passed.
    if (group < static_cast<int>(m_captions.size()))
        m_captions[group]->setIcon(icon);
}

QString CleanMenuText(QString text)
{
    if (const auto tab = text.indexOf(u'\t'); tab > 0)
        text.truncate(tab);
    // Two marks stand for one that is shown.
    for (qsizetype i = 0; i < text.size(); ++i) {
        // The character behind a removed mark moves to i, and the loop steps over it. So "Save &&
        // E&xit" becomes "Save & Exit".
        if (text[i] == u'&')
            text.remove(i, 1);
    }
    return text;
}
