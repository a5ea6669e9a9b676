// What an engine's scanner says of itself, in the records that callers read.
#pragma once

#include <algorithm>
#include <string_view>

#include "engines/common/command_link.h"
#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

// Line art, and colour in one pass: engines on USB tell it of all scanners.
inline constexpr BYTE modesOverUsb = 0xA0;

// What scanners with a short answer don't tell has the usual values then.
void Inquire(CommandLink& link, engine::InquiryData& scanner);
void AddWhatIsMissing(engine::InquiryData& scanner);

// Texts lose the blanks at their end.
template <std::size_t size>
void SetText(char (&field)[size], std::string_view text, std::size_t longest = size - 1) {
    text = text.substr(0, longest);
    const std::size_t end = text.find_last_not_of(std::string_view(" \0", 2));
    std::ranges::copy(text.substr(0, end + 1), field);
}
void FillAbility(const engine::InquiryData& scanner, EngineAbility& ability);
void FillAbilityEx(const engine::InquiryData& scanner, const char* interface, EngineAbilityEx& ability);
