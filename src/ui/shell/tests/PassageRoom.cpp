/*
 * Shows a plain text page of numbered verses in a document window and registers that window with a
 * main window. Opening a file fills the page and then syncs by force. A sync that is accepted puts
 * its verse into m_verse, from which the title, the cursor and the URL are derived.
 */
#include "PassageRoom.h"

#include "kit/Icons.h"
#include "locations/LocationKinds.h"

#include <QFile>
#include <QTextBlock>

PassageDoc::PassageDoc()
    : CLMDocBase(new QPlainTextEdit)
{
    AddSyncCommand();
    AddCommand(verseCommand, {[this] { OnSync(passage(3, 16), true); }});
}

void PassageDoc::OnOpenDocument(const QString& path)
{
    QString text;
    if (QFile file(path); file.open(QFile::ReadOnly))
        text = QString::fromUtf8(file.readAll());
    // A file holding exactly this word makes opening fail, before the page or the verse has
    // changed.
    if (text == "damaged")
        throw std::runtime_error("This file is damaged.");
    for (int verse = 1; verse <= 200; ++verse)
        text += QString("%1  In the beginning was the Word, and the Word was with God.\n").arg(verse);
    page()->setPlainText(text);
    OnSync(std::make_shared<CLMParallelLocation>(m_verse), true);
}

void PassageDoc::OnSync(const CLMLocationPtr& location, bool force)
{
    // A null location or one of another kind gives null here and is ignored.
    const auto* place = dynamic_cast<const CLMParallelLocation*>(location.get());
    if (!place || !Follows(force))
        return;
    m_verse = place->GetBCV();
    SetTitle(QString("John %1:%2").arg(m_verse.c).arg(m_verse.v));
    // Blocks count from 0 and verses from 1, so verse 16 is looked up as block 15.
    page()->setTextCursor(QTextCursor(page()->document()->findBlockByNumber(m_verse.v - 1)));
}

std::string PassageDoc::GetURL() const
{
    return MakeParallelUrl(m_verse);
}

void addPassages(lm::MainWindow& window)
{
    const auto create = [] { return std::make_unique<PassageDoc>(); };
    window.documents().add({.type = _DocType(1000),
                            .name = "passage.lanternist",
                            .title = "Passage",
                            .icon = lm::icon("bible"),
                            .severalWindows = true,
                            .create = create});
    window.documents().add({.type = _DocType(1001), .name = ".passage", .title = "Passage File", .create = create});
    window.commands().add(verseCommand, "Go to John 3:16");
}

CLMLocationPtr passage(std::uint32_t chapter, std::uint32_t verse)
{
    return std::make_shared<CLMParallelLocation>(BCV(43, chapter, verse));
}
