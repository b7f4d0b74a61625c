#include "migration/SettingsImport.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "core/Settings.h"
#include "core/SettingsFile.h"
#include "core/UserArchive.h"
#include "locations/InternalUrl.h"
#include "shell/StudyView.h"

#include <QCoreApplication>

namespace lm
{

namespace
{

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

/// A study view whose books have other numbers here.
QByteArray renumber(const QByteArray& text, const std::map<std::int32_t, std::int32_t>& numbers)
{
    CLMStudyView view;
    if (readRecord(text, "StudyView", view) == RecordState::unreadable)
        return text;
    bool isChanged = false;
    for (CLMStudyViewEntry& window : view.m_documents) {
        const auto book = numbers.find(window.m_lBookId);
        if (book == numbers.end() || book->second == book->first)
            continue;
        window.m_lBookId = book->second;
        window.m_strURL = RenumberBooks(window.m_strURL, numbers);
        isChanged = true;
    }
    return isChanged ? writeRecord("StudyView", view) : text;
}

/// Study views and answers are known by their names.
void importOwnFiles(const UserArchive& old, const std::map<std::int32_t, std::int32_t>& numbers, ImportPart& part)
{
    UserArchive own;
    int studyViews = 0;
    int workbooks = 0;
    for (const std::string& name : old.names()) {
        const bool isStudyView = name.starts_with(CLMAppPaths::GetStudyViewFolder().toStdString() + '\\');
        if (!isStudyView && !name.starts_with(CLMAppPaths::GetAnswersFolder().toStdString() + '\\'))
            continue;
        const bool isPartOfOne = name.ends_with(".layout");
        const std::optional<UserArchive::Entry> entry = old.read(name);
        if (const std::optional<UserArchive::Entry> present = own.read(name)) {
            if (isStudyView || !entry || present->bytes == entry->bytes)
                part.known += !isPartOfOne;
            else
                part.problems.push_back(tr("%1: you have other answers here. They stay as they are.")
                                            .arg(QString::fromStdString(name.substr(name.find('\\') + 1))));
        } else if (entry && entry->isWhole) {
            own.write(name, isStudyView ? renumber(entry->bytes, numbers) : entry->bytes);
            (isStudyView ? studyViews : workbooks) += !isPartOfOne;
        } else {
            part.problems.push_back(tr("%1 is damaged.").arg(QString::fromStdString(name)));
        }
    }
    own.save();
    for (const auto& [count, text] :
         {std::pair(studyViews, tr("Study views: %1")), std::pair(workbooks, tr("Workbooks with your answers: %1"))})
        if (count > 0)
            part.came.push_back(text.arg(count));
}

void importPreferences(const UserArchive& old, const std::map<std::int32_t, std::int32_t>& numbers, ImportPart& part)
{
    const std::string name = MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), "lanternist.settings.xml");
    const std::optional<UserArchive::Entry> entry = old.read(name);
    if (!entry)
        return;
    const CLMSettings before = *CLMSettings::Instance();
    if (entry->isWhole && ReadSettings(entry->bytes)) {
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

ImportPart importSettings(const QString& archive, const std::map<std::int32_t, std::int32_t>& numbers)
{
    ImportPart part{tr("Preferences, study views and answers")};
    try {
        if (!QFile::exists(archive))
            throw FileError(archive, tr("there is no such file any longer"));
        const UserArchive old(archive);
        if (old.isDamaged())
            throw FileError(archive, tr("it is damaged"));
        importOwnFiles(old, numbers, part);
        importPreferences(old, numbers, part);
    } catch (const FileError& error) {
        part.problems.push_back(QString::fromUtf8(error.what()));
    }
    return part;
}

} // namespace lm
