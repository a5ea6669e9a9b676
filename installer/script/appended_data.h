// Programs with data behind them: setups carry their script so.
#pragma once

#include <cstdint>
#include <string>

namespace installer {

// Where the program's own image ends and what was appended begins; the whole length when there is nothing.
std::int64_t GetImageFileSize(const std::string& program);
bool CopyAppendedData(const std::string& program, const std::string& target);
// Puts this program's image in front of the file; the old one stays beside it with ".nox" added.
bool AppendToStub(const std::string& program, const std::string& file);

}  // namespace installer
