/*
 * Talks to the scanner in short byte commands and turns its answers into values or thrown error
 * codes. Commands and answers pass through WriteAll and ReadAll, which hide whether the
 * still-image calls or Send and Read carry the bytes. Both sides must stay in step, so Identify,
 * Select and SendParameters call ResetConnection before they try again. A page starts with
 * StartPage, which stores the block sizes and the count; BlockSize and HasBlock report from these,
 * and ReadBlock counts down until none is left.
 */
#include "drivers/oriole/protocol.h"

#include <algorithm>

#include "kit/module/catch_error.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

namespace {

namespace control {
constexpr std::uint8_t blockStart = 2, good = 6, eject = 12, refused = 21, load = 25, escape = 27,
                       fileSeparator = 28;
}

constexpr char scannerName[] = "VALDO PV-3688";

// Walks from the last byte to the first, so the lowest comes first in memory: 34 12 gives 0x1234.
// More than four bytes would push the upper ones out; the callers here pass two or four.
std::uint32_t Number(std::span<const std::uint8_t> bytes) {
    std::uint32_t value = 0;
    for (std::size_t i = bytes.size(); i-- > 0;) value = value << 8 | bytes[i];
    return value;
}

}  // namespace

bool OrioleDeviceC::AcceptsDevice(const std::string& name) {
    // std::size counts the closing zero of the literal, hence the minus one. Just the first 13
    // characters are compared, so whatever follows them in the name makes no difference.
    return EqualNoCase(name.substr(0, std::size(scannerName) - 1), scannerName);
}

// On a SCSI bus the family has other names.
bool OrioleDeviceC::MatchInquiry(const std::string& pattern, const std::string& mask, int length) {
    // Here the caller's own pattern and mask are passed on untouched; the names below replace them
    // in the other case.
    if (IsStillImage() || IsNoDevice()) return SDKSTIPassthroughC::MatchInquiry(pattern, mask, length);
    constexpr std::size_t place = 16;  // of the product's name
    return std::ranges::any_of(
        std::array{"SCANNER PV-4688", "SCANNER LM-3488", "LM-2468"}, [&](std::string_view name) {
            // The pattern has two hexadecimal digits for a byte and the mask one character. So 32
            // zeros stand before the name here, but 16 in the mask, and 'S' (0x53) adds "53". The
            // names must stay plain ASCII, or the shift could give an index outside the sixteen
            // digits.
            std::string digits(2 * place, '0');
            for (const char letter : name) {
                constexpr char hexadecimal[] = "0123456789ABCDEF";
                digits += {hexadecimal[letter >> 4], hexadecimal[letter & 15]};
            }
            return SDKSTIPassthroughC::MatchInquiry(
                digits, std::string(place, '0') + std::string(name.size(), '1'), length);
        });
}

// ---- Bytes

void OrioleDeviceC::WriteAll(Bytes data) {
    if (IsStillImage())
        WriteBytes(data);
    else
        Send(data);
}

// Returns when the whole span is filled, however many pieces the data comes in, and at once for an
// empty span. The time runs from the start of the call and isn't extended by data. It is looked at
// only when a read brings nothing, so a slow but steady transfer isn't cut off.
void OrioleDeviceC::ReadAll(std::span<std::uint8_t> data, int patience) {
    constexpr DWORD pause = 10;  // milliseconds
    const Deadline deadline(static_cast<DWORD>(patience));
    while (!data.empty()) {
        const std::size_t count = IsStillImage() ? ReadBytes(data) : static_cast<std::size_t>(Read(data));
        // subspan must not start behind the end, so the count is limited to what is still wanted.
        data = data.subspan(std::min(count, data.size()));
        if (count != 0) continue;
        if (deadline.Passed()) throw error::CheckCondition;
        Sleep(pause);
    }
}

void OrioleDeviceC::ReadAnswer() {
    std::uint8_t answer = 0;
    ReadAll({&answer, 1});
    // The two codes must stay different: SendLetter goes on after a refusal but repeats the letter
    // after an unknown answer.
    if (answer == control::refused) throw error::ScannerHardware;
    if (answer != control::good) throw error::General;
}

void OrioleDeviceC::SendByte(std::uint8_t byte) {
    WriteAll({&byte, 1});
}

