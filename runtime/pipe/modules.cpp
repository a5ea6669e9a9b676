/*
 * Looks up a built-in module by its exact name in a fixed table and lets the maker in that row
 * build it with the options text.
 */
#include "runtime/pipe/modules.h"

#include <algorithm>
#include <iterator>

namespace {

struct ModuleRow {
    std::string_view name;
    std::unique_ptr<BuiltInModule> (*make)(std::string_view options);
};

constexpr ModuleRow rows[] = {
    {"RAS2RUN", MakeRas2Run},   {"RUN2G4", MakeRun2G4}, {"RAS2JPG", MakeRas2Jpg},
    {"RAS2ZIP", MakeRas2Zip},   {"QELINV", MakeQelInv}, {"BGR2RGB", MakeBgr2Rgb},
    {"QELROT", MakeQelRot},     {"QELIP", MakeQelIp},   {"FROMQELM", MakeFromQelm},
    {"QELMOSKA", MakeQelmOska}, {"F_QELIF", MakeQelIf}, {"QELFPACK", MakeQelfPack},
};

}  // namespace

std::unique_ptr<BuiltInModule> CreateBuiltIn(std::string_view name, std::string_view options) {
    const auto* row = std::ranges::find(rows, name, &ModuleRow::name);
    // An unknown name gives null rather than an exception, so callers have to test the result.
    return row == std::end(rows) ? nullptr : row->make(options);
}
