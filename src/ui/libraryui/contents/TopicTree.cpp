/*
 * Shows a topical book one letter at a time, under a bar of letter buttons that wraps to its
 * width. ShowBook gathers the top sections with one-character titles, and ShowLetter fills the
 * tree with what lies below one of them. A click on the bar and a first typed letter both lead to
 * ShowLetter, which keeps the checked button and the remembered letter in step with the tree.
 */
#include "libraryui/contents/TopicTree.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "kit/TypedAhead.h"
#include "libraryui/contents/TOCTree.h"

#include <QApplication>
#include <QButtonGroup>
#include <QGridLayout>
#include <QToolButton>

namespace
{

/// The alphabet, in as many rows as it takes.
class LetterBar : public QWidget
{
public:
    LetterBar()
        : m_layout(new QGridLayout(this))
    {
        setAutoFillBackground(true);
        lm::useTreeFont(this);
        m_layout->setContentsMargins(2, 2, 2, 2);
        m_layout->setSpacing(0);
    }
    void add(QToolButton* button)
    {
        m_buttons.append(button);
        arrange();
    }

protected:
    void resizeEvent(QResizeEvent*) override { arrange(); }
    void changeEvent(QEvent* event) override
    {
        QWidget::changeEvent(event);
        if (event->type() == QEvent::FontChange)
            arrange();
    }

private:
    // Spreads the letters evenly over the rows: where ten buttons fit side by side, 26 letters
    // need three rows, so the rows get 9, 9 and 8 rather than 10, 10 and 6.
    void arrange()
    {
        const int least = fontMetrics().horizontalAdvance(u'W') + 2;
        const int mostInRow = std::clamp(contentsRect().width() / least, 3, 13);
        const int rows = (26 + mostInRow - 1) / mostInRow;
        const int inRow = (26 + rows - 1) / rows;
        // The counts differ when add() has just brought a button, which must be laid out even if
        // the row length stays the same.
        if (inRow == m_inRow && m_layout->count() == m_buttons.size())
            return;
        m_inRow = inRow;
        for (QToolButton* const button : m_buttons)
            m_layout->removeWidget(button);
        for (int i = 0; i < m_buttons.size(); ++i)
            m_layout->addWidget(m_buttons[i], i / inRow, i % inRow);
    }

    QGridLayout* m_layout;
    QList<QToolButton*> m_buttons;
    int m_inRow = 0;
};

/// Whoever types a name comes to its letter first.
class TopicList : public CLMTOCTree
{
public:
    TopicList() { setTextElideMode(Qt::ElideRight); } // Abaddon, Abagtha: words differ at their beginnings
    void keyboardSearch(const QString& typed) override
    {
        const bool isFirstLetter = !typed.isEmpty() && QApplication::keyboardInputInterval() == 0; // see ListSearch
        // findItems looks only at the topics shown now. If none fits, the letter is changed first,
        // so that the search below runs over its topics. The cast needs this list to be a direct
        // child of the CLMTopicTree.
        if (isFirstLetter && findItems(typed, Qt::MatchStartsWith).isEmpty())
            static_cast<CLMTopicTree*>(parentWidget())->ShowLetter(typed.front().toUpper());
        CLMTOCTree::keyboardSearch(typed);
    }
};

} // namespace

CLMTopicTree::CLMTopicTree(LM::CLMGlobalObjects& services, QWidget* parent)
    : ContentsPane(services, &CLMBookCache::GetDefaultTopicalBook, new TopicList, parent)
{
    // ShowLetter uses m_buttons unchecked, so the bar must be there before a book is shown.
    addBar(makeLetters());
    FindBook();
}

void CLMTopicTree::ShowBook()
{
    tree()->clear();
    m_letters.clear();
    if (!book()) {
        auto* const reason = new QTreeWidgetItem(tree(), {tr("No topics in your library")});
        return reason->setFlags(Qt::NoItemFlags);
    }
    for (const CLMBookStructure::Child& section : book()->GetStructure()->GetChildKeys(0))
        if (section.title.size() == 1)
            m_letters.emplace(section.title.front().toUpper(), section.key);
    // A new book opens at the letter shown last; if it has no such letter, the tree stays empty.
    ShowLetter(m_letter);
}

QWidget* CLMTopicTree::makeLetters()
{
    auto* const bar = new LetterBar;
    m_buttons = new QButtonGroup(bar);
    for (int i = 0; i < 26; ++i) {
        auto* const button = new QToolButton;
        const QChar letter(u'A' + i);
        button->setText(letter);
        lm::useTreeFont(button);
        button->setCheckable(true);
        button->setChecked(i == 0);
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        connect(button, &QToolButton::clicked, this, [this, letter] {
            ShowLetter(letter);
            if (!lm::TypedAhead::isByKeys()) // he types on
                tree()->setFocus();
        });
        m_buttons->addButton(button, letter.unicode());
        bar->add(button);
    }
    return bar;
}

void CLMTopicTree::ShowLetter(QChar letter)
{
    const auto found = m_letters.find(letter);
    if (found == m_letters.end())
        return;
    m_letter = letter;
    // setChecked sends no clicked signal, so this doesn't lead back here.
    if (QAbstractButton* const button = m_buttons->button(letter.unicode())) // not for an alphabet of its own
        button->setChecked(true);
    tree()->ShowSectionChildren(book()->GetStructure(), found->second);
}
