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
    std::vector<QString> texts;
};

template <class Archive>
void members(Archive& archive, Answers& answers)
{
    archive("Answer", answers.texts);
}

std::string entryOf(const Workbook& workbook)
{
    return MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(),
                               QFileInfo(workbook.path).completeBaseName() + QStringLiteral(".xml"));
}

/// Also to questions that the file had once.
std::vector<QString> readAllAnswers(const Workbook& workbook)
{
    Answers answers;
    if (const auto text = ReadUserArchiveText(entryOf(workbook)))
        readRecord(QByteArray::fromStdString(*text), recordName, answers);
    return answers.texts;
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
    std::vector<QString> answers = readAllAnswers(workbook);
    answers.resize(workbook.questions.size());
    return answers;
}

bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers)
{
    std::vector<QString> all = readAllAnswers(workbook);
    all.resize(std::max(all.size(), answers.size()));
    std::ranges::copy(answers, all.begin());
    return WriteUserArchiveEntry(entryOf(workbook), writeRecord(recordName, Answers{all}).toStdString());
}

} // namespace lm
