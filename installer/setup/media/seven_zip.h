// Encrypted 7z archives, which libarchive can't read: the program of the package "7zip" does.
#pragma once

#include <sys/types.h>

#include <cstddef>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "installer/setup/media/archive.h"

namespace installer {

class SevenZip {
  public:
    static bool IsNeededFor(const std::string& file);

    SevenZip(const std::string& file, const std::string& password);

    std::optional<ArchiveEntry> Next();
    std::span<const std::byte> Read();

  private:
    // The program at work. The password goes into its standard input, where no list of processes shows it.
    class Process {
      public:
        Process(std::vector<std::string> arguments, const std::string& password);
        ~Process();
        Process(const Process&) = delete;
        Process& operator=(const Process&) = delete;

        std::size_t Read(std::byte* buffer, std::size_t size);  // 0: all has been read

      private:
        int output_ = -1;
        pid_t id_ = 0;
    };

    struct Packed {
        ArchiveEntry entry;
        std::optional<unsigned long> checksum;
    };
    static std::deque<Packed> List(const std::string& file, const std::string& password);

    std::deque<Packed> left_;
    Process contents_;  // of all entries, one behind the other
    std::size_t rest_ = 0;
    std::optional<unsigned long> checksum_;  // what the entry's has to be
    unsigned long sum_ = 0;
    std::vector<std::byte> buffer_;
};

}  // namespace installer
