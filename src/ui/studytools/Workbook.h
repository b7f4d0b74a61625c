#pragma once

#include <QString>

#include <map>
#include <string>
#include <vector>

namespace lm
{

/// Questions to think about, in a file whose name ends in ".wbk":
///
///     <Workbook Title="Ruth" About="One chapter a day.">
///       <Question Header="Leaving" Passage="Ruth 1">Why does Ruth stay with Naomi?</Question>
///     </Workbook>
struct Workbook {
    struct Question {
        QString header;
        QString passage; ///< may be empty
        QString text;
    };

    QString path;
    QString title;
    QString about;
    std::vector<Question> questions;
};

/// Throws an lm::FileError that tells the user why the file can't be used.
Workbook readWorkbook(const QString& path);

/// The user's own, and those that come with the program, by title. What can't be read is left out.
std::vector<Workbook> listWorkbooks();
/// Its title, and what its file is called when others have the same title, such as one for each pupil.
QString nameAmong(const std::vector<Workbook>& workbooks, const Workbook& workbook);

/// The user's answers, one for each question, which his archive keeps.
std::vector<QString> readAnswers(const Workbook& workbook);
bool writeAnswers(const Workbook& workbook, const std::vector<QString>& answers);

/// How answers out of another installation's archive fit to those that are here.
enum class TakenAnswers { came, known, differ };
/// Takes those that the same workbook lacks here. `entry` is their name there; `workbooks` are the places here of those
/// that lay in the folder of workbooks there, by file name. `others` gets the questions to which more or something else
/// was answered there, each with that. Throws an lm::FileError when they can't be read or stored.
TakenAnswers takeAnswers(const std::string& entry, const QByteArray& text, const std::map<QString, QString>& workbooks,
                         QStringList& others);

} // namespace lm
