// The lines of a sheet's back, which come together with those of the front. Many of them wait in a file.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/system/files.h"

class BackSide {
  public:
    BackSide() = default;
    ~BackSide() { Clear(); }
    BackSide(const BackSide&) = delete;
    BackSide& operator=(const BackSide&) = delete;

    void Begin(std::size_t size);  // throws when there is no room for a file
    void Add(std::span<const std::uint8_t> lines);
    std::vector<std::uint8_t> Take(
        std::size_t size);  // from the beginning on; less where a short sheet has ended
    void Clear();
    bool IsBegun() const { return taken_ != 0; }

  private:
    std::vector<std::uint8_t> memory_;
    std::size_t size_ = 0, taken_ = 0;
    std::string path_;
    HANDLE file_ = INVALID_HANDLE_VALUE;
};
