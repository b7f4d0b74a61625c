#pragma once

#include "richtext/ReferenceFinder.h"

#include "lmref/BookNames.h"

namespace lm
{

/// What a reference is made of.
struct ReferenceToken {
    enum Kind {
        Book,
        ChapterVerseSeparator,
        ListSeparator,
        Through,
        Space,
        End, ///< of a paragraph
        ChapterWord,
        VerseWord,
        ShortWord, ///< a number, or a label such as "16a"
        Translation,
        OpenParenthesis,
        CloseParenthesis,
        Other
    };
    Kind kind = End;
    qsizetype start = 0;
    qsizetype end = 0;
    const BookName* book = nullptr;
    int certainty = 0; ///< of a book's name: 1 when written in full or shortened with a full stop, 2 for both
    int translation = 0;
    bool startsPlaceAnew = false; ///< ";" between references: the chapter before it doesn't hold behind it
};

/// Cuts a text into tokens. In the text of a query, letter case makes no difference and "." may stand for ":".
class ReferenceTokens
{
public:
    enum class Mode { Query, Prose };
    ReferenceTokens(const QString& text, const std::vector<Letter>& letters, Mode mode);

    bool atEnd() const { return m_at >= m_text.size(); }
    /// Up to the paragraph's end, which is the last one.
    std::vector<ReferenceToken> nextParagraph();

    QString text(const ReferenceToken& token) const { return m_text.sliced(token.start, token.end - token.start); }
    /// In the text as it was given.
    qsizetype place(qsizetype at) const;

private:
    ReferenceToken next(const ReferenceToken& previous) const;
    ReferenceToken readBook() const;
    ReferenceToken readTranslation() const;
    ReferenceToken token(ReferenceToken::Kind kind, qsizetype length) const;

    bool isWordEnd(qsizetype at) const;
    qsizetype commonLength(QStringView word, Qt::CaseSensitivity sensitivity) const;
    qsizetype matchWord(std::span<const QStringView> words) const;
    template <class Test>
    qsizetype runLength(Test test) const;

    QString m_text; ///< without what is hidden
    std::vector<qsizetype> m_places;
    const Mode m_mode;
    qsizetype m_at = 0;
};

} // namespace lm
