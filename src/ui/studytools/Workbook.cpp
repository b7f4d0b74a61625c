/*
 * Reads workbooks, which are files of questions, and keeps the reader's answers apart from them in
 * the user archive. findAnswers() looks for the entry that belongs to a workbook, by its place,
 * title and questions; findPlaces() then matches questions to answers by their words, as the file
 * may have changed. Both reading and writing go through these two. takeAnswers() merges an entry
 * that comes from elsewhere and matches in the same way. Answers whose questions have gone are
 * carried along behind the others.
 */
#include "studytools/Workbook.h"

#include "base/ProgramData.h"
#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "base/XmlData.h"
#include "books/user/BookStates.h"
#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "words/TextIn.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

namespace lm
{

namespace
{

constexpr char recordName[] = "Answers";

// The three lists run side by side: texts[i] answers questions[i] and was written by writers[i].
// Records may come with shorter lists, so these are filled up before they are indexed together.
struct Answers {
    std::vector<QString> texts; ///< also to questions that the file had once
    // Older ones lack all that follows.
    QString path; ///< of the workbook: see placeOf()
    QString title;
    std::vector<QString> questions; ///< which each text answers
    // A record without this number keeps INT_MAX, so that all its places count as asked.
    int asked = INT_MAX;            ///< so many of them were in the workbook; those behind them had gone
    QString written;                ///< when
    std::vector<QString> writers;   ///< of each text, see LMUserBook::GetSignOfUser()
    QString former;                 ///< signs of the texts that were changed here, the latest ones
};

// The quoted names are those in the stored records, so they have to stay even if a field is
// renamed.
template <class Archive>
void members(Archive& archive, Answers& answers)
{
    archive("Answer", answers.texts);
    archive("Path", answers.path);
    archive("Title", answers.title);
    archive("Question", answers.questions);
    archive("Asked", answers.asked);
    archive("Written", answers.written);
    archive("Writer", answers.writers);
    archive("Former", answers.former);
}

enum Part { header, wording };

// The passage is not part of the name, so a question keeps its answer when just its passage
// changes.
QString nameOf(const Workbook::Question& question)
{
    return question.header + u'\n' + question.text;
}

// "Day 1\nWho speaks?" has the header "Day 1" and the wording "Who speaks?".
QString partOf(const QString& name, Part part)
{
    return part == header ? name.section(u'\n', 0, 0) : name.section(u'\n', 1);
}

// The question is part of the hash, so a "yes" to one question and a "yes" to another have
// different signs. Eight hex digits are kept of each.
QString signOf(const QString& question, const QString& text)
{
    constexpr int length = 8;
    const QByteArray answer = (question + u'\n' + text).toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(answer, QCryptographicHash::Sha1).toHex().first(length));
}

// The newest sign goes in front and the oldest fall off the end: 8,000 characters hold 1,000 signs
// of 8. The limit must stay a multiple of 8, or the last sign would be cut in two.
void keepFormer(Answers& answers, const QString& question, const QString& text)
{
    constexpr int most = 8'000; // half an hour of typing
    answers.former = (signOf(question, text) + answers.former).left(most);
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
    // Goes through the questions in order and gives each one that has no place yet the first free
    // place that fits. A place is given out once, so the passes below run from the surest likeness
    // to the weakest; in another order, a weak match could take the place of an exact one.
    const auto match = [&](const auto& isSame) {
        for (std::size_t i = 0; i < names.size(); ++i)
            for (int place = 0; places[i] < 0 && place < std::ssize(answered); ++place)
                if (std::ranges::find(places, place) == places.end() && isSame(i, place))
                    places[i] = place;
    };
    match([&](std::size_t i, int place) { return names[i] == answered[place]; });
    // Several may have one header, or ask the same about other chapters.
    const auto isSameAlone = [&](std::size_t i, int place, Part part) {
        // The part must occur exactly once on both sides, or it can't tell which question is
        // meant. Empty parts don't count, as questions without a header would otherwise look
        // alike.
        const QString text = partOf(names[i], part);
        const auto hasIt = [&](const QString& name) { return partOf(name, part) == text; };
        return !text.isEmpty() && hasIt(answered[place]) && std::ranges::count_if(names, hasIt) == 1 &&
               std::ranges::count_if(answered, hasIt) == 1;
    };
    match([&](std::size_t i, int place) { return isSameAlone(i, place, wording); });
    // Places from `asked` on belong to questions that had already gone. A common header is too
    // little to bring their answers back, while the same wording, above, is enough.
    match([&](std::size_t i, int place) { return place < stored.asked && isSameAlone(i, place, header); });
    // With as many questions as before, what is left over is taken as reworded where it stands. If
    // A, B, C has become A, X, C, then X gets place 1, the answer to B. With a different number,
    // positions say nothing.
    if (std::min<std::size_t>(stored.asked, answered.size()) == names.size())
        match([&](std::size_t i, int place) { return int(i) == place; });
    return places;
}

QString programWorkbook(const QString& name)
{
    return programDataFile(QStringLiteral("workbooks/") + name);
}

// Links are resolved, since placeOf() compares this with another canonical path.
QFileInfo ownFolder()
{
    return QFileInfo(QFileInfo(CLMAppPaths().GetWorkbooksFolder()).canonicalFilePath());
}

/// What comes with the program is the same wherever it is installed, also where it is there twice: its name does. The
/// reader's own folder may be copied with all his data, so its files are named from there: "workbooks/lesson.wbk".
QString placeOf(const QFileInfo& file)
{
    const QString path = file.canonicalFilePath();
    // Gives one of three forms: "lesson.wbk" for a file of the program, "workbooks/lesson.wbk" for
    // one in the reader's folder, and the full path for one elsewhere.
    if (path == QFileInfo(programWorkbook(file.fileName())).canonicalFilePath())
        return file.fileName();
    const QFileInfo folder = ownFolder();
    return QFileInfo(path).path() == folder.filePath() ? folder.fileName() + u'/' + QFileInfo(path).fileName() : path;
}

// The way back from placeOf(). A place without a slash belongs to the program; filePath() returns
// a full path as it is, so the other two forms need no distinction.
QString fileAt(const QString& place)
{
    return place.contains(u'/') ? ownFolder().dir().filePath(place) : programWorkbook(place);
}

bool isThere(const QString& place)
{
    return QFile::exists(fileAt(place));
}

/// A file may have become another workbook.
bool isAnother(const QString& title, const std::vector<QString>& questions, const Answers& stored)
{
    return title != stored.title && std::ranges::find_first_of(questions, stored.questions) == questions.end();
}

// Number 1 gives "lesson.xml", number 2 "lesson #2.xml".
std::string entryFor(const QString& name, int number)
{
    const QString whole = name + (number > 1 ? QStringLiteral(" #%1").arg(number) : QString());
    return MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), whole + QStringLiteral(".xml"));
}

