// The tone tables: one for all colours, unless the user wants a curve for each.
#include "drivers/ruvudaz/nightjar/driver.h"
#include "drivers/ruvudaz/settings_tone.h"

// The tables are built for red, green and blue alike first, so that without "ChannelEnable" all
// three colours share one curve. With it on, each is replaced by CustomTone, even where "Gamma" is
// 4 and a loaded table stood there.
std::array<ToneTable, 3> NightjarDriverC::MakeToneTables() {
    constexpr TagLong downloaded = 4;
    std::array<ToneTable, 3> tables;
    tables.fill(GetTagLong("Gamma") == downloaded ? LoadedTone(*this) : CustomTone(*this));
    for (int colour = 0; colour < 3 && GetTagLong("ChannelEnable"); ++colour) {
        // CustomTone takes no colour, so "Channel" has to be set before the call.
        const KeyValue channel(GetTagByName("Channel"), colour);
        tables[static_cast<std::size_t>(colour)] = CustomTone(*this);
    }
    return tables;
}

void NightjarDriverC::SendToneTables() {
    for (int colour = 0; colour < 3; ++colour) {
        const ToneTable& table = tones_[static_cast<std::size_t>(colour)];
        device_.SendCmdWrite(engine::SendCDB(engine::Send::ToneTable, table.size(), colour), table);
    }
}

int NightjarDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    return LoadTable([&] { return SDKDriverBaseC::LoadGammaFile(data, length, owner); });
}
