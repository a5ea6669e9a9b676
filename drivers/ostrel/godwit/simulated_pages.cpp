// Without a scanner (connection "None") raw pictures may come from files, for trying out what the host makes of them. Section
// "Simulate" of setscan.ini:
//
//     RAMScan=1
//     RAMScan300dpiFile=C:\Raw\letter.raw     for what is wanted at 300 dpi; 150 and 200 are others
//     RAMScan300dpiWidth=3584
//     RAMScan300dpiLength=3300
//     RAMScan300dpiResolution=300
//
// The files have the scanner's own bytes: rows of light in 1, 3, 6 or 7 bytes a dot.
#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/window/input.h"

namespace error {
inline constexpr int UnknownRawPage = -4805;
}  // namespace error

std::unique_ptr<DevHooks> GodwitDriverC::MakeSimulatedPages() {
    class Pages final : public HooksAround {
      public:
        explicit Pages(GodwitDriverC& driver) : HooksAround(driver), driver_(driver) {}

      private:
        void DevStartBatch() override { driver_.StartLibrary(); }
        void DevStartWindow() override {
            if (std::abs(driver_.CurrentWindow()) > 1) return;  // made of the side's picture, too
            if (driver_.Scan().IsSheetStart()) Feed();
            ReadPicture(static_cast<int>(driver_.GetTagLong("HipXResolution")));
        }
        void DevEndBatch() override { driver_.picture_.reset(); }

        // Behind the last sheet somebody puts new ones in. Who holds Shift has a jam.
        void Feed() {
            constexpr int fullFeeder = 3;
            if (GetAsyncKeyState(VK_SHIFT) < 0) throw error::PaperJam;
            if (sheets_++ < fullFeeder) return;
            sheets_ = 0;
            throw error::NoPage;
        }

        void ReadPicture(int resolution) {
            const auto read = [&](const char* what, int fallback) {
                return ReadSimulated(FillIn("RAMScan%ddpi%s", {resolution, what}).c_str(), fallback);
            };
            Page page;
            page.width = read("Width", 0);
            page.length = read("Length", 0);
            page.resolution = read("Resolution", 200);
            if (page.width <= 0 || page.length <= 0 || page.resolution <= 0) throw error::UnknownRawPage;
            const std::optional<std::string> data = ReadWholeFile(
                ReadIniText("Simulate", FillIn("RAMScan%ddpiFile", {resolution}).c_str(), "", settingsFile));
            if (!data) throw error::OpenFailed;
            const std::size_t dots =
                static_cast<std::size_t>(page.width) * static_cast<std::size_t>(page.length);
            for (const LONG bits : {8, 24, 48, 56})
                if (data->size() >= dots * static_cast<std::size_t>(bits / 8)) page.bits = bits;
            if (page.bits == 0) throw error::UnknownRawPage;
            driver_.page_ = page;
            driver_.picture_ = std::make_unique<SDKMsgDataC>(data->size());
            std::ranges::copy(*data, driver_.picture_->Data().begin());
            driver_.received_ = data->size();
            driver_.bytesLeft_ = 0;
        }

        GodwitDriverC& driver_;
        int sheets_ = 0;  // that were fed since the feeder was full
    };
    if (!ReadSimulated("RAMScan", 0)) return OstrelFeederC::MakeSimulatedPages();
    return std::make_unique<Pages>(*this);
}