/// What was answered to questions that have no place now is kept behind them.
void keepOthers(Answers& answers, const Answers& others, const std::vector<int>& places)
{
    for (int place = 0; place < std::ssize(others.texts); ++place)
        if (std::ranges::find(places, place) == places.end() && !others.texts[place].isEmpty()) {
            answers.texts.push_back(others.texts[place]);
            answers.questions.push_back(others.questions[place]);
            answers.writers.push_back(others.writers[place]);
        }
}

/// Whoever wrote the answer that is here has gone on with it there.
bool isContinued(const Answers& here, int i, const Answers& there, int place)
{
    return !there.texts[place].isEmpty() && !here.writers[i].isEmpty() && here.writers[i] == there.writers[place] &&
           there.former.contains(signOf(there.questions[place], here.texts[i])) &&
           !here.former.contains(signOf(here.questions[i], there.texts[place]));
}

/// What isn't answered here, or is answered better by the same person, is taken from there.
TakenAnswers fillIn(Answers& here, const Answers& there, QStringList& others)
{
    // findPlaces() wants a workbook, so one is put together from the names of the questions here.
    // Those that are kept behind the others take part as well.
    Workbook asked;
    for (const QString& name : here.questions)
        asked.questions.push_back({partOf(name, header), {}, partOf(name, wording)});
    const std::vector<int> places = findPlaces(asked, there);
    // A copy, as here.texts changes in the loop and grows in keepOthers(). It also shows at the
    // end whether anything has come.
    const std::vector<QString> before = here.texts;
    for (std::size_t i = 0; i < before.size(); ++i) {
        const QString answer = places[i] < 0 ? QString() : there.texts[places[i]];
        if (places[i] >= 0 && (before[i].isEmpty() || isContinued(here, int(i), there, places[i]))) {
            if (!before[i].isEmpty())
                keepFormer(here, here.questions[i], before[i]);
            here.texts[i] = answer;
            here.writers[i] = there.writers[places[i]];
        }
        // An answer from there that isn't contained in the one here is not merged but listed, so
        // that the reader can be told of it. The comparison comes after the replacement, so an
        // answer that was just taken over finds itself.
        if (!isTextIn(answer.toHtmlEscaped().toStdString(), here.texts[i].toHtmlEscaped().toStdString()))
            others += QStringLiteral("%1 - %2").arg(asked.questions[i].text, answer);
    }
    keepOthers(here, there, places);
    // Texts may have been taken over even when the result is `differ`, so the caller has to store
    // the record then, too.
    return !others.empty() ? TakenAnswers::differ : here.texts == before ? TakenAnswers::known : TakenAnswers::came;
}

