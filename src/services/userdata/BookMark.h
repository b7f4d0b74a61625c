#pragma once

#include "locations/BookLocation.h"

#include <QDateTime>

namespace lm
{

/// Words of a page, the last one included, as the page script numbers them.
struct WordRange {
    std::int32_t first = 0;
    std::int32_t last = 0;
};

/// Goes up when the page script begins to number words in another way. Each record knows its counter.
constexpr int currentWordCounter = 1;

} // namespace lm

/// A bookmark at a word, or a highlight over some words. Words are numbered through the whole page, so a record belongs
/// to the section that its page begins with. Texts are UTF-8. Changes count once the annotation store has them.
class CLMBookMark
{
public:
    /// A new bookmark.
    CLMBookMark(const CLMBookLocation& section, std::int32_t word);
    /// A new highlight. The colour is 0x00BBGGRR.
    CLMBookMark(const CLMBookLocation& section, lm::WordRange words, std::int32_t color);

    /// 0 until it is stored.
    std::int32_t GetId() const { return m_id; }
    lm::BookId GetBookId() const { return m_book; }
    std::int32_t GetSectionKey() const { return m_section; }
    CLMBookLocation GetLocation() const { return {m_book, m_section}; }

    bool IsHighlight() const { return m_word < 0; }
    /// -1 for a highlight.
    std::int32_t GetWordPosition() const { return m_word; }
    /// The first and last word of a highlight, else -1.
    std::int32_t GetStart() const { return m_words.first; }
    std::int32_t GetEnd() const { return m_words.last; }

    std::int32_t GetColor() const { return m_color; }
    /// -1 when it has none.
    std::int32_t GetCategory() const { return m_category; }
    const std::string& GetName() const { return m_name; }
    /// The words marked, or what the user wrote about the bookmark.
    const std::string& GetText() const { return m_text; }
    /// In UTC; invalid until it is stored.
    QDateTime GetCreationTime() const { return QDateTime::fromString(m_created, Qt::ISODate); }

    void SetColor(std::int32_t color) { m_color = color; }
    void SetCategory(std::int32_t category) { m_category = category; }
    void SetName(std::string name) { m_name = std::move(name); }
    void SetText(std::string text) { m_text = std::move(text); }
    /// The one in which it begins, of the sections on its page. The book's file may no longer tell it.
    void SetVerse(std::int32_t section) { m_verse = section; }

private:
    friend class CLMAnnotationStore;
    CLMBookMark() = default;

    std::int32_t m_id = 0;
    lm::BookId m_book;
    std::int32_t m_section = -1;
    std::int32_t m_word = -1;
    lm::WordRange m_words{-1, -1};
    int m_wordCounter = lm::currentWordCounter;
    std::int32_t m_color = 0;
    std::int32_t m_category = -1;
    std::string m_name;
    std::string m_text;
    std::int32_t m_verse = 0;
    QString m_created; // read by few, so only turned into a time for them
};
