// An image processing from elsewhere that notes what it is told.
#include "platform/system/ini.h"
#include "platform/system/module.h"

static int Tell(int what) {
    const std::string before = ReadIniText("Filter driver", "Told", "", "qelip.ini");
    return WriteIniValues("Filter driver", {{"Told", before + std::to_string(what) + ';'}}, "qelip.ini");
}

ExportTable ModuleExports() {
    return {{"QelMain2", Tell}};
}
