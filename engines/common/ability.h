// What an engine's scanner says of itself, in the records that callers read.
#pragma once

#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

// Texts lose the blanks at their end.
void FillAbility(const engine::InquiryData& scanner, EngineAbility& ability);
void FillAbilityEx(const engine::InquiryData& scanner, const char* interface, EngineAbilityEx& ability);
