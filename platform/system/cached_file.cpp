#include "platform/system/cached_file.h"

#include <cstdio>
#include <filesystem>

bool SetAside(const std::string& path, const std::string& fault) {
    std::string kept;
    std::error_code error;
    for (int number = 1; kept.empty() || std::filesystem::exists(kept, error); ++number)
        kept = path + ".damaged-" + std::to_string(number);
    std::filesystem::rename(path, kept, error);
    std::fprintf(stderr, "%s was damaged (%s). It is kept as %s; settings that can't be read start anew.\n",
                 path.c_str(), fault.c_str(), error ? path.c_str() : kept.c_str());
    return !error;
}
