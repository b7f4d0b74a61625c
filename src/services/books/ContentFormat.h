#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

/// A list to choose from, such as the font sizes. Menus and settings know an entry by its number.
class CContentOptions
{
public:
    using Value = std::variant<double, std::string>;
    struct Entry {
        int number;
        std::string name;
        Value value;
    };

    CContentOptions(int selected, std::vector<Entry> entries);

    /// Another number changes nothing: settings may name a choice that this book doesn't offer.
    void SelectOption(int number);
    bool IsOptionSelected(int number) const { return m_entries[m_current].number == number; }
    const std::vector<Entry>& GetOptions() const { return m_entries; }
    const Value& GetValue() const { return m_entries[m_current].value; }

private:
    std::vector<Entry> m_entries;
    std::size_t m_current = 0;
};

/// How the content of a book may be displayed, and how it is.
class CLMContentFormat
{
public:
    CLMContentFormat(CContentOptions faces, CContentOptions sizes, CContentOptions layouts);

    const CContentOptions& GetFontFaceOptions() const { return m_faces; }
    const CContentOptions& GetFontSizeOptions() const { return m_sizes; }
    const CContentOptions& GetLayoutOptions() const { return m_layouts; }

    /// Selects what the user chose.
    void LoadFromSettings();
    /// The same, but with the text in paragraphs, for books that aren't Bibles.
    void ApplyDefaultLayout();

private:
    CContentOptions m_faces;
    CContentOptions m_sizes;
    CContentOptions m_layouts;
};
