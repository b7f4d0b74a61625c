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
    // Older ones lack all that follows.
    QString path; ///< of the workbook
    QString title;
    std::vector<QString> questions; ///< which each text answers
};

template <class Archive>
void members(Archive& archive, Answers& answers)
{
    archive("Answer", answers.texts);
    archive("Path", answers.path);
    archive("Title", answers.title);
    archive("Question", answers.questions);
}

QString nameOf(const Workbook::Question& question)
{
    return question.header + u'\n' + question.text;
}

/// Whoever makes a workbook goes on with it later: questions come, go, move and are reworded. Gives the place of each one's
/// answer, -1 for none.
std::vector<int> findPlaces(const Workbook& workbook, const std::vector<QString>& answered)
{
    const std::vector<Workbook::Question>& questions = workbook.questions;
    std::vector<int> places(questions.size(), -1);
    const auto match = [&](const auto& isSame) {
        for (std::size_t i = 0; i < questions.size(); ++i)
            for (int place = 0; places[i] < 0 && place < std::ssize(answered); ++place)
                if (std::ranges::find(places, place) == places.end() && isSame(i, place))
                    places[i] = place;
    };
    match([&](std::size_t i, int place) { return nameOf(questions[i]) == answered[place]; });
    match([&](std::size_t i, int place) {
        const QString &header = questions[i].header, &name = answered[place];
        return name.section(u'\n', 1) == questions[i].text ||
               (!header.isEmpty() && name.section(u'\n', 0, 0) == header);
    });
    if (answered.size() == questions.size())
        match([](std::size_t i, int place) { return int(i) == place; });
    return places;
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
        if (isOwn || stored.path.isEmpty()) {
            found.answers.texts = stored.texts;
            found.answers.questions = stored.questions;
            for (std::size_t i = stored.questions.size(); i < stored.texts.size(); ++i)
                found.answers.questions.push_back(i < workbook.questions.size() ? nameOf(workbook.questions[i])
                                                                                : QString());
        }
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
    const Answers stored = findAnswers(workbook).answers;
    std::vector<QString> answers;
    for (const int place : findPlaces(workbook, stored.questions))
        answers.push_back(place >= 0 && place < std::ssize(stored.texts) ? stored.texts[place] : QString());
    return answers;
}

bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers)
{
    StoredAnswers found = findAnswers(workbook);
    const Answers before = found.answers;
    const std::vector<int> places = findPlaces(workbook, before.questions);
    found.answers.texts = answers;
    found.answers.texts.resize(workbook.questions.size());
    found.answers.questions.clear();
    std::ranges::transform(workbook.questions, std::back_inserter(found.answers.questions), nameOf);
    for (int place = 0; place < std::ssize(before.texts); ++place)
        if (std::ranges::find(places, place) == places.end() && !before.texts[place].isEmpty()) {
            found.answers.texts.push_back(before.texts[place]);
            found.answers.questions.push_back(before.questions[place]);
        }
    return WriteUserArchiveEntry(found.entry, writeRecord(recordName, found.answers).toStdString());
}

} // namespace lm
