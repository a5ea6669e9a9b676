/*
 * Turns a request of the host into one call on an OptionProvider and tells the log about it. A
 * table has a row for each function code: its name, a function that words the log line, and one
 * that takes what the method needs out of the request. Handle checks the request, finds its row,
 * writes the line, makes the call and writes the result. Nothing is kept here between requests;
 * what lasts, such as the parent window, lies in the provider. Where a library doesn't override a
 * request's method, the host gets notOffered as the result.
 */
#include "options/shared/ext_opt.h"

#include <algorithm>

#include "platform/system/memory.h"
#include "platform/system/time.h"

namespace {

using Request = const ExtOptRequest&;

// A std::string can't be made from a null pointer, so null is shown as an empty text.
std::string Shown(const char* text) {
    return text ? text : "";
}
// Eight hexadecimal digits with leading zeros: 0x1A2B is shown as 00001A2B.
std::string Shown(INT_PTR address) {
    return FillIn("%08X", {address});
}

// Here the request's argument is an address. The result points to the report where it lies, and is
// null when its bytes can't be read, so callers need a substitute.
const OptionReport* ReportOf(Request request) {
    const auto* report = reinterpret_cast<const OptionReport*>(request.argument);
    return IsBadReadPtr(report, sizeof(*report)) ? nullptr : report;
}

std::string TellAddPages(const char* name, Request request) {
    return FillIn("%s %s, %s, %ld, %ld", {name, Shown(reinterpret_cast<INT_PTR>(request.addPage)),
                                          Shown(request.argument), request.language, request.displaySize});
}
// The language is told for DPE_FUNC_SET_MEASURE_CB, too, though its method gets only the argument.
std::string TellMode(const char* name, Request request) {
    return FillIn("%s mode=%ld lang=%ld", {name, request.argument, request.language});
}
std::string TellProfile(const char* name, Request request) {
    return FillIn("%s \"%s\", \"%s\"", {name, Shown(request.profile), Shown(request.section)});
}
std::string TellPlace(const char* name, Request request) {
    return FillIn("%s \"%s\"", {name, Shown(request.section)});
}
std::string TellBlock(const char* name, Request request) {
    return FillIn("%s %s", {name, Shown(request.argument)});
}
std::string TellName(const char* name, Request) {
    return name;
}

// Has to run before DialogShow and W32AddPages, which aren't given language, display size or
// parent themselves. MfcAddPages gets the whole request instead.
void SetLook(OptionProvider& provider, Request request) {
    provider.SetLanguage(request.language);
    provider.SetDisplaySize(request.displaySize);
    provider.SetParentWindow(request.parent);
}

struct Function {
    LONG code;
    const char* name;
    std::string (*tell)(const char* name, Request);
    LONG (*perform)(OptionProvider&, Request);
    DWORD kind = 0;  // of its lines in the log; 0: always written
};

// Rows are found by code, so their order doesn't matter. A new function needs a row here as well
// as a virtual method; without the row Handle takes it for unknown. The lambdas can't capture
// anything, or they wouldn't convert to plain function pointers.
const Function functions[] = {
    {DPE_FUNC_QUERYSUPPORT, "DPE_FUNC_QUERYSUPPORT", TellName,
     [](OptionProvider& provider, Request) { return provider.QuerySupport(); }},
    {DPE_FUNC_DIALOGSHOW, "DPE_FUNC_DIALOGSHOW",
     [](const char* name, Request request) {
         return FillIn("%s %ld, %ld, %ld", {name, request.parent, request.language, request.displaySize});
     },
     [](OptionProvider& provider, Request request) {
         SetLook(provider, request);
         return provider.DialogShow();
     }},
    {DPE_FUNC_READPROFILE, "DPE_FUNC_READPROFILE", TellProfile,
     [](OptionProvider& provider, Request request) {
         return provider.ReadProfile(request.profile, request.section);
     }},
    {DPE_FUNC_WRITEPROFILE, "DPE_FUNC_WRITEPROFILE", TellProfile,
     [](OptionProvider& provider, Request request) {
         return provider.WriteProfile(request.profile, request.section);
     }},
    {DPE_FUNC_SETPARAMS, "DPE_FUNC_SETPARAMS", TellName,
     [](OptionProvider& provider, Request) { return provider.SetParams(); }},
    {DPE_FUNC_MFC_ADDPAGES, "DPE_FUNC_MFC_ADDPAGES", TellAddPages,
     [](OptionProvider& provider, Request request) { return provider.MfcAddPages(request); }},
    {DPE_FUNC_W32_ADDPAGES, "DPE_FUNC_W32_ADDPAGES", TellAddPages,
     [](OptionProvider& provider, Request request) {
         SetLook(provider, request);
         return provider.W32AddPages(request.addPage, request.argument);
     }},
    {DPE_FUNC_READ_PARAMS, "DPE_FUNC_READ_PARAMS", TellBlock,
     [](OptionProvider& provider, Request request) { return provider.ReadParams(request.argument); }},
    {DPE_FUNC_WRITE_PARAMS, "DPE_FUNC_WRITE_PARAMS", TellBlock,
     [](OptionProvider& provider, Request request) { return provider.WriteParams(request.argument); }},
    {DPE_FUNC_READ_REGISTRY, "DPE_FUNC_READ_REGISTRY", TellPlace,
     [](OptionProvider& provider, Request request) { return provider.ReadRegistry(request.section); }},
    {DPE_FUNC_WRITE_REGISTRY, "DPE_FUNC_WRITE_REGISTRY", TellPlace,
     [](OptionProvider& provider, Request request) { return provider.WriteRegistry(request.section); }},
    {DPE_FUNC_READ_DIALOG, "DPE_FUNC_READ_DIALOG", TellBlock,
     [](OptionProvider& provider, Request request) { return provider.ReadDialog(request.argument); }},
    {DPE_FUNC_WRITE_DIALOG, "DPE_FUNC_WRITE_DIALOG", TellBlock,
     [](OptionProvider& provider, Request request) { return provider.WriteDialog(request.argument); }},
    {DPE_FUNC_DIAG_STAT, "DPE_FUNC_DIAG_STAT",
     [](const char* name, Request request) {
         // An unreadable report is replaced by an empty one, so that the line is written all the
         // same.
         const OptionReport report = ReportOf(request) ? *ReportOf(request) : OptionReport{};
         return FillIn("%s %s %ld %s", {name, Shown(report.context), report.level,
                                        Shown(reinterpret_cast<INT_PTR>(report.line))});
     },
     [](OptionProvider& provider, Request request) {
         // DiagStat is called even when the report can't be read, then with an empty one.
         return provider.DiagStat(ReportOf(request) ? *ReportOf(request) : OptionReport{});
     }},
    {DPE_FUNC_PRESCAN_CONFIG, "DPE_FUNC_PRESCAN_CONFIG",
     [](const char* name, Request request) {
         return FillIn("%s %s %ld", {name, Shown(request.argument), request.language});
     },
     [](OptionProvider& provider, Request request) {
         return provider.PrescanConfig(request.argument, request.language);
     }},
    {DPE_FUNC_SET_MEASURE_CB, "DPE_FUNC_SET_MEASURE_CB", TellMode,
     [](OptionProvider& provider, Request request) { return provider.SetMeasureCb(request.argument); }, 2},
    {DPE_FUNC_CLEAN_ROLLER, "DPE_FUNC_CLEAN_ROLLER", TellMode,
     [](OptionProvider& provider, Request request) {
         return provider.CleanRoller(request.argument, request.language);
     },
     2},
    {DPE_FUNC_WHITE_CALIBR, "DPE_FUNC_WHITE_CALIBR", TellMode,
     [](OptionProvider& provider, Request request) {
         return provider.WhiteCalibr(request.argument, request.language);
     },
     2},
    {DPE_FUNC_CHK_COLVECTOR, "DPE_FUNC_CHK_COLVECTOR", TellName,
     [](OptionProvider& provider, Request request) { return provider.ChkColVector(request.argument); }, 2},
    {DPE_FUNC_W32_PAGESREMOVED, "DPE_FUNC_W32_PAGESREMOVED", TellName,
     [](OptionProvider& provider, Request) { return provider.W32PagesRemoved(); }},
};

}  // namespace

