#pragma once

#include <QStringList>

#include <functional>

class QMenu;
namespace lm
{
class MainWindow;
}

// The reader's services on the web that define a word or search for it. Ribbon, menus and panes have them from here.

/// Of the first ones; each service has one, in the order of the preferences.
inline constexpr int firstWebDefineCommand = 10000;
inline constexpr int firstWebSearchCommand = 11000;

/// What the services that define words are called.
QStringList GetQuickDefineTitles();

/// Open the service's page about the term. An empty term does nothing.
void QuickDefineTerm(const QString& term, int command);
void WebSearchTerm(const QString& term, int command);

/// Is asked when something is chosen, not before.
using LookupTerm = std::function<QString()>;

void BuildQuickDefineMenu(QMenu& menu, const LookupTerm& term);
void BuildWebSearchMenu(QMenu& menu, const LookupTerm& term);

/// Enters the ribbon's commands, again after a change of the preferences. False when they are as they were.
bool EnterWebProviders(lm::MainWindow& window, const LookupTerm& term);
