// Sets up a computer for trying things out: the scan engine, and a simulated scanner with sample documents in
// it.
//
//     sample_scanner colour          or: black-and-white
//     sample_scanner FOLDER          scans the image files of a folder instead of paper
//
// It belongs to a root folder of its own (SCANNING_ROOT), not to that of a real scanner.
#include <cstdio>
#include <filesystem>
#include <string>

#include "platform/com/types.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"

namespace {

// The one place that says which scanner it is.
constexpr char driver[] = "KESTREL";
constexpr char model[] = "Ruvudaz TK-38";
constexpr char product[] = "TK-38";
constexpr char connection[] = "SCSI 2";

constexpr char documents[] = "letter, form, cheque, photo, skewed";

constexpr char imageDriver[] = "SPARROW";

bool Install(const char* module) {
    const auto install = FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer");
    if (install && SUCCEEDED(install())) return true;
    std::fprintf(stderr, "\"%s\" can't be installed. Build it first.\n", module);
    return false;
}

void Select(const char* driver) {
    WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", driver);
}

void PlugIn() {
    const auto set = [](const char* key, const char* value) {
        WritePrivateProfileString(product, key, value, "scanners.ini");
    };
    set("Connection", connection);
    set("Profile", "kestrel");
    set("Product", product);
    set("Paper", documents);
    Select(driver);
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

void ShowImages(const std::filesystem::path& folder) {
    Select(imageDriver);
    const auto set = [](const char* key, const std::string& value) {
        WritePrivateProfileString(imageDriver, key, value.c_str(), "setscan.ini");
    };
    set("Tag 1812", "1");  // with subfolders
    set("Tag 1813", "0");  // from a folder
    set("Tag 1814", SystemPath(absolute(folder).string()));
    set("Tag 1815", "1");  // black and white, grey and colour in one batch
}

}  // namespace

int main(int count, char** arguments) {
    const std::string kind = count == 2 ? arguments[1] : "";
    const bool isSample = kind == "colour" || kind == "black-and-white";
    if (!isSample && !std::filesystem::is_directory(kind)) {
        std::fputs(
            "Say \"sample_scanner colour\", \"sample_scanner black-and-white\" or name a folder with "
            "images.\n",
            stderr);
        return 2;
    }
    if (!Install("lynx") || !Install("wkfiles")) return 1;
    if (isSample) {
        PlugIn();
        Choose(kind == "colour");
    } else {
        ShowImages(kind);
    }
    return 0;
}
