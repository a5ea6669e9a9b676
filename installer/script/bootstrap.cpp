#include "installer/script/bootstrap.h"
#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/machine.h"
#include "installer/script/start.h"
#include "installer/script/texts.h"
#include "platform/system/registry.h"

namespace installer {

namespace {

constexpr const char* caller = "Bootstrap";

// A copy of the setup program that lies in the cache names its own instance of the product.
bool ReadInstance(Product& product, const std::string& folder) {
    const Texts lines = ReadLines(folder + "instance.dat").value_or(Texts());
    if (lines.size() < 3) return false;
    product.code = lines[0];
    product.revision = lines[1];
    product.title = lines[2];
    return true;
}

// What is installed takes its space already, and the package has its values.
void CountInstalled(Engine& engine) {
    engine.components.spaceCounted = engine.components.SelectedSpace();
    const Texts lines = ReadLines(KeptSetup(engine).FindFile(".par")).value_or(Texts());
    for (std::size_t i = 0; i + 1 < lines.size(); i += 2)
        engine.properties.emplace_back(lines[i], lines[i + 1]);
}

// Until the script defines them, components of another version don't count.
void LoadChoicesOnly(Engine& engine, const std::string& file) {
    LoadFeatureSelections(engine, file, false, true);
    Components::Lists lists = engine.components.GetLists();
    lists.deleted.clear();
    Translations earlier(
        engine.product.compilerVariables);  // up to version 1.1 components went by translated names
    earlier.Load(engine.setup.supportFolder, KeptSetup(engine).Language());
    for (Component& component : lists.components) {
        component.name = earlier.AuthoredText(component.name);
        if (!EqualNoCase(component.name, predefinedComponent)) lists.deleted.push_back(component.name);
    }
    engine.components.SetLists(std::move(lists));
}

// The choices of the version that is being replaced: its file is the only one in its cache, or the one with a
// whole setup beside it.
void LoadReplacedVersion(Engine& engine) {
    const std::string folder = KeptSetup(engine).InstalledFolder();
    if (folder.empty()) return;
    Texts files = FindAllFiles(folder + "*.dat", false, false);
    std::erase_if(files, [](const auto& file) { return EqualNoCase(FileNameOf(file), "instance.dat"); });
    for (const std::string& file : files) {
        const std::string stem = file.substr(0, file.size() - 4);
        const bool isWhole = (FileExists(stem) || FileExists(stem + ".exe")) && FileExists(stem + ".res") &&
                             FileExists(stem + ".msi") && FileExists(stem + ".par");
        if (files.size() == 1 || isWhole) return LoadChoicesOnly(engine, file);
    }
}

// Where the installed product lies, should its choices be lost.
void ReadUninstallEntry(Engine& engine) {
    const std::string key = uninstallKey + engine.product.title;
    for (const HKEY root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
        const auto folder = ReadRegistryText(root, key.c_str(), "InstallLocation");
        if (!folder || folder->empty()) continue;
        engine.variables.SetVariable("TARGETDIR", *folder, caller);
        engine.variables.SetVariable("ALLUSERS", BoolToText(root == HKEY_LOCAL_MACHINE), caller);
        return;
    }
}

}  // namespace

void Bootstrap(Engine& engine) {
    Variables& variables = engine.variables;
    const auto set = [&](const char* name, const std::string& value) {
        variables.SetVariable(name, value, caller);
    };
    const bool isInstance = ReadInstance(engine.product, engine.setup.ProgramFolder());
    const Product& product = engine.product;
    set("PRODUCTCODE", product.code);
    set("REVISIONCODE", product.revision);
    set("TARGETDIR", GetDefaultInstallRoot() + product.title + "\\");
    set("STARTMENU", product.title);
    set("ALLUSERS", BoolToText(IsAdministrator()));
    engine.dataFolder = product.IsWebSetup() ? KeptSetup(engine).Folder() : engine.setup.sourcesFolder;
    set("DATADIR", engine.dataFolder);

    const bool isInstalled = engine.host.packages.ProductState(product.code) == productInstalled;
    const bool needsUpgrade =
        isInstalled && !engine.host.packages.ProductHasPackageCode(product.code, product.revision);
    const bool isMaintenance = isInstalled && !needsUpgrade;
    set("NEEDSUPGRADE", BoolToText(needsUpgrade));
    set("MAINTENANCE", BoolToText(isMaintenance));

    engine.components.spaceCounted = 0;
    if (!engine.choosesAnew) engine.properties.clear();
    if (isMaintenance) {
        ReadUninstallEntry(engine);
    } else {
        engine.components.ClearComponents();
        engine.components.DefineComponent(predefinedComponent, "", true);
    }
    LoadFeatureSelections(engine, KeptSetup(engine).FindFile(".dat"), false, false);
    if (isMaintenance || engine.IsPatch()) CountInstalled(engine);
    const bool wantsOldData = IsTrueText(engine.translations.ExpandCompilerVariables("#LOADOLDDATA#"));
    if (needsUpgrade && wantsOldData) LoadReplacedVersion(engine);

    const bool isNewInstance = !isInstance && (isMaintenance || needsUpgrade);
    variables.SetVariable("NEWINSTANCE", BoolToText(isNewInstance), "Initialization");
    SetCachePlaces(engine);
}

}  // namespace installer
