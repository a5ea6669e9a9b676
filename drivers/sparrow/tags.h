// Sparrow's own settings. The image list is one text setting an entry, from 0x7000 on.
#pragma once

#include "runtime/settings.h"

namespace sparrow {

inline constexpr int IncludeSubfolders = 1812;
inline constexpr int ImageSource = 1813;
inline constexpr int ImageFolder = 1814;
inline constexpr int MixedFormats = 1815;  // 0: all pages must have the format of the first
inline constexpr int Restart = 1816;       // 1 begins again at the first file
inline constexpr int Loop = 1817;          // 1: begins again after the last file

enum Source : LONG { FromFolder = 0, FromList = 1 };

}  // namespace sparrow

LONG GetLong(const ModuleRecord& module, int tag, LONG fallback = 0);
std::string GetText(const ModuleRecord& module, int tag);  // "" when there is none
