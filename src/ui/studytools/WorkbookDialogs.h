#pragma once

#include "kit/VistaDialog.h"
#include "studytools/Workbook.h"

class QListWidget;
class QTextDocument;
class QTextEdit;

namespace lm
{
class ProblemLine;
}

/// Chooses one of the workbooks.
class CLMWorkbookSelectDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    explicit CLMWorkbookSelectDialog(QWidget* parent);

    void accept() override;

private:
    std::vector<lm::Workbook> m_workbooks;
    QListWidget* m_list;
};

/// One question after the other, with the user's answers, which are kept while he types. The books stay in reach.
class CLMWorkbookDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// Begins with the question of that number, from 1 on; without one, with the first that has no answer.
    CLMWorkbookDialog(QWidget* parent, lm::Workbook workbook, int question = 0);
    ~CLMWorkbookDialog() override;

    const QString& GetPath() const { return m_workbook.path; }
    /// From 0.
    void Show(int question);
    /// Whether all is stored, or the reader gives up what isn't.
    bool CanClose();
    void done(int result) override;

private:
    void ReadOthers();
    bool Store();
    QString GetTextName() const;
    void KeepLost();
    void Print();

    const lm::Workbook m_workbook;
    std::vector<QString> m_answers;
    std::vector<QString> m_longest;        ///< that each answer was here
    std::vector<QTextDocument*> m_written; ///< the same with their steps of Undo, of the questions that were shown
    int m_question = -1;
    bool m_isStored = true;
    QLabel* m_text;
    QTextEdit* m_answer;
    lm::ProblemLine* m_problem;
    QPushButton* m_back;
    QPushButton* m_next;
    QTimer m_keep;
};

/// Opens a workbook's file beside the books; tells the user when it can't be read.
void OpenWorkbook(QWidget* parent, const QString& path, int question = 0);
