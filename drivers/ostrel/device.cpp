#include "drivers/ostrel/device.h"

#include <algorithm>
#include <array>

#include "drivers/ostrel/item_commands.h"
#include "kit/module/catch_error.h"
#include "platform/system/text.h"

bool OstrelDeviceC::AcceptsDevice(const std::string& name) {
    const auto isName = [&](std::string_view own) { return EqualNoCase(name, own); };
    return habits_.names.empty() || std::ranges::any_of(habits_.names, isName);
}

int OstrelDeviceC::OnSense(const scsi::SenseData& sense) {
    attention = sense.InformationBytes;
    hasEndOfMedium = sense.EOM != 0;
    wasSwitchedOn = sense.ExtendedKey == 0x29;
    emptyReports = sense.SenseKey ? 0 : emptyReports + 1;
    const bool isEndOfData = sense.ExtendedKey == 0x80 && sense.ExtendedQualifier == 0x04;
    if (sense.ILI && (isEndOfData || !habits_.explainsShortReads)) return error::ShortRead;
    return FindSenseError<OstrelDeviceC>(habits_.sense, sense, *this);
}

// What has happened before is reported in place of an answer. The picture that was being read has gone with it; what comes
// next has so only if the scanner was switched off and on, and not if somebody has put in more paper.
void OstrelDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                            ::Direction direction, std::shared_ptr<void> owner) {
    constexpr int attempts = 5, read = 0x28, picture = 0;
    const auto reads = [&](int what) { return command[0] == read && command[2] == what; };
    for (int left = reads(picture) ? 1 : attempts;;) {
        try {
            return SDKSTIPassthroughC::Execute(command, data, direction, owner);
        } catch (int code) {
            const bool isSheetGone = reads(ostrel::imageHeaders) && wasSwitchedOn;
            if (code != error::UnitAttention || isSheetGone || --left == 0) throw;
        }
    }
}

// ---- Commands of applications

static std::size_t WordAt(const std::uint8_t* record, int offset) {
    return record[offset] | record[offset + 1] << 8;
}

int OstrelDeviceC::SendRawCommand(std::uint8_t* record) {
    constexpr std::size_t usualSense = 18;
    using namespace raw_command;
    const std::size_t length = WordAt(record, CommandLength) == 6 ? 6 : 10;
    const std::size_t direction = WordAt(record, raw_command::Direction);
    const std::span data(record + Data, direction == 0 ? 0 : WordAt(record, DataLength));
    const std::size_t senseLength = std::min(WordAt(record, SenseLength), usualSense);

    SetSenseLength(usualSense);
    const int code = CatchError([&] {
        Execute({record + Command, length}, data,  // makers' own ones aren't as long as their numbers say
                direction == 0   ? ::Direction::None
                : direction == 1 ? ::Direction::Out
                                 : ::Direction::In,
                nullptr);
    });
    if (code) std::copy_n(sense_.begin(), senseLength, record + Sense);
    return habits_.tellsBySenseOnly ? 0 : code;
}
