// Tables of settings that are made of other ones: a row stands only for what differs.
//
//     constexpr const char* order[] = {"Configurations...Mode", "Sensitivity", "YieldProc"};
//     static const Setting own[] = {
//         {.name = "Sensitivity", .choice = choice::Range(0, 255)},  // the family's, with a choice of its own
//         {.name = "StartDelay", .choice = choice::Range(0, 60)},    // new, and in no order: stands last
//     };
//     static const std::vector<Setting> settings = InOrder(order, {own}, FamilySettings());
//
// `order` is that in which applications see the settings. "Configurations...Mode" stands for all from the one to the other in
// the usual order (StandardOrder). What the driver's own rows leave out is as in the pool that several drivers share, and then
// as in the kit (standard_settings.h). So a new setting is one row among the driver's own. One of the pool is the driver's when
// the order names it.
//
// A setting without a number is found by its name alone, and applications don't see it. Applications know the numbers below
// 28672, and most have one meaning for all drivers (runtime/protocol.h): give one only to a setting that means the same.
// What 1792 to 1898 mean, and 1417, 1445, 1691, 4188, 4194, 5134 and 5368, depends on the scanner's maker. 28672 to 29999
// are free for a driver's own. Those above are messages to pages on their way.
#pragma once

#include <initializer_list>
#include <source_location>
#include <span>
#include <string_view>
#include <vector>

#include "kit/settings/setting.h"

// All rows must live as long as the program.
std::vector<Setting> InOrder(std::span<const char* const> order,
                             std::initializer_list<std::span<const Setting>> parts,
                             std::span<const Setting> pool = {},
                             const std::source_location& place = std::source_location::current());

// For drivers that are nearly like another one: its table with some changes. What is new stands last. Those in `without`
// become silent, since shared rules and dialogs still ask for them.
//
//     static const std::vector<Setting> settings = Vary(FamilySettings(), changes, {"UsePrePick", "Backing"});
std::vector<Setting> Vary(std::span<const Setting> table, std::span<const Setting> changes,
                          std::initializer_list<std::string_view> without = {});

// The row with everything that it leaves out taken from `base`.
Setting Completed(const Setting& row, const Setting& base);
