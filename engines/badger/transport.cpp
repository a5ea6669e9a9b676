/*
 * Carries commands to a SCSI device through ASPI and brings back its answers. A command is a
 * 32-bit word at the head of a write; Receive writes the word first and then fetches the answer
 * with a read. Each transfer goes through Run, which also notes in missing_ how much of an answer
 * did not come. Send identifies the device first, and Choose makes it forget that identity. The
 * forms with `otherwise` throw that number where the others return false.
 */
#include "engines/badger/transport.h"

#include <algorithm>

#include "engines/badger/badger.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"

namespace {
constexpr int patience = 10'000;  // milliseconds
// The most that the three length bytes of a command block can tell.
constexpr std::size_t mostData = 0xFFFFFF;

// The length goes highest byte first: 0x012345 becomes 01, 23, 45.
std::array<std::uint8_t, 6> CommandBlock(std::uint8_t operation, std::size_t length) {
    return {operation,
            0,
            static_cast<std::uint8_t>(length >> 16),
            static_cast<std::uint8_t>(length >> 8),
            static_cast<std::uint8_t>(length),
            0};
}
}  // namespace

// Who has no ASPI is told so once.
bool Transport::FindAspi() {
    if (!aspi_) {
        aspi_.emplace("WNASPI32",
                      std::initializer_list<const char*>{"GetASPI32SupportInfo", "SendASPI32Command",
                                                         "GetASPI32Buffer", "FreeASPI32Buffer"});
        if (!*aspi_)
            MessageBox(0, "System: Wnaspi32.dll not found \nfatal error... \n", "badger",
                       MB_OK | MB_ICONERROR);
    }
    return static_cast<bool>(*aspi_);
}

// A scanner that was switched on says so instead of doing the first command.
Transport::Inquiry Transport::Run(int adapter, int target, std::span<const std::uint8_t, 6> command,
                                  bool sends, std::vector<std::uint8_t>& data) {
    constexpr int attention = 6, attempts = 2;
    if (!FindAspi()) return Inquiry::Failed;
    auto* const send = aspi_->Find<decltype(SendASPI32Command)>("SendASPI32Command");
    for (int attempt = 0; attempt < attempts; ++attempt) {
        auto request = std::make_unique<AspiRequest>();
        // The driver may still use block and buffer after `send` returns, so both live in the
        // request. The data comes back only when the command has ended; after a time-out the
        // caller's vector no longer has it.
        request->copy = std::move(data);
        AspiCommand& block = request->command;
        block.adapter = static_cast<BYTE>(adapter);
        block.target = static_cast<BYTE>(target);
        // With Residue the driver replaces dataLength by the number of bytes that did not come: 60
        // of 64 leave 4.
        block.flags |= sends ? aspi::DataOut : aspi::DataIn | aspi::Residue;
        block.dataLength = static_cast<DWORD>(request->copy.size());
        block.data = request->copy.data();
        block.senseLength = 20;
        block.commandLength = static_cast<BYTE>(command.size());
        std::ranges::copy(command, block.command);
        if (send(&block) == aspi::Pending && !request->EndsWithin(patience)) {
            AspiRequest::Abort(request, send, patience);
            return Inquiry::TimedOut;
        }
        data = std::move(request->copy);
        missing_ = sends ? 0 : block.dataLength;
        if (block.status == aspi::Done) return Inquiry::Answered;
        // Only a check condition whose sense key, the low four bits of the third sense byte, is 6
        // earns the second attempt. The data is back in place by then, so it can go out again.
        if (block.targetStatus != aspi::CheckCondition || (block.sense[2] & 0xF) != attention) break;
    }
    return Inquiry::Failed;
}

bool Transport::Send(std::uint32_t word, Bytes data) {
    // The word counts towards the limit too. Without a known device nothing is sent.
    if (data.size() > mostData - sizeof(word) || Identify() != Inquiry::Answered) return false;
    std::vector<std::uint8_t> all;
    all.reserve(sizeof(word) + data.size());
    for (int shift = 24; shift >= 0; shift -= 8) all.push_back(static_cast<std::uint8_t>(word >> shift));
    all.insert(all.end(), data.begin(), data.end());
    return Run(adapter_, target_, CommandBlock(0x0A, all.size()), true, all) == Inquiry::Answered;
}

bool Transport::Receive(std::uint32_t word, std::span<std::uint8_t> answer) {
    // A read command still carries one zero byte behind its word, five bytes in all.
    constexpr std::uint8_t nothing[1] = {};
    if (answer.size() > mostData || !Send(word, nothing)) return false;
    // The answer is gathered apart, so a failed read leaves the caller's bytes alone.
    std::vector<std::uint8_t> data(answer.size());
    if (Run(adapter_, target_, CommandBlock(0x08, data.size()), false, data) != Inquiry::Answered)
        return false;
    std::ranges::copy(data, answer.begin());
    return true;
}

// Asks the address it is given, not the chosen one. The unit goes into the top three bits of the
// second byte: unit 1 gives 0x20.
Transport::Inquiry Transport::Inquire(int adapter, int target, int unit, std::span<std::uint8_t, 36> answer) {
    std::vector<std::uint8_t> data(answer.size());
    const std::uint8_t command[6] = {0x12, static_cast<std::uint8_t>(unit << 5),     0,
                                     0,    static_cast<std::uint8_t>(answer.size()), 0};
    const Inquiry end = Run(adapter, target, command, false, data);
    if (end == Inquiry::Answered) std::ranges::copy(data, answer.begin());
    return end;
}

void Transport::Choose(int adapter, int target) {
    adapter_ = adapter;
    target_ = target;
    identification_.clear();
}

Transport::Inquiry Transport::Identify() {
    constexpr std::uint8_t processor = 3, scanner = 6, deviceType = 0x1F;
    constexpr std::size_t texts = 8;
    if (!identification_.empty()) return Inquiry::Answered;
    std::array<std::uint8_t, 36> answer{};
    const Inquiry end = Inquire(adapter_, target_, 0, answer);
    if (end != Inquiry::Answered) return end;
    const std::uint8_t type = answer[0] & deviceType;
    // A device of another type counts as Failed and is not remembered, so the next call asks
    // again.
    if (type != processor && type != scanner) return Inquiry::Failed;
    // Skips 8 bytes and keeps 28 characters: maker 8, model 16, revision 4. Being filled, it
    // spares later calls the inquiry.
    identification_.assign(answer.begin() + texts, answer.end());
    return end;
}

void Transport::Send(std::uint32_t word, Bytes data, int otherwise) {
    if (!Send(word, data)) throw Failure{otherwise};
}

void Transport::Receive(std::uint32_t word, std::span<std::uint8_t> answer, int otherwise) {
    // A short answer fails here, though the form that returns a bool accepts it.
    if (!Receive(word, answer) || missing_ != 0) throw Failure{otherwise};
}

korvel::Status Transport::ReadStatus() {
    std::uint8_t record[korvel::statusBytes];
    Receive(korvel::ReadStatus, record, korvel::StatusFailed);
    return korvel::Status::Read(record);
}

void Transport::ReadErrors() {
    std::uint8_t record[korvel::statusBytes];
    Receive(korvel::ReadErrors, record, korvel::ErrorsFailed);
}

void Transport::WaitUntilReady() {
    constexpr DWORD longest = 6000;
    // The status is read before the deadline is looked at, so a ready scanner is never refused for
    // lateness.
    for (const Deadline deadline(longest); !(ReadStatus().states & korvel::IsReady); Sleep(1))
        if (deadline.Passed()) throw Failure{korvel::NotReady};
}
