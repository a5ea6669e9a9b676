/*
 * Turns the text that describes a feeder's stack into sheets that can paint themselves. ReadStack
 * splits the text at commas, takes off the number of copies and hands each name to ReadSheet,
 * which tries the built-in designs first and then an image file. No design is painted here: a
 * sheet carries functions that draw once they are given a cairo context.
 */
#include "sim/paper.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "platform/system/paths.h"
#include "sim/drawings.h"
#include "sim/image_file.h"

namespace sim {

namespace {

// The painters get the text behind the colon of a sheet's name. An empty chequeLine means that the
// design has no magnetic line, and then the text never becomes one.
struct Design {
    const char* name;
    double width;  // inches
    double length;
    void (*front)(cairo_t*, const std::string& text);
    void (*back)(cairo_t*, const std::string& text);
    const char* chequeLine;
    double skew = 0;
};

// The sheets' painters keep references to these entries, so the table has to last as long as the
// program.
constexpr Design designs[] = {
    {"letter", 8.5, 11, DrawLetter, DrawNotes, ""},
    {"form", 8.5, 11, DrawForm, DrawNotes, ""},
    {"cheque", 6, 2.75, DrawCheque, DrawEndorsement, chequeLine},
    {"photo", 6, 4, DrawPhoto, DrawNothing, ""},
    {"skewed", 8.5, 11, DrawLetter, DrawNotes, "", 3},
    {"askew", 6, 2.75, DrawCheque, DrawEndorsement, chequeLine, 3},
    {"border", 8.5, 11, DrawBorderedLetter, DrawNothing, ""},
    {"blank", 8.5, 11, DrawNothing, DrawNothing, ""},
    {"barcode", 8.5, 11, DrawBarcodePage, DrawNothing, ""},
    {"numbered", 8.5, 11, DrawNumberedFront, DrawNumberedBack, ""},
    {"patch", 8.5, 11, DrawPatchPage, DrawPatchPage, ""},
    {"written", 8.5, 11, DrawPencil, DrawPens, ""},
    {"newsprint", 8.5, 11, DrawNewsprint, DrawNothing, ""},
    {"swatches", 8.5, 11, DrawSwatches, DrawSwatches, ""},
    {"poster", 11.69, 16.54, DrawLetter, DrawNotes, ""},
};

std::string Trim(const std::string& text) {
    const auto first = text.find_first_not_of(' ');
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// Captures the design by reference but the text by value, since the text is a temporary of
// ReadSheet. Inches become 1/1200 inch: a cheque of 6 by 2.75 is 7200 by 3300.
Sheet DrawnSheet(const Design& design, const std::string& name, const std::string& text) {
    return {.name = name,
            .width = static_cast<int>(design.width * unitsPerInch),
            .length = static_cast<int>(design.length * unitsPerInch),
            .skew = design.skew,
            .front = [&design, text](cairo_t* page) { design.front(page, text); },
            .back = [&design, text](cairo_t* page) { design.back(page, text); },
            .chequeLine = *design.chequeLine && !text.empty() ? text : design.chequeLine};
}

Sheet ReadSheet(const std::string& name) {
    // Only the first colon divides, so a cheque's line may contain more of them. Without a colon
    // substr takes the whole name.
    const auto colon = name.find(':');
    const std::string kind = name.substr(0, colon);
    for (const Design& design : designs)
        if (kind == design.name)
            return DrawnSheet(design, name, colon == std::string::npos ? "" : name.substr(colon + 1));

    // A path such as C:\Images\invoice.png was split into the kind "C", which is no design, so the
    // whole name is used here.
    const std::string path = LinuxPath(name);
    if (!std::filesystem::is_regular_file(path)) throw std::invalid_argument(name);
    const ImageFile image = ReadImageFile(path);
    return {.name = name,
            .width = image.width,
            .length = image.length,
            .skew = 0,
            .front = image.painter,
            .back = [](cairo_t*) {},
            .chequeLine = {}};
}

}  // namespace

std::vector<Sheet> ReadStack(const std::string& text) {
    std::vector<Sheet> stack;
    for (std::size_t start = 0; start < text.size();) {
        // Behind the last comma find gives npos, which min turns into the end of the text; start
        // then passes the end and the loop stops.
        const std::size_t end = std::min(text.find(',', start), text.size());
        std::string name = Trim(text.substr(start, end - start));
        start = end + 1;
        if (name.empty()) continue;

        int copies = 1;
        // "letter*3" becomes three sheets named "letter". A star without a number counts as 0
        // copies, because atoi finds no digits.
        if (const auto star = name.rfind('*'); star != std::string::npos) {
            copies = std::atoi(name.c_str() + star + 1);
            name = Trim(name.substr(0, star));
        }
        // The sheet is read once for all copies, even for 0, so an unknown name throws in any
        // case. The clamp also keeps a negative count from becoming a huge unsigned one.
        stack.insert(stack.end(), std::clamp(copies, 0, 10000), ReadSheet(name));
    }
    return stack;
}

}  // namespace sim