// The answer to the parameters counts: a scanner that refuses the letter may take these all the same.
void OrioleDeviceC::SendLetter(char letter) {
    const auto send = [&] {
        WriteAll(std::array{control::escape, static_cast<std::uint8_t>(letter)});
        ReadAnswer();
    };
    // An unknown answer gets the letter sent once more, and whatever that second try throws goes
    // to the caller. A refusal is passed over. Other codes, such as the CheckCondition of a
    // timeout in ReadAll, go out unchanged.
    try {
        send();
    } catch (int code) {
        if (code == error::General) return send();
        if (code != error::ScannerHardware) throw;
    }
}

// There are two answers, one to the letter and one to the parameters. Both have to be read, or the
// second would be taken for the answer to the next command.
void OrioleDeviceC::SendCommand(char letter, Bytes parameters) {
    SendLetter(letter);
    WriteAll(parameters);
    ReadAnswer();
}

std::vector<std::uint8_t> OrioleDeviceC::ReadInformation(std::size_t longest, bool isState) {
    constexpr std::uint8_t hasFailed = 0x80, jam = 0x04, cover = 0x02;
    std::array<std::uint8_t, 4> header{};
    ReadAll(header);
    // The header is a start byte, a state byte and the length: 02 00 2A 00 announces 42 bytes. A
    // length below two is turned down because data[1] is read here and Identify looks at the first
    // two bytes.
    const std::size_t length = Number(std::span(header).last(2));
    if (header[0] != control::blockStart || length < 2 || length > longest) throw error::General;
    std::vector<std::uint8_t> data(length);
    // The data is fetched before the state is judged, so that an error doesn't leave it in the
    // line for the next command. A jam is reported before an open cover when both bits are set.
    ReadAll(data);
    if (isState && header[1] & hasFailed)
        throw data[1] & jam ? error::PaperJam : data[1] & cover ? error::CoverOpen : error::ScannerHardware;
    return data;
}

// ---- Commands

void OrioleDeviceC::Identify() {
    // Failed transfers get three tries with a reset between them, and the third ends in
    // WrongScanner. A complete answer with another identity isn't asked for again: it throws at
    // once.
    for (int tries = 3;; --tries) {
        std::vector<std::uint8_t> identity;
        const int failure = CatchError([&] {
            constexpr std::size_t longest = 150;
            WriteAll(std::array<std::uint8_t, 2>{control::escape, 'I'});
            identity = ReadInformation(longest, false);  // also while its cover is open
        });
        if (failure == 0 && identity[0] == 'B' && identity[1] == '7') return;
        if (failure == 0) throw error::ScannerHardware;
        if (tries == 1) throw error::WrongScanner;
        ResetConnection();
    }
}

void OrioleDeviceC::Select(Source source) {
    const std::array parameter{static_cast<std::uint8_t>(source)};
    if (CatchError([&] { SendCommand('e', parameter); }) == 0) return;
    ResetConnection();  // it may still wait for the parameter, and would take the next command for it
    // This time nothing is caught, so a second failure reaches the caller with its own code.
    SendCommand('e', parameter);
}

ScannerStatus OrioleDeviceC::GetStatus() {
    // This answer has a fixed 16 bytes without start byte or length, so ReadInformation can't read
    // it. Faults are returned and not thrown, which lets the caller choose what matters to it.
    WriteAll(std::array<std::uint8_t, 2>{control::fileSeparator, 'F'});
    std::array<std::uint8_t, 16> state{};
    ReadAll(state);
    // These flags share the second byte; the feeder needs two of its bits. 0xC8 means a feeder
    // that is switched on but empty, so HasPaper is false.
    const auto has = [&](std::uint8_t bit) { return (state[1] & bit) != 0; };
    return {.isBroken = (state[0] & 0x80) != 0,
            .hasFeeder = has(0x80) && has(0x40),
            .hasFault = has(0x20),
            .isJammed = has(0x04),
            .isCoverOpen = has(0x02),
            .hasDuplex = has(0x01),
            .isEmpty = has(0x08)};
}

int OrioleDeviceC::GetSizeCode(Source source) {
    constexpr std::size_t length = 42;
    WriteAll(std::array<std::uint8_t, 2>{control::escape, 'f'});
    const std::vector<std::uint8_t> state = ReadInformation(length);
    // The feeder and the duplex unit share one place. Unlike the numbers elsewhere, the high byte
    // comes first here: 08 00 is 0x0800. An answer too short for the place gives 0, which is no
    // known paper size.
    const std::size_t at = source == Source::Glass ? 18 : 16;
    return at + 1 < state.size() ? state[at] << 8 | state[at + 1] : 0;
}

