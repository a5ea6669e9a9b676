// The exports. ExtOpt does everything; the others are for hosts that call one function for each task.
#include "options/ferret/provider.h"
#include "platform/system/module.h"

namespace {

// Built at the first call and kept until the module is unloaded, so all exports work on the same
// scanner, records and open pages.
VelmorProvider& Provider() {
    static VelmorProvider provider;
    return provider;
}

// The records come untyped; Begin answers whether they can be used.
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
// DialogShow takes no arguments: language, size and parent window have to be in the provider
// before it runs.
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
// The first two arguments are ignored. Language and size go along in a record here, where
// W32AddPage puts them into the provider first.
LONG MfcAddPage(void*, void*, LONG language, LONG displaySize) {
    return Provider().MfcAddPages({.language = language, .displaySize = displaySize});
}
LONG W32AddPage(AddOptionPage* addPage, INT_PTR context, LONG language, LONG displaySize) {
    Provider().SetLanguage(language);
    Provider().SetDisplaySize(displaySize);
    return Provider().W32AddPages(addPage, context);
}
// The block travels as a number, the form in which an ExtOptRequest carries its argument, so both
// ways in lead to the same kind of call.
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
// The braces fill an OptionReport in the order of its fields: context, level, line.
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

// The functions differ in their parameters, so a caller must look each up with its exact type. The
// numbers leave out 3 to 8 and 24, and the registry pair has writing before reading, 18 and 19,
// unlike the other pairs. Keep name, function and number together when a row changes.
ExportTable ModuleExports() {
    return {
        {"InitOptDll", InitOptDll, 1},
        {"ExtOpt", ExtOpt, 2},
        {"kvt_ext_querydialog", QueryDialog, 9},
        {"kvt_ext_showdialog", ShowDialog, 10},
        {"kvt_ext_readprofile", ReadProfile, 11},
        {"kvt_ext_writeprofile", WriteProfile, 12},
        {"kvt_ext_setparams", SetParams, 13},
        {"kvt_ext_mfc_addpage", MfcAddPage, 14},
        {"kvt_ext_w32_addpage", W32AddPage, 15},
        {"kvt_ext_readparam", ReadParam, 16},
        {"kvt_ext_writeparam", WriteParam, 17},
        {"kvt_ext_writeregistry", WriteRegistry, 18},
        {"kvt_ext_readregistry", ReadRegistry, 19},
        {"kvt_ext_readdialog", ReadDialog, 20},
        {"kvt_ext_writedialog", WriteDialog, 21},
        {"kvt_ext_diagstat", DiagStat, 22},
        {"kvt_ext_prescanconfig", PrescanConfig, 23},
        {"kvt_ext_cleanroller", CleanRoller, 25},
        {"kvt_ext_whitecalibr", WhiteCalibr, 26},
    };
}
