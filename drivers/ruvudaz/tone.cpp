// The tone tables that go to the scanner once a batch.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"

using namespace ruvudaz;

ToneTable RuvudazDriverC::GetToneTable() {
    enum { Automatic = -1, Normal, Soft, Sharp, Custom, Download };
    if (host_.dtcMode) return MakeToneTable({});  // the host does it
    switch (GetTagLong("Gamma")) {
        case Automatic:
        case Normal: return MakeToneTable({});
        case Soft: return softTone;
        case Sharp: return sharpTone;
        case Download: {
            ToneTable table;
            SDKTagBaseC& data = GetTagByName("GammaData");
            const int length = std::min(static_cast<int>(GetTagLong("GammaDataLength")), data.GetCount());
            const int step = std::max(length / 256, 1);  // of finer tables
            for (int level = 0; level < 256; ++level)
                table[level] = static_cast<std::uint8_t>(data.GetLong(level * step));
            if (table == ToneTable{}) throw error::GammaMissing;
            return table;
        }
        default: break;
    }
    const auto level = [&](const char* setting) { return static_cast<std::uint8_t>(GetTagLong(setting)); };
    return MakeToneTable(
        {.brightness = ToneSettings::BrightnessPercent(static_cast<int>(GetTagLong(tag::Brightness))),
         .contrast = ToneSettings::ContrastPercent(static_cast<int>(GetTagLong("ContrastManual"))),
         .shadow = level("Shadow"),
         .highlight = level("Highlight"),
         .gamma = level("CustomGamma")});
}

std::vector<ToneTable> RuvudazDriverC::MakeToneTables() {
    std::vector<ToneTable> tables{GetToneTable()};
    if (Scan().IsDuplex() && Model().hasBackTone) {
        const KeyValue back(GetTag(tag::Window), -1);
        tables.push_back(GetToneTable());
    }
    return tables;
}

void RuvudazDriverC::SendToneTables() {
    int number = 0;
    for (const ToneTable& table : std::exchange(toneTables_, {})) {
        LUT data;
        std::ranges::copy(table, data.Data.Span().begin());
        SendCDB send(ToneData, static_cast<int>(data.GetLength()));
        send.DataTypeQualifier = number++;
        try {
            device_.SendCmdWriteBlock(send, data);
        } catch (int) {
            // The page then has the scanner's own tone.
        }
    }
}
