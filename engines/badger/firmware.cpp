#include <algorithm>
#include <cstring>

#include "engines/badger/korvel.h"
#include "platform/system/files.h"

using namespace korvel;

void Korvel::UpdateFirmware(const char* file) {
    constexpr std::size_t most = 8192, headerBytes = 6;
    constexpr DWORD restart = 6000;
    if (!file || !*file || std::strlen(file) >= MAX_PATH) throw Failure{FileProblem};
    const auto release = ReadWholeFile(file);
    if (!release || release->empty() || release->size() > firmwareBytes) throw Failure{FileProblem};

    const Bytes bytes(reinterpret_cast<const std::uint8_t*>(release->data()), release->size());
    const std::string_view announcement = "NEW REL.";
    device.Send(BeginFirmware, Bytes(reinterpret_cast<const std::uint8_t*>(announcement.data()), 8),
                ReadFailed);
    Sleep(restart);
    for (std::size_t done = 0; done < bytes.size();) {
        const Bytes part = bytes.subspan(done, std::min(most, bytes.size() - done));
        std::vector<std::uint8_t> block(headerBytes);
        SetWord(block, 0, static_cast<int>(part.size()));
        SetWord(block, 2, static_cast<int>(done));
        SetWord(block, 4, static_cast<int>(done >> 16));
        block.insert(block.end(), part.begin(), part.end());
        device.Send(FirmwareBlock, block, ReadFailed);
        done += part.size();
        device.WaitUntilReady();
    }
    std::uint8_t sum[2];
    SetWord(sum, 0, Sum(bytes) + static_cast<int>(firmwareBytes - bytes.size()) * 0xFF);
    device.Send(EndFirmware, sum, ReadFailed);
    Sleep(restart);
}
