#include "libraryui/contents/TopicTree.h"

#include "books/BookCache.h"
#include "core/GlobalObjects.h"
#include "libraryui/contents/TOCTree.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QToolButton>

CLMTopicTree::CLMTopicTree(LM::CLMGlobalObjects& services, QWidget* parent)
    : ContentsPane(services, &CLMBookCache::GetDefaultTopicalBook, parent)
{
    addBar(makeLetters());
    FindBook();
}

void CLMTopicTree::ShowBook()
{
    tree()->clear();
    m_letters.clear();
    if (book())
        for (const CLMBookStructure::Child& section : book()->GetStructure()->GetChildKeys(0))
            if (section.title.size() == 1)
                m_letters.emplace(section.title.front().toUpper(), section.key);
    ShowLetter(m_letter);
}

QWidget* CLMTopicTree::makeLetters()
{
    constexpr int perRow = 13;
    auto* const bar = new QWidget;
    bar->setAutoFillBackground(true);
    auto* const layout = new QGridLayout(bar);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->setSpacing(0);
    auto* const letters = new QButtonGroup(bar);
    for (int i = 0; i < 26; ++i) {
        auto* const button = new QToolButton;
        const QChar letter(u'A' + i);
        button->setText(letter);
        button->setCheckable(true);
        button->setChecked(i == 0);
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        connect(button, &QToolButton::clicked, this, [this, letter] { ShowLetter(letter); });
        letters->addButton(button);
        layout->addWidget(button, i / perRow, i % perRow);
    }
    return bar;
}

void CLMTopicTree::ShowLetter(QChar letter)
{
    m_letter = letter;
    if (const auto found = m_letters.find(letter); found != m_letters.end())
        tree()->ShowSectionChildren(book()->GetStructure(), found->second);
}
