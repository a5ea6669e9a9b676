#include "tools/print_page/options.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <stdexcept>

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

namespace {

using Take = std::function<bool(Options&, const std::string&)>;  // false: it can't be that

template <typename Value>
Take Word(Value Printing::*field, std::vector<std::string> words) {
    return [=](Options& options, const std::string& word) {
        const auto found = std::ranges::find(words, word);
        options.printing.*field = static_cast<Value>(found - words.begin());
        return found != words.end() && !word.empty();
    };
}

Take Number(LONG Printing::*field, LONG smallest, LONG largest) {
    return [=](Options& options, const std::string& text) {
        LONG& number = options.printing.*field;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc() && end == text.data() + text.size() && number >= smallest &&
               number <= largest;
    };
}

Take Text(std::string Options::*field) {
    return [=](Options& options, const std::string& text) {
        options.*field = text;
        return !text.empty();
    };
}

const struct {
    const char* name;
    bool hasValue;
    Take take;
} rows[] = {
    {"--engine", true, Text(&Options::engine)},
    {"--engines", false, [](Options& options, const std::string&) { return options.listsEngines = true; }},
    {"--folder", true, Text(&Options::folder)},
    {"--mode", true, Word(&Printing::mode, {"normal", "text", "halftone", "photo"})},
    {"--bits", true, Word(&Printing::bits, {"", "1", "2", "", "4", "", "", "", "8"})},
    {"--screen", true, Word(&Printing::screen, {"low", "medium", "high"})},
    {"--adjust", true, Word(&Printing::adjustment, {"soften", "normal", "sharpen"})},
    {"--contrast", true, Number(&Printing::contrast, 0, 6)},
    {"--darkness", true, Number(&Printing::darkness, 0, 6)},
    {"--scale", true, Number(&Printing::scale, 25, 100)},
    {"--paper", false,
     [](Options& options, const std::string&) { return options.printing.adaptsToPaper = true; }},
    {"--help", false, [](Options& options, const std::string&) { return options.wantsHelp = true; }},
};

}  // namespace

Options ReadOptions(const std::vector<std::string>& arguments) {
    Options options;
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        if (!argument->starts_with("--")) {
            if (!options.image.empty()) throw std::invalid_argument("One image at a time.");
            options.image = *argument;
            continue;
        }
        const std::string& name = *argument;
        const auto* row = std::ranges::find_if(rows, [&](const auto& each) { return each.name == name; });
        if (row == std::end(rows)) throw std::invalid_argument("There is no option \"" + name + "\".");
        if (row->hasValue && ++argument == arguments.end())
            throw std::invalid_argument("Something is missing behind \"" + name + "\".");
        if (!row->take(options, *argument))
            throw std::invalid_argument("\"" + *argument + "\" doesn't fit " + name + ".");
    }
    return options;
}
