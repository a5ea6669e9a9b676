// Tables of settings that are made of other ones:
//
//     const Setting changes[] = {
//         {.name = "Sensitivity", .choice = choice::Range(0, 255)},    // states only what differs
//         {.name = "GammaMetaIndex", .choice = choice::List({0, 1})},  // new: stands last
//     };
//     static const std::vector<Setting> settings = Vary(FamilySettings(), changes, {"UsePrePick", "Backing"});
//
// Vary keeps the order of the other table. Where the order is the driver's own, it lists all its rows and takes what
// they leave out from a pool that several drivers share:
//
//     static const std::vector<Setting> settings = CompletedFrom(ownRows, FamilySettings());
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

#include "kit/settings/setting.h"

// Those in `without` become silent, since shared rules and dialogs still ask for them. All rows must live as long as the
// program.
std::vector<Setting> Vary(std::span<const Setting> table, std::span<const Setting> changes,
                          std::initializer_list<std::string_view> without = {});

std::vector<Setting> CompletedFrom(std::span<const Setting> table, std::span<const Setting> pool);

// The row with everything that it leaves out taken from `base`.
Setting Completed(const Setting& row, const Setting& base);
