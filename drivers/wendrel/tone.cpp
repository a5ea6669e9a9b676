// Curves and patterns that the user has made go to the scanner before the window that refers to them.
#include <algorithm>

#include "drivers/wendrel/driver.h"

using namespace wendrel;

// The table's size decides how many values are read. Each is cut to 8 bits, so 256 would become 0.
void WendrelDriverC::FillTable(std::span<std::uint8_t> table, const char* setting) {
    SDKTagBaseC& values = GetTagByName(setting);
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<std::uint8_t>(values.GetLong(static_cast<int>(i)));
}

Levels WendrelDriverC::GetCurve(const char* setting) {
    Levels levels;
    FillTable(levels, setting);
    return levels;
}

// The channel travels in the command's qualifier, not in the data.
void WendrelDriverC::SendCurve(const Levels& levels, int channel, int dataType) {
    SendGammaData curve;
    std::ranges::copy(levels, curve.Data.Span().begin());
    SendGammaCDB send(dataType);
    send.DataTypeQualifier = static_cast<std::uint32_t>(channel);
    device_.SendCmdWriteBlock(send, curve);
}

void WendrelDriverC::SendDither(const char* setting) {
    SendDitherData pattern;
    FillTable(pattern.Data.Span(), setting);
    device_.SendCmdWriteBlock(SendDitherCDB(), pattern);
}

void WendrelDriverC::SendTables(int side) {
    // One curve serves both sides. SendWindows begins with side 1, so it is there before either
    // window. FillTone refers to it under the same condition.
    if (side == 1 && GetTagLong("Gamma") == ownCurve) SendCurve(GetCurve("GammaDataM"), 0);
}
