/*
 * Turns the words of the command line into Options by a table with one row for each option. Each
 * row holds a function or a flag that writes straight into the Options being built, and the
 * functions answer whether they accept the word. ReadCommandLine works through the table before
 * the Options are returned, so the references in the rows stay valid while they are used.
 */
#include "tools/print_page/options.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "platform/system/command_line.h"

// A constant at this level would be local to its file; the extern declaration in options.h makes
// it visible to others.
const char helpText[] = R"text(Shows how an image is printed: as the dots that printing engines get.

  print_page [IMAGE] [options]     without an image: a scale of greys

  --engine NAME     one engine only
  --engines         list the engines
  --folder FOLDER   where the pictures go (otherwise the current folder)
  --mode NAME       what the image is: photo, text, halftone (printed already) or normal
  --bits NUMBER     of a dot: 1 (black or white), 2, 4 or 8
  --screen NAME     how fine the pattern of dots is: low, medium or high
  --adjust NAME     soften, normal or sharpen
  --contrast LEVEL  0 to 6; 3 changes nothing
  --darkness LEVEL  0 to 6; 3 changes nothing
  --scale PERCENT   25 to 100
  --paper           with text and normal: makes the image's paper white, however dark it is
  --help            this text
)text";

using Take = CommandOption::Take;

// The place of the word in the list becomes the value, so the lists in ReadOptions must follow the
// numbers of their enums. Empty words fill gaps: for --bits, "4" stands at place 4 and "3" isn't
// accepted. An empty argument would match such a gap and is refused separately.
template <typename Value>
static Take Word(Value& value, std::vector<std::string> words) {
    return [=, &value](const std::string& word) {
        const auto found = std::ranges::find(words, word);
        value = static_cast<Value>(found - words.begin());
        return found != words.end() && !word.empty();
    };
}

// The whole text must be a number: "3x" is refused although from_chars reads the 3. A number out
// of range is refused too, but has been stored by then.
static Take Number(LONG& number, LONG smallest, LONG largest) {
    return [=, &number](const std::string& text) {
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc() && end == text.data() + text.size() && number >= smallest &&
               number <= largest;
    };
}

static Take Text(std::string& value) {
    return [&](const std::string& text) {
        value = text;
        return !text.empty();
    };
}

Options ReadOptions(const std::vector<std::string>& arguments) {
    Options options;
    Printing& printing = options.printing;
    const auto takeImage = [&](const std::string& name) {
        if (!options.image.empty()) throw std::invalid_argument("One image at a time.");
        options.image = name;
        return true;
    };
    const CommandOption rows[] = {
        {"", takeImage},
        {"--engine", Text(options.engine)},
        {"--engines", &options.listsEngines},
        {"--folder", Text(options.folder)},
        {"--mode", Word(printing.mode, {"normal", "text", "halftone", "photo"})},
        {"--bits", Word(printing.bits, {"", "1", "2", "", "4", "", "", "", "8"})},
        {"--screen", Word(printing.screen, {"low", "medium", "high"})},
        {"--adjust", Word(printing.adjustment, {"soften", "normal", "sharpen"})},
        {"--contrast", Number(printing.contrast, 0, 6)},
        {"--darkness", Number(printing.darkness, 0, 6)},
        {"--scale", Number(printing.scale, 25, 100)},
        {"--paper", &printing.adaptsToPaper},
        {"--help", &options.wantsHelp},
    };
    ReadCommandLine(arguments, rows);
    return options;
}