struct StoredAnswers {
    std::string entry; ///< where they are to be kept
    Answers answers;
    std::string former = {}; ///< where they are until then, when the file had another name
};

bool store(const StoredAnswers& answers)
{
    return WriteUserArchiveEntry(answers.entry, writeRecord(recordName, answers.answers).toStdString());
}

/// The last answers of a file that lay there under another name, when its folder can still be seen.
void findRenamed(const Workbook& workbook, StoredAnswers& found)
{
    const std::vector<QString> questions = namesOf(workbook);
    const QString path = found.answers.path;
    for (const std::string& entry :
         FindUserArchiveEntries(MakeUserArchiveName(CLMAppPaths::GetAnswersFolder(), QStringLiteral("*.xml")))) {
        Answers stored;
        readRecord(QByteArray::fromStdString(ReadUserArchiveText(entry).value_or("")), recordName, stored);
        // Times are compared as text, which works because they are written in UTC and in one ISO
        // format.
        const bool isLater = found.former.empty() || stored.written > found.answers.written;
        // The old file must be gone while its folder is there. A folder that can't be seen, as on
        // a drive that isn't connected, doesn't prove a new name. The title and at least one
        // question must agree, too.
        if (isLater && !stored.path.isEmpty() && !isThere(stored.path) &&
            QFileInfo(fileAt(stored.path)).dir().exists() && stored.title == workbook.title &&
            std::ranges::find_first_of(questions, stored.questions) != questions.end()) {
            found.answers = stored;
            found.answers.path = path;
            found.former = entry;
        }
    }
}

