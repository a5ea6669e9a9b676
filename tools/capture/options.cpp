#include "tools/capture/options.h"

#include <stdexcept>

const char helpText[] = R"text(Scans what lies in the scanner, each side into a file of its own.

  capture [options]

  --folder FOLDER  where the files go; it is made when it isn't there (otherwise the current folder)
  --single         one page only
  --source NAME    where the paper is, such as "Feeder(Duplex)" for both sides
  --size NAME      the size of the paper, such as "Letter - 8.5 x 11 in"
  --choose         choose the scanner first
  --settings       change the scanner's settings first
  --wait           at the end, wait until you have read what was said
  --help           this text

Ctrl-C stops. Sheets that the scanner has drawn in already still arrive, whole; a second Ctrl-C ends at once.
)text";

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
        {"--wait", nullptr, &options.waits},
        {"--help", nullptr, &options.wantsHelp},
    };
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        const auto* option = std::begin(all);
        while (option != std::end(all) && *argument != option->name) ++option;
        if (option == std::end(all)) throw std::invalid_argument("There is no option \"" + *argument + "\".");
        if (option->flag) {
            *option->flag = true;
        } else if (argument + 1 == arguments.end()) {
            throw std::invalid_argument("Something is missing behind \"" + *argument + "\".");
        } else {
            *option->text = *++argument;
        }
    }
    return options;
}