LONG OptionProvider::Handle(LONG selector, const ExtOptRequest* request) {
    if (selector != SCN_EXT_OPTIONS || !request) {
        log_.Write("ExtOpt called with %ld (NOT SCN_EXT_OPTIONS)", {selector});
        return notOffered;
    }
    // The pointer is tested before the size is read through it. The size must match exactly; a
    // request of another size is turned down without a line in the log.
    if (IsBadReadPtr(request, sizeof(*request)) || request->size != sizeof(*request)) return notOffered;
    const auto* function = std::ranges::find(functions, request->function, &Function::code);
    // A function can have a row and still count as unknown: habits_.unknown lists those that this
    // library doesn't have.
    if (function == std::end(functions) || std::ranges::count(habits_.unknown, request->function)) {
        log_.Write(habits_.unknownFunction, {request->function});
        return notOffered;
    }

    // The line goes in as an argument and not as the format, so a percent sign in one of the
    // host's paths does no harm.
    const auto tell = [&](const std::string& line) {
        function->kind ? log_.Write(function->kind, "%s", {line}) : log_.Write("%s", {line});
    };
    // Taken before the first line is written, so the time includes that. The unsigned difference
    // stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 it is 32 ms.
    const DWORD start = GetTickCount();
    // Written before the call, so the log names the request even if the call doesn't return.
    tell(function->tell(function->name, *request));
    const LONG result = function->perform(*this, *request);
    // Reports get the first line only.
    if (request->function == DPE_FUNC_DIAG_STAT) return result;
    const bool isOfPages = request->function == DPE_FUNC_W32_PAGESREMOVED;
    // DPE_FUNC_W32_PAGESREMOVED is asked for first because it has wordings of its own although its
    // kind is 0. Otherwise the kind decides between two blanks and one in front of "returns".
    const char* const line = isOfPages && habits_.tellsTime ? "%s  %ld"
                             : isOfPages                    ? "%s  returns %ld "
                             : function->kind               ? "%s  returns %ld"
                                                            : "%s returns %ld";
    tell(FillIn(line, {function->name, result}) +
         (habits_.tellsTime ? FillIn(" <%4ld>", {GetTickCount() - start}) : ""));
    return result;
}
