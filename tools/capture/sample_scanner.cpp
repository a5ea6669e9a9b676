// Sets up a computer for trying things out: the scan engine, and a simulated scanner with sample documents in
// it.
//
//     sample_scanner colour          or: black-and-white
//
// It belongs to a root folder of its own (SCANNING_ROOT), not to that of a real scanner.
#include <cstdio>
#include <string_view>

#include "platform/com/types.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"

namespace {

// The one place that says which scanner it is.
constexpr char driver[] = "KESTREL";
constexpr char model[] = "Ruvudaz TK-38";
constexpr char product[] = "TK-38";
constexpr char connection[] = "SCSI 2";

constexpr char documents[] = "letter, form, cheque, photo, skewed";

bool Install(const char* module) {
    const auto install = FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer");
    if (install && SUCCEEDED(install())) return true;
    std::fprintf(stderr, "\"%s\" can't be installed. Build it first.\n", module);
    return false;
}

void PlugIn() {
    const auto set = [](const char* key, const char* value) {
        WritePrivateProfileString(product, key, value, "scanners.ini");
    };
    set("Connection", connection);
    set("Profile", "kestrel");
    set("Product", product);
    set("Paper", documents);
    WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", driver);
    WritePrivateProfileString(driver, "Model", model, "setscan.ini");
    WritePrivateProfileString(driver, "Connection", connection, "setscan.ini");
}

void Choose(bool isColor) {
    const std::string section = std::string(driver) + "-" + model;
    const auto set = [&](const char* key, const char* value) {
        WritePrivateProfileString(section.c_str(), key, value, "setscan.ini");
    };
    set("SamplesPerPixel", isColor ? "3" : "1");
    set("BitsPerSample", isColor ? "8" : "1");
    set("PhotoMetric", isColor ? "2" : "0");
    set("PageSize", "Letter - 8.5 x 11 in");
}

}  // namespace

int main(int count, char** arguments) {
    const std::string_view kind = count == 2 ? arguments[1] : "";
    if (kind != "colour" && kind != "black-and-white") {
        std::fputs("Say \"sample_scanner colour\" or \"sample_scanner black-and-white\".\n", stderr);
        return 2;
    }
    if (!Install("lynx") || !Install("wkfiles")) return 1;
    PlugIn();
    Choose(kind == "colour");
    return 0;
}
