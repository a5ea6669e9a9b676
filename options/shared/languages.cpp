#include "options/shared/languages.h"

#include <set>
#include <utility>

#include "options/shared/library_files.h"
#include "platform/system/locale.h"
#include "platform/system/module.h"
#include "platform/system/version.h"
#include "platform/window/dialog.h"

namespace {

class LoadedModule {
  public:
    ~LoadedModule() { Replace(0); }
    HMODULE Get() const { return module_; }
    void Replace(HMODULE module) {
        if (const HMODULE old = std::exchange(module_, module)) FreeLibrary(old);
    }

  private:
    HMODULE module_ = 0;
};
LoadedModule languageModule;

}  // namespace

bool UseLanguage(const LanguageModuleFile& file) {
    const auto version = file.isProductBuild ? FindProductVersion(file.path) : FindFileVersion(file.path);
    if (!version || (*version)[3] != file.build) return false;
    const HMODULE module = LoadLibrary(file.path.c_str());
    if (module) languageModule.Replace(module);
    return module != 0;
}

void TellMissingLanguage(const LanguageModuleFile& file) {
    constexpr UINT missing = 10000, otherVersion = 10001;
    static std::set<std::string> told;
    if (!told.insert(file.path).second) return;
    const auto version = FindFileVersion(file.path);
    const std::string text = version ? Text(otherVersion, {file.path, (*version)[3], file.build})
                                     : Text(missing, {file.path, file.build});
    MessageBox(0, text.c_str(), LibraryName().c_str(), MB_OK | MB_ICONEXCLAMATION);
}

LONG UseBestLanguage(LONG wanted, const std::function<bool(const std::string&, LONG)>& use) {
    const auto nameOf = [](LONG language) { return FillIn("L%02X", {language}); };
    const LONG own = GetUserDefaultLangID() & 0xFF, english = 9;
    const bool isNamed = wanted == 7 || wanted == english || wanted == 29;
    if (isNamed && use(nameOf(wanted), wanted)) return wanted;
    if (use("LNG", 0)) return 0;
    if (use(nameOf(own), own)) return own;
    return use(nameOf(english), english) ? english : -1;
}

HMODULE TextModule() {
    return languageModule.Get() ? languageModule.Get() : ThisLibrary();
}

std::string Text(UINT number) {
    const auto text = FindString(TextModule(), number);
    return text ? *text : FindString(ThisLibrary(), number).value_or("");
}

std::string Text(UINT number, std::initializer_list<TextValue> values) {
    return FillIn(Text(number), values);
}
