// The exports. ExtOpt does everything; the others are for hosts that call one function for each task.
#include "options/ferret/provider.h"
#include "platform/system/module.h"

namespace {

VelmorProvider& Provider() {
    static VelmorProvider provider;
    return provider;
}

LONG InitOptDll(void* scanner, void* data, void* host) {
    return Provider().Begin(static_cast<const VelmorScanner*>(scanner), static_cast<const VelmorData*>(data),
                            static_cast<const VelmorHost*>(host));
}
LONG ExtOpt(LONG selector, const ExtOptRequest* request) {
    return Provider().Handle(selector, request);
}

LONG QueryDialog() {
    return Provider().QuerySupport();
}
LONG ShowDialog(HWND window, LONG language, LONG displaySize) {
    Provider().SetLanguage(language);
    Provider().SetDisplaySize(displaySize);
    Provider().SetParentWindow(window);
    return Provider().DialogShow();
}
LONG ReadProfile(const char* file, const char* section) {
    return Provider().ReadProfile(file, section);
}
LONG WriteProfile(const char* file, const char* section) {
    return Provider().WriteProfile(file, section);
}
LONG SetParams() {
    return Provider().SetParams();
}
LONG MfcAddPage(void*, void*, LONG language, LONG displaySize) {
    return Provider().MfcAddPages({.language = language, .displaySize = displaySize});
}
LONG W32AddPage(AddOptionPage* addPage, INT_PTR context, LONG language, LONG displaySize) {
    Provider().SetLanguage(language);
    Provider().SetDisplaySize(displaySize);
    return Provider().W32AddPages(addPage, context);
}
LONG ReadParam(OptionBlock* block) {
    return Provider().ReadParams(reinterpret_cast<INT_PTR>(block));
}
LONG WriteParam(OptionBlock* block) {
    return Provider().WriteParams(reinterpret_cast<INT_PTR>(block));
}
LONG ReadRegistry(const char* place) {
    return Provider().ReadRegistry(place);
}
LONG WriteRegistry(const char* place) {
    return Provider().WriteRegistry(place);
}
LONG ReadDialog(OptionBlock* block) {
    return Provider().ReadDialog(reinterpret_cast<INT_PTR>(block));
}
LONG WriteDialog(OptionBlock* block) {
    return Provider().WriteDialog(reinterpret_cast<INT_PTR>(block));
}
LONG DiagStat(INT_PTR context, LONG level, decltype(OptionReport::line) line) {
    return Provider().DiagStat({context, level, line});
}
LONG PrescanConfig(LONG mode, LONG language) {
    return Provider().PrescanConfig(mode, language);
}
LONG CleanRoller(LONG mode, LONG language) {
    return Provider().CleanRoller(mode, language);
}
LONG WhiteCalibr(LONG mode, LONG language) {
    return Provider().WhiteCalibr(mode, language);
}

}  // namespace

const ModuleExport moduleExports[] = {
    {"InitOptDll", 1, ExportedFunction(&InitOptDll)},
    {"ExtOpt", 2, ExportedFunction(&ExtOpt)},
    {"kvt_ext_querydialog", 9, ExportedFunction(&QueryDialog)},
    {"kvt_ext_showdialog", 10, ExportedFunction(&ShowDialog)},
    {"kvt_ext_readprofile", 11, ExportedFunction(&ReadProfile)},
    {"kvt_ext_writeprofile", 12, ExportedFunction(&WriteProfile)},
    {"kvt_ext_setparams", 13, ExportedFunction(&SetParams)},
    {"kvt_ext_mfc_addpage", 14, ExportedFunction(&MfcAddPage)},
    {"kvt_ext_w32_addpage", 15, ExportedFunction(&W32AddPage)},
    {"kvt_ext_readparam", 16, ExportedFunction(&ReadParam)},
    {"kvt_ext_writeparam", 17, ExportedFunction(&WriteParam)},
    {"kvt_ext_writeregistry", 18, ExportedFunction(&WriteRegistry)},
    {"kvt_ext_readregistry", 19, ExportedFunction(&ReadRegistry)},
    {"kvt_ext_readdialog", 20, ExportedFunction(&ReadDialog)},
    {"kvt_ext_writedialog", 21, ExportedFunction(&WriteDialog)},
    {"kvt_ext_diagstat", 22, ExportedFunction(&DiagStat)},
    {"kvt_ext_prescanconfig", 23, ExportedFunction(&PrescanConfig)},
    {"kvt_ext_cleanroller", 25, ExportedFunction(&CleanRoller)},
    {"kvt_ext_whitecalibr", 26, ExportedFunction(&WhiteCalibr)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
