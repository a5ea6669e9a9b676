// Applications that know the scanner may send it commands of their own.
#include "twain/vole/source.h"

namespace twain {

namespace {

// Checks an application's raw scanner command, wraps it in an EngineCommand for the scanner's
// module and reports how many bytes moved. A request that fails the check is refused before the
// module sees it: the command has to be 6, 10 or 12 bytes long, and data needs both a buffer and a
// direction.
bool IsCommand(const TW_PASSTHRU& request) {
    constexpr TW_UINT32 longest = 0xFFFFFF;  // that a command can announce
    const bool hasLength =
        request.CommandBytes == 6 || request.CommandBytes == 10 || request.CommandBytes == 12;
    const bool hasWay =
        request.DataBytes == 0 || request.Direction == TWDR_GET || request.Direction == TWDR_SET;
    return request.pCommand && hasLength && hasWay && request.DataBytes <= longest &&
           (request.pData || request.DataBytes == 0);
}

}  // namespace

TW_UINT16 PassThroughMsg(TW_UINT16 message, TW_PASSTHRU& request) {
    ExpectState({State::Open, State::Enabled, State::Ready, State::Delivered});
    if (message != MSG_PASSTHRU) throw Refused{TWCC_BADPROTOCOL};
    // Cleared before the check, so a bad value or a failed command leaves a count of zero.
    request.DataBytesXfered = 0;
    if (!IsCommand(request)) throw Refused{TWCC_BADVALUE};
    std::size_t missing = 0;
    const EngineCommand command{{static_cast<const BYTE*>(request.pCommand), request.CommandBytes},
                                {static_cast<BYTE*>(request.pData), request.DataBytes},
                                request.Direction == TWDR_SET,
                                &missing};
    if (!CallModule("PassThroughCmd", &command)) throw Refused{TWCC_OPERATIONERROR};
    // The module can lower the count through missing: 512 bytes asked for and 112 missing are
    // reported as 400.
    request.DataBytesXfered = static_cast<TW_UINT32>(request.DataBytes - missing);
    return TWRC_SUCCESS;
}

}  // namespace twain
