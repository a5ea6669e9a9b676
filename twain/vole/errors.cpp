// What went wrong, in the user's words. The texts lie in ostrel32.ini, a section for each language.
#include <algorithm>
#include <span>

#include "platform/scsi/closed_files.h"
#include "platform/system/fill_in.h"
#include "platform/window/dialog.h"
#include "twain/texts.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

constexpr char noText[] = "Error";
constexpr char stillPrinting[] = "There are print jobs in processing, please wait till all print jobs done.";

// A row for an error with words of its own. The keys are the lines of one message, in this order,
// and each is looked up with the same fallback.
struct Message {
    int error;
    TW_UINT16 code;
    std::initializer_list<const char*> keys;
    const char* fallback = noText;
};
// An empty list of keys, as for Cancelled, means a code without any message.
const Message messages[] = {
    {NoPaper, TWCC_OPERATIONERROR, {"IDS_NOPAPER", "IDS_NOPAPER1"}},
    {NoMemory, TWCC_LOWMEMORY, {"IDS_LOWMEMORY"}},
    {TWCC_LOWMEMORY, TWCC_LOWMEMORY, {"IDS_LOWMEMORY"}},
    {DiskFull, TWCC_OPERATIONERROR, {"IDS_NODISK", "IDS_NODISK1"}},
    {CantWrite,
     TWCC_FILEWRITEERROR,
     {"IDS_WRITEERROR", "IDS_WRITEERROR1", "IDS_WRITEERROR2", "IDS_WRITEERROR3", "IDS_WRITEERROR4"}},
    {Cancelled, TWCC_OPERATIONERROR, {}},
    {TooSmall, TWCC_OPERATIONERROR, {"IDS_BADSIZE"}},
    {-711, TWCC_OPERATIONERROR, {"IDS_BADWIDTH"}},
    {-714,
     TWCC_OPERATIONERROR,
     {"IDS_BROWSER"},
     "Please install an Internet browser to view the online help"},
    {Printing, TWCC_OPERATIONERROR, {"IDS_PRINTWORKING"}, stillPrinting},
};

void Show(HWND owner, const std::string& text) {
    // While there are no choices yet, the indicators aren't asked about and the message is shown.
    if (text.empty() || (!source.choices.empty() && WholeOf(CAP_INDICATORS) == 0)) return;
    if (owner) EnableWindow(owner, FALSE);
    Warn(text, SourceText("IDS_MESSAGE", "Message"), owner);
    if (owner) EnableWindow(owner, TRUE);
}

int EngineStatus() {
    // Stays 0 unless the module writes a status, and 0 counts as nothing to report.
    LONG status = 0;
    BYTE unused[3] = {};
    CallModule("GetScannerStatusEx", unused, unused + 1, unused + 2, &status);
    return status;
}

// The engine knows what it was, when there is one.
TW_UINT16 ReportEngineError(HWND owner, int error) {
    constexpr int noModule = 1, jam = 103, warmingUp[] = {155, engine::ScannerIsWarmingUp, 2009};
    // Without modules there is none to ask, so the status is set to 1 and goes the same way as the
    // others.
    const int status = error == ModulesMissing ? noModule : EngineStatus();
    if (status == 0) return TWCC_OPERATIONERROR;
    // The same status under another error goes on to the branches below.
    if (error == ScannerMissing && std::ranges::find(warmingUp, status) != std::end(warmingUp)) {
        Show(owner, SourceText("IDS_WARMUP", "Scanner lamp does not warm up yet.") + "\n" +
                        SourceText("IDS_WARMUP1", "Please wait 30 seconds and try again."));
    } else if (const std::string command = CommandThatOpensScanner(); !command.empty()) {
        Show(owner,
             SourceText("IDS_CLOSED", "You are not allowed to use this scanner. This command allows it:") +
                 "\n" + command);
    } else {
        // Status 103 looks for Err103, then for Err, then takes the words built in here.
        Show(owner, "\n\n" + FillIn("%s %d", {SourceText("IDS_ERRORCODE", "Error Code :"), status}) + "\n\n" +
                        SourceText("Err" + std::to_string(status), SourceText("Err", "Unknow error.")));
    }
    // The code depends on the status alone, whichever message was shown.
    return status == jam ? TWCC_PAPERJAM : TWCC_OPERATIONERROR;
}

}  // namespace

bool IsScannerTaken() {
    const int status = EngineStatus();
    return status == 150 || status == 162;  // engines differ
}

std::string ApplicationName() {
    // The name may fill its array without a closing zero, so the search stops at the end, too.
    const auto& name = source.application.ProductName;
    return {name, std::find(std::begin(name), std::end(name), '\0')};
}

std::string SourceText(const std::string& key, const std::string& fallback) {
    return ReadText(PrivateFile(), LanguageOf(PrivateFile()), key, fallback);
}

void Warn(const std::string& text, const std::string& caption, HWND owner) {
    // Unlike Show, this appears even when the application has switched indicators off.
    MessageBox(owner, text.c_str(), caption.c_str(),
               MB_OK | MB_SYSTEMMODAL | MB_SETFOREGROUND | MB_ICONWARNING);
}

TW_UINT16 ReportError(int error) {
    return ReportError(source.window, ApplicationName(), error);
}

TW_UINT16 ReportError(HWND owner, const std::string& application, int error) {
    // Answered before the table is searched: for these no box waits for a click, and the caller
    // gets TWCC_SUCCESS.
    if (error == TWCC_NODS || application == "TWAIN DS Test System" ||
        application == "Scanner Validation Tool")
        return TWCC_SUCCESS;
    const auto* const message = std::ranges::find(messages, error, &Message::error);
    if (message == std::end(messages)) return ReportEngineError(owner, error);
    std::span keys(message->keys.begin(), message->keys.size());
    if (error == NoPaper && !HasGlass(source.ability)) keys = keys.first(1);  // the rest advises to use it
    // Without keys the text must stay empty, as that is how Show is told to keep silent; the two
    // line breaks alone would open a box.
    std::string text = keys.empty() ? "" : "\n\n";
    for (const char* key : keys) {
        // Compares addresses, not letters: the first key is the one that gets no line break before
        // it.
        if (key != keys.front()) text += "\n";
        text += SourceText(key, message->fallback);
    }
    Show(owner, text);
    return message->code;
}

}  // namespace twain
