/*
 * Fills the pages for web services, feeds and other programs. Single settings are bound straight
 * to a field, but the tables of dictionaries and search engines are read as a whole after an edit,
 * and the complete rows replace the stored list. Incomplete rows stay in the table, with a message
 * below it, so that they can be finished.
 */
#include "studytools/WebPages.h"

#include "kit/DoubleClicks.h"
#include "kit/ProblemLine.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"

#include <QFormLayout>
#include <QHeaderView>
#include <QTableWidget>

namespace
{

using Services = std::vector<CLMInternetSettings::CLMDictionary>;

CLMSettings& settings()
{
    return *CLMSettings::Instance();
}

/// What every new address begins with.
constexpr char scheme[] = "https://";

/// Rows without a title or an address are left out, and the problem says so.
Services read(const QTableWidget& table, QString& problem)
{
    Services services;
    for (int row = 0; row < table.rowCount(); ++row) {
        const QString title = table.item(row, 0)->text().trimmed();
        const QString address = table.item(row, 1)->text().trimmed();
        // The title is looked at first, so a row that lacks both gets the message about titles.
        // With several incomplete rows, the message of the last one remains.
        if (title.isEmpty())
            problem = GetTaskDialogContent("WebSettingsEmptyTitle");
        else if (address.isEmpty() || address == QLatin1String(scheme))
            problem = GetTaskDialogContent("WebSettingsEmptyURL");
        else
            services.push_back({address.toStdString(), title});
    }
    return services;
}

// Sets both cells, because read() takes them for granted. setItem() emits itemChanged(), and a
// connected store() would run while the second cell is still missing, so callers connect later or
// block the signals.
void addRow(QTableWidget& table, const CLMInternetSettings::CLMDictionary& service)
{
    const int row = table.rowCount();
    table.insertRow(row);
    table.setItem(row, 0, new QTableWidgetItem(service.title));
    table.setItem(row, 1, new QTableWidgetItem(QString::fromStdString(service.urlpattern)));
}

} // namespace

CLMWebSettingsDialog::CLMWebSettingsDialog()
    : SettingsPage(tr("Web"), "globe")
{
    addServices(tr("Dictionaries"), tr("\"%term%\" in an address stands for the word that is looked up."),
                &CLMInternetSettings::m_dictionaries);
    addServices(tr("Search engines"), {}, &CLMInternetSettings::m_searchengines);
    addGroup(tr("Web pages"));
    addCheck(tr("&Open them in the desktop's browser"), settings().m_useexternalbrowser.m_value);
    addGroup(tr("Maps"), tr("Where places are shown on a map of the web. Empty: maps stay those of the books."));
    addText(tr("&Map tiles:"), QStringLiteral("https://maps.example.org/{z}/{x}/{y}.png"),
            settings().m_mapservice.m_value);
    addText(tr("&Search for places:"), QStringLiteral("https://maps.example.org/search?q=%term%"),
            settings().m_mapsearch.m_value);
}

// `services` says which of the two lists is meant. It is applied to the live settings at each use,
// so no reference to the list is kept.
void CLMWebSettingsDialog::addServices(const QString& heading, const QString& explanation,
                                       Services CLMInternetSettings::*services)
{
    addGroup(heading, explanation);
    auto* const table = new QTableWidget(0, 2);
    table->setHorizontalHeaderLabels({tr("Title"), tr("Address")});
    table->setAccessibleName(heading);
    table->verticalHeader()->hide();
    table->horizontalHeader()->setSectionResizeMode(1, QHeaderView::Stretch);
    table->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    table->setShowGrid(false);
    table->setWordWrap(false);
    table->setColumnWidth(0, 130);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setTabKeyNavigation(false);
    table->setFixedHeight(130);
    for (const CLMInternetSettings::CLMDictionary& service : settings().m_webdefine.*services)
        ::addRow(*table, service);
    auto* const problemLine = new lm::ProblemLine;
    const auto store = [this, table, services, problemLine] {
        QString problem;
        // `problem` is filled inside change() and told after it, even when empty, as it is once
        // the rows are complete.
        change([&] { settings().m_webdefine.*services = read(*table, problem); });
        problemLine->tell(problem);
    };
    // Connected after the stored rows are in, or filling the table would count as a change.
    connect(table, &QTableWidget::itemChanged, this, store);
    form()->addRow(table);
    form()->addRow(problemLine);

    auto* const buttons = new QHBoxLayout;
    auto* const add = new QPushButton(tr("Add"));
    auto* const remove = new QPushButton(tr("Remove"));
    for (QPushButton* const button : {add, remove}) {
        button->setAutoDefault(false);
        button->setProperty(lm::DoubleClicks::isOneClick, true);
        button->setAccessibleName(button->text() + QStringLiteral(", ") + heading); // there are two of each
        buttons->addWidget(button);
    }
    buttons->addStretch(1);
    form()->addRow(buttons);
    connect(add, &QPushButton::clicked, table, [table] {
        {
            const QSignalBlocker blocker(table);
            ::addRow(*table, {scheme, {}});
        }
        table->setCurrentCell(table->rowCount() - 1, 0);
        table->editItem(table->currentItem());
        lm::say(table->horizontalHeaderItem(0)->text());
    });
    connect(remove, &QPushButton::clicked, table, [table, store] {
        // The title is read before its row goes. Without a current row the number is -1: there is
        // no item, nothing is removed, and the same rows are stored again.
        if (const QTableWidgetItem* const title = table->item(table->currentRow(), 0))
            lm::say(tr("%1 removed").arg(title->text()));
        table->removeRow(table->currentRow());
        // Removing a row doesn't emit itemChanged().
        store();
    });
}

CLMSettingsDialogRSS::CLMSettingsDialogRSS()
    : SettingsPage(tr("Feeds"), "feed")
{
    // In minutes: 35791 * 60000 is 2,147,460,000 ms, just below the 2,147,483,647 that a signed
    // number of 32 bits can hold. One minute more would exceed it.
    constexpr int never = 35791; // the longest time that a clock of 32 bits counts
    addGroup(tr("RSS feeds"), tr("Open feeds are read again by themselves."));
    addChoice(tr("&Every:"),
              {{tr("5 minutes"), 5},
               {tr("15 minutes"), 15},
               {tr("30 minutes"), 30},
               {tr("Hour"), 60},
               {tr("6 hours"), 360},
               {tr("Day"), 1440},
               {tr("No Refresh"), never}},
              settings().m_rssrefreshtime.m_value);
    addNumber(tr("Days to &keep old articles:"), {}, 1, 365, settings().m_rsslivetime.m_value);
}

CLMSettingsDialogSmarttags::CLMSettingsDialogSmarttags()
    : SettingsPage(tr("Other Programs"), "source")
{
    addGroup(tr("Passages for other programs"), tr("How a passage looks that another program asks for."));
    addChoice(tr("&Text:"), {{tr("As it stands in the book"), 0}, {tr("With the options of \"Copying\""), 1}},
              settings().m_stinserttype.m_value);
    addCheck(tr("Keep &colors and fonts"), settings().m_stretainformat.m_value);
    addCheck(tr("&Say where it comes from"), settings().m_stusecitation.m_value);
    addCheck(tr("Add my &notes"), settings().m_stinsertnotes.m_value);
}
