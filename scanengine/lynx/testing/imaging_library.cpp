// A stand-in for the library that compresses raw pages: it notes the page that it was given.
#include <cstring>

#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"

static int Begin(char* file) {
    std::strcpy(file, "C:\\made.tif");
    return WriteWholeFile(file, "half a page") ? 7 : -1;
}
static int Save(int file, const char* page, int format) {
    WriteIniValues("Page", {{"File", page}, {"Order", std::to_string(file) + ", " + std::to_string(format)}},
                   "imaging.ini");
    return 1;
}
static int End(int) {
    return 0;
}

const ModuleExport moduleExports[] = {
    {"End", 4, ExportedFunction(&End)},
    {"Begin", 5, ExportedFunction(&Begin)},
    {"Save", 11, ExportedFunction(&Save)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
