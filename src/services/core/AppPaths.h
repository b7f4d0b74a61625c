#pragma once

#include <QString>

/// Where the program and the user's things lie. Folders come without a closing "/", unless it says otherwise.
/// What several users share lies in $LANTERNIST_SHARED, what is one user's own in $LANTERNIST_DATA; by default both are
/// in the user's data folder (XDG), below the product's name.
class CLMAppPaths
{
public:
    /// Makes the folders that are missing. Cheap enough to do wherever a path is needed.
    CLMAppPaths();

    /// What keeps the user's folders from being used and what to do about it; empty when all is well. Without a home
    /// folder the names below are empty too, so nothing is written anywhere else.
    const QString& GetProblem() const { return m_problem; }

    const QString& GetProgramFolder() const { return m_programFolder; }
    QString GetStylesFolder() const { return m_programFolder + QStringLiteral("/styles"); }
    /// With a closing "/".
    QString GetTempFolder() const;

    const QString& GetBaseFolder() const { return m_baseFolder; }
    QString GetBooksFolder() const { return inBase("books"); }
    QString GetLogFolder() const { return inBase("books/log"); }
    QString GetParallelFolder() const { return inBase("books/parallel"); }
    QString GetMailTemplateFolder() const { return inBase("mailtempl"); }
    QString GetWorkbooksFolder() const { return inBase("workbooks"); }
    const QString& GetDataFolder() const { return m_dataFolder; }

    QString GetLibraryFile() const { return inBase("lib.db3"); }
    QString GetOnlineBiblesFile() const { return inBase("onlinebibles.xml"); }
    QString GetDownloadLibraryFile() const { return inBase("downloadlibrary.xml"); }
    QString GetDownloadVersionFile() const { return inBase("downloadversion.xml"); }
    QString GetUserArchiveFile() const { return inData("user.db"); }
    QString GetUserDataFile() const { return inData("userdata.db3"); }
    QString GetLostTextsFolder() const { return inData("lost"); }

    /// Reference tables: those in the shared folder, else those that come with the program.
    QString GetPronunciationFile() const { return reference("lm_pronunciation.db3"); }
    QString GetThesaurusFile() const { return reference("thesaurus.db3"); }
    QString GetKeyboardFile() const { return reference("KeyBoardDialog.xml"); }
    QString GetBookMapFile() const { return reference("bookmap.db3"); }
    QString GetGospelFile() const { return reference("gospel.db3"); }

    /// Folders within the user archive, see UserArchive.h.
    static QString GetSettingsFolder() { return QStringLiteral("settings"); }
    static QString GetStudyViewFolder() { return QStringLiteral("studyview"); }
    static QString GetAnswersFolder() { return QStringLiteral("answers"); }

private:
    void createFolders();
    QString inBase(const char* name) const;
    QString reference(const char* name) const;
    QString inData(const char* name) const;

    QString m_programFolder;
    QString m_baseFolder;
    QString m_dataFolder;
    QString m_problem;
};
