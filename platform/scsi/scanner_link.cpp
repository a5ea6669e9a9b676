/*
 * Turns questions and answers into blocks of 32 and 80 bytes and back, and reads an exact number
 * of bytes from a file descriptor. Numbers travel with the highest byte first, so the two
 * computers needn't share a byte order. Unpack refuses a block whose fields are out of range; data
 * that follow a block aren't part of it.
 */
#include "platform/scsi/scanner_link.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace scannerlink {

namespace {

// The 20 command bytes from 12 on fill the question to its end; sense data have the last 64 bytes
// of an answer.
constexpr std::size_t commandPlace = 12, sensePlace = 16;

// Runs from the last byte to the first, taking the lowest eight bits each time: 300 becomes 00 00
// 01 2C.
void PutNumber(std::span<std::uint8_t, 4> place, std::uint32_t value) {
    for (int i = 3; i >= 0; --i, value >>= 8) place[i] = static_cast<std::uint8_t>(value);
}

std::uint32_t NumberAt(std::span<const std::uint8_t, 4> place) {
    std::uint32_t value = 0;
    for (const std::uint8_t byte : place) value = value << 8 | byte;
    return value;
}

}  // namespace

// Bytes 0 to 2 hold the single-byte fields, byte 3 stays zero, then come the data length at 4 and
// the timeout at 8. Unpack reads the same places, so both change together.
QuestionBytes Pack(const Question& question) {
    QuestionBytes bytes{static_cast<std::uint8_t>(question.ask), static_cast<std::uint8_t>(question.transfer),
                        question.commandLength};
    const std::span all(bytes);
    PutNumber(all.subspan<4, 4>(), question.dataLength);
    PutNumber(all.subspan<8, 4>(), question.timeout);
    std::ranges::copy(question.command, all.subspan<commandPlace>().begin());
    return bytes;
}

std::optional<Question> Unpack(const QuestionBytes& bytes) {
    const std::span all(bytes);
    Question question{.ask = static_cast<Ask>(bytes[0]),
                      .transfer = static_cast<ScsiTransfer>(bytes[1]),
                      .commandLength = bytes[2],
                      .dataLength = NumberAt(all.subspan<4, 4>()),
                      .timeout = NumberAt(all.subspan<8, 4>())};
    std::ranges::copy(all.subspan<commandPlace>(), question.command.begin());
    // Look is the last Ask; a value added behind it is refused until this test names it. A command
    // length of 21 fails, a data length of exactly mostData passes.
    const bool makesSense = question.ask <= Ask::Look && question.transfer <= ScsiTransfer::ToScanner &&
                            question.commandLength <= question.command.size() &&
                            question.dataLength <= mostData;
    return makesSense ? std::optional(question) : std::nullopt;
}

// Bytes 5 to 7 and 12 to 15 stay zero.
AnswerBytes Pack(const Answer& answer) {
    const ScsiResult& result = answer.result;
    AnswerBytes bytes{static_cast<std::uint8_t>(answer.verdict), result.aborted, result.adapterStatus,
                      result.targetStatus, static_cast<std::uint8_t>(result.senseLength)};
    const std::span all(bytes);
    PutNumber(all.subspan<8, 4>(), static_cast<std::uint32_t>(result.transferred));
    std::ranges::copy(result.sense, all.subspan<sensePlace>().begin());
    return bytes;
}

std::optional<Answer> Unpack(const AnswerBytes& bytes) {
    const std::span all(bytes);
    Answer answer{.verdict = static_cast<Verdict>(bytes[0]),
                  .result = {.aborted = bytes[1] != 0,
                             .adapterStatus = bytes[2],
                             .targetStatus = bytes[3],
                             .transferred = NumberAt(all.subspan<8, 4>()),
                             .senseLength = bytes[4]}};
    std::ranges::copy(all.subspan<sensePlace>(), answer.result.sense.begin());
    // Keeps later readers of the sense data within the array, since the length comes from the
    // other end.
    const bool makesSense =
        answer.verdict <= Verdict::Nothing && answer.result.senseLength <= answer.result.sense.size();
    return makesSense ? std::optional(answer) : std::nullopt;
}

// One read may bring less than was asked for: of 80 bytes 50 may come first, and the next round
// asks for the other 30. An empty span succeeds without reading.
bool ReadAll(int file, std::span<std::uint8_t> data) {
    while (!data.empty()) {
        const ssize_t count = read(file, data.data(), data.size());
        // A signal came before any byte was read, so the link is still good.
        if (count < 0 && errno == EINTR) continue;
        // Zero is the end of the link, also in the middle of a block; data is then filled only in
        // part.
        if (count <= 0) return false;
        data = data.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

}  // namespace scannerlink
