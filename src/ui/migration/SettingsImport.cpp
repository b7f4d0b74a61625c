/*
 * Brings study views, workbooks, answers and preferences from another user archive into the one in
 * use. importArchive is the common frame: it refuses an archive that is missing or damaged, and
 * turns a FileError into a line of the report. Answers depend on workbooks, so importWorkbooks
 * first settles where each workbook lies here, and importAnswers looks its places up in that map.
 * Book numbers are translated on the way; one that the given map lacks stays as it is.
 */
#include "migration/SettingsImport.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"
#include "locations/InternalUrl.h"
#include "shell/StudyView.h"
#include "studytools/Workbook.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QLocale>

namespace lm
{

namespace
{

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

/// A study view whose books have other numbers here. It keeps its title, unless there is another one for it.
QByteArray renumber(const QByteArray& text, const std::map<std::int32_t, std::int32_t>& numbers,
                    const std::string& title)
{
    CLMStudyView view;
    // What can't be read as a study view is passed on byte for byte, not replaced by an empty one.
    if (readRecord(text, "StudyView", view) == RecordState::unreadable)
        return text;
    bool isChanged = !title.empty();
    if (isChanged)
        view.m_name = title;
    for (CLMStudyViewEntry& window : view.m_documents) {
        // The map leads from the number there to the number here. With 901 to 903, a window on 901
        // gets 903 both in its number and in its URL, which have to agree.
        const auto book = numbers.find(window.m_lBookId);
        if (book == numbers.end() || book->second == book->first)
            continue;
        window.m_lBookId = book->second;
        window.m_strURL = RenumberBooks(window.m_strURL, numbers);
        isChanged = true;
    }
    return isChanged ? writeRecord("StudyView", view) : text;
}

void tellCount(ImportPart& part, const QString& text, int count)
{
    if (count > 0)
        part.came.push_back(text.arg(count));
}

/// Study views are known by their names. The windows that were open there last come as one, too, for whoever goes on at
/// another computer. Colleagues import from each other again and again: they come once, and go no further.
void importStudyViews(const UserArchive& old, const std::map<std::int32_t, std::int32_t>& numbers, ImportPart& part)
{
    UserArchive own;
    int came = 0;
    // A view that is made without a name has the entry name of the windows that were open last.
    const std::string lastWindows = CLMStudyView().m_strEntryName;
    const std::string windowsThere = MakeUserArchiveName(CLMAppPaths::GetStudyViewFolder(), "windows.studyview");
    for (const std::string& name : old.names()) {
        // What stands under the name of the windows there came to that archive by an import of its
        // own. Passing it over keeps it from wandering on to a third computer.
        if (!name.starts_with(CLMAppPaths::GetStudyViewFolder().toStdString() + '\\') || name.starts_with(windowsThere))
            continue;
        std::string place = name, title;
        if (name.starts_with(lastWindows)) {
            // Just the front of the name is replaced, so an ending such as ".layout" stays and the
            // parts of one view still belong together.
            place.replace(0, lastWindows.size(), windowsThere);
            const QDateTime time = QDateTime::fromSecsSinceEpoch(old.info(name)->time);
            title = tr("Windows of %1").arg(QLocale().toString(time, QLocale::ShortFormat)).toStdString();
        }
        const bool isPartOfOne = name.ends_with(".layout");
        const std::optional<UserArchive::Entry> entry = old.read(name);
        // What is here already stays, whatever the other archive holds. Layout parts aren't
        // counted, or one view would count more than once.
        if (own.info(place)) {
            part.known += !isPartOfOne;
        } else if (entry && entry->isWhole) {
            own.write(place, isPartOfOne ? entry->bytes : renumber(entry->bytes, numbers, title));
            came += !isPartOfOne;
        } else {
            part.problems.push_back(tr("%1 is damaged.").arg(QString::fromStdString(name)));
        }
    }
    own.save();
    tellCount(part, tr("Study views: %1"), came);
}

/// The reader's own ones, which lie in a folder beside his books. Answers with their places here, by their names in the
/// old folder.
std::map<QString, QString> importWorkbooks(const QString& folder, ImportPart& part)
{
    const QDir here(CLMAppPaths().GetWorkbooksFolder());
    std::map<QString, QString> places;
    int came = 0;
    if (folder.isEmpty()) // which would be the present one
        return places;
    for (const QFileInfo& file : QDir(folder).entryInfoList({QStringLiteral("*.wbk")}, QDir::Files)) {
        try {
            const QString title = readWorkbook(file.filePath()).title;
            QString place = here.filePath(file.fileName());
            // A taken file name with the same title means the same workbook. With a lesson.wbk
            // titled Luke here, one titled Mark goes to lesson-2.wbk.
            for (int number = 2; QFile::exists(place) && readWorkbook(place).title != title; ++number)
                place = here.filePath(QStringLiteral("%1-%2.wbk").arg(file.completeBaseName()).arg(number));
            if (!QFile::exists(place)) {
                writeFile(place, readFile(file.filePath()));
                ++came;
            }
            // Noted also for a workbook that was here before, since its answers may still have to
            // come.
            places[file.fileName()] = place;
        } catch (const FileError& error) {
            part.problems.push_back(QString::fromUtf8(error.what()));
        }
    }
    tellCount(part, tr("Workbooks: %1"), came);
    return places;
}

void importAnswers(const UserArchive& old, const std::map<QString, QString>& places, ImportPart& part)
{
    int came = 0;
    for (const std::string& name : old.names()) {
        if (!name.starts_with(CLMAppPaths::GetAnswersFolder().toStdString() + '\\'))
            continue;
        const std::optional<UserArchive::Entry> entry = old.read(name);
        const QString file = QString::fromStdString(name).section(u'\\', -1);
        try {
            // Thrown and caught inside the loop, so a damaged entry is reported and those after it
            // still come.
            if (!entry || !entry->isWhole)
                throw FileError(file, tr("it is damaged"));
            QStringList others;
            const TakenAnswers taken = takeAnswers(name, entry->bytes, places, others);
            came += taken == TakenAnswers::came;
            part.known += taken == TakenAnswers::known;
            if (taken == TakenAnswers::differ)
                part.problems.push_back(
                    tr("%1: where you have another answer, yours stays.").arg(QFileInfo(file).completeBaseName()));
            for (const QString& other : others)
                part.problems.push_back(tr("Only there: %1").arg(other));
        } catch (const FileError& error) {
            part.problems.push_back(QString::fromUtf8(error.what()));
        }
    }
    tellCount(part, tr("Workbooks with your answers: %1"), came);
}

void importPreferences(const UserArchive& old, const std::map<std::int32_t, std::int32_t>& numbers, ImportPart& part)
{
    const std::string name = MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), "lanternist.settings.xml");
    const std::optional<UserArchive::Entry> entry = old.read(name);
    if (!entry)
        return;
    // The reading works on the settings in use, so this copy is what they go back to when it
    // fails. The two values of the first start are taken from it in both cases.
    const CLMSettings before = *CLMSettings::Instance();
    if (entry->isWhole && ReadSettings(entry->bytes)) {
        // The settings that were just read still name books by their numbers there; a book without
        // an entry in the map keeps its number.
        CLMSettings::Instance()->ForEachBook([&numbers](std::int32_t& id) {
            if (const auto book = numbers.find(id); book != numbers.end())
                id = book->second;
        });
        part.came.push_back(tr("Preferences"));
    } else {
        *CLMSettings::Instance() = before;
        part.problems.push_back(tr("The preferences are damaged. Yours have stayed as they were."));
    }
    // The steps of the first start are this installation's own.
    CLMSettings::Instance()->m_firstrun = before.m_firstrun;
    CLMSettings::Instance()->m_defaultbooksasked = before.m_defaultbooksasked;
    SaveSettings();
}

} // namespace