void OrioleDeviceC::LoadSheet() {
    SendByte(control::load);
    ReadAnswer();
}

void OrioleDeviceC::EjectSheet() {
    SendByte(control::eject);
    ReadAnswer();
}

void OrioleDeviceC::Reset() {
    // No parameters follow, so the only answer is the one that SendLetter reads, and a refusal
    // passes without an error.
    SendLetter('@');
}

void OrioleDeviceC::SendColourMatrix(std::span<const std::uint8_t, 9> elements) {
    SendCommand('m', elements);
}

void OrioleDeviceC::SendTones(char channel, Bytes table) {
    std::vector<std::uint8_t> data{static_cast<std::uint8_t>(channel)};
    data.insert(data.end(), table.begin(), table.end());
    SendCommand('z', data);
}

void OrioleDeviceC::SendPattern(int number, Bytes limits) {
    // The limits form a square, and the scanner is told its side: 16 limits give 4, 64 give 8 and
    // 256 give 16. Pass one of these counts, since any other is sent as 4 too.
    const int width = limits.size() == 64 ? 8 : limits.size() == 256 ? 16 : 4;
    std::vector<std::uint8_t> data{static_cast<std::uint8_t>(number), static_cast<std::uint8_t>(width)};
    data.insert(data.end(), limits.begin(), limits.end());
    SendCommand('b', data);
}

void OrioleDeviceC::SendParameters(const PageParameters& page) {
    // Six numbers of four bytes and twelve of one byte fill 36 of the 64 bytes; the rest stay
    // zero. 200 dots per inch becomes C8 00 00 00. The single bytes keep just the low eight bits,
    // so a brightness of -4 goes out as FC.
    std::array<std::uint8_t, 64> block{};
    std::size_t at = 0;
    for (const int number :
         {page.xResolution, page.yResolution, page.left, page.top, page.width, page.length})
        for (int shift = 0; shift < 32; shift += 8) block[at++] = static_cast<std::uint8_t>(number >> shift);
    for (const int number : {page.colourMode, page.bits, static_cast<int>(page.source), page.draft,
                             page.linesOfBlock, page.gamma, page.brightness, page.colourCorrection,
                             page.halftone, page.threshold, 0, page.sharpness})
        block[at++] = static_cast<std::uint8_t>(number);

    // Command and block are repeated together, because after a reset the scanner expects the
    // command first. The cause of the failures is dropped: after three of them the caller gets
    // ScannerHardware.
    for (int tries = 3; tries > 0; --tries) {
        const int failure = CatchError([&] {
            WriteAll(std::array<std::uint8_t, 2>{control::fileSeparator, 'W'});
            ReadAnswer();
            WriteAll(block);
            ReadAnswer();
        });
        if (failure == 0) return;
        ResetConnection();  // as in Select
    }
    throw error::ScannerHardware;
}

// ---- Pages

void OrioleDeviceC::StartPage() {
    constexpr std::size_t largestBlock = 65535, mostBlocks = 1 << 20;
    WriteAll(std::array<std::uint8_t, 2>{control::fileSeparator, 'G'});
    std::array<std::uint8_t, 14> answer{};
    ReadAll(answer);
    if (answer[0] != control::blockStart || answer[1] & 0x80) throw error::ScannerHardware;
    const auto number = [&](std::size_t at) { return std::size_t{Number(std::span(answer).subspan(at, 4))}; };
    // The size of the full blocks is at 2, their count at 6 and the size of the last block at 10.
    blockSize_ = number(2);
    lastBlockSize_ = number(10);
    if (blockSize_ > largestBlock || lastBlockSize_ > largestBlock || number(6) > mostBlocks)
        throw error::General;
    // The last block isn't in the scanner's count: 3 full blocks make 4 to read, and 0 still
    // leaves one.
    blocksLeft_ = number(6) + 1;
}

// Behind each block comes a byte that nobody needs. The scanner sends the next one when it hears that this one has come.
void OrioleDeviceC::ReadBlock(std::span<std::uint8_t> data) {
    constexpr int betweenBlocks = 10'000;  // milliseconds
    std::uint8_t state = 0;
    // The span must be exactly BlockSize() long. If it were shorter, the next byte read would
    // belong to the picture and everything after it would be shifted.
    ReadAll(data, betweenBlocks);
    ReadAll({&state, 1}, betweenBlocks);
    // The count falls only after both reads have succeeded. Nothing is sent after the last block,
    // as no other is to follow.
    if (--blocksLeft_ > 0) SendByte(control::good);
}
