/*
 * Puts a page into a letter and hands it to the user's mail program. Constructing CLMMapiMail asks
 * for a template and keeps its path; SendHtml() then fills that template with the page, writes the
 * result to a new file and has it opened. Problems with the template or the file are told at once
 * and give false, while a mail program that doesn't open is reported later through a callback.
 */
#include "views/MapiMail.h"

#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "kit/Letter.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "markup/PassageText.h"
#include "markup/Template.h"
#include "shell/MainWindow.h"

#include <QComboBox>
#include <QDir>
#include <QFormLayout>
#include <QPointer>
#include <QStatusBar>
#include <QTemporaryDir>

namespace
{

/// In milliseconds. Nothing tells when the mail program is there.
constexpr int longestStart = 5000;

// Sorted by name without regard to case. A folder that is missing or has no templates gives an
// empty list, on which ListMailTemplates() relies.
QStringList listTemplates(const QString& folder)
{
    QStringList paths;
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.tmpl"}, QDir::Files, QDir::Name | QDir::IgnoreCase))
        paths.append(file.filePath());
    return paths;
}

/// A file of its own for each letter: those before may still be open in the mail program, even when this one has ended.
QString makeLetterPath()
{
    // One folder serves the whole run of the program, and the counter gives each letter a
    // subfolder: 1/message.html, then 2/message.html. The path is only named here, not created.
    static QTemporaryDir folder;
    folder.setAutoRemove(false);
    static int number = 0;
    return folder.filePath(QString::number(++number) + "/message.html");
}

} // namespace

CLMSelectMailTemplateDlg::CLMSelectMailTemplateDlg(QWidget* parent)
    : CLMVistaDialog(parent)
    , m_templates(new QComboBox)
{
    setWindowTitle(tr("Send by E-mail"));
    SetMainInstruction(tr("Select the look of your letter"));
    SetMainIcon(QStringLiteral("mail"));
    form()->addRow(tr("&Template:"), m_templates);
    addOkCancel();
}

void CLMSelectMailTemplateDlg::SetTemplates(const QStringList& paths)
{
    m_templates->clear();
    // The user sees the bare file name, while the full path travels along as the item's data for
    // GetTemplatePath().
    for (const QString& path : paths)
        m_templates->addItem(QFileInfo(path).completeBaseName(), path);
}

QString CLMSelectMailTemplateDlg::GetTemplatePath() const
{
    return m_templates->currentData().toString();
}

QStringList ListMailTemplates()
{
    // A single template of the user's own replaces the whole supplied list; the two are never
    // mixed.
    const QStringList own = listTemplates(CLMAppPaths().GetMailTemplateFolder());
    return own.isEmpty() ? listTemplates(lm::programDataFile("mailtempl")) : own;
}

CLMMapiMail::CLMMapiMail(QWidget* parent)
    : m_parent(parent)
{
    CLMSelectMailTemplateDlg dialog(parent);
    dialog.SetTemplates(ListMailTemplates());
    // After Cancel the path stays empty, which SendHtml() takes as a refusal and answers with a
    // silent false.
    if (dialog.exec() == QDialog::Accepted)
        m_template = dialog.GetTemplatePath();
}

bool CLMMapiMail::SendHtml(const CLMMemBufPtr& page) const
{
    if (m_template.isEmpty())
        return false;
    // The callback for the mail program may run after this method has returned, when the parent
    // may be gone. The guarded pointer is then null instead of dangling.
    const auto tell = [parent = QPointer(m_parent)](const QString& problem, const QString& reason) {
        ShowMessageTaskDialog(parent, reason, problem, OkButton, lm::TaskIcon::error);
    };
    // The template was chosen in the constructor and may have been deleted since.
    if (!QFileInfo::exists(m_template)) {
        tell(QObject::tr("Template file not found"), m_template);
        return false;
    }
    const QString path = makeLetterPath();
    try {
        lm::TemplateValues values;
        values.set("CONTENT", CleanPassageText(page->ToString()));
        // With its own folder at hand, a template can refer to files that lie beside it.
        values.set("TEMPLATES_FOLDER_PATH", QFileInfo(m_template).path().toStdString());
        const std::string letter = lm::fillTemplate(lm::readFile(m_template).toStdString(), values);
        lm::writeFile(path, letter);
    } catch (const lm::TemplateError& error) {
        tell(QObject::tr("Error processing template"), QString::fromUtf8(error.what()));
        return false;
    } catch (const lm::FileError& error) {
        tell(QObject::tr("The letter could not be written"), QString::fromUtf8(error.what()));
        return false;
    }
    const QString sign = QObject::tr("Opening your mail program...");
    lm::MainWindow::get()->statusBar()->showMessage(sign, longestStart);
    lm::say(sign);
    lm::openLetter(QStringLiteral("Lanternist E-mail"), path, [tell] {
        tell(QObject::tr("Your mail program could not be opened"),
             QObject::tr("Install a mail program, or choose one in the settings of your desktop. Then try again."));
    });
    // True means that the letter was written and handed over, not that the mail program has come
    // up.
    return true;
}
