#pragma once

#include <string>
#include <vector>

/// A list to choose from, such as the font sizes. Commands and settings know an entry by its number.
class CContentOptions
{
public:
    struct Entry {
        int number;
        std::string name;
    };

    CContentOptions(int selected, std::vector<Entry> entries);

    /// Another number changes nothing: settings may name a choice that books don't offer.
    void SelectOption(int number);
    int GetSelectedOption() const { return m_selected; }
    bool IsOptionSelected(int number) const { return number == m_selected; }
    const std::vector<Entry>& GetOptions() const { return m_entries; }

private:
    std::vector<Entry> m_entries;
    int m_selected;
};

/// How the text of a book may be displayed, and how it is. What the sizes and layouts come to is up to the kind of
/// book.
class CLMContentFormat
{
public:
    enum Face { DefaultFace = 120, Times, Garamond, Verdana, CourierNew };
    enum Size { Huge = 168, Large, Medium, Normal, Small, Smallest };
    enum Layout { Paragraph = 469, VersePerLine, WithDividers };

    CLMContentFormat();

    const CContentOptions& GetFontFaceOptions() const { return m_faces; }
    const CContentOptions& GetFontSizeOptions() const { return m_sizes; }
    const CContentOptions& GetLayoutOptions() const { return m_layouts; }
    /// The name by which pages ask for the chosen face. "Default" leaves it to the page.
    std::string GetFontFace() const;

    /// Selects what the user chose.
    void LoadFromSettings();
    /// The same, but with the text in paragraphs, for books that aren't Bibles.
    void ApplyDefaultLayout();

private:
    CContentOptions m_faces;
    CContentOptions m_sizes;
    CContentOptions m_layouts;
};
