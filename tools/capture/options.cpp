/*
 * Turns the words of the command line into an Options. A table ties each option to the field that
 * it fills, ReadCommandLine goes through the arguments with it, and a WrongOption from there
 * leaves as a std::invalid_argument worded by Text.
 */
#include "tools/capture/options.h"

#include <stdexcept>
#include <utility>

#include "platform/system/command_line.h"
#include "platform/system/paths.h"
#include "tools/capture/texts.h"

Options ReadOptions(const std::vector<std::string>& arguments) try {
    Options options;
    const auto into = [](std::optional<std::string>& name) {
        return [&name](const std::string& given) { return name = given, true; };
    };
    const CommandOption rows[] = {
        {"--folder", into(options.folder)},
        {"--source", &options.source},
        {"--size", &options.size},
        {"--single", &options.isSinglePage},
        {"--choose", &options.choosesScanner},
        {"",
         [&](const std::string& name) {  // of the scanner
             // Without --choose the name is left alone and the answer is false. After it the first
             // name finds an empty field and gives true, a second one finds the first and gives
             // false.
             return options.choosesScanner && std::exchange(options.scanner, name).empty();
         }},
        {"--settings", &options.showsSettings},
        {"--share", into(options.share)},
        {"--stop-sharing", into(options.stopSharing)},
        {"--window", &options.hasWindow},
        {"--help", &options.wantsHelp},
    };
    ReadCommandLine(arguments, rows);
    if (options.folder && options.folder->starts_with("~/"))
        options.folder = TypedPath(*options.folder);  // menu entries know no home
    return options;
} catch (const WrongOption& error) {
    const bool isKnown = error.fault == WrongOption::LacksValue;
    throw std::invalid_argument(Text(isKnown ? TEXT_MISSING : TEXT_NO_OPTION, {error.option}));
}
