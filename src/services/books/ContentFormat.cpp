/*
 * Holds the choices of face, size and layout, each a list with one selected number, and takes the
 * selection from the settings. A stored number that its list lacks leaves the earlier selection in
 * force, which is the constructor's default at first.
 */
#include "books/ContentFormat.h"

#include "core/Settings.h"

// The selected number isn't checked against the entries here, so the caller has to pass one of
// them.
CContentOptions::CContentOptions(int selected, std::vector<Entry> entries)
    : m_entries(std::move(entries))
    , m_selected(selected)
{
}

void CContentOptions::SelectOption(int number)
{
    if (std::ranges::find(m_entries, number, &Entry::number) != m_entries.end())
        m_selected = number;
}

CLMContentFormat::CLMContentFormat()
    : m_faces(DefaultFace, {{DefaultFace, "Default Font"},
                            {Times, "Times"},
                            {Garamond, "Garamond"},
                            {Verdana, "Verdana"},
                            {CourierNew, "Courier New"}})
    , m_sizes(Normal, {{Huge, "Huge Size"},
                       {Large, "Large Size"},
                       {Medium, "Medium Size"},
                       {Normal, "Normal Size"},
                       {Small, "Small Size"},
                       {Smallest, "Smallest Size"}})
    , m_layouts(Paragraph,
                {{Paragraph, "Paragraph"}, {VersePerLine, "Verse Per Line"}, {WithDividers, "With Dividers"}})
{
}

std::string CLMContentFormat::GetFontFace() const
{
    // These names are not those of the list: "Times" becomes "Times New Roman", and "Default Font"
    // becomes "Default".
    switch (m_faces.GetSelectedOption()) {
    case Times:
        return "Times New Roman";
    case Garamond:
        return "Garamond";
    case Verdana:
        return "Verdana";
    case CourierNew:
        return "Courier New";
    default:
        return "Default";
    }
}

void CLMContentFormat::LoadFromSettings()
{
    const auto settings = CLMSettings::Instance();
    m_faces.SelectOption(settings->m_bookfontface);
    m_sizes.SelectOption(settings->m_bookfontsize);
    m_layouts.SelectOption(settings->m_bookbibleview);
}

void CLMContentFormat::ApplyDefaultLayout()
{
    // Has to come first, because it selects the stored layout too, which Paragraph then replaces.
    LoadFromSettings();
    m_layouts.SelectOption(Paragraph);
}
