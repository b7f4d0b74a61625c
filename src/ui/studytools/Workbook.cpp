#include "studytools/Workbook.h"

#include "base/ProgramData.h"
#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "base/XmlData.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"

#include <QDir>
#include <QFileInfo>

namespace lm
{

namespace
{

constexpr char recordName[] = "Answers";

struct Answers {
    std::vector<QString> texts; ///< also to questions that the file had once
    // Of the workbook. Older ones lack both.
    QString path;
    QString title;
};

template <class Archive>
void members(Archive& archive, Answers& answers)
{
    archive("Answer", answers.texts);
    archive("Path", answers.path);
    archive("Title", answers.title);
}

struct StoredAnswers {
    std::string entry; ///< where they are to be kept
    Answers answers;
};

/// Workbooks of one name may lie in several folders. Answers that don't tell whose they are show up in all of these.
StoredAnswers findAnswers(const Workbook& workbook)
{
    const QFileInfo file(workbook.path);
    StoredAnswers found{{}, {{}, file.canonicalFilePath(), workbook.title}};
    for (int number = 1;; ++number) {
        const QString name = file.completeBaseName() + (number > 1 ? QStringLiteral(" #%1").arg(number) : QString());
        found.entry = MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), name + QStringLiteral(".xml"));
        const std::optional<std::string> text = ReadUserArchiveText(found.entry);
        if (!text)
            return found;
        Answers stored;
        readRecord(QByteArray::fromStdString(*text), recordName, stored);
        const bool hasMoved = stored.title == found.answers.title && !QFile::exists(stored.path);
        const bool isOwn = stored.path == found.answers.path || (!stored.path.isEmpty() && hasMoved);
        if (isOwn || stored.path.isEmpty())
            found.answers.texts = stored.texts;
        if (isOwn)
            return found;
    }
}

} // namespace

Workbook readWorkbook(const QString& path)
{
    CLMXMLData file;
    if (!file.LoadXml(readFile(path)) || GetXmlNodeName(file.GetRoot()) != u"Workbook")
        throw FileError(path, QObject::tr("it is no workbook"));
    Workbook workbook{path,
                      GetXmlAttribute(file.GetRoot(), QStringLiteral("Title")),
                      GetXmlAttribute(file.GetRoot(), QStringLiteral("About")),
                      {}};
    for (xmlNode* const question : CLMXMLNodeList(file.GetRoot(), QStringLiteral("Question")))
        workbook.questions.push_back({GetXmlAttribute(question, QStringLiteral("Header")),
                                      GetXmlAttribute(question, QStringLiteral("Passage")),
                                      GetXmlNodeText(question).simplified()});
    if (workbook.questions.empty())
        throw FileError(path, QObject::tr("it has no questions"));
    if (workbook.title.isEmpty())
        workbook.title = QFileInfo(path).completeBaseName();
    return workbook;
}

std::vector<Workbook> listWorkbooks()
{
    std::vector<Workbook> workbooks;
    for (const QString& folder : {CLMAppPaths().GetWorkbooksFolder(), programDataFile(QStringLiteral("workbooks"))}) {
        for (const QFileInfo& file : QDir(folder).entryInfoList({QStringLiteral("*.wbk")}, QDir::Files)) {
            try {
                workbooks.push_back(readWorkbook(file.filePath()));
            } catch (const FileError&) {
            }
        }
    }
    std::ranges::stable_sort(workbooks, {}, &Workbook::title);
    return workbooks;
}

std::vector<QString> readAnswers(const Workbook& workbook)
{
    std::vector<QString> answers = findAnswers(workbook).answers.texts;
    answers.resize(workbook.questions.size());
    return answers;
}

bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers)
{
    StoredAnswers stored = findAnswers(workbook);
    std::vector<QString>& all = stored.answers.texts;
    all.resize(std::max(all.size(), answers.size()));
    std::ranges::copy(answers, all.begin());
    return WriteUserArchiveEntry(stored.entry, writeRecord(recordName, stored.answers).toStdString());
}

} // namespace lm
