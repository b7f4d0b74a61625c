#pragma once

#include "searchui/SearchForm.h"

class QCheckBox;

/// The form for searches in the tagged Greek New Testament: words, their dictionary forms, and grammatical forms.
class CLMGreekSearchDialog : public lm::SearchForm
{
    Q_OBJECT

public:
    CLMGreekSearchDialog(QWidget* parent, const lm::SearchServices& services);

    void accept() override;

protected:
    CLMGreekSearchDialog(QWidget* parent, const lm::SearchServices& services, const QString& title,
                         std::optional<std::int32_t> first);

private:
    QWidget* MakeFields();
    void Restore(const CLMSearchParams& request) override;
    void FillIn(CLMSearchParams& request) const override;
    void AddTag();

    QCheckBox* m_lemma;
    QCheckBox* m_phrase;
};

/// The same form, to search again in what a run has found.
class CLMGreekSearchInFoundDialog : public CLMGreekSearchDialog
{
    Q_OBJECT

public:
    CLMGreekSearchInFoundDialog(QWidget* parent, const lm::SearchServices& services, std::int32_t request);
};
