// Tables of settings that are another driver's but for a few rows:
//
//     const Setting changes[] = {
//         {.name = "Sensitivity", .choice = choice::Range(0, 255)},    // states only what differs
//         {.name = "GammaData"},                                       // as it is: the place for what follows
//         {.name = "GammaMetaIndex", .choice = choice::List({0, 1})},  // new: behind the row before it
//     };
//     static const std::vector<Setting> settings = Vary(FamilySettings(), changes, {"UsePrePick", "Backing"});
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

#include "kit/settings/setting.h"

// `without` names the rows that are left out. All rows must live as long as the program.
std::vector<Setting> Vary(std::span<const Setting> table, std::span<const Setting> changes,
                          std::initializer_list<std::string_view> without = {});

// The row with everything that it leaves out taken from `base`.
Setting Completed(const Setting& row, const Setting& base);
