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
    QString path; ///< of the workbook; of those that come with the program, only the name
    QString title;
    std::vector<QString> questions; ///< which each text answers
    int asked = INT_MAX;            ///< so many of them were in the workbook; those behind them had gone
};

template <class Archive>
void members(Archive& archive, Answers& answers)
{
    archive("Answer", answers.texts);
    archive("Path", answers.path);
    archive("Title", answers.title);
    archive("Question", answers.questions);
    archive("Asked", answers.asked);
}

enum Part { header, wording };

QString nameOf(const Workbook::Question& question)
{
    return question.header + u'\n' + question.text;
}

QString partOf(const QString& name, Part part)
{
    return part == header ? name.section(u'\n', 0, 0) : name.section(u'\n', 1);
}

std::vector<QString> namesOf(const Workbook& workbook)
{
    std::vector<QString> names;
    std::ranges::transform(workbook.questions, std::back_inserter(names), nameOf);
    return names;
}

/// Whoever makes a workbook goes on with it later: questions come, go, move and are reworded. Gives the place of each
/// one's answer, -1 for none.
std::vector<int> findPlaces(const Workbook& workbook, const Answers& stored)
{
    const std::vector<QString> names = namesOf(workbook);
    const std::vector<QString>& answered = stored.questions;
    std::vector<int> places(names.size(), -1);
    const auto match = [&](const auto& isSame) {
        for (std::size_t i = 0; i < names.size(); ++i)
            for (int place = 0; places[i] < 0 && place < std::ssize(answered); ++place)
                if (std::ranges::find(places, place) == places.end() && isSame(i, place))
                    places[i] = place;
    };
    match([&](std::size_t i, int place) { return names[i] == answered[place]; });
    // Several may have one header, or ask the same about other chapters.
    const auto isSameAlone = [&](std::size_t i, int place, Part part) {
        const QString text = partOf(names[i], part);
        const auto hasIt = [&](const QString& name) { return partOf(name, part) == text; };
        return !text.isEmpty() && hasIt(answered[place]) && std::ranges::count_if(names, hasIt) == 1 &&
               std::ranges::count_if(answered, hasIt) == 1;
    };
    match([&](std::size_t i, int place) { return isSameAlone(i, place, wording); });
    match([&](std::size_t i, int place) { return place < stored.asked && isSameAlone(i, place, header); });
    if (std::min<std::size_t>(stored.asked, answered.size()) == names.size())
        match([&](std::size_t i, int place) { return int(i) == place; });
    return places;
}

QString programWorkbook(const QString& name)
{
    return programDataFile(QStringLiteral("workbooks/") + name);
}

/// What comes with the program is the same wherever it is installed, also where it is there twice.
QString placeOf(const QFileInfo& file)
{
    const QString path = file.canonicalFilePath();
    return path == QFileInfo(programWorkbook(file.fileName())).canonicalFilePath() ? file.fileName() : path;
}

bool isThere(const QString& place)
{
    return QFile::exists(place.contains(u'/') ? place : programWorkbook(place));
}

struct StoredAnswers {
    std::string entry; ///< where they are to be kept
    Answers answers;
};

/// Workbooks of one name may lie in several folders. Answers that don't tell whose they are show up in all of these;
/// those of a workbook that has gone belong to one that has none of its own.
StoredAnswers findAnswers(const Workbook& workbook)
{
    const QFileInfo file(workbook.path);
    StoredAnswers found{{}, {{}, placeOf(file), workbook.title}};
    for (int number = 1;; ++number) {
        const QString name = file.completeBaseName() + (number > 1 ? QStringLiteral(" #%1").arg(number) : QString());
        const std::string entry = MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), name + QStringLiteral(".xml"));
        const std::optional<std::string> text = ReadUserArchiveText(entry);
        if (!text) {
            if (found.entry.empty())
                found.entry = entry;
            return found;
        }
        Answers stored;
        readRecord(QByteArray::fromStdString(*text), recordName, stored);
        const bool isOwn = stored.path == found.answers.path || stored.path == file.canonicalFilePath();
        const bool hasMoved = !stored.path.isEmpty() && stored.title == found.answers.title && !isThere(stored.path);
        if (!isOwn && (!found.entry.empty() || !(hasMoved || stored.path.isEmpty())))
            continue;
        found.answers.texts = stored.texts;
        found.answers.questions = stored.questions;
        found.answers.asked = stored.asked;
        for (std::size_t i = stored.questions.size(); i < stored.texts.size(); ++i)
            found.answers.questions.push_back(i < workbook.questions.size() ? nameOf(workbook.questions[i])
                                                                            : QString());
        if (isOwn || hasMoved)
            found.entry = entry;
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
    for (const int place : findPlaces(workbook, stored))
        answers.push_back(place >= 0 && place < std::ssize(stored.texts) ? stored.texts[place] : QString());
    return answers;
}

bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers)
{
    StoredAnswers found = findAnswers(workbook);
    const Answers before = found.answers;
    const std::vector<int> places = findPlaces(workbook, before);
    found.answers.texts = answers;
    found.answers.texts.resize(workbook.questions.size());
    found.answers.questions = namesOf(workbook);
    found.answers.asked = int(workbook.questions.size());
    for (int place = 0; place < std::ssize(before.texts); ++place)
        if (std::ranges::find(places, place) == places.end() && !before.texts[place].isEmpty()) {
            found.answers.texts.push_back(before.texts[place]);
            found.answers.questions.push_back(before.questions[place]);
        }
    return WriteUserArchiveEntry(found.entry, writeRecord(recordName, found.answers).toStdString());
}

} // namespace lm
