/*
 * Plays the recording of a word from the shared pronunciations; a word that has none is passed
 * over without a message.
 */
#include "libraryui/SpokenWords.h"

#include "books/sounds/Pronunciation.h"
#include "core/GlobalObjects.h"
#include "kit/TaskDialog.h"
#include "shell/MainWindow.h"

using lm::MainWindow;

bool CanPronounce(const QString& word)
{
    return LM::services().m_pronunciations->HasWord(word.toStdString());
}

void Pronounce(const QString& word)
{
    if (CanPronounce(word))
        PlayPronunciation(LM::services().m_pronunciations->GetWave(word.toStdString()), [](const QString& reason) {
            // Runs only when PlayPronunciation reports a reason, which is shown as it comes.
            ShowMessageTaskDialog(MainWindow::get(), reason, QObject::tr("Pronounce"), OkButton, lm::TaskIcon::warning);
        });
}
