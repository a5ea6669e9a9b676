// What scripts ask about the machine, its system and its user.
#include "installer/script/machine.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/statements/versions.h"
#include "installer/statements/web_sites.h"
#include "platform/drawing/gdi.h"
#include "platform/system/environment.h"
#include "platform/system/files.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/security.h"
#include "platform/window/painting.h"

namespace installer {

// --- The system's version ---

namespace {

constexpr DWORD home = VER_PLATFORM_WIN32_WINDOWS;
constexpr DWORD professional = VER_PLATFORM_WIN32_NT;

OSVERSIONINFO SystemVersion() {
    constexpr DWORD lastFirstEdition = 67766445;
    OSVERSIONINFO version;
    GetVersionEx(&version);
    const bool isSecondEdition = version.dwPlatformId == home && version.dwMajorVersion == 4 &&
                                 version.dwMinorVersion == 10 && version.dwBuildNumber > lastFirstEdition;
    if (isSecondEdition) version.dwMinorVersion = 11;
    return version;
}

std::string SystemName() {
    struct Known {
        DWORD platform, major, minor;
        const char* name;
    };
    constexpr Known known[] = {
        {professional, 4, 0, "NT4"},  {professional, 5, 0, "2000"},  {professional, 5, 1, "XP"},
        {professional, 5, 2, "2003"}, {professional, 6, 0, "VISTA"}, {home, 4, 0, "95"},
        {home, 4, 10, "98"},          {home, 4, 11, "98SE"},         {home, 4, 90, "ME"},
    };
    const OSVERSIONINFO version = SystemVersion();
    for (const auto& [platform, major, minor, name] : known) {
        if (platform == version.dwPlatformId && major == version.dwMajorVersion &&
            minor == version.dwMinorVersion) {
            return name;
        }
    }
    return "UNKNOWN";
}

DWORD ServicePack() {
    const std::string text = SystemVersion().szCSDVersion;
    DWORD number = 10;
    while (number > 0 && text.find(std::to_string(number)) == text.npos) --number;
    return number;
}

// --- Questions that are answered with yes or no ---

using Wanted = std::array<DWORD, 4>;

bool HasMemory(const Wanted& megabytes) {
    MEMORYSTATUS memory;
    GlobalMemoryStatus(&memory);
    return memory.dwTotalPhys >> 20 >= megabytes[0];
}

bool HasScreen(const Wanted& size) {
    const auto width = static_cast<DWORD>(GetSystemMetrics(SM_CXSCREEN));
    const auto height = static_cast<DWORD>(GetSystemMetrics(SM_CYSCREEN));
    return std::max(width, height) >= size[0] && std::min(width, height) >= size[1];
}

int ScreenCapability(int index) {
    const HDC screen = GetDC(0);
    if (!screen) return -1;
    const int value = GetDeviceCaps(screen, index);
    ReleaseDC(0, screen);
    return value;
}
bool HasColourBits(const Wanted& bits) {
    return ScreenCapability(BITSPIXEL) >= static_cast<int>(bits[0]);
}

bool IsPlatform(const Wanted& platform) {
    return SystemVersion().dwPlatformId == platform[0];
}
bool IsSystemAtLeast(const Wanted& version) {
    const OSVERSIONINFO system = SystemVersion();
    return std::pair(system.dwMajorVersion, system.dwMinorVersion) >= std::pair(version[0], version[1]);
}
bool HasServicePack(const Wanted& number) {
    return ServicePack() >= number[0];
}

bool IsAtLeast(const FileVersion& version, const Wanted& wanted) {
    return !std::lexicographical_compare(version.begin(), version.end(), wanted.begin(), wanted.end());
}
bool HasBrowserLibrary(const Wanted& version) {
    return IsAtLeast(FindFileVersion(SystemFolder() + "\\shdocvw.dll").value_or(FileVersion()), version);
}
bool HasBrowser(const Wanted& version) {
    return IsAtLeast(ParseVersion(GetIEVersion()), version);
}
bool HasOtherWebServer(const Wanted& version) {
    const auto read = [](const char* name) {
        return ReadRegistryNumber(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\INetStp", name);
    };
    const auto major = read("MajorVersion");
    return major && *major * 10 + read("MinorVersion").value_or(0) >= version[0] * 10 + version[1];
}

bool HasMetric(const Wanted& metric) {
    return GetSystemMetrics(static_cast<int>(metric[0])) != 0;
}

// What this machine's maker has written down about it; empty where nobody has.
std::string MakersText(const std::string& name) {
    const std::string text = ReadWholeFile("/sys/class/dmi/id/" + name).value_or("");
    return text.substr(0, text.find('\n'));
}
bool IsTablet(const Wanted&) {
    const std::string kind = MakersText("chassis_type");
    return kind == "30" || kind == "31" || kind == "32";  // also with a keyboard that folds away or comes off
}

enum VirtualMachine : DWORD { NoneOfBoth, VMware, VirtualPC };

bool RunsIn(const Wanted& machine) {
    const std::string maker = MakersText("sys_vendor");
    const bool isPC = maker == "Microsoft Corporation" && MakersText("product_name") == "Virtual Machine";
    return machine[0] == (maker.starts_with("VMware") ? VMware : isPC ? VirtualPC : NoneOfBoth);
}

struct Question {
    int number;
    bool (*isSo)(const Wanted&);
    Wanted wanted = {};
};

constexpr Question questions[] = {
    {0, [](const Wanted&) { return IsAdministrator(); }},
    {1, HasMemory, {30}},  // a little less than is sold
    {2, HasMemory, {62}},
    {3, HasMemory, {126}},
    {4, HasMemory, {254}},
    {5, HasMemory, {510}},
    {6, HasMemory, {1022}},
    {7, HasMemory, {2046}},
    {8, HasScreen, {800, 600}},
    {9, HasScreen, {1024, 768}},
    {10, HasScreen, {1280, 1024}},
    {11, HasScreen, {1600, 1200}},
    {12, HasScreen, {1920, 1440}},
    {13, HasColourBits, {8}},
    {14, HasColourBits, {16}},
    {15, HasColourBits, {24}},
    {16, HasColourBits, {32}},
    {17, IsPlatform, {home}},
    {18, IsPlatform, {professional}},
    {19, IsSystemAtLeast, {4, 0}},
    {20, IsSystemAtLeast, {4, 10}},
    {21, IsSystemAtLeast, {4, 11}},
    {22, IsSystemAtLeast, {4, 90}},
    {23, IsSystemAtLeast, {4, 0}},
    {24, IsSystemAtLeast, {5, 0}},
    {25, IsSystemAtLeast, {5, 1}},
    {26, IsSystemAtLeast, {5, 2}},
    {69, IsSystemAtLeast, {6, 0}},
    {27, HasServicePack, {1}},
    {28, HasServicePack, {2}},
    {29, HasServicePack, {3}},
    {30, HasServicePack, {4}},
    {31, HasServicePack, {5}},
    {32, HasServicePack, {6}},
    {37, HasBrowserLibrary, {6, 0, 2800, 1106}},
    {38, HasBrowserLibrary, {6, 0, 2600, 0}},
    {39, HasBrowserLibrary, {5, 5, 4807, 2300}},
    {40, HasBrowserLibrary, {5, 5, 4522, 1800}},
    {41, HasBrowserLibrary, {5, 5, 4134, 100}},
    {42, HasBrowserLibrary, {5, 0, 3502, 5400}},
    {43, HasBrowserLibrary, {5, 0, 3314, 2100}},
    {44, HasBrowserLibrary, {5, 0, 2919, 6307}},
    {45, HasBrowserLibrary, {5, 0, 2014, 213}},
    {46, HasBrowserLibrary, {4, 72, 3612, 1707}},
    {47, HasBrowserLibrary, {4, 72, 3110, 3}},
    {48, HasBrowserLibrary, {4, 72, 2106, 7}},
    {49, HasBrowserLibrary, {4, 71, 1712, 5}},
    {50, HasBrowserLibrary, {4, 70, 1300, 0}},
    {51, HasBrowserLibrary, {4, 70, 1215, 0}},
    {52, HasBrowserLibrary, {4, 70, 1155, 0}},
    {72, HasBrowser, {7, 0, 5730, 11}},
    {53, HasOtherWebServer, {6, 0}},
    {54, HasOtherWebServer, {5, 1}},
    {55, HasOtherWebServer, {5, 0}},
    {56, HasOtherWebServer, {4, 0}},
    {57, HasOtherWebServer, {3, 0}},
    {58, HasOtherWebServer, {2, 0}},
    {73, HasOtherWebServer, {7, 0}},
    {65, [](const Wanted&) { return GetProcessorArchitecture() != "X86"; }},  // a system with 64 bits
    {66, IsTablet},
    {67, HasMetric, {SM_MEDIACENTER}},
    {68, [](const Wanted&) { return IsServerOS(); }},
    {70, RunsIn, {VMware}},
    {71, RunsIn, {VirtualPC}},
    {74, RunsIn, {NoneOfBoth}},
};

// --- Questions that are answered with a text ---

template <auto Get>
std::string OwnName() {
    char name[256] = {};
    DWORD size = sizeof name;
    return Get(name, &size) ? name : "";
}

// That of the user's account: local accounts belong to the computer.
std::string DomainName() {
    return SystemVersion().dwPlatformId == home ? "" : OwnName<GetComputerName>();
}

std::string StrongestGroup() {
    constexpr std::pair<DWORD, const char*> groups[] = {{GROUP_ADMINISTRATORS, "ADMIN"},
                                                        {GROUP_POWER_USERS, "POWER"},
                                                        {GROUP_USERS, "USER"},
                                                        {GROUP_GUESTS, "GUEST"}};
    for (const auto& [group, name] : groups) {
        if (IsUserInGroup(group)) return name;
    }
    return "ERROR";
}

std::string LanguageName() {
    const LCID language = GetSystemDefaultLCID();
    const std::string known = LCIDToLanguageName(language);
    char name[80] = {};
    GetLocaleInfo(language, LOCALE_SENGLANGUAGE, name, sizeof name);
    return known.empty() ? name : known;  // those of setup's own files tell more countries apart
}

struct Fact {
    int number;
    std::string (*tell)();
};

constexpr Fact facts[] = {
    {33, [] { return std::to_string(GetDefaultLangID(false, false)); }},
    {34, LanguageName},
    {35, GetOwner},
    {36, [] { return GetRegisteredText("RegisteredOrganization"); }},
    {59, WebServersUser},
    {60, OwnName<GetUserName>},
    {61, OwnName<GetComputerName>},
    {62, DomainName},
    {63, StrongestGroup},
    {64, [] { return std::to_string(ScreenCapability(LOGPIXELSX)); }},
    {75, GetProcessorArchitecture},
};

std::string GetSystemSetting(std::int64_t number) {
    for (const Question& question : questions) {
        if (question.number == number) return BoolToText(question.isSo(question.wanted));
    }
    for (const Fact& fact : facts) {
        if (fact.number == number) return fact.tell();
    }
    throw StatementError("There is no system setting " + std::to_string(number) + ".");
}

}  // namespace

// --- The statements ---

static void GetSystemSettings(Call& call) {
    call.Store(1, GetSystemSetting(call.Number(2)));
}

static void GetSystemLevel(Call& call) {
    call.Store(1, call.IsTrue(2) ? SystemName() : std::to_string(ServicePack()));
}

static void GetEnvironment(Call& call) {
    const std::string name = call.Text(1);
    call.Store(2, name.empty() ? GetEnvironmentBlock() : ExpandEnvironment("%" + name + "%"));
}

const Statements& MachineStatements() {
    static const Statements rows{
        {.name = "Get System Settings",
         .does = "Numbers: 0 whether root runs the setup, 8 to 12 whether the screen is large enough, 34 the "
                 "system's language, 60 the user, 61 the computer; machine_statements.cpp has them all. 37 "
                 "to 58, 72 and 73 ask for programs of other systems and are FALSE.",
         .parameters = {result("ANSWER"), number("number")},
         .run = GetSystemSettings},
        {.name = "Get OS or SP Level",
         .does = "The system's name, which is always XP here, or the number of its service pack.",
         .parameters = {result("ANSWER"), yesNo("name")},
         .run = GetSystemLevel},
        {.name = "Get Environment",
         .does = "A variable of the environment; without a name, all of them.",
         .parameters = {text("name"), result("VALUE")},
         .run = GetEnvironment},
    };
    return rows;
}

}  // namespace installer
