/*
 * Tag numbers that make the test driver jam or correct its length.
 */
#pragma once

namespace tiny {
inline constexpr int Broken = 1792;
inline constexpr int LateLength = 1793;
}  // namespace tiny
