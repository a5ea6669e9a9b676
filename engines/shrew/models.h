// What INQUIRY doesn't tell of a scanner: the line has had many names, and some models can less than they say.
#pragma once

#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

enum ShrewModel : int { FineColoursOnly = 9, OstrelS83 = 24, OstrelS15 = 25, OstrelS35 = 30 };

// 0: any other. A product may stand for another one: "OSTREL s15=KF655C" in section [SCSI] of cvdrv.ini.
int ModelOf(const engine::InquiryData& scanner);
int RevisionOf(const engine::InquiryData& scanner);  // "1.08" is 108

void Correct(const engine::InquiryData& scanner, EngineAbility& ability);
void Correct(const engine::InquiryData& scanner, EngineAbilityEx& ability);
