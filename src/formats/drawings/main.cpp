// Reads a drawing of the form "wmf" or "emf" from its input and writes it as SVG. A program of its own, for the
// libraries that know these forms don't stand damaged ones: where they crash, loop or take all memory, nothing else
// comes to harm.

#include <emf2svg.h>
extern "C" {
#include <libwmf/api.h>
#include <libwmf/ipa.h>
#include <libwmf/macro.h>
#include <libwmf/svg.h>
}

#include <iconv.h>
#include <sys/resource.h>

#include <cstdio>
#include <stdexcept>
#include <string>
#include <type_traits>

namespace
{

// A "wmf" is held to these 16 MiB while it is drawn, an "emf" once it is done.
constexpr std::size_t largestSvg = 16 << 20;

void setLimits()
{
    // CPU time is in seconds, the sizes are in bytes. As no file may grow, the SVG has to go to a
    // pipe, which this limit leaves alone.
    const std::pair<__rlimit_resource, rlim_t> limits[] = {
        {RLIMIT_CPU, 1}, {RLIMIT_AS, 512 << 20}, {RLIMIT_FSIZE, 0}, {RLIMIT_CORE, 0}};
    for (const auto& [resource, most] : limits) {
        // Soft and hard limit are equal, so an ordinary process can't raise them again later.
        const rlimit limit{most, most};
        if (setrlimit(resource, &limit) != 0)
            throw std::runtime_error("no limits");
    }
}

void check(bool isRight)
{
    if (!isRight)
        throw std::runtime_error("damaged drawing");
}

std::string readInput()
{
    std::string input;
    char block[1 << 16];
    while (const std::size_t count = std::fread(block, 1, sizeof block, stdin))
        input.append(block, count);
    return input;
}

/// Fonts say in which code page a text stands.
const char* codePageOf(unsigned char charSet)
{
    // The answers are names that iconv knows: 161 gives CP1253, in which the byte EB is λ. Numbers
    // not listed here are read as CP1252.
    switch (charSet) {
    case 128:
        return "CP932";
    case 161:
        return "CP1253";
    case 162:
        return "CP1254";
    case 177:
        return "CP1255";
    case 178:
        return "CP1256";
    case 204:
        return "CP1251";
    case 238:
        return "CP1250";
    default:
        return "CP1252";
    }
}

std::string toUtf8(std::string text, const char* codePage)
{
    // Four bytes for each byte of the text are room enough for its letters and for a "?" in place
    // of one. What is left over is cut off at the end: "ab" gets 8 bytes, fills 2, and is resized
    // to 8 - 6 = 2.
    std::string utf8(text.size() * 4, '\0');
    const iconv_t converter = iconv_open("UTF-8//TRANSLIT", codePage);
    check(converter != iconv_t(-1));
    char* from = text.data();
    char* to = utf8.data();
    std::size_t rest = text.size();
    std::size_t room = utf8.size();
    // Before it fails, iconv moves the pointers and counts past what it has converted. So once the
    // bad byte is replaced, the next call goes on right behind it.
    while (rest > 0 && iconv(converter, &from, &rest, &to, &room) == std::size_t(-1) && room > 0) {
        // a letter that the code page lacks
        ++from;
        --rest;
        *to++ = '?';
        --room;
    }
    iconv_close(converter);
    utf8.resize(utf8.size() - room);
    return utf8;
}

// In an escaped "fill:no" setColour finds no "fill:" to change, and an XML reader still gets the
// colon back.
std::string escaped(const std::string& text)
{
    std::string xml;
    for (const char c : text) {
        if (c == '&')
            xml += "&amp;";
        else if (c == '<')
            xml += "&lt;";
        else if (c == ':')
            xml += "&#58;"; // so that no text looks like a colour
        else
            xml += c;
    }
    return xml;
}

std::string svg; ///< of a "wmf", as far as it is drawn

int appendToSvg(char* text, void*)
{
    svg += text;
    // Checked after each piece, so that a drawing without end is given up long before the memory
    // limit.
    check(svg.size() <= largestSvg);
    return 0;
}

void setColour(std::size_t start, std::string_view property, const wmfRGB& colour)
{
    char exact[8];
    std::snprintf(exact, sizeof exact, "#%02x%02x%02x", colour.r, colour.g, colour.b);
    // Replaces each value up to a semicolon, blank or quote: with the colour 255, 220, 120,
    // "fill:yellow;" becomes "fill:#ffdc78;". The colon belongs to the search, so "stroke:"
    // doesn't hit "stroke-width:".
    for (std::size_t at = svg.find(property, start); at != std::string::npos; at = svg.find(property, at)) {
        at += property.size();
        const std::size_t end = svg.find_first_of("; \"", at);
        const std::string named = svg.substr(at, end - at);
        // Shapes without paint and references to patterns stay as they are; a colour here would
        // cover what is behind them or lose the pattern.
        if (named != "none" && !named.starts_with("url"))
            svg.replace(at, named.size(), exact);
    }
}

// Texts take the text colour and pixels their own; the other shapes are filled by the brush.
template <class Thing>
const wmfRGB& fillOf(const Thing& thing)
{
    if constexpr (std::is_same_v<Thing, wmfDrawText_t>)
        return thing.dc->textcolor;
    else if constexpr (std::is_same_v<Thing, wmfDrawPixel_t>)
        return thing.color;
    else
        return thing.dc->brush->lbColor;
}

// The library's own functions, kept by setFunctions for the replacements to call.
wmfFunctionReference library;

/// The library knows only the colours that have a name, and takes the nearest.
template <auto draw, class Thing>
void drawInColour(wmfAPI* api, Thing* thing)
{
    // What is appended from here on belongs to this shape, so the colours of earlier shapes aren't
    // touched.
    const std::size_t start = svg.size();
    (library.*draw)(api, thing);
    setColour(start, "fill:", fillOf(*thing));
    setColour(start, "stroke:", thing->dc->pen->lopnColor);
}

/// It writes texts as they stand, whatever their signs mean in XML.
void drawText(wmfAPI* api, wmfDrawText_t* text)
{
    // The library gets a pointer into xml, which therefore has to live until the call is over. A
    // copy of the record is changed, not the library's own.
    std::string xml = escaped(toUtf8(text->str, codePageOf(WMF_FONT_CHARSET(text->dc->font))));
    wmfDrawText_t readable = *text;
    readable.str = xml.data();
    drawInColour<&wmfFunctionReference::draw_text>(api, &readable);
}

void setFunctions(wmfAPI* api)
{
    using Functions = wmfFunctionReference;
    // Fills the table that is read and changed below, so it comes first.
    wmf_svg_function(api);
    auto& functions = *static_cast<Functions*>(api->function_reference);
    // Copied before the entries are replaced; otherwise drawInColour would find itself here and
    // call itself without end.
    library = functions;
    functions.draw_pixel = drawInColour<&Functions::draw_pixel>;
    functions.draw_pie = drawInColour<&Functions::draw_pie>;
    functions.draw_chord = drawInColour<&Functions::draw_chord>;
    functions.draw_arc = drawInColour<&Functions::draw_arc>;
    functions.draw_ellipse = drawInColour<&Functions::draw_ellipse>;
    functions.draw_line = drawInColour<&Functions::draw_line>;
    functions.poly_line = drawInColour<&Functions::poly_line>;
    functions.draw_polygon = drawInColour<&Functions::draw_polygon>;
    functions.draw_polypolygon = drawInColour<&Functions::draw_polypolygon>;
    functions.draw_rectangle = drawInColour<&Functions::draw_rectangle>;
    functions.draw_text = drawText;
}

std::string drawWmf(std::string& drawing)
{
    wmfAPI_Options options{};
    options.function = setFunctions;
    wmfAPI* api = nullptr;
    const unsigned long flags = WMF_OPT_FUNCTION | WMF_OPT_IGNORE_NONFATAL | WMF_OPT_NO_ERROR | WMF_OPT_NO_DEBUG;
    check(wmf_api_create(&api, flags, &options) == wmf_E_None);
    check(wmf_mem_open(api, reinterpret_cast<unsigned char*>(drawing.data()), long(drawing.size())) == wmf_E_None);

    wmfD_Rect box;
    // The scan finds the bounds that the device and wmf_play need, so it goes before them.
    check(wmf_scan(api, 0, &box) == wmf_E_None);
    wmf_svg_t& device = *WMF_SVG_GetData(api);
    wmfStream stream{nullptr, appendToSvg, [](void*) { return 0; }};
    device.out = &stream;
    // Images go into the SVG itself, as no files can be written beside it.
    device.flags |= WMF_SVG_INLINE_IMAGES;
    device.bbox = box;
    constexpr double pixelsInInch = 96;
    // A header of 2880 by 1440 twips, at 1440 to the inch, means 2 by 1 inches and thus 192 by 96
    // pixels.
    wmf_display_size(api, &device.width, &device.height, pixelsInInch, pixelsInInch);
    check(wmf_play(api, 0, &box) == wmf_E_None);
    return svg;
}

std::string drawEmf(std::string& drawing)
{
    std::string noPrefix;
    generatorOptions options{};
    options.nameSpace = noPrefix.data();
    options.emfplus = true;
    // framed() reads the width and height of a root element, so the SVG has to have one.
    options.svgDelimiter = true;
    char* text = nullptr;
    std::size_t length = 0;
    check(emf2svg(drawing.data(), drawing.size(), &text, &length, &options) != 0 && text);
    return {text, length};
}

} // namespace

/// What the libraries hold goes with the program.
int main()
try {
    setLimits();
    std::string drawing = readInput();
    // The size is checked first, since compare throws for a position beyond the end. What isn't an
    // "emf" is tried as a "wmf".
    const bool isEmf = drawing.size() > 44 && drawing.compare(40, 4, " EMF") == 0;
    const std::string drawn = isEmf ? drawEmf(drawing) : drawWmf(drawing);
    check(drawn.size() <= largestSvg);
    // convert() uses the output when the status is 0, so 0 has to mean that everything was written
    // and flushed.
    return std::fwrite(drawn.data(), 1, drawn.size(), stdout) == drawn.size() && std::fflush(stdout) == 0 ? 0 : 1;
} catch (const std::exception&) {
    // Running out of the allowed memory ends here, too, when it shows as std::bad_alloc.
    return 1;
}
