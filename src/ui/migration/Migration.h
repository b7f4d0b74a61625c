#pragma once

#include <QString>

#include <functional>

class QDialog;
class QWidget;

namespace lm
{
class MainWindow;

/// Brings over what another installation of this program holds.
void addMigration(MainWindow& window);

} // namespace lm

/// With the earlier installations that were found on this computer. The program goes on meanwhile.
void RunAutoImport(QWidget* parent);
/// The same for a new user. Null when there is none.
QDialog* OfferAutoImport(QWidget* parent);

/// For other programs: the catalogue "lib.db3", and the notes "userdata.db3" or a backup of them. `done` hears whether
/// all of it came; the import summary tells more.
void ImportLibraryFile(const QString& path, const std::function<void(bool isWhole)>& done);
void ImportNotesFile(const QString& path, const std::function<void(bool isWhole)>& done);
