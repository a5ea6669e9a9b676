// How a driver names the scanners that it offers: "TK-37 on SCSI 3".
#pragma once

#include <optional>
#include <string>

#include "platform/system/text.h"

struct ScannerChoice {
    std::string model, connection;

    std::string Text() const { return model + joint + connection; }
    bool IsOfOtherComputer() const { return ToUpper(connection).starts_with("NET"); }

    // None: the text says that there is no scanner.
    static std::optional<ScannerChoice> Parse(const std::string& text) {
        const std::size_t end = text.rfind(joint);
        if (end == std::string::npos) return std::nullopt;
        return ScannerChoice{text.substr(0, end), text.substr(end + std::size(joint) - 1)};
    }

  private:
    static constexpr char joint[] = " on ";
};
