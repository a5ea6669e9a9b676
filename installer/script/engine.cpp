/*
 * Holds what the statements of a script share during one run and offers them common services:
 * reporting failures and progress, collecting properties for the package, and answering where
 * things lie. Statements reach variables and properties through the one Engine, so an earlier
 * statement's result is there for a later one. Paths beside the program and the package are worked
 * out from Setup at each call, not stored.
 */
#include "installer/script/engine.h"

#include <algorithm>
#include <set>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/registry.h"

namespace installer {

std::string Setup::ProgramFolder() const {
    return FolderOf(program);
}
std::string Setup::BaseName() const {
    return FileNameWithoutExt(program);
}
Texts Setup::Libraries() const {
    Texts files = FindAllFiles(ProgramFolder() + "lib*.so", false, false);
    files.push_back(ProgramFolder() + "kze.lib");
    // The one fixed name was added unchecked, so this step drops it when there is no such file.
    std::erase_if(files, [](const auto& file) { return !FileExists(file); });
    return files;
}

// `this->product` is the engine's own copy, not the parameter of the same name. It is ready in
// time because engine.h declares product before translations, and members are made in that order.
Engine::Engine(const Script& script, const Product& product, const Setup& setup, Messages& messages,
               const Host& host)
    : script(script),
      product(product),
      setup(setup),
      messages(messages),
      host(host),
      variables(messages),
      translations(this->product.compilerVariables),
      silent(setup.silent) {}

void Engine::Fail(int line, const std::string& reason, const std::string& translated) {
    variables.SetVariable("LASTERROR", translated.empty() ? reason : translated,
                          script.Name(line) + " Action");
    host.log.WriteTraceLog("      Statement " + std::to_string(line + 1) + " \"" + script.Name(line) +
                           "\" failed: " + reason);
}

void Engine::ShowProgress() {
    host.progress.SetProgressValues(variables.GetVariable("PROGRESSTEXT"),
                                    ParseNumber(variables.GetVariable("PROGRESS")).value_or(0));
    wizard().ShowProgress();
}

void Engine::FollowSilentMode(bool isSilent) {
    silent = isSilent;
    // Stays empty unless the run is silent, so with a wizard no name is passed on.
    std::set<std::string> names;
    for (const auto& [name, value] : setup.variables) {
        if (silent) names.insert(ToUpper(name));
    }
    variables.KeepCommandLineValues(std::move(names));
}

void Engine::AddMsiProperty(const std::string& name, const std::string& value) {
    const auto known =
        std::find_if(properties.begin(), properties.end(), [&](auto& each) { return each.first == name; });
    if (known == properties.end()) {
        properties.emplace_back(name, EncodeNewlines(value));
    } else {
        known->second = EncodeNewlines(value);
    }
}

void Engine::SwitchOnInPackage(const std::string& commandHeader) {
    // With headers X and Y, the first call for X gives AX=TRUE and AY=FALSE; a later call for Y
    // sets only AY=TRUE and leaves AX.
    if (!choosesAnew && !IsPatch()) {
        for (const auto& [header, line] : product.commandHeaders) AddMsiProperty("A" + header, "FALSE");
    }
    choosesAnew = true;
    AddMsiProperty("A" + commandHeader, "TRUE");
}

std::string ResumeName(const Product& product) {
    // "{1234ABCD-..." gives "1234ABCD": the brace is skipped, and fewer than nine characters can't
    // hold both.
    return product.code.size() < 9 ? "" : product.code.substr(1, 8);
}

std::string Engine::PatchFile() const {
    return FolderOf(setup.package) + FileNameWithoutExt(setup.package) + ".msp";
}
bool Engine::IsPatch() const {
    return FileExists(PatchFile());
}

std::string Engine::WizardCaption() const {
    return GetWizardCaption(messages, variables.GetVariable("TITLE"), variables.IsTrue("VEXOLOGO"));
}

HKEY Engine::ProductRoot() const {
    return variables.IsTrue("ALLUSERS") ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
}

}  // namespace installer
