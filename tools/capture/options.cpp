#include "tools/capture/options.h"

#include <stdexcept>

#include "tools/capture/texts.h"

Options ReadOptions(const std::vector<std::string>& arguments) {
    Options options;
    const struct {
        const char* name;
        std::string* text;
        bool* flag;
    } all[] = {
        {"--folder", &options.folder, nullptr},
        {"--source", &options.source, nullptr},
        {"--size", &options.size, nullptr},
        {"--single", nullptr, &options.isSinglePage},
        {"--choose", nullptr, &options.choosesScanner},
        {"--settings", nullptr, &options.showsSettings},
        {"--window", nullptr, &options.hasWindow},
        {"--help", nullptr, &options.wantsHelp},
    };
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        const auto* option = std::begin(all);
        while (option != std::end(all) && *argument != option->name) ++option;
        if (option == std::end(all)) throw std::invalid_argument(Text(TEXT_NO_OPTION, {*argument}));
        if (option->flag) {
            *option->flag = true;
        } else if (argument + 1 == arguments.end()) {
            throw std::invalid_argument(Text(TEXT_MISSING, {*argument}));
        } else {
            *option->text = *++argument;
        }
    }
    return options;
}
