/*
 * Numbers for the sample; SAMPLE_LIST follows SAMPLE_GAMMA and so is 1018.
 */
#pragma once

inline constexpr int SAMPLE_TITLE = 128;
inline constexpr int SAMPLE_EMPTY = 129;
enum SampleControls { SAMPLE_GAMMA = 1017, SAMPLE_LIST };
