// Curves and patterns that the user has made go to the scanner before the window that refers to them.
#include <algorithm>

#include "drivers/wendrel/driver.h"

using namespace wendrel;

void WendrelDriverC::FillTable(std::span<std::uint8_t> table, const char* setting) {
    SDKTagBaseC& values = GetTagByName(setting);
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<std::uint8_t>(values.GetLong(static_cast<int>(i)));
}

void WendrelDriverC::SendGamma(const char* setting, int channel, int dataType) {
    SendGammaData curve;
    FillTable(curve.Data.Span(), setting);
    SendCDB send(dataType, static_cast<int>(curve.GetLength()));
    send.DataTypeQualifier = static_cast<std::uint32_t>(channel);
    device_.SendCmdWriteBlock(send, curve);
}

void WendrelDriverC::SendDither(const char* setting) {
    SendDitherData pattern;
    FillTable(pattern.Data.Span(), setting);
    device_.SendCmdWriteBlock(SendCDB(DitherTable, static_cast<int>(pattern.GetLength())), pattern);
}

void WendrelDriverC::SendTables(int side) {
    if (side == 1 && GetTagLong("Gamma") == ownCurve) SendGamma("GammaDataM", 0);
}
