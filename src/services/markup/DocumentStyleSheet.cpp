#include "markup/DocumentStyleSheet.h"

#include "core/LetterSizes.h"
#include "core/Settings.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr std::int32_t rgb(int red, int green, int blue)
{
    return red | green << 8 | blue << 16;
}

constexpr std::int32_t white = rgb(255, 255, 255);
constexpr std::int32_t black = 0;

/// Nobody's choice but how the words of Jesus and links have always been.
constexpr std::int32_t pureRed = rgb(255, 0, 0);
constexpr std::int32_t pureBlue = rgb(0, 0, 255);

/// Of pages in the black theme, as long as the reader has chosen no other than white.
constexpr std::int32_t darkPaper = rgb(0x23, 0x26, 0x29);
constexpr std::int32_t blackTheme = 1;

/// Text is also read where it is marked, on a ground that is nearer to it than the page. lmscript.js makes none nearer.
constexpr std::int32_t markOnLight = rgb(205, 205, 205);
constexpr std::int32_t markOnDark = rgb(60, 60, 60);

constexpr double readable = 4.5;
constexpr double comfortable = 8;

/// What pages are written with, as it is on white.
constexpr std::int32_t ink = rgb(0x24, 0x21, 0x1D);
constexpr std::int32_t quiet = rgb(0x6F, 0x69, 0x5E);
constexpr std::int32_t link = rgb(0x2A, 0x58, 0x77);
constexpr std::int32_t wordsOfJesus = rgb(0xA0, 0x23, 0x1B);
constexpr std::int32_t number = rgb(0x86, 0x41, 0x1D);
constexpr std::int32_t source = rgb(0x37, 0x60, 0x2A);

std::int32_t mix(std::int32_t colour, std::int32_t other, double share)
{
    std::int32_t mixed = 0;
    for (int shift = 0; shift < 24; shift += 8)
        mixed |= std::lround((colour >> shift & 0xFF) * (1 - share) + (other >> shift & 0xFF) * share) << shift;
    return mixed;
}

bool isDark(std::int32_t paper)
{
    return LMColors::GetContrast(white, paper) > LMColors::GetContrast(black, paper);
}

/// The colour, or one that is as much lighter or darker as it takes to stand out from the paper.
std::int32_t toBeRead(std::int32_t colour, std::int32_t paper, double wanted = readable)
{
    constexpr int steps = 50;
    const std::int32_t end = isDark(paper) ? white : black;
    int step = 0;
    while (step < steps && LMColors::GetContrast(mix(colour, end, double(step) / steps), paper) < wanted)
        ++step;
    return mix(colour, end, double(step) / steps);
}

/// The paper, or marked text on it where that is harder to read.
std::int32_t hardestGround(std::int32_t paper)
{
    const bool isPageDark = isDark(paper);
    const std::int32_t text = isPageDark ? white : black;
    const std::int32_t mark = isPageDark ? markOnDark : markOnLight;
    return LMColors::GetContrast(text, mark) < LMColors::GetContrast(text, paper) ? mark : paper;
}

CLMDocColorSettings onPaper(CLMDocColorSettings colours, std::int32_t paper)
{
    const auto show = [paper](CLMSetting<std::int32_t>& colour, std::int32_t unchosen, std::int32_t own) {
        colour = colour.m_value == unchosen ? toBeRead(own, hardestGround(paper)) : toBeRead(colour.m_value, paper);
    };
    colours.m_color_background = paper;
    colours.m_color_text = toBeRead(colours.m_color_text, paper);
    show(colours.m_color_text_jesus, pureRed, wordsOfJesus);
    for (auto* const linkColour :
         {&colours.m_color_link_glossary, &colours.m_color_link_internal, &colours.m_color_link_normal,
          &colours.m_color_link_media, &colours.m_color_link_dictionary})
        show(*linkColour, pureBlue, link);
    return colours;
}

/// Of text that brings no colour along.
std::int32_t inkOn(const CLMDocColorSettings& shown)
{
    return shown.m_override_text_color ? shown.m_color_text.m_value
                                       : toBeRead(ink, hardestGround(shown.m_color_background), comfortable);
}

/// The ground of selected text. It is darker on light paper, unless the text could no longer be read.
std::int32_t selectedGround(std::int32_t paper, std::int32_t text)
{
    constexpr double share = 0.22;
    const std::int32_t ground = mix(paper, toBeRead(link, hardestGround(paper)), share);
    return LMColors::GetContrast(text, ground) < readable ? mix(paper, isDark(paper) ? black : white, share) : ground;
}

