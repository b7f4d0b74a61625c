/*
 * Gives the lists and fields of a window a name that a screen reader can say. nameParts goes
 * through the widgets below the window and asks labelOf for the label that has the field as its
 * buddy. Where there is none, titleAbove climbs from parent to parent until titleOf finds a title
 * that isn't empty.
 */
#include "kit/PartNames.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTextEdit>
#include <QToolButton>

namespace
{

// A caption loses its mnemonic marks and one colon at the end: "&Title:" becomes "Title".
QString toName(QString caption)
{
    caption.remove(u'&');
    return caption.endsWith(u':') ? caption.chopped(1) : caption;
}

// Only labels with the same direct parent as the field are looked at; a buddy elsewhere in the
// window isn't found.
QString labelOf(const QWidget* field)
{
    if (field->parentWidget())
        for (const auto* const label : field->parentWidget()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly))
            if (label->buddy() == field)
                return toName(label->text());
    return {};
}

QString tabOf(const QTabWidget& tabs, const QWidget* part)
{
    // The part may lie deep inside a page. Where no page holds it, the empty answer lets
    // titleAbove climb on.
    for (int i = 0; i < tabs.count(); ++i)
        if (tabs.widget(i) == part || tabs.widget(i)->isAncestorOf(part))
            return toName(tabs.tabText(i));
    return {};
}

/// Empty where it has none.
QString titleOf(const QWidget* whole, const QWidget* part)
{
    if (const auto* const tabs = qobject_cast<const QTabWidget*>(whole))
        return tabOf(*tabs, part);
    if (const auto* const group = qobject_cast<const QGroupBox*>(whole))
        return toName(group->title());
    if (qobject_cast<const QComboBox*>(whole) || qobject_cast<const QAbstractSpinBox*>(whole))
        return whole->accessibleName().isEmpty() ? labelOf(whole) : whole->accessibleName();
    return whole->windowTitle();
}

} // namespace

QString lm::titleAbove(const QWidget* part)
{
    QString title;
    // The part itself isn't asked. It is handed on unchanged, so that a tab widget far above can
    // still tell on which page it lies.
    for (const QWidget* whole = part->parentWidget(); whole && title.isEmpty(); whole = whole->parentWidget())
        title = titleOf(whole, part);
    return title;
}

void lm::nameParts(const QWidget& window)
{
    for (auto* const more : window.findChildren<QToolButton*>(QStringLiteral("qt_toolbar_ext_button")))
        more->setAccessibleName(QObject::tr("More"));
    for (auto* const part : window.findChildren<QWidget*>()) {
        const bool isList = qobject_cast<QAbstractItemView*>(part);
        const bool isField = isList || qobject_cast<QTextEdit*>(part) || qobject_cast<QLineEdit*>(part) ||
                             qobject_cast<QComboBox*>(part);
        if (!isField)
            continue;
        const QString label = labelOf(part);
        // Of lists, Qt doesn't say which label is theirs.
        if (part->accessibleName().isEmpty() && (isList || label.isEmpty()))
            part->setAccessibleName(label.isEmpty() ? titleAbove(part) : label);
        // The name of a box that drops down is what it shows, whatever it is called; its label is heard.
        if (qobject_cast<QComboBox*>(part) && label.isEmpty()) {
            // The next call finds this label as the buddy, so a box whose name isn't empty gets no
            // second one.
            auto* const unseen = new QLabel(part->accessibleName(), part->parentWidget());
            unseen->hide();
            unseen->setBuddy(part);
        }
    }
}
