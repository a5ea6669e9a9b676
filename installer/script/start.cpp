#include "installer/script/start.h"

#include <algorithm>
#include <set>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/texts.h"
#include "platform/system/environment.h"
#include "platform/system/locale.h"

namespace installer {

// --- The variables that every script finds ---

namespace {

struct Predefined {
    const char* name;
    const char* text = nullptr;
    std::string (*find)(const Engine&) = nullptr;  // neither: it has its value from elsewhere
};

constexpr Predefined predefined[] = {
    {"VEXOLOGO", ""},
    {"SELECTED", "0"},
    {"WINDOWHANDLE", "0"},
    {"EXEFILE", nullptr, [](const Engine& engine) { return engine.setup.program; }},
    {"EXEDIR", nullptr, [](const Engine& engine) { return engine.setup.ProgramFolder(); }},
    {"ROOTDIR", nullptr, [](const Engine& engine) { return engine.setup.ProgramFolder(); }},
    {"PROGRESSTEXT", ""},
    {"PROGRESSMODE", ""},
    {"PROGRESS", "0"},
    {"ABORT", "FALSE"},
    {"LASTERROR", ""},
    {"LICENSE", "FALSE"},
    {"USERNAME", nullptr, [](const Engine&) { return GetRegisteredText("RegisteredOwner"); }},
    {"USERCOMPANY", nullptr, [](const Engine&) { return GetRegisteredText("RegisteredOrganization"); }},
    {"COPYWEBLOCK", ""},
    {"REBOOTCOMPUTER", "FALSE"},
    {"REBOOTNOW", "OK"},
    {"RUNAPP", "TRUE"},
    {"WIZARD", "NEXT"},
    {"SILENT", nullptr, [](const Engine& engine) { return std::string(BoolToText(engine.setup.silent)); }},
    {"LOGGED", nullptr, [](const Engine& engine) { return engine.setup.logFile; }},
    {"CMDLINE", nullptr, [](const Engine& engine) { return engine.setup.commandLine; }},
    {"SFXPATH", nullptr, [](const Engine& engine) { return FolderOf(engine.setup.selfExtractor); }},
    {"SFXFILE", nullptr, [](const Engine& engine) { return FileNameOf(engine.setup.selfExtractor); }},
    {"GPOPATH", nullptr, [](const Engine& engine) { return FolderOf(engine.setup.groupPolicyPath); }},
    {"NEWLINE", "\r\n"},
    {"COMPLETE", "TRUE"},
    {"MINIMUM", "FALSE"},
    {"PERSONALIZED", "FALSE"},
    {"MODIFY", "TRUE"},
    {"REPAIR", "FALSE"},
    {"REMOVE", "FALSE"},
    {"ADVERTISE", "FALSE"},
    {"TITLE", nullptr, [](const Engine& engine) { return engine.product.title; }},
    {"COMPANY", nullptr, [](const Engine& engine) { return engine.product.company; }},
    {"VERSION", nullptr, [](const Engine& engine) { return engine.product.version; }},
    {"TEMPDIR", nullptr, [](const Engine& engine) { return engine.setup.temporaryFolder; }},
    {"SUPPORTDIR", nullptr, [](const Engine& engine) { return engine.setup.supportFolder; }},
    {"MSIFILE", nullptr, [](const Engine& engine) { return engine.setup.package; }},
    {"LANGUAGE", ""},
    {"PRODUCTCODE"},
    {"REVISIONCODE"},
    {"DATADIR"},
    {"NEEDSUPGRADE"},
    {"MAINTENANCE"},
    {"NEWINSTANCE"},
    {"TARGETDIR"},
    {"STARTMENU"},
    {"ALLUSERS"},
    {"UNINSTALLLINK"},
    {"ENGINECACHE"},
    {"DATE"},
    {"TIME"},
};

}  // namespace

Texts PredefinedNames() {
    Texts names;
    for (const Predefined& variable : predefined) names.emplace_back(variable.name);
    return names;
}

Texts UnknownVariables(const Script& script, const Pairs& variables) {
    const Texts predefinedNames = PredefinedNames();
    std::set<std::string> unknown;
    for (const auto& [name, value] : variables)
        if (std::ranges::find(predefinedNames, name) == predefinedNames.end()) unknown.insert(name);
    for (int line = 0; line < script.Size(); ++line) {
        for (int number = 1; number <= script.ParameterCount(line); ++number) {
            const std::string text = ToUpper(script.Parameter(line, number));
            std::erase_if(unknown, [&](const std::string& name) { return text.find(name) != text.npos; });
        }
    }
    return {unknown.begin(), unknown.end()};
}

void SetPredefinedVariables(Engine& engine) {
    for (const auto& [name, text, find] : predefined) {
        if (text || find) engine.variables.SetVariable(name, find ? find(engine) : text, "Initialization");
    }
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
        SetEnvironmentVariable("SCANNING_LANGUAGE",
                               LanguageNameToLCID(language).c_str());  // for the system's dialogs
    };
    const bool isTranslated = FileExists(engine.setup.supportFolder + engine.product.title + ".mtx");
    const Texts languages = isTranslated ? Languages(engine) : Texts();
    const bool isNew = !engine.variables.IsTrue("MAINTENANCE") && !engine.IsPatch();
    const std::string& fallback = engine.product.defaultLanguage;
    const std::string earlier = engine.ChosenLanguage();
    if (isNew && !languages.empty() && engine.product.asksLanguage) {
        std::string suggestion = fallback;
        const std::string own = LCIDToLanguageName(GetDefaultLangID(true, true));
        for (const std::string& better : {own, earlier}) {
            if (Offers(languages, better)) suggestion = better;
        }
        const auto answer = engine.wizard().AskLanguage(languages, suggestion);
        if (!answer) return false;
        choose(*answer);
    } else if (!earlier.empty()) {
        choose(earlier);
    } else if (isNew && Offers(languages, fallback)) {
        choose(fallback);
    }
    return true;
}

void LoadTranslations(Engine& engine) {
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    engine.translations.Load(engine.setup.supportFolder, language);
    const std::string messages = engine.setup.supportFolder + "shared.translations." + language;
    if (IsPlainName(language) && FileExists(messages)) {
        engine.messages.LoadLanguageFile(messages);
    } else if (EqualNoCase(language, "English")) {
        engine.messages = Messages();
    }
}

}  // namespace installer
