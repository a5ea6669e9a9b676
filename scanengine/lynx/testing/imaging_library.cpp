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

ExportTable ModuleExports() {
    return {
        {"End", End, 4},
        {"Begin", Begin, 5},
        {"Save", Save, 11},
    };
}
