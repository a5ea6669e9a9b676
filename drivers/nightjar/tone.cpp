// The tone tables: one for all colours, unless the user wants a curve for each.
#include <algorithm>

#include "drivers/nightjar/driver.h"

std::array<ToneTable, 3> NightjarDriverC::MakeToneTables() {
    constexpr TagLong downloaded = 4;
    std::array<ToneTable, 3> tables;
    if (GetTagLong("Gamma") == downloaded) {
        SDKTagBaseC& data = GetTagByName("GammaData");
        ToneTable table;
        for (int level = 0; level < 256; ++level)
            table[level] = static_cast<std::uint8_t>(data.GetLong(level));
        // A curve of nothing but zeros counts as missing and ends the call before any table is
        // filled.
        if (table == ToneTable{}) throw error::GammaMissing;
        tables.fill(table);
        return tables;
    }

    const auto number = [&](const char* setting) { return static_cast<int>(GetTagLong(setting)); };
    // Reads the settings afresh at each call, so the same lambda can give another table once a
    // channel has been chosen.
    const auto makeTable = [&] {
        return MakeToneTable({.brightness = ToneSettings::BrightnessPercent(number("Brightness")),
                              .contrast = ToneSettings::ContrastPercent(number("ContrastManual")),
                              .shadow = number("Shadow"),
                              .highlight = number("Highlight"),
                              .gamma = number("CustomGamma")});
    };
    tables.fill(makeTable());
    // With ChannelEnable off the loop ends before its first turn, and all three colours keep the
    // common table.
    for (int colour = 0; colour < 3 && GetTagLong("ChannelEnable"); ++colour) {
        const KeyValue channel(GetTagByName("Channel"), colour);
        tables[static_cast<std::size_t>(colour)] = makeTable();
    }
    return tables;
}

void NightjarDriverC::SendToneTables() {
    for (int colour = 0; colour < 3; ++colour) {
        // Sends what tones_ holds and works out nothing here, so tones_ must be filled beforehand.
        // The index is also the colour number that the command carries.
        const ToneTable& table = tones_[static_cast<std::size_t>(colour)];
        device_.SendCmdWrite(engine::SendCDB(engine::Send::ToneTable, table.size(), colour), table);
    }
}
