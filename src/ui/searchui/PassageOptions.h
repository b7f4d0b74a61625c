#pragma once

#include "words/SearchParams.h"

#include <QGroupBox>

class QComboBox;
class QFormLayout;

namespace lm
{

class ProblemLine;

struct NamedRange {
    const char* name;
    const char* range;
};

/// Where in a Bible a search looks, and how near to each other the words have to be.
class PassageOptions : public QGroupBox
{
    Q_OBJECT

public:
    /// The first name stands for an empty field, too.
    explicit PassageOptions(std::vector<NamedRange> names, QWidget* parent = nullptr);

    QFormLayout* form() const;
    void Restore(const CLMSearchParams& request);
    void FillIn(CLMSearchParams& request) const;
    void Reset();
    void Refuse(const QString& problem);

private:
    std::vector<NamedRange> m_names;
    QComboBox* m_range;
    ProblemLine* m_problem;
    QComboBox* m_proximity;
};

} // namespace lm
