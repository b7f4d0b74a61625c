/*
 * Offers a small search form and shows under the query how it is being read. A change of text,
 * type or case runs ReadQuery(); the button or the Return key runs Search(). Both start from
 * GetRequest(), so the reading and the search rest on the same settings.
 */
#include "searchui/SearchTaskDlg.h"

#include "core/GlobalObjects.h"
#include "searchui/QueryReading.h"
#include "views/BookSearch.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

using namespace lm;

CLMSearchTaskDlg::CLMSearchTaskDlg(QWidget* parent)
    : CLMDialogPanel(parent)
    , m_query(new QLineEdit)
    , m_reading(new ReadingLine)
    , m_type(new QComboBox)
    , m_matchCase(new QCheckBox(tr("Match case")))
{
    // In the order of SearchKind.
    m_type->addItems({tr("Text Expression"), tr("Phrase"), tr("Verse Reference"), tr("Text in Titles")});
    auto* const button = new QPushButton(tr("Search"));
    form()->setRowWrapPolicy(QFormLayout::WrapAllRows);
    form()->addRow(tr("Search expression:"), m_query);
    form()->addRow(m_reading);
    form()->addRow(tr("Search Type"), m_type);
    form()->addRow(m_matchCase);
    form()->addRow(button);
    connect(button, &QPushButton::clicked, this, &CLMSearchTaskDlg::Search);
    connect(m_query, &QLineEdit::returnPressed, this, &CLMSearchTaskDlg::Search);
    connect(m_query, &QLineEdit::textChanged, this, &CLMSearchTaskDlg::ReadQuery);
    connect(m_type, &QComboBox::currentIndexChanged, this, &CLMSearchTaskDlg::ReadQuery);
    connect(m_matchCase, &QCheckBox::toggled, this, &CLMSearchTaskDlg::ReadQuery);
}

CLMSearchParams CLMSearchTaskDlg::GetRequest() const
{
    CLMSearchParams request(wholeBible);
    // The index is taken as the kind itself, so a new entry in the box must keep the place of its
    // value in SearchKind.
    request.kind = static_cast<SearchKind>(m_type->currentIndex());
    request.caseSensitive = m_matchCase->isChecked();
    request.origin = SearchOrigin::TaskPanel;
    return request;
}

void CLMSearchTaskDlg::ReadQuery()
{
    // A fresh request each time: preparing it for display leaves nothing behind for the search.
    CLMSearchParams request = GetRequest();
    request.AdjustDiacritics(m_query->text());
    PrepareSearch(request);
    m_reading->tell(request);
}

void CLMSearchTaskDlg::Search()
{
    CLMSearchParams request = GetRequest();
    // Asked only now, since another window may have become active after the text was typed.
    request.books = GetActiveBooks();
    SearchBooks(std::move(request), m_query->text());
}
