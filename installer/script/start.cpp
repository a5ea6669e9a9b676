#include "installer/script/start.h"

#include <algorithm>
#include <set>

#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/machine.h"
#include "installer/script/texts.h"
#include "platform/system/environment.h"
#include "platform/system/locale.h"

namespace installer {

// --- The variables that every script finds ---

static std::string Program(const Engine& engine) {
    return engine.setup.program;
}
static std::string ProgramFolder(const Engine& engine) {
    return engine.setup.ProgramFolder();
}

// clang-format off
static constexpr PredefinedVariable predefined[] = {
    {"VEXOLOGO", "The title alone stands above the pages.", ""},
    {"SELECTED", "", "0"},
    {"WINDOWHANDLE", "", "0"},
    {"EXEFILE", "The running setup program.", nullptr, Program},
    {"EXEDIR", "Its folder.", nullptr, ProgramFolder},
    {"ROOTDIR", "", nullptr, ProgramFolder},
    {"PROGRESSTEXT", "Shown on the page that stays while the script goes on.", ""},
    {"PROGRESSMODE", "", ""},
    {"PROGRESS", "The same as a number up to 100.", "0"},
    {"ABORT", "The user has cancelled.", "FALSE"},
    {"LASTERROR", "Why the last statement that failed did so.", ""},
    {"LICENSE", "", "FALSE"},
    {"USERNAME", "Whose computer this is.", nullptr, [](const Engine&) { return GetOwner(); }},
    {"USERCOMPANY", "The same.", nullptr, [](const Engine&) { return GetRegisteredText("RegisteredOrganization"); }},
    {"COPYWEBLOCK", "A folder that gets copies of what is fetched.", ""},
    {"REBOOTCOMPUTER", "The changes need a restart.", "FALSE"},
    {"REBOOTNOW", "", "OK"},
    {"RUNAPP", "", "TRUE"},
    {"WIZARD", "", "NEXT"},
    {"SILENT", "Nobody is asked anything.", nullptr, [](const Engine& engine) { return std::string(BoolToText(engine.setup.silent)); }},
    {"LOGGED", "The file of \"/l=\".", nullptr, [](const Engine& engine) { return engine.setup.logFile; }},
    {"CMDLINE", "What the setup was started with.", nullptr, [](const Engine& engine) { return engine.setup.commandLine; }},
    {"SFXFILE", "The name of the file that the user has started.", nullptr, [](const Engine& engine) { return FileNameOf(engine.setup.selfExtractor); }},
    {"SFXPATH", "Its folder.", nullptr, [](const Engine& engine) { return FolderOf(engine.setup.selfExtractor); }},
    {"GPOPATH", "", nullptr, [](const Engine& engine) { return FolderOf(engine.setup.groupPolicyPath); }},
    {"NEWLINE", "A line break.", "\r\n"},
    {"COMPLETE", "", "TRUE"},
    {"MINIMUM", "", "FALSE"},
    {"PERSONALIZED", "", "FALSE"},
    {"MODIFY", "The user wants to choose anew what is installed.", "TRUE"},
    {"REPAIR", "The user wants to have put right what is installed.", "FALSE"},
    {"REMOVE", "The product is to be removed: the script hands it to \"Apply Changes\".", "FALSE"},
    {"ADVERTISE", "For the last value of \"Apply Changes\".", "FALSE"},
    {"TITLE", "Of the product.", nullptr, [](const Engine& engine) { return engine.product.title; }},
    {"COMPANY", "Of the product.", nullptr, [](const Engine& engine) { return engine.product.company; }},
    {"VERSION", "Of the product.", nullptr, [](const Engine& engine) { return engine.product.version; }},
    {"TEMPDIR", "For temporary files.", nullptr, [](const Engine& engine) { return engine.setup.temporaryFolder; }},
    {"SUPPORTDIR", "The folder with the \"Support Files\".", nullptr, [](const Engine& engine) { return engine.setup.supportFolder; }},
    {"MSIFILE", "", nullptr, [](const Engine& engine) { return engine.setup.package; }},
    {"LANGUAGE", "Of the texts, such as German.", ""},
    {"PRODUCTCODE", "Of the product."},
    {"REVISIONCODE", "Of this build of the product."},
    {"DATADIR", "The folder with the files of web media blocks."},
    {"NEEDSUPGRADE", "Another version is installed."},
    {"MAINTENANCE", "This version is installed already."},
    {"NEWINSTANCE", "\"Transform Instance\" would install the product once more."},
    {"TARGETDIR", "The folder of the product, with its last backslash."},
    {"STARTMENU", "The name of its folder in the menu."},
    {"ALLUSERS", "The product is for all users of this computer."},
    {"UNINSTALLLINK", "The kept setup that changes or removes the product, for a menu entry."},
    {"ENGINECACHE", "The folder of that setup."},
    {"DATE", "Today."},
    {"TIME", "Now."},
};
// clang-format on

std::span<const PredefinedVariable> PredefinedVariables() {
    return predefined;
}

static const PredefinedVariable* FindPredefined(std::string_view name) {
    const auto* const found = std::ranges::find(predefined, name, &PredefinedVariable::name);
    return found == std::end(predefined) ? nullptr : found;
}

static bool Mentions(const Script& script, const std::string& variable) {
    for (int line = 0; line < script.Size(); ++line) {
        for (int number = 1; number <= script.ParameterCount(line); ++number) {
            const std::string text = script.Parameter(line, number);
            if (VariableParameter(text).name == variable ||
                FindText(text, "$" + variable + "$", true) != text.npos)
                return true;
        }
    }
    return false;
}

Texts UnknownVariables(const Script& script, const Pairs& variables) {
    std::set<std::string> unknown;
    for (const auto& [name, value] : variables)
        if (!FindPredefined(name) && !Mentions(script, name)) unknown.insert(name);
    return {unknown.begin(), unknown.end()};
}

Texts WrongArguments(const Script& script, const Pairs& variables, Texts unknown) {
    if (Mentions(script, "CMDLINE")) unknown.clear();  // it looks for itself
    for (const auto& [name, value] : variables) {
        const PredefinedVariable* const known = FindPredefined(name);
        const std::string_view usual = known && known->text ? known->text : "";
        const bool isQuestion = usual == "TRUE" || usual == "FALSE" || name == "ALLUSERS";
        const bool isNo = value.empty() || value == "0" || EqualNoCase(value, "FALSE");
        const bool isUnderstood = isNo || (IsTrueText(value) && (name != "REMOVE" || Mentions(script, name)));
        if (isQuestion && !isUnderstood) unknown.push_back(name + "=" + value);
    }
    return unknown;
}

void SetPredefinedVariables(Engine& engine) {
    for (const auto& [name, does, text, find] : predefined) {
        if (text || find) engine.variables.SetVariable(name, find ? find(engine) : text, "Initialization");
    }
    SetClock(engine);
}

void SetClock(Engine& engine) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    const LCID locale = GetUserDefaultLCID();
    engine.variables.SetVariable("DATE", FormatDate(locale, now), "Initialization");
    engine.variables.SetVariable("TIME", FormatShortTime(locale, now), "Initialization");
}

void SetCachePlaces(Engine& engine) {
    std::string folder = KeptSetup(engine).Folder();
    std::string program = folder + FileNameOf(engine.setup.program);
    if (engine.variables.IsTrue("MAINTENANCE")) {
        if (const Uninstall installed = KeptSetup(engine).GetUninstall(); !installed.program.empty()) {
            program = installed.program;
            folder = installed.folder;
        }
    }
    engine.variables.SetVariable("UNINSTALLLINK", program, "Initialization");
    engine.variables.SetVariable("ENGINECACHE", folder, "Initialization");
}

// --- Languages ---

Texts Languages(const Engine& engine) {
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
    const std::string earlier = KeptSetup(engine).Language();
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
    const std::string own = language.empty() ? LCIDToLanguageName(GetDefaultLangID(true, true)) : language;
    const std::string messages = engine.setup.supportFolder + "shared.translations." + own;
    if (IsPlainName(own) && FileExists(messages)) {
        engine.messages.LoadLanguageFile(messages);
    } else if (EqualNoCase(language, "English")) {
        engine.messages = Messages();
    }
}

}  // namespace installer
