#pragma once

#include "locations/BookLocation.h"

#include <QDateTime>

/// What the user wrote about a section of a book. Texts are UTF-8. Changes count once the annotation store has them.
class CLMNote
{
public:
    explicit CLMNote(const CLMBookLocation& section, std::string html = {});

    /// 0 until it is stored.
    std::int32_t GetId() const { return m_id; }
    lm::BookId GetBookId() const { return m_book; }
    std::int32_t GetSectionKey() const { return m_section; }
    CLMBookLocation GetLocation() const { return {m_book, m_section}; }
    /// The word of the page that it is about; -1 for the whole section.
    std::int32_t GetPosition() const { return m_word; }
    const std::string& GetName() const { return m_name; }
    /// HTML.
    const std::string& GetText() const { return m_text; }
    /// In UTC; invalid until it is stored.
    QDateTime GetCreationTime() const { return QDateTime::fromString(m_created, Qt::ISODate); }

    void SetPosition(std::int32_t word) { m_word = word; }
    void SetName(std::string name) { m_name = std::move(name); }
    void SetText(std::string html) { m_text = std::move(html); }

private:
    friend class CLMAnnotationStore;
    CLMNote() = default;

    std::int32_t m_id = 0;
    lm::BookId m_book;
    std::int32_t m_section = -1;
    std::int32_t m_word = -1;
    std::string m_name;
    std::string m_text;
    QString m_created; // read by few, so only turned into a time for them
    QString m_changed;
};
