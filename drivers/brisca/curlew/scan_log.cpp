// The steps of a scan in the driver's log, with the sizes that count for them, around the driver that takes them.
#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/trace.h"

using brisca::Log;

constexpr brisca::StepWords words[] = {
    {"NewDriver", "", " return"},
    {"StartDriver", "", " return"},
    {"SDKBaseClassC::StartDriver", " start", " finish"},
    {"m_pQuorlPanel->Prescan", " start", " finish"},
    {"", "", " finish"},
};
constinit const brisca::LogHabits curlewLog{.file = "WYVERN", .words = words};

std::unique_ptr<DevHooks> CurlewDriverC::MakeLoggedHooks() {
    class Steps final : public HooksAround {
      public:
        explicit Steps(CurlewDriverC& driver) : HooksAround(driver), driver_(driver) {}

      private:
        void DevStartBatch() override {
            Log("ScanBatchStart(1); SamplesPerPixel = %d, BitsPerSample = %d",
                {driver_.GetTagLong(tag::SamplesPerPixel), driver_.GetTagLong(tag::BitsPerSample)});
            driver_.LogSize("                ");
            LogSizeSearch();
            HooksAround::DevStartBatch();
        }
        void SendWindowTags() override {
            HooksAround::SendWindowTags();
            const Area area = driver_.GetScannedArea();
            const auto dots = [&](int units) {
                return units * driver_.GetResolution() / brisca::unitsPerInch;
            };
            Log("ScanForwardTags; TAG_IMAGEWIDTH = %d", {dots(area.width)});
            Log("ScanForwardTags; TAG_IMAGELENGTH = %d", {dots(area.length)});
        }
        void DevEndBatch() override {
            driver_.LogSize("ScanBatchFinish; ");
            HooksAround::DevEndBatch();
        }

        // Why a page's size is looked for, and on how much of the path.
        void LogSizeSearch() {
            const bool isChosen = driver_.GetTag(tag::PageSize).GetAscii() == "Auto-detection";
            Log(isChosen ? "DetectPageSize set TAG_DETECTPAGESIZE_ON because PageSize is PAGESIZE_AUTO"
                : driver_.GetTagLong(tag::FindsSize)
                    ? "DetectPageSize set TAG_DETECTPAGESIZE_ON because DetectPageSizeEx is "
                      "TAG_DETECTPAGESIZE_ON"
                    : "DetectPageSize set TAG_DETECTPAGESIZE_OFF");
            Log("GetPageSizeEx(%d, %d)",
                {driver_.GetDeliveredDots(Horizontal), driver_.GetDeliveredDots(Vertical)});
            const TagLong margin = driver_.GetTagLong("MarginLength");
            const bool isCrooked = driver_.GetTagLong("Deskew") != 0;
            Log("SetInternalMargin; m_nMarginXLength = %d, m_nMarginYLength = %d",
                {isCrooked ? driver_.roomBeside_ : margin, isCrooked ? driver_.roomAbove_ : margin});
        }

        CurlewDriverC& driver_;
    };
    return std::make_unique<Steps>(*this);
}
