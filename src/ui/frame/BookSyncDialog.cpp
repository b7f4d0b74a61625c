/*
 * Offers three ways for books to follow each other, with the one in force already chosen. The
 * choice is stored on OK alone, so cancelling leaves things as they were.
 */
#include "frame/BookSyncDialog.h"

#include "shell/SyncObject.h"

#include <QRadioButton>
#include <QVBoxLayout>

constexpr int helpTopic = 641;

CLMBookSyncDialog::CLMBookSyncDialog(QWidget* parent)
    : CLMVistaDialog(parent)
{
    setWindowTitle(tr("Book Synchronization"));
    SetMainInstruction(tr("Select Synchronization Type"));
    SetMainIcon(QStringLiteral("sync"));
    setHelpTopic(helpTopic);
    for (const auto& [mode, text] : {std::pair(SyncMode::all, tr("Synchronize All Books")),
                                     std::pair(SyncMode::none, tr("Remove Book Synchronization")),
                                     std::pair(SyncMode::individual, tr("Restore Individual Book Synchronization"))}) {
        m_modes[mode] = new QRadioButton(text);
        body()->addWidget(m_modes[mode]);
    }
    // The mode in force must be one of the three above: for another, the map would make a null
    // button and the next line would crash.
    QRadioButton* const current = m_modes[GetGlobalSyncMode()];
    current->setChecked(true);
    current->setFocus();
    addOkCancel();
}

void CLMBookSyncDialog::accept()
{
    // Radio buttons with the same parent exclude each other, so one mode is stored.
    for (const auto& [mode, button] : m_modes)
        if (button->isChecked())
            SetGlobalSyncMode(mode);
    CLMVistaDialog::accept();
}