/// Workbooks of one name may lie in several folders. Answers that don't tell whose they are show up in all of these;
/// those of a workbook that has gone belong to one that has none of its own.
StoredAnswers findAnswers(const Workbook& workbook)
{
    const QFileInfo file(workbook.path);
    StoredAnswers found{{}, {{}, placeOf(file), workbook.title}};
    // Tries "lesson", "lesson #2" and so on, up to the first number without an entry. If no entry
    // was claimed by then, that free one is where the answers will go.
    for (int number = 1;; ++number) {
        const std::string entry = entryFor(file.completeBaseName(), number);
        const std::optional<std::string> text = ReadUserArchiveText(entry);
        if (!text) {
            if (found.entry.empty()) {
                found.entry = entry;
                if (found.answers.texts.empty())
                    findRenamed(workbook, found);
            }
            return found;
        }
        Answers stored;
        readRecord(QByteArray::fromStdString(*text), recordName, stored);
        // The full path is accepted as well as the short form of placeOf(), so a record with
        // either one is found.
        const bool isOwn = (stored.path == found.answers.path || stored.path == file.canonicalFilePath()) &&
                           !isAnother(workbook.title, namesOf(workbook), stored);
        const bool hasMoved = !stored.path.isEmpty() && stored.title == found.answers.title && !isThere(stored.path);
        // An entry of another workbook is considered only while none has been claimed, and only if
        // its own file has gone or it names no path.
        if (!isOwn && (!found.entry.empty() || !(hasMoved || stored.path.isEmpty())))
            continue;
        found.answers.texts = stored.texts;
        found.answers.questions = stored.questions;
        found.answers.asked = stored.asked;
        found.answers.writers = stored.writers;
        found.answers.former = stored.former;
        // Texts without a question are taken as answers to the questions at the same position.
        // Those beyond the end of the workbook get an empty name, so the lists stay equally long.
        for (std::size_t i = stored.questions.size(); i < stored.texts.size(); ++i)
            found.answers.questions.push_back(i < workbook.questions.size() ? nameOf(workbook.questions[i])
                                                                            : QString());
        // An entry without a path lends its answers but isn't claimed, so they are later written
        // to another one. An entry whose file has gone is claimed, yet the search goes on, as one
        // of the workbook's own replaces it.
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
        throw FileError(path, QObject::tr("it is damaged, or no workbook. Answers that you have written are kept: "
                                          "they are there again with a whole file in its place"));
    Workbook workbook{path,
                      GetXmlAttribute(file.GetRoot(), QStringLiteral("Title")),
                      GetXmlAttribute(file.GetRoot(), QStringLiteral("About")),
                      {}};
    // Spaces and line breaks in the wording are simplified, so a file that is merely wrapped
    // differently still matches its answers.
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
            } catch (const FileError&) { // whoever opens it reads why
                // Listed under its file name and without questions, so one bad file doesn't hide
                // the others.
                workbooks.push_back({file.filePath(), file.completeBaseName(), {}, {}});
            }
        }
    }
    // Stable, so of workbooks with one title, those in the reader's folder stay before those of
    // the program.
    std::ranges::stable_sort(workbooks, {}, &Workbook::title);
    return workbooks;
}

QString nameAmong(const std::vector<Workbook>& workbooks, const Workbook& workbook)
{
    const QString file = QFileInfo(workbook.path).completeBaseName();
    // The workbook counts itself when it is in the list, so one hit still means that its title is
    // its own.
    const bool isAlone = std::ranges::count(workbooks, workbook.title, &Workbook::title) < 2;
    return isAlone ? workbook.title : QStringLiteral("%1 (%2)").arg(workbook.title, file);
}

std::vector<QString> readAnswers(const Workbook& workbook)
{
    const Answers stored = findAnswers(workbook).answers;
    std::vector<QString> answers;
    // Gives one answer for each question, in the order of the workbook. A stored question may have
    // no text beside it, so the place is checked at both ends.
    for (const int place : findPlaces(workbook, stored))
        answers.push_back(place >= 0 && place < std::ssize(stored.texts) ? stored.texts[place] : QString());
    return answers;
}

bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers)
{
    StoredAnswers found = findAnswers(workbook);
    // Places index the questions, so the writers must reach as far before they are looked up
    // below.
    found.answers.writers.resize(found.answers.questions.size());
    const Answers before = found.answers;
    const std::vector<int> places = findPlaces(workbook, before);
    found.answers.texts = answers;
    found.answers.texts.resize(workbook.questions.size());
    found.answers.questions = namesOf(workbook);
    found.answers.asked = int(workbook.questions.size());
    found.answers.written = QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs);
    // At first the present user counts as the writer of everything; the loop then gives unchanged
    // answers back to whoever wrote them. For a changed answer, the sign of the old text is kept,
    // which isContinued() needs later. A text that isn't empty has a place, so before.questions
    // can be indexed there.
    found.answers.writers.assign(found.answers.texts.size(), LMUserBook::GetSignOfUser());
    for (std::size_t i = 0; i < places.size(); ++i) {
        const QString text =
            places[i] >= 0 && places[i] < std::ssize(before.texts) ? before.texts[places[i]] : QString();
        if (text == found.answers.texts[i] && places[i] >= 0)
            found.answers.writers[i] = before.writers[places[i]];
        else if (!text.isEmpty())
            keepFormer(found.answers, before.questions[places[i]], text);
    }
    // Comes after the lists have been cut to the present questions, so that the old answers land
    // behind them.
    keepOthers(found.answers, before, places);
    if (!store(found))
        return false;
    // From here on the answers are stored under the new name. What follows just decides whether
    // the old entry can go.
    if (found.former.empty())
        return true;
    // The file may have been copied since, and the copy has its answers from there, too.
    for (const Workbook& other : listWorkbooks()) {
        const bool isCopy = other.title == workbook.title && other.path != workbook.path;
        const StoredAnswers its = isCopy ? findAnswers(other) : StoredAnswers();
        // The old entry stays if it is the copy's own by now. If the copy draws on it as well, its
        // answers are first stored in an entry of their own, and the old one stays if that fails.
        if (its.entry == found.former || (its.former == found.former && !store(its)))
            return true;
    }
    RemoveUserArchiveEntry(found.former);
    return true;
}

TakenAnswers takeAnswers(const std::string& entry, const QByteArray& text, const std::map<QString, QString>& workbooks,
                         QStringList& others)
{
    const QString oldName = QString::fromStdString(entry).section(u'\\', -1);
    Answers there;
    if (readRecord(text, recordName, there) == RecordState::unreadable)
        throw FileError(oldName, QObject::tr("it is damaged"));
    // With the slashes, just a file directly in such a folder matches: "workbooks/lesson.wbk"
    // becomes "/workbooks/lesson.wbk" and fits, while a plain "lesson.wbk" of the program doesn't.
    // The place is then that of the file that came along.
    const QString folder = u'/' + QFileInfo(CLMAppPaths().GetWorkbooksFolder()).fileName() + u'/';
    if (const auto came = workbooks.find(QFileInfo(there.path).fileName());
        came != workbooks.end() && (u'/' + there.path).endsWith(folder + came->first))
        there.path = placeOf(QFileInfo(came->second));
    there.questions.resize(there.texts.size());
    there.writers.resize(there.texts.size());
    const auto store = [](const std::string& name, const Answers& answers) {
        if (!WriteUserArchiveEntry(name, writeRecord(recordName, answers).toStdString()))
            throw FileError(CLMAppPaths().GetUserArchiveFile(), QObject::tr("it can't be written"));
    };

    const QString name = QFileInfo(there.path.isEmpty() ? oldName : there.path).completeBaseName();
    for (int number = 1;; ++number) {
        const std::optional<std::string> present = ReadUserArchiveText(entryFor(name, number));
        // No entry under this name belongs to the same workbook, so the record is stored whole
        // under the first free number.
        if (!present) {
            store(entryFor(name, number), there);
            return TakenAnswers::came;
        }
        Answers here;
        readRecord(QByteArray::fromStdString(*present), recordName, here);
        // A record without a path doesn't tell whose it is, so it is compared but not changed.
        if (here.path.isEmpty())
            return here.texts == there.texts ? TakenAnswers::known : TakenAnswers::differ;
        // One workbook may have lain in different folders on two computers: the title is the same,
        // and the file is there at the place named here but not at the one named there.
        const bool hasMoved = here.title == there.title && isThere(here.path) && !isThere(there.path);
        const bool isSame = fileAt(here.path) == fileAt(there.path) && !isAnother(there.title, there.questions, here);
        if (!isSame && (there.path.isEmpty() || !hasMoved))
            continue;
        // fillIn() indexes questions and writers by the places of the texts, so they are made
        // equally long first.
        here.questions.resize(here.texts.size());
        here.writers.resize(here.texts.size());
        const TakenAnswers taken = fillIn(here, there, others);
        if (taken != TakenAnswers::known)
            store(entryFor(name, number), here);
        return taken;
    }
}

} // namespace lm
