// The driver's own words, the runtime's, or those of the module that reported the error.
#include <cstring>

#include "kit/driver/errors.h"
#include "platform/scsi/closed_files.h"
#include "platform/scsi/sg_unit.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/system/meanwhile.h"
#include "platform/window/dialog.h"
#include "runtime/lw1.h"

void SDKDriverBaseC::GetErrorText(ResultWord code, char* text) const {
    constexpr std::size_t size = 128;
    const WORD module = IsBareError(code) ? 0 : ModuleOf(code);
    const int number = ErrorNumber(code);
    if (module != 0 && module != moduleId_) {
        if (Tell(message::GetErrorText, static_cast<DWORD>(code), reinterpret_cast<LPARAM>(text)) >= 0 &&
            *text)
            return;
    }
    std::string found = ModuleText(-number).value_or("");
    if (found.empty()) {
        char runtimeText[size] = "";
        if (LW1_GetErrorText(0, nullptr, MakeResult(number, 0), runtimeText, size) <= 0) return;
        found = runtimeText;
    }
    found = Localised(found);
    std::string help;  // half a command is none: rather the words before it are cut
    if (number == error::ScannerClosed) help = "\n" + CommandThatOpensScanner();
    if (number == error::BusClosed) help = "\n" + CommandThatSearchesBus();
    if (error::IsOfLink(number)) help = "\n" + HelpWithLink();
    SDKSafeStrCopy(text, found.c_str(), help.size() < size ? size - help.size() : size);
    const std::size_t length = std::strlen(text);
    SDKSafeStrCopy(text + length, help.c_str(), size - length);
}

std::string SDKFormatErrorText(const SDKDriverBaseC* driver, ResultWord code) {
    if (code >= 0) return {};
    const int number = ErrorNumber(code);
    static thread_local bool running = false;  // a driver's text may need another one
    if (running) return {};
    const Meanwhile guard(running, true);

    const ModuleRecord* module = driver && !IsBareError(code) ? driver->block : nullptr;
    const auto textOf = [&](ResultWord code) {
        char text[256] = "";
        return LW1_GetErrorText(0, module, code, text, sizeof(text)) > 0 ? std::string(text) : std::string();
    };
    constexpr int moduleName = -128;
    std::string text = textOf(module ? code : number);
    if (module) {
        if (const std::string name = textOf(MakeResult(moduleName, ModuleOf(code))); !name.empty())
            text += " [" + name + "]";
    }
    return text + " (" + std::to_string(number) + ")";
}

int SDKShowError(const SDKDriverBaseC* driver, ResultWord code) {
    if (code >= 0) return 0;
    if (driver) code = driver->ToResult(code);  // its own text counts
    const SDKContextGuardC context;
    const std::string text = SDKFormatErrorText(driver, code);
    const auto show = [&](HWND owner) {
        MessageBox(owner, text.c_str(), Localised("Vantrel Error").c_str(), MB_ICONINFORMATION);
    };
    if (!text.empty() && driver) {
        const auto others = driver->LetOthersIn();
        show(driver->dialogWindow);
    } else if (!text.empty()) {
        show(0);
    }
    return ErrorNumber(code);
}
