// What ssh carries between a program and serve_scanner (tools/serve_scanner), which runs at the scanner's own computer.
//
// serve_scanner greets first. Then question follows question, each with its answer; Stop and Rest have none. Neither end trusts
// the other: what is longer than agreed, or makes no sense, ends the link.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/scsi/scsi_unit.h"

namespace scannerlink {

// Whoever changes what stands here counts on.
inline constexpr std::string_view greeting = "Document Scanning, link 1\n";

inline constexpr std::uint32_t mostData = 0x100000;  // that drivers move with one command

enum class Ask : std::uint8_t {
    List,     // what is shared: a text (SharedScanner::Line), a line each
    Open,     // the scanner whose name comes behind; what follows is for that one
    Command,  // as ScsiCommand
    Stop,     // the command that is running
    Rest,     // others may have the scanner, until the next command
    Read,     // the plain bytes of those that speak a protocol of their own
    Write,
    Reset,
    Look,  // whether it is there
};

struct Question {
    Ask ask = Ask::List;
    ScsiTransfer transfer = ScsiTransfer::None;
    std::uint8_t commandLength = 0;
    std::uint32_t dataLength = 0;  // wanted, or right behind the question
    std::uint32_t timeout = 0;     // milliseconds
    std::array<std::uint8_t, 20> command{};

    bool SendsData() const {
        return ask == Ask::Open || ask == Ask::Write || transfer == ScsiTransfer::ToScanner;
    }
};

enum class Verdict : std::uint8_t {
    Good,
    NotShared,
    Taken,
    Nothing,  // to be read: the scanner has said nothing
};

// The data follow, as many as were transferred, unless they went to the scanner.
struct Answer {
    Verdict verdict = Verdict::Good;
    ScsiResult result{};
};

using QuestionBytes = std::array<std::uint8_t, 32>;
using AnswerBytes = std::array<std::uint8_t, 80>;

QuestionBytes Pack(const Question& question);
AnswerBytes Pack(const Answer& answer);
std::optional<Question> Unpack(const QuestionBytes& bytes);
std::optional<Answer> Unpack(const AnswerBytes& bytes);

// False at the end of the link.
bool ReadAll(int file, std::span<std::uint8_t> data);

}  // namespace scannerlink
