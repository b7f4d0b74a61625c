#pragma once

#include "kit/VistaDialog.h"
#include "searchui/SearchInput.h"
#include "words/SearchParams.h"

class CLMLibrarySelectCtrl;
class QCheckBox;
class QComboBox;
class QGroupBox;
namespace lm
{
class ProblemLine;
struct SearchServices;
} // namespace lm

/// The form for searches in chosen books. It opens with what was searched last, and keeps nothing itself: the search
/// that follows enters the request into the history.
class CLMSearchDialog : public CLMVistaDialog, public CLMKeyboardInput
{
    Q_OBJECT

public:
    CLMSearchDialog(QWidget* parent, const lm::SearchServices& services);

    /// Ready to be run once the dialog was accepted.
    const CLMSearchParams& GetSearchParams() const { return m_request; }

    void accept() override;
    void InsertChar(QChar c) override;
    void AppendText(const QString& text) override;

protected:
    /// `first` is the entry of the history to begin with; the newest one without it.
    CLMSearchDialog(QWidget* parent, const lm::SearchServices& services, bool (*isOfThisKind)(const CLMSearchParams&),
                    std::optional<std::int32_t> first);

private:
    QWidget* MakeQueryFields();
    QGroupBox* MakeWordOptions();
    QGroupBox* MakeBibleOptions();
    QGroupBox* MakeBookList();
    void FillHistoryCombo();
    void Restore(const CLMSearchParams& request);
    void FollowSearchType();
    void FollowMatchCase();

    std::vector<lm::BookId> CollectBookIds() const;
    QString GetRangeText() const;
    bool Refuse(SearchError error);

    const lm::SearchServices& m_services;
    std::vector<CLMSearchParams> m_history; ///< newest first
    CLMSearchParams m_request;

    QComboBox* m_query;
    lm::ProblemLine* m_queryProblem;
    QComboBox* m_type;
    QComboBox* m_scope;
    QGroupBox* m_wordOptions;
    QCheckBox* m_matchCase;
    QCheckBox* m_wordForms;
    QCheckBox* m_synonyms;
    QGroupBox* m_bibleOptions;
    QCheckBox* m_jesusWords;
    QComboBox* m_range;
    lm::ProblemLine* m_rangeProblem;
    QComboBox* m_proximity;
    CLMLibrarySelectCtrl* m_books;
};

/// The same form, to search again in what a run has found.
class CLMSearchInFoundDialog : public CLMSearchDialog
{
    Q_OBJECT

public:
    CLMSearchInFoundDialog(QWidget* parent, const lm::SearchServices& services, std::int32_t request);

    /// Whether this is the form for such a request.
    static bool CanShow(const CLMSearchParams& request);
};
