// Commands on their way to the scanner over ASPI.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engines/badger/status.h"
#include "platform/scsi/aspi_request.h"
#include "platform/system/optional_library.h"

using Bytes = std::span<const std::uint8_t>;

struct Failure {
    int number;  // korvel::Problem
};

class Transport {
  public:
    void Choose(int adapter, int target);
    int Target() const { return target_; }

    enum class Inquiry { Answered, Failed, TimedOut };
    Inquiry Inquire(int adapter, int target, int unit, std::span<std::uint8_t, 36> answer);
    // Whether there is a scanner. Nothing is sent before that's known: to a disk, SEND means to write.
    Inquiry Identify();
    const std::string& Identification() const {
        return identification_;
    }  // maker (8), model (16), revision (4)

    // False: it failed, or didn't end within ten seconds.
    bool Send(std::uint32_t word, Bytes data = {});
    bool Receive(std::uint32_t word, std::span<std::uint8_t> answer);

    // These throw a Failure, also when only a part of the answer comes.
    void Send(std::uint32_t word, Bytes data, int otherwise);
    void Receive(std::uint32_t word, std::span<std::uint8_t> answer, int otherwise);
    korvel::Status ReadStatus();
    void ReadErrors();  // which makes the scanner forget them
    void WaitUntilReady();

  private:
    Inquiry Run(int adapter, int target, std::span<const std::uint8_t, 6> command, bool sends,
                std::vector<std::uint8_t>& data);
    bool FindAspi();

    int adapter_ = 0, target_ = 0;
    std::string identification_;
    std::size_t missing_ = 0;  // bytes of the last answer
    std::optional<OptionalLibrary> aspi_;
};
