// Shading: makes the brightness of a Brisca KT-41 even, with a sheet of white paper.
//
//     shading.exe [-lang 1031] [-ignore_multiple]
//
// It runs once at a time, and not beside a driver that has the scanner, unless that driver has started it
// (-ignore_multiple).
#include <cstdlib>
#include <string_view>

#include "platform/system/errors.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "tools/shading/dialogs.h"
#include "tools/shading/texts.h"

namespace {

enum Name : UINT { Instance = 102, Scanner = 103 };  // in the string table

std::string ReadName(Name name) {
    char text[128];
    LoadString(GetModuleHandle(nullptr), name, text, sizeof(text));
    return text;
}

// False when another program has the name. The system lets go of it when the process ends.
bool Claim(const std::string& name) {
    const HANDLE mutex = CreateMutex(nullptr, FALSE, name.c_str());
    return mutex && GetLastError() != ERROR_ALREADY_EXISTS;
}

bool IsOption(std::string_view argument, std::string_view name) {
    if (argument.starts_with('-') || argument.starts_with('/')) argument.remove_prefix(1);
    return EqualNoCase(argument, name);
}

void TakeLanguageOfSettings() {
    char language[1024];
    GetPrivateProfileString("Options", "iLanguage", "", language, sizeof(language), "setscan.ini");
    if (const int number = std::atoi(language)) SetLanguage(static_cast<LANGID>(number));  // "XXXX": none
}

}  // namespace

int main(int count, char** arguments) {
    if (!Claim(ReadName(Instance))) return 0;
    const char* language = nullptr;
    bool hasScanner = false;  // its driver has lent it
    for (int i = 1; i < count; ++i) {
        if (IsOption(arguments[i], "lang") && i + 1 < count)
            language = arguments[++i];
        else if (IsOption(arguments[i], "ignore_multiple"))
            hasScanner = true;
    }
    if (!hasScanner && !Claim("QUORL_MUTEX_" + ReadName(Scanner))) return 0;
    if (language)
        SetLanguage(static_cast<LANGID>(std::atoi(language)));
    else
        TakeLanguageOfSettings();
    ShowAdjustmentDialog();
    return 0;
}
