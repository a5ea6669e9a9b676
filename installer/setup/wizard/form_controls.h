// The controls of the forms that setup itself brings.
#pragma once

inline constexpr int LANGUAGE_DIALOG = 301;
inline constexpr int PREPARING_DIALOG = 302;

inline constexpr int LANGUAGE_TEXT = 1301;
inline constexpr int LANGUAGE_LIST = 1302;
inline constexpr int PREPARING_TEXT = 1303;
inline constexpr int PREPARING_PROGRESS = 1304;