static ImportPart importArchive(const QString& archive, const QString& name,
                                const std::function<void(const UserArchive& old, ImportPart& part)>& import)
{
    // Made before the try block, so what `import` has entered by the time it throws stays in the
    // report, and the error is added to it.
    ImportPart part{name};
    try {
        if (!QFile::exists(archive))
            throw FileError(archive, tr("there is no such file any longer"));
        const UserArchive old(archive);
        if (old.isDamaged())
            throw FileError(archive, tr("it is damaged"));
        import(old, part);
    } catch (const FileError& error) {
        part.problems.push_back(QString::fromUtf8(error.what()));
    }
    return part;
}

ImportPart importAnswers(const QString& archive, const QString& workbooks,
                         const std::map<std::int32_t, std::int32_t>& numbers)
{
    return importArchive(archive, tr("Study views, workbooks and answers"),
                         [&](const UserArchive& old, ImportPart& part) {
                             importStudyViews(old, numbers, part);
                             // The argument is worked out before the call, so the workbooks have
                             // their places before any answers are taken.
                             importAnswers(old, importWorkbooks(workbooks, part), part);
                         });
}

ImportPart importSettings(const QString& archive, const std::map<std::int32_t, std::int32_t>& numbers)
{
    return importArchive(archive, tr("Preferences"),
                         [&](const UserArchive& old, ImportPart& part) { importPreferences(old, numbers, part); });
}

} // namespace lm