/// The colours that the program's style sheet speaks of.
std::string variables(const CLMDocColorSettings& shown)
{
    const std::int32_t paper = shown.m_color_background;
    const std::int32_t ground = hardestGround(paper);
    const std::int32_t text = inkOn(shown);
    const std::pair<const char*, std::int32_t> colours[] = {
        {"paper", paper},
        {"field", mix(paper, text, 0.05)},
        {"line", mix(paper, text, 0.18)},
        {"selected", selectedGround(paper, text)},
        {"ink", text},
        {"quiet", toBeRead(quiet, paper, readable + 0.5)}, // also on a field
        {"link", toBeRead(link, ground)},
        {"jesus", shown.m_color_text_jesus},
        {"number", toBeRead(number, ground)},
        {"source", toBeRead(source, ground)},
    };
    std::string rules;
    for (const auto& [name, colour] : colours)
        rules += std::string(" --") + name + ":" + ColorToHtml(colour) + ";";
    return rules;
}

/// White letters that the reader chose on a dark page are written as all others on light paper, unless they stand on a
/// ground of their own.
constexpr const char* whiteLetters =
    ":is([color='#ffffff' i], [color=white i], [style*='color: rgb(255, 255, 255)' i], [style*='color:#ffffff' i], "
    "[style*='color: #ffffff' i], [style*='color: white' i])"
    ":not([bgcolor], [style*=background], :is([bgcolor], [style*=background]) *) { color: inherit !important; }";

std::string makeRules(const CLMDocColorSettings& colours)
{
    std::string rules = "body { background-color:" + ColorToHtml(colours.m_color_background) + "; margin: 0px; }";
    const auto addLinks = [&rules](const char* kind, std::int32_t colour, LMColors::_TextDecoration decoration) {
        rules += std::string("a.") + kind + "Link { color:" + ColorToHtml(colour) +
                 "; text-decoration:" + LMColors::GetDecorationName(decoration) + "; }";
    };
    addLinks("Glossary", colours.m_color_link_glossary, colours.m_decoration_link_glossary);
    addLinks("Internal", colours.m_color_link_internal, colours.m_decoration_link_internal);
    addLinks("Normal", colours.m_color_link_normal, colours.m_decoration_link_normal);
    addLinks("Media", colours.m_color_link_media, colours.m_decoration_link_media);
    addLinks("Dictionary", colours.m_color_link_dictionary, colours.m_decoration_link_dictionary);
    const std::string text = " { color:" + ColorToHtml(colours.m_color_text) + "; }";
    // Every other rule for the colours of a book's own has more weight.
    if (colours.m_override_text_color)
        rules += ".overridecolor" + text + ":where(span[style*=color], font[color]) { color:inherit !important; }";
    rules += ".normaltext" + text;
    rules += ".jesustext { color:" + ColorToHtml(colours.m_color_text_jesus) + "; }";
    rules += ":root { background-color:var(--paper);" + variables(colours) + " }";
    // The editor would write the variable's name into the reader's notes.
    rules += "body, .bookView { color:" + ColorToHtml(inkOn(colours)) + "; }";
    if (!isDark(colours.m_color_background))
        rules += whiteLetters;
    return rules;
}

} // namespace

std::string ColorToHtml(std::int32_t colour)
{
    char text[8];
    std::snprintf(text, sizeof text, "#%02X%02X%02X", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    return text;
}

CLMDocColorSettings lm::shownColours(const CLMSettings& settings)
{
    const std::int32_t chosen = settings.m_doccolors.m_color_background;
    const bool isDarkByTheme = chosen == white && settings.m_ribbontheme == blackTheme;
    return onPaper(settings.m_doccolors, isDarkByTheme ? darkPaper : chosen);
}

CLMMemBufPtr BuildDocumentStyleSheet(const CLMSettings& settings)
{
    const CLMDocColorSettings shown = lm::shownColours(settings);
    const std::int32_t paper = shown.m_color_background;
    std::string rules = makeRules(shown);
    const int points = lm::usualPoints + lm::morePoints(settings.m_bookfontsize.m_value);
    rules += ":root { --letters:calc(" + std::to_string(points) + " / " + std::to_string(lm::usualPoints) + "); }";
    // What was pasted into a note has no size. It is as large there as what begins one.
    rules += ":is(.simple[contenteditable=true], .simple[contenteditable=true] table) { font-size: " +
             std::to_string(lm::htmlPixels(lm::htmlSize(settings.m_bookfontsize.m_value))) + "px; }";
    if (isDark(paper))
        rules += "@media screen { :root { --is-dark: true; } .highlight { background-color: var(--deep) !important; "
                 "} .marker { filter: brightness(1.7); } "
                 ".annotationContainer {" +
                 variables(onPaper(settings.m_doccolors, white)) + " } }";
    if (paper != white) // printed pages are
        rules += "@media print { " + makeRules(onPaper(settings.m_doccolors, white)) + " }";
    // Those that a search has found show. Screen readers and the Tab key pass by the others.
    if (!settings.m_strongsnumbers)
        rules +=
            "sup a[href^=linkToStrongs], a[href*=dirilinkto3] sup { font-size: 0 !important; visibility: hidden; } "
            ":is(sup a[href^=linkToStrongs], a[href*=dirilinkto3] sup) [style*='#0A246A'] { font-size: 12px; "
            "visibility: visible; }";
    return std::make_shared<CLMMemBuf>(QByteArray::fromStdString(rules));
}
