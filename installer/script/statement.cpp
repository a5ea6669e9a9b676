#include "installer/script/statement.h"

#include <sys/stat.h>

#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/security.h"

namespace installer {

std::string Call::Text(int number) const {
    return TextIn(engine.translations, number);
}

std::string Call::TextIn(const Translations& language, int number) const {
    const std::size_t place = number - 1;
    const Parameter parameter = place < statement.parameters.size() ? statement.parameters[place] : normal;
    std::string text = Raw(number);
    if (parameter.localised && !language.Language().empty()) {
        text = language.LocalizeText(text, engine.script.Identifier(line), parameter.localised);
    }
    switch (parameter.kind) {
        case Kind::Raw: return text;
        case Kind::Text: return variables.ExpandVariables(text);
        case Kind::Shown: return variables.ExpandForUser(text);
        case Kind::Path: return variables.ExpandPath(text);
        case Kind::Doomed: return variables.ExpandDoomed(text);
        case Kind::Command: return variables.ExpandCommandLine(text);
        default: return variables.NormalizePath(text);
    }
}

std::int64_t Call::Number(int number) const {
    const std::string text = Text(number);
    const std::optional<std::int64_t> value = ParseNumber(text);
    if (value) return *value;
    const std::string name = statement.parameters.at(number - 1).name;
    throw ScriptError((name.empty() ? "" : name + ": ") + "'" + text + "' is not a valid integer value");
}

void Call::CreateResults() {
    for (std::size_t i = 0; i < statement.parameters.size(); ++i) {
        if (statement.parameters[i].kind != Kind::Result) continue;
        const std::string name = VariableName(static_cast<int>(i) + 1);
        if (!variables.VariableExists(name)) StoreIn(name, "");
    }
}
void Call::Store(int number, std::string_view value) {
    StoreIn(VariableName(number), value);
}
void Call::StoreIn(std::string_view variable, std::string_view value) {
    variables.SetVariable(variable, value, Caller());
}

OthersUse Call::OthersUseOf(const std::string& path) const {
    const std::string product = LinuxPath(RemoveBackslash(variables.NormalizePath("$TARGETDIR$")));
    const bool isProducts = !product.empty() && (LinuxPath(path) + "/").starts_with(product + "/");
    return {.canRead = variables.IsTrue("ALLUSERS"), .cantWrite = isProducts};
}

// Disks of other systems show all files and folders as one account's, and open to all. Who can reach the setup there can
// change it, too.
static bool LieOnOpenDisk(const struct stat& setup, const std::filesystem::path& place) {
    const auto isOpen = [&](const std::filesystem::path& path) {
        struct stat file {};
        return lstat(path.c_str(), &file) == 0 && file.st_dev == setup.st_dev &&
               file.st_uid == setup.st_uid && file.st_mode & S_IWOTH;
    };
    return setup.st_uid != 0 && setup.st_mode & S_IWOTH && isOpen(place) && isOpen(place.parent_path());
}

void Call::RefuseStartOfForeign(const std::string& file) const {
    if (!IsAdministrator()) return;
    const std::string place = LinuxPath(NearestThere(file));
    struct stat setup {};
    const bool isKnown = stat(LinuxPath(engine.setup.selfExtractor).c_str(), &setup) == 0;
    if (!NobodyElseCanWrite(place, isKnown ? setup.st_uid : 0) && !(isKnown && LieOnOpenDisk(setup, place)))
        throw StatementError("Root doesn't start \"" + file + "\", which others can change.");
}

void RefuseLinksTo(const std::string& folder) {
    const std::string link = LinkOfOthers(folder);
    if (!link.empty())
        throw StatementError("\"" + link + "\" isn't followed: somebody else has made this link.");
}

std::string WithReason(const std::string& problem, DWORD error) {
    const std::string reason = ErrorText(error);
    return reason.empty() ? problem : problem + " " + reason;
}

}  // namespace installer
