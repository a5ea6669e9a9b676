#include "installer/script/start.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/texts.h"
#include "platform/system/locale.h"

namespace installer {

void SetPredefinedVariables(Engine& engine) {
    const Setup& setup = engine.setup;
    const Product& product = engine.product;
    const std::pair<const char*, std::string> values[] = {
        {"VEXOLOGO", ""},
        {"SELECTED", "0"},
        {"WINDOWHANDLE", "0"},
        {"EXEFILE", setup.program},
        {"EXEDIR", setup.ProgramFolder()},
        {"PROGRESSTEXT", ""},
        {"PROGRESSMODE", ""},
        {"ABORT", "FALSE"},
        {"PROGRESS", "0"},
        {"LASTERROR", ""},
        {"LICENSE", "FALSE"},
        {"USERNAME", GetRegisteredText("RegisteredOwner")},
        {"USERCOMPANY", GetRegisteredText("RegisteredOrganization")},
        {"COPYWEBLOCK", ""},
        {"REBOOTCOMPUTER", "FALSE"},
        {"RUNAPP", "TRUE"},
        {"WIZARD", "NEXT"},
        {"VERSION", product.version},
        {"SILENT", BoolToText(setup.silent)},
        {"LOGGED", setup.logFile},
        {"CMDLINE", setup.commandLine},
        {"REBOOTNOW", "OK"},
        {"SFXPATH", FolderOf(setup.selfExtractor)},
        {"SFXFILE", FileNameOf(setup.selfExtractor)},
        {"GPOPATH", FolderOf(setup.groupPolicyPath)},
        {"COMPLETE", "TRUE"},
        {"NEWLINE", "\r\n"},
        {"MINIMUM", "FALSE"},
        {"PERSONALIZED", "FALSE"},
        {"MODIFY", "TRUE"},
        {"REPAIR", "FALSE"},
        {"REMOVE", "FALSE"},
        {"ADVERTISE", "FALSE"},
        {"ROOTDIR", setup.ProgramFolder()},
        {"TITLE", product.title},
        {"COMPANY", product.company},
        {"TEMPDIR", setup.temporaryFolder},
        {"SUPPORTDIR", setup.supportFolder},
        {"MSIFILE", setup.package},
        {"LANGUAGE", ""},
    };
    for (const auto& [name, value] : values) engine.variables.SetVariable(name, value, "Initialization");
    SetClock(engine);
}

void SetClock(Engine& engine) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    const LCID locale = GetUserDefaultLCID();
    engine.variables.SetVariable("DATE", FormatDate(locale, now), "Initialization");
    engine.variables.SetVariable("TIME", FormatTimeOfDay(locale, now), "Initialization");
}

void SetCachePlaces(Engine& engine) {
    std::string folder = engine.CacheFolder();
    std::string program = folder + FileNameOf(engine.setup.program);
    if (engine.variables.IsTrue("MAINTENANCE")) {
        if (const Uninstall installed = engine.GetUninstall(); !installed.program.empty()) {
            program = installed.program;
            folder = installed.folder;
        }
    }
    engine.variables.SetVariable("UNINSTALLLINK", program, "Initialization");
    engine.variables.SetVariable("ENGINECACHE", folder, "Initialization");
}

// --- Languages ---

static Texts Languages(const Engine& engine) {
    constexpr std::string_view start = "translations.";
    Texts languages;
    for (const std::string& file :
         FindAllFiles(engine.setup.supportFolder + "translations.*", false, false)) {
        const std::string language = FileNameOf(file).substr(start.size());
        const bool isOther = EqualNoCase(language, "Map") || EqualNoCase(language, "Original") ||
                             FindText(language, "shared", true) != std::string::npos;
        if (!isOther) languages.push_back(language);
    }
    return languages;
}

static bool Offers(const Texts& languages, const std::string& language) {
    return std::any_of(languages.begin(), languages.end(),
                       [&](const std::string& each) { return EqualNoCase(each, language); });
}

bool ChooseLanguage(Engine& engine) {
    const auto choose = [&](const std::string& language) {
        engine.variables.SetVariable("LANGUAGE", language, "Initialization");
    };
    const bool isTranslated = FileExists(engine.setup.supportFolder + engine.product.title + ".mtx");
    const Texts languages = isTranslated ? Languages(engine) : Texts();
    const bool isNew = !engine.variables.IsTrue("MAINTENANCE") && !engine.IsPatch();
    if (!languages.empty() && isNew) {
        const std::string own = LCIDToLanguageName(GetDefaultLangID(true, true));
        const std::string& fallback = engine.product.defaultLanguage;
        if (engine.product.asksLanguage) {
            const auto answer =
                engine.wizard().AskLanguage(languages, Offers(languages, own) ? own : fallback);
            if (!answer) return false;
            choose(*answer);
        } else if (Offers(languages, fallback)) {
            choose(fallback);
        }
    }
    const Texts earlier = ReadLines(engine.FindCacheFile(".lan")).value_or(Texts());
    if (!earlier.empty()) choose(earlier.front());
    return true;
}

void LoadTranslations(Engine& engine) {
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    engine.translations.Load(engine.setup.supportFolder, language);
    const std::string messages = engine.setup.supportFolder + "shared.translations." + language;
    if (IsPlainName(language) && FileExists(messages)) engine.messages.LoadLanguageFile(messages);
}

}  // namespace installer
