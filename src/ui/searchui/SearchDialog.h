#pragma once

#include "searchui/SearchForm.h"

class CLMLibrarySelectCtrl;
class QGroupBox;

/// The form for searches in chosen books.
class CLMSearchDialog : public lm::SearchForm
{
    Q_OBJECT

public:
    CLMSearchDialog(QWidget* parent, const lm::SearchServices& services);

    /// Words in place of the query of the last search.
    void LookFor(const QString& words);
    void accept() override;

protected:
    /// `first` is the entry of the history to begin with; the newest one without it.
    CLMSearchDialog(QWidget* parent, const lm::SearchServices& services, const QString& title, Choice isOfThisKind,
                    std::optional<std::int32_t> first);

private:
    QWidget* MakeQueryFields();
    QGroupBox* MakeWordOptions();
    QGroupBox* MakeBibleOptions();
    QWidget* MakeBookPages();
    void Restore(const CLMSearchParams& request) override;
    void FillIn(CLMSearchParams& request) const override;
    void FollowSearchType();
    void ChooseScope(int scope);

    /// Of the folders also the books that have come since.
    void TickBooks(const std::vector<lm::BookId>& books, const std::vector<std::uint32_t>& folders = {});
    std::vector<lm::BookId> CollectBookIds() const;

    QComboBox* m_type;
    QComboBox* m_scope;
    const bool m_isWithin;               ///< what another search has found
    std::vector<lm::BookId> m_selection; ///< that "Selected Books" brings back
    std::vector<std::uint32_t> m_selectedFolders;
    QGroupBox* m_wordOptions;
    CLMLibrarySelectCtrl* m_books;
};

/// The same form, to search again in what a run has found.
class CLMSearchInFoundDialog : public CLMSearchDialog
{
    Q_OBJECT

public:
    CLMSearchInFoundDialog(QWidget* parent, const lm::SearchServices& services, std::int32_t request);
};
