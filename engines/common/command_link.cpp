#include "engines/common/command_link.h"

std::vector<std::uint8_t> CommandLink::Read(int type, std::size_t length, std::optional<int> qualifier) {
    std::vector<std::uint8_t> data(length);
    if (length != 0)
        Read(engine::ReadCDB(static_cast<engine::Read>(type), length, qualifier.value_or(readQualifier_)),
             data);
    return data;
}

void CommandLink::Send(int type, std::span<const std::uint8_t> data, int qualifier) {
    std::vector<std::uint8_t> copy(data.begin(), data.end());
    Write(engine::SendCDB(static_cast<engine::Send>(type), copy.size(), qualifier), copy);
}

void CommandLink::ReadFormat(engine::CalibrationFormat& format, engine::Read type) {
    Read(engine::ReadCDB(type, formatBytes_, readQualifier_), format.Span().first(formatBytes_));
}
