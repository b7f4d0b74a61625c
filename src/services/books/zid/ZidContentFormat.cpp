/*
 * Sets up the choices of font, size and layout that a ZID book offers, and turns those in force
 * into the look record for the reader of ZID books. The constructor puts the value for the look
 * beside each option's title, so GetLook needs no table of its own: it fetches three values and
 * adds faces and link settings that are the same for every choice.
 */
#include "books/zid/ZidContentFormat.h"

CLMZidContentFormat::CLMZidContentFormat()
    : CLMContentFormat(CContentOptions(120, {{120, "Default Font", "Default"},
                                        {121, "Times", "Times New Roman"},
                                        {122, "Garamond", "Garamond"},
                                        {123, "Verdana", "Verdana"},
                                        {124, "Courier New", "Courier New"}}),
                       CContentOptions(171, {{168, "Huge Size", 8.0},
                                        {169, "Large Size", 4.0},
                                        {170, "Medium Size", 2.0},
                                        {171, "Normal Size", 1.0},
                                        {172, "Small Size", 0.8},
                                        {173, "Smallest Size", 0.5}}),
                       CContentOptions(469, {{469, "Paragraph", double(RLookInfo::Running)},
                                        {470, "Verse Per Line", double(RLookInfo::VersePerLine)},
                                        {471, "With Dividers", double(RLookInfo::WithDividers)}}))
{
}

RLookInfo CLMZidContentFormat::GetLook() const
{
    RLookInfo look;
    // Layouts are kept as doubles, like the font scales, so this must ask for a double and cast it
    // back: std::get throws when asked for another type than the one held.
    look.layout = static_cast<RLookInfo::Layout>(std::get<double>(GetLayoutOptions().GetValue()));
    look.fontScale = std::get<double>(GetFontSizeOptions().GetValue());
    look.defaultFace = std::get<std::string>(GetFontFaceOptions().GetValue());
    look.fixedFace = "Courier New";
    look.wingdingsFace = "Wingdings";
    look.symbolFace = "Symbol";
    look.syncLinks.set = look.bookLinks.set = look.mediaLinks.set = look.glossaryLinks.set = true;
    return look;
}
