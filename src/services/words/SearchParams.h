#pragma once

#include "locations/BibleReference.h"
#include "locations/Ids.h"
#include "words/SearchExpression.h"

#include <QString>

#include <cstdint>
#include <optional>
#include <vector>

class CLMBookMap;

enum class SearchKind {
    Text = 0,
    Phrase = 1,
    References = 2,
    Titles = 3,
    Greek = 4, ///< Latin letters are morphology tags
    GreekPhrase = 5,
    Subject = 6,   ///< as Text, in a book about subjects
    BookPhrase = 7 ///< a phrase where the book itself can look for one, else as Text
};

/// Where the words of a search in a Bible have to meet.
enum class SearchProximity { Section = 0, Chapter = 1, Book = 2 };

/// Who asked.
enum class SearchOrigin {
    ReadingView = 0,
    Dialog = 1,
    GreekDialog = 2,
    Ribbon = 3,
    TaskPanel = 4,
    PreviewDialog = 5,
    NoteDialog = 6,
    SubjectDialog = 7,
    None = 8
};

/// What to search for, where and how. A plain value: fill it, set the query with AdjustDiacritics(), call Prepare(),
/// and search when that finds no error.
class CLMSearchParams
{
public:
    CLMSearchParams() = default;
    explicit CLMSearchParams(QString range)
        : range(std::move(range))
    {
    }

    /// Sets the query.
    void AdjustDiacritics(const QString& query);
    const QString& GetSearchString() const { return m_query; }

    /// Reads the query and the range, whose verses are counted as in the translation.
    SearchError Prepare(const CLMBookMap& map, const std::string& translation);
    /// Words that stand side by side. "Phrase" stays chosen for days: who writes AND, OR or brackets means these.
    bool IsPhrase() const { return m_isPhrase; }
    /// What Prepare() found: an expression, or for a search for references the passages. A whole book or chapter stays
    /// one, since Bibles have more or fewer verses in it.
    const CLMSearchExpression& GetExpression() const { return m_expression; }
    const std::vector<BCVRange>& GetReferences() const { return m_references; }
    /// The passages to search in; none is the whole Bible.
    const std::vector<BCVRange>& GetScope() const { return m_scope; }

    /// Do they ask for the same? Who asked and when doesn't count, nor do the Bibles that show the references found.
    friend bool operator==(const CLMSearchParams& a, const CLMSearchParams& b);

    SearchKind kind = SearchKind::Text;
    std::vector<lm::BookId> books;
    bool caseSensitive = false;
    bool wordForms = false; ///< other forms of a word count, too
    bool synonyms = false;
    bool diacritics = false; ///< accents and points have to be the same
    bool lemma = false;      ///< Greek words of the query are lemmas
    bool jesusWords = false; ///< only words of Jesus
    QString range;           ///< as typed, such as "Genesis 1:1-Revelation 22:21"
    SearchProximity proximity = SearchProximity::Section;
    QString within;                 ///< the query of the search in whose results this one looks; empty for none
    std::vector<lm::BookId> bibles; ///< they show the references found
    std::string numbering;          ///< what Prepare() was told, where others count its passages differently

    /// Names the request; -1 while unset. It is the second since 1970 in which it was made, or a later one.
    std::int32_t id = -1;
    SearchOrigin origin = SearchOrigin::None;

private:
    QString m_query;
    bool m_isPhrase = false;
    CLMSearchExpression m_expression;
    std::vector<BCVRange> m_references;
    std::vector<BCVRange> m_scope;
};

namespace lm
{

/// A wish that is on or off, and the column that keeps it with a stored search.
struct SearchWish {
    bool CLMSearchParams::*wish;
    const char* column;
};
inline constexpr SearchWish searchWishes[] = {
    {&CLMSearchParams::caseSensitive, "CASESENS"},
    {&CLMSearchParams::wordForms, "WORDFORMS"},
    {&CLMSearchParams::synonyms, "SYNONYMS"},
    {&CLMSearchParams::diacritics, "DIACRITIC"},
    {&CLMSearchParams::lemma, "LEMMA"},
    {&CLMSearchParams::jesusWords, "JESUSWORDS"},
};

} // namespace lm
