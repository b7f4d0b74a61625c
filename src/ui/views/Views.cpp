#include "views/Views.h"

#include "books/ContentFormat.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/Icons.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "userdata/HighlightColors.h"
#include "views/BookDoc.h"
#include "views/ViewCommands.h"

namespace lm
{

namespace
{

/// Commands that only documents answer.
void addPageCommands(Commands& commands)
{
    const auto add = [&commands](int command, const QString& text, const QKeySequence& key = {}) {
        commands.add(command, text, {}, key);
    };
    add(backCommand, QObject::tr("Back"), QKeySequence::Back);
    add(forwardCommand, QObject::tr("Forward"), QKeySequence::Forward);
    add(copyCommand, QObject::tr("Copy"), QKeySequence::Copy);
    add(enhancedCopyCommand, QObject::tr("Enhanced Copy"), Qt::CTRL | Qt::Key_E);
    add(copyPassageCommand, QObject::tr("Copy Passage..."));
    add(copyVersesCommand, QObject::tr("Copy Passage..."));
    add(sendPassageCommand, QObject::tr("Send Passage..."));
    add(sendVersesCommand, QObject::tr("Send Passage..."));
    add(selectAllCommand, QObject::tr("Select All"), QKeySequence::SelectAll);
    add(printCommand, QObject::tr("Print..."), QKeySequence::Print);
    add(enhancedPrintCommand, QObject::tr("Enhanced Print..."));
    add(printPreviewCommand, QObject::tr("Print Preview"));
    add(openLinkCommand, QObject::tr("Open link in browser"));
    add(pronounceWordCommand, QObject::tr("Pronounce"));
    add(quickDefineWordCommand, QObject::tr("Quick Define"));
    add(quickDefineCommand, QObject::tr("Quick Define"));
    add(webDefineCommand, QObject::tr("Web Define"));
    add(morphologyCommand, QObject::tr("Morphological Information"));

    add(previousChapterCommand, QObject::tr("Previous Chapter"), Qt::CTRL | Qt::Key_PageUp);
    add(nextChapterCommand, QObject::tr("Next Chapter"), Qt::CTRL | Qt::Key_PageDown);
    add(previousSectionCommand, QObject::tr("Previous Section"), Qt::CTRL | Qt::Key_Up);
    add(nextSectionCommand, QObject::tr("Next Section"), Qt::CTRL | Qt::Key_Down);
    add(toggleContentsCommand, QObject::tr("Table Of Contents"));
    add(toggleSyncCommand, QObject::tr("Follow Other Windows"));
    add(syncVerseCommand, QObject::tr("Sync"));

    add(addBookmarkCommand, QObject::tr("Add Bookmark"));
    add(editBookmarkCommand, QObject::tr("Edit Bookmark"));
    add(removeBookmarkCommand, QObject::tr("Remove Bookmark"));
    add(highlightCommand, QObject::tr("Highlight Selection"));
    add(deleteHighlightCommand, QObject::tr("Delete Highlight"));
    for (const HighlightColor& color : highlightColors())
        commands.add(color.command, QObject::tr(color.name))
            ->setIcon(
                colorIcon(QColor::fromRgb(color.color & 0xFF, color.color >> 8 & 0xFF, color.color >> 16 & 0xFF)));
}

/// The choices of how books are displayed, one command each. They hold for all windows.
void addDisplayCommands(Commands& commands, const CContentOptions& options,
                        CLMSetting<std::int32_t> CLMSettings::*setting)
{
    for (const CContentOptions::Entry& entry : options.GetOptions())
        commands.add(
            entry.number, QString::fromStdString(entry.name),
            {.run =
                 [setting, number = entry.number] {
                     (*CLMSettings::Instance()).*setting = number;
                     RefreshAllDocumentViews();
                 },
             .isChecked = [setting,
                           number = entry.number] { return ((*CLMSettings::Instance()).*setting).m_value == number; }});
}

} // namespace

void addBookViews(MainWindow& window)
{
    addPageCommands(window.commands());
    const CLMContentFormat format;
    addDisplayCommands(window.commands(), format.GetFontFaceOptions(), &CLMSettings::m_bookfontface);
    addDisplayCommands(window.commands(), format.GetFontSizeOptions(), &CLMSettings::m_bookfontsize);
    addDisplayCommands(window.commands(), format.GetLayoutOptions(), &CLMSettings::m_bookbibleview);

    window.documents().add(
        {.type = dtBook,
         .title = QObject::tr("Book"),
         .icon = icon("book"),
         .severalWindows = true,
         .create = [] { return std::make_unique<CLMBookDoc>(*LM::CLMGlobalObjects::Get()->m_bookCache); },
         .fileFilter = QObject::tr("Books (*.zid *.udf)")});
}

} // namespace lm
