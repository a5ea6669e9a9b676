// The tone table that goes to the scanner once a batch.
#include "drivers/kestrel/driver.h"

using namespace kestrel;

// Picks the table by the Gamma setting, which the enum numbers from -1 for Automatic to 4 for
// Download. Custom, 3, and values without a case leave the switch and get a table made from the
// single settings.
ToneTable KestrelDriverC::GetToneTable() {
    enum { Automatic = -1, Normal, Soft, Sharp, Custom, Download };
    if (IsHostMode()) return MakeToneTable({});  // the host does it
    switch (GetTagLong("Gamma")) {
        case Automatic:
        case Normal: return MakeToneTable({});
        case Soft: return softTone;
        case Sharp: return sharpTone;
        case Download: {
            ToneTable table;
            SDKTagBaseC& data = GetTagByName("GammaData");
            for (int level = 0; level < 256; ++level)
                table[level] = static_cast<std::uint8_t>(data.GetLong(level));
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

void KestrelDriverC::SendToneTables() {
    // A second table goes out only for a duplex scan on a model with hasBackTone.
    const int sides = Scan().IsDuplex() && Model().hasBackTone ? 2 : 1;
    for (int side = 0; side < sides; ++side) {
        // Must stand before GetToneTable, which runs anew for each side: side 0 goes with window
        // 1, side 1 with window -1.
        const KeyValue window(GetTag(tag::Window), side == 0 ? 1 : -1);
        LUT table;
        std::ranges::copy(GetToneTable(), table.Data.Span().begin());
        SendCDB send(ToneData, static_cast<int>(table.GetLength()));
        send.DataTypeQualifier = side;
        try {
            // An int thrown here ends this side alone; the loop goes on with the next.
            device_.SendCmdWriteBlock(send, table);
        } catch (int) {
            // The page then has the scanner's own tone.
        }
    }
}
