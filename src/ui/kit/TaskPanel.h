#pragma once

#include <QScrollArea>

#include <vector>

class QMenu;
class QToolButton;
class QVBoxLayout;

/// Commands that fit what the user works on, as links in captioned groups that open and close.
class CLMTaskPanel : public QScrollArea
{
    Q_OBJECT

public:
    explicit CLMTaskPanel(QWidget* parent = nullptr);

    /// One group for each menu in the menu, with all its commands. The links are the menus' own actions, so the menu
    /// has to live as long as the groups do.
    void LoadFromMenu(const QMenu& menu);
    void setGroupIcon(int group, const QIcon& icon);
    /// A group behind the others that holds the widget.
    void addGroup(const QString& caption, const QIcon& icon, QWidget* content);
    void clear();

private:
    void AddMenuItems(QVBoxLayout* group, const QMenu& menu);
    void orderParts(const QWidget& group);

    QVBoxLayout* m_groups;
    std::vector<QToolButton*> m_captions;
    QWidget* m_lastPart = nullptr; ///< that keys come to
};

/// A menu text without the mark of its key and without the shortcut behind it.
QString CleanMenuText(QString text);
