/*
 * Provides the group of fields for the range of a Bible search and the nearness of its words.
 * Restore() shows a stored range under its translated name, and FillIn() turns a name, its
 * initials or free text back into a range. Text that matches no name is passed on as it is, and
 * Refuse() lets the owner report a problem with it at the field.
 */
#include "searchui/PassageOptions.h"

#include "kit/HistoryBox.h"
#include "kit/ProblemLine.h"
#include "kit/VistaDialog.h"
#include "searchui/SearchForm.h"

#include <QFormLayout>

namespace lm
{

/// "NT" is the New Testament.
static QString initials(const QString& name)
{
    QString letters;
    for (const QString& word : name.split(u' ', Qt::SkipEmptyParts))
        letters += word.front();
    return letters;
}

// The list of names must not be empty, since Restore() and FillIn() fall back on its first entry.
PassageOptions::PassageOptions(std::vector<NamedRange> names, QWidget* parent)
    : QGroupBox(tr("Bible Search Parameters"), parent)
    , m_names(std::move(names))
    , m_range(new HistoryBox)
    , m_problem(new ProblemLine)
    , m_proximity(makeChoice({tr("Words In Verse"), tr("Words In Chapter"), tr("Words In Book")}))
{
    for (const NamedRange& range : m_names)
        m_range->addItem(tr(range.name));
    connect(m_range, &QComboBox::editTextChanged, m_problem, &QWidget::hide);
    // Must come before the first form(), which returns this layout by a cast without a check.
    setLayout(makeForm());
    form()->addRow(tr("Search I&n:"), m_range);
    form()->addRow(QString(), m_problem);
    form()->addRow(tr("&Match:"), m_proximity);
}

QFormLayout* PassageOptions::form() const
{
    return static_cast<QFormLayout*>(layout());
}

void PassageOptions::Restore(const CLMSearchParams& request)
{
    const auto named =
        std::ranges::find_if(m_names, [&](const auto& name) { return request.range == QLatin1String(name.range); });
    // A known range appears by name, an empty one by the first name, and any other as it was
    // written.
    m_range->setEditText(named != m_names.end()    ? tr(named->name)
                         : request.range.isEmpty() ? tr(m_names.front().name)
                                                   : request.range);
    m_proximity->setCurrentIndex(static_cast<int>(request.proximity));
}

void PassageOptions::FillIn(CLMSearchParams& request) const
{
    const QString text = m_range->currentText().trimmed();
    const auto isText = [&](const QString& name) { return text.compare(name, Qt::CaseInsensitive) == 0; };
    // " nt " is trimmed to "nt" and matches the initials of "New Testament" regardless of case.
    // Initials come from the translated name, so they follow the language of the program.
    const auto named = std::ranges::find_if(m_names, [&](const NamedRange& range) {
        const QString name = tr(range.name);
        return isText(name) || isText(initials(name));
    });
    if (named != m_names.end())
        request.range = QLatin1String(named->range);
    else
        request.range = text.isEmpty() ? QLatin1String(m_names.front().range) : text;
    // The items of m_proximity must stand in the order of SearchProximity, here and in Restore().
    request.proximity = static_cast<SearchProximity>(m_proximity->currentIndex());
}

void PassageOptions::Reset()
{
    m_range->setCurrentIndex(0);
    m_proximity->setCurrentIndex(0);
}

void PassageOptions::Refuse(const QString& problem)
{
    m_range->setFocus();
    m_problem->tell({}); // who listens hears it each time, and behind the field
    m_problem->tell(problem);
}

} // namespace lm
