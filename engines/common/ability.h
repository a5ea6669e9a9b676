// What an engine's scanner says of itself, in the records that callers read.
#pragma once

#include "engines/common/command_link.h"
#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

// Line art, and colour in one pass: engines on USB tell it of all scanners.
inline constexpr BYTE modesOverUsb = 0xA0;

// What scanners with a short answer don't tell has the usual values then.
void Inquire(CommandLink& link, engine::InquiryData& scanner);
void AddWhatIsMissing(engine::InquiryData& scanner);

// Texts lose the blanks at their end.
void FillAbility(const engine::InquiryData& scanner, EngineAbility& ability);
void FillAbilityEx(const engine::InquiryData& scanner, const char* interface, EngineAbilityEx& ability);
