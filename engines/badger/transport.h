// Commands on their way to the scanner over ASPI.
#pragma once

#include <cstdint>
#include <memory>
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
    int adapter = 0, target = 0;

    // False: it failed, or didn't end within ten seconds.
    bool Send(std::uint32_t word, Bytes data = {});
    bool Receive(std::uint32_t word, std::span<std::uint8_t> answer);
    enum class Inquiry { Answered, Failed, TimedOut };
    Inquiry Inquire(int adapter, int target, int unit, std::span<std::uint8_t, 36> answer);

    // These throw a Failure.
    void Send(std::uint32_t word, Bytes data, int otherwise);
    void Receive(std::uint32_t word, std::span<std::uint8_t> answer, int otherwise);
    korvel::Status ReadStatus();
    void ReadErrors();  // which makes the scanner forget them
    void WaitUntilReady();

  private:
    Inquiry Run(int adapter, int target, std::span<const std::uint8_t, 6> command, bool sends,
                std::vector<std::uint8_t>& data);
    bool FindAspi();

    std::optional<OptionalLibrary> aspi_;
};
