// The runtime's texts for error numbers that a driver has no text of its own for.
#pragma once

#include <string_view>

// Callers bring buffers of this size, closing zero included.
inline constexpr std::size_t maximumErrorText = 128;

// What happened and what to do about it; empty for a number that isn't known.
std::string_view RuntimeErrorText(int number);
