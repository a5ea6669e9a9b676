// The imprinter's counter begins anew behind certain sheets. Patch codes are found in the pages, when they have passed all
// stages: the next sheet waits for that.
#include "drivers/wendrel/osprey/driver.h"
#include "kit/scan/page_filter.h"

namespace {

struct SheetEnd {  // told between two sheets
    int sheets;    // that there were
};

class WatchCodes final : public PageFilter {
  public:
    explicit WatchCodes(FoundCodes& found) : found_(found) {}

  private:
    void OnTag(SDKMsgPtr message) override {
        if (const auto* const number = As<SDKMsgTagLongC>(*message)) {
            const LONG value = number->value;
            const bool isPatch = number->tag == tag::BarcodeType && Patch2 <= value && value <= PatchT;
            if (isPatch && found_.patch == 0)
                found_.patch = value;  // on a back that lies upside down, T is 3
        }
        if (const auto* const end = NoteIn<SheetEnd>(*message)) {
            found_.sheet = end->sheets;
            return;
        }
        PageFilter::OnTag(std::move(message));
    }

    FoundCodes& found_;
};

}  // namespace

std::unique_ptr<PageStage> OspreyDriverC::MakeCodeWatch() {
    return std::make_unique<WatchCodes>(found_);
}

int OspreyDriverC::AwaitPatchCode() {
    const int end = found_.sheet + 1;
    PutNote(SheetEnd{end});
    while (found_.sheet != end) Scan().Pause(10);
    return found_.patch.exchange(0);
}

// No stage sees its code.
void OspreyDriverC::LeaveSheetOut(int code) {
    if (code == ScanBothSides) found_.patch = Patch2;
    if (code == ScanWithoutHalftone) found_.patch = Patch3;
    if (code == SeparateJobs) found_.patch = PatchT;
    ReadSheetAway();
}

void OspreyDriverC::ResetCounterIfDue() {
    const int when = plan_.resetsCounter;
    if (when == 0 || sheet_ == 0) return;
    const int separator = std::exchange(separator_, 0);
    const int found = when < Separator ? AwaitPatchCode() : separator;
    if (found != when && !(when == AnyPatch && found != 0)) return;

    constexpr TagLong mostSheets = 9999999;
    SDKTagBaseC& document = GetTagByName("ImprinterDocStart");
    document.SetLong(0, document.GetLong() % mostSheets + 1);
    PutTag(document.GetId(), static_cast<LONG>(document.GetLong()));
    PutTag(tag::NextNumber, 1);
    Numbers().Use(1);
    DevStopFeeding();
    imprint_ = {1, 1};
    if (run_.sheetsLeft != allSheets) run_.sheetsOwed += run_.sheetsLeft;
    run_.sheetsLeft = 0;  // so that windows and imprint are sent again
}
