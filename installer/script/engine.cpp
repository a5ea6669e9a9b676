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
    std::erase_if(files, [](const auto& file) { return !FileExists(file); });
    return files;
}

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
    if (!choosesAnew) {
        for (const auto& [header, line] : product.commandHeaders) AddMsiProperty("A" + header, "FALSE");
    }
    choosesAnew = true;
    AddMsiProperty("A" + commandHeader, "TRUE");
}

// --- The product's places ---

std::string ResumeName(const Product& product) {
    return product.code.size() < 9 ? "" : product.code.substr(1, 8);
}

static std::string CacheFolderOf(const Product& product, bool allUsers) {
    return IsPlainName(product.revision) ? GetAppDataFolder(allUsers) + product.revision + "\\" : "";
}

std::string Engine::CacheFolder() const {
    return CacheFolderOf(product, variables.IsTrue("ALLUSERS"));
}
std::string Engine::CacheFile(std::string_view extension) const {
    const std::string folder = CacheFolder();
    return folder.empty() ? "" : folder + FileNameWithoutExt(setup.package) + std::string(extension);
}
Texts Engine::CacheFolders() const {
    Texts folders{CacheFolderOf(product, true), CacheFolderOf(product, false)};
    std::erase(folders, "");
    return folders;
}
std::string Engine::FindCacheFile(std::string_view extension) const {
    const std::string installed = InstalledCacheFolder();
    Texts folders = CacheFolders();
    // Runs that came to nothing may have left choices for other users.
    const bool isInstalled =
        std::ranges::any_of(folders, [&](const auto& folder) { return EqualNoCase(folder, installed); });
    if (isInstalled) folders = {installed};
    for (const std::string& folder : folders) {
        const std::string file = folder + FileNameWithoutExt(setup.package) + std::string(extension);
        if (FileExists(file)) return file;
    }
    return "";
}

std::string Engine::InstalledCacheFolder() const {
    for (const HKEY root : {HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER}) {
        const auto folder = ReadRegistryText(root, (instancesKey + product.code).c_str(), "");
        if (folder && !folder->empty()) return AddBackslash(*folder);
    }
    return "";
}

std::string Engine::ChosenLanguage() const {
    Texts files{FindCacheFile(".lan")};
    const std::string installed = InstalledCacheFolder();
    if (files.front().empty() && !installed.empty()) files = FindAllFiles(installed + "*.lan", false, false);
    const Texts lines = files.empty() ? Texts() : ReadLines(files.front()).value_or(Texts());
    return lines.empty() ? "" : lines.front();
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

Uninstall Engine::GetUninstall() const {
    const std::string key = uninstallKey + variables.GetVariable("TITLE");
    const std::string command = ReadRegistryText(ProductRoot(), key.c_str(), "UninstallString").value_or("");
    const std::size_t open = command.find('"');
    const std::string program =
        open == command.npos ? command : command.substr(open + 1, command.find('"', open + 1) - open - 1);
    return {program, FolderOf(program)};
}

}  // namespace installer
