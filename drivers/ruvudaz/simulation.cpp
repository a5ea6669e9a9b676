// Pages of the connection "None", for trying the driver out without a scanner: a test pattern, or a page that
// somebody has recorded.
#include <algorithm>
#include <cstdio>

#include "drivers/ruvudaz/driver.h"
#include "platform/system/ini.h"

void RuvudazDriverC::BeginSimulatedPage() {
    if (IsJpeg()) throw error::NotSimulated;
    const bool isHostMode = host_.processes;
    if (isHostMode) {
        PutTag(tag::SamplesPerPixel, 1);
        PutTag(tag::BitsPerSample, 8);
    }
    const auto bits = static_cast<std::size_t>(isHostMode ? 8 : GetTagLong(tag::BitsPerSample));
    const auto samples = static_cast<std::size_t>(isHostMode ? 1 : GetTagLong(tag::SamplesPerPixel));
    const std::size_t line = (static_cast<std::size_t>(GetTagLong(tag::ImageWidth)) * samples * bits + 7) / 8;
    simulated_ = {.left = line * static_cast<std::size_t>(GetTagLong(tag::ImageLength))};

    if (!GetPrivateProfileInt("Simulate", "RAMScan", 0, settingsFile)) return;
    char path[40];
    std::snprintf(path, sizeof(path), "c:\\KorvathRaw%zu%zu.dat", bits, samples);
    simulated_.recording = OpenStream(path, "rb");
    if (!simulated_.recording) return;
    PutTag(tag::ImageWidth, 2432);
    PutTag(tag::ImageLength, 2451);
}

void RuvudazDriverC::ReadSimulated(SDKMsgPtr& data) {
    const std::size_t pieceLength = tables_.simulatedRead;
    auto chunk = std::make_unique<SDKMsgDataC>(pieceLength);
    if (simulated_.recording) {
        const std::size_t size = std::fread(chunk->Data().data(), 1, pieceLength, simulated_.recording.get());
        chunk->Shorten(size);
        Deliver(std::move(chunk), data);
        if (size < pieceLength) throw error::EndOfData;
        return;
    }
    const int number = simulated_.chunk++;
    const auto bytes = chunk->Data();
    if (IsImageType(BitonalImage) && !host_.processes) {
        std::ranges::fill(bytes, number % 2 ? 0xFF : 0x00);
    } else if (!IsImageType(ColourImage)) {
        constexpr std::uint8_t greys[] = {0, 17, 51, 85, 119, 255, 119, 85, 51, 17};
        std::ranges::fill(bytes, greys[number % std::size(greys)]);
    } else {
        const bool isBlackFull = GetCapabilities().photometric[ColourImage] == 0;
        for (std::size_t i = 0; i < bytes.size(); ++i) {
            const bool isOn = static_cast<int>(i % 3) == number % 3;
            bytes[i] = isOn != isBlackFull ? 0xFF : 0x00;
        }
    }
    const std::size_t size = std::min(simulated_.left, pieceLength);
    simulated_.left -= size;
    chunk->Shorten(size);
    Deliver(std::move(chunk), data);
    if (simulated_.left > 0) return;
    CountFourBitGrey(static_cast<int>(GetTagLong(tag::ImageWidth)));
    throw error::EndOfData;
}
