#include "drivers/ostrel/simulated_pages.h"

#include "drivers/ostrel/driver.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/window/input.h"

namespace error {
inline constexpr int UnknownRawPage = -4805;
}  // namespace error

bool SimulatedPages::AreThere() {
    return ReadSimulated("RAMScan", 0) != 0;
}

void SimulatedPages::Feed() {
    if (GetAsyncKeyState(VK_SHIFT) < 0) throw error::PaperJam;
    if (sheets_-- > 0) return;
    sheets_ = fullFeeder;
    throw error::NoPage;
}

SimulatedPages::Page SimulatedPages::Read(int resolution) const {
    const auto read = [&](const char* what, int fallback) {
        return ReadSimulated(FillIn("RAMScan%ddpi%s", {resolution, what}).c_str(), fallback);
    };
    Page page{.width = read("Width", 0),
              .length = read("Length", 0),
              .resolution = read("Resolution", 200),
              .bits = 0,
              .data = {}};
    if (page.width <= 0 || page.length <= 0 || page.resolution <= 0) throw error::UnknownRawPage;
    std::optional<std::string> data = ReadWholeFile(
        ReadIniText("Simulate", FillIn("RAMScan%ddpiFile", {resolution}).c_str(), "", settingsFile));
    if (!data) throw error::OpenFailed;
    page.data = std::move(*data);
    const std::size_t dots = static_cast<std::size_t>(page.width) * static_cast<std::size_t>(page.length);
    for (const LONG bits : {8, 24, 48, 56})
        if (page.data.size() >= dots * static_cast<std::size_t>(bits / 8)) page.bits = bits;
    if (page.bits == 0) throw error::UnknownRawPage;
    return page;
}
