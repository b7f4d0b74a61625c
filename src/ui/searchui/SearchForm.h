#pragma once

#include "kit/VistaDialog.h"
#include "library/Library.h"
#include "searchui/SearchInput.h"
#include "words/SearchParams.h"

#include <optional>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QTabWidget;
namespace lm
{

class PassageOptions;
class ProblemLine;
class ReadingLine;
struct SearchServices;

/// What the forms for searches share: the query with its operators, and the history, from which they open as they were
/// left. A form keeps nothing itself: the search that follows enters the request into the history.
class SearchForm : public CLMVistaDialog, public CLMKeyboardInput
{
    Q_OBJECT

public:
    ~SearchForm() override;

    /// Ready to be run once the dialog was accepted.
    const CLMSearchParams& GetSearchParams() const { return m_request; }
    /// The search that follows looks only in what this query has found.
    void LookWithin(const QString& query);

    // These change the field that was used last, words the query. What is selected there is written over.
    void InsertChar(QChar c) override;
    void DeleteChar() override;
    void AddWord(const QString& word) override;

protected:
    SearchForm(QWidget* parent, const SearchServices& services, const QString& title, const QString& icon);

    /// Behind the query.
    void AppendText(const QString& text);
    /// The rows for the query, for how it is read and for what is wrong with it.
    void AddQuery(QFormLayout& form);
    /// Adds pages with an on-screen keyboard and with the words of books, or of the only book that counts, a Greek one.
    void AddInputAids(QTabWidget& pages, const LMLibrary::BookPtr& greekBook = nullptr);
    /// A box for one of the wishes that a request may have.
    using Option = bool CLMSearchParams::*;
    QCheckBox* MakeOption(Option option);
    /// What isn't allowed isn't checked either. Answers whether it is.
    bool AllowOption(Option option, bool isAllowed);
    /// Allows those that such a search can have.
    void AllowOptions(SearchKind kind);
    /// Search, Cancel and Help; last in the constructor of a form.
    void AddButtons(int helpTopic);

    /// Offers earlier requests, and opens with the one that has the id `first`; else like the newest, but for all words
    /// in the verses of the whole Bible: nobody expects that a new search goes through Romans only, or puts the words
    /// of a chapter together, because one did last week.
    using Choice = bool (*)(const CLMSearchParams&);
    void LoadHistory(Choice isOfThisKind, std::optional<std::int32_t> first = {});
    /// From a request into the form: query, options and passages; each form adds the rest. Without books or passages
    /// the request is for those that the form proposes.
    virtual void Restore(const CLMSearchParams& request);
    /// The way back, but for the books.
    virtual void FillIn(CLMSearchParams& request) const;
    /// Tells below the query how it is read, now and whenever a field changes. Once all fields are there.
    void ShowReading();

    /// Reads the request, and says below the query or the passages what is wrong with them. False when nothing is.
    bool RefuseRequest();
    /// A request that is repeated has one entry in the history.
    void EnterRequest();
    /// The same, and closes the form.
    void AcceptRequest();

    const SearchServices& m_services;
    CLMSearchParams m_request;
    QComboBox* m_query = nullptr;
    ProblemLine* m_problem = nullptr;
    PassageOptions* m_passages = nullptr; ///< of forms that have them

private:
    void FollowFocus(QWidget* widget);
    void RememberSelection();
    bool SelectAgain();
    void ReadQuery();

    std::vector<std::pair<Option, QCheckBox*>> m_options;
    ReadingLine* m_reading = nullptr;
    QPushButton* m_goThere = nullptr; ///< for who has typed a passage
    BCVRange m_passage;
    QWidget* m_aids = nullptr;
    QLineEdit* m_lastField = nullptr;
    QString m_within;
    std::pair<QString, std::string> m_restored; ///< a range, and how its verses are counted
    std::pair<int, int> m_selection;            ///< of the query: start and length
    std::vector<CLMSearchParams> m_history;     ///< newest first
};

/// For rows of several fields, which bring no label of their own.
QLabel* makeLabel(const QString& text, QWidget* field);
QComboBox* makeChoice(const QStringList& items);
/// A button in a row of its own, as wide as it needs to be.
QLayout* atLeft(QPushButton* button);

} // namespace lm
