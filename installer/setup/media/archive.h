// Archives of any format that libarchive reads, and encrypted 7z ones, entry by entry.
#pragma once

#include <locale.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

struct archive;

namespace installer {

enum class ArchiveFault {
    NotFound = 1001,
    IllegalPath = 1002,
    NotReadable = 1003,
    Damaged = 1004,
    ProgramMissing = 1005,
    RefusedEntry = 1006,  // what() names it
};

class ArchiveError : public std::runtime_error {
  public:
    ArchiveError(ArchiveFault fault, const std::string& what) : std::runtime_error(what), fault(fault) {}
    const ArchiveFault fault;
};

struct ArchiveEntry {
    std::string name;  // with slashes; never leads out of the folder that it is unpacked to
    std::int64_t size = 0;
    bool isFolder = false;
    bool isProgram = false;
    bool isEncrypted = false;
    std::string link{};    // what a link leads to, from its own folder on; inside the folder, too
    std::string copyOf{};  // the entry before that has its content
};

class SevenZip;

class ArchiveReader {
  public:
    ArchiveReader(const std::string& file, const std::string& password);
    ~ArchiveReader();

    std::optional<ArchiveEntry> Next();
    std::span<const std::byte> Read();  // the entry's next bytes; none at its end
    std::string ReadAll();

  private:
    struct Close {
        void operator()(archive* archive) const;
    };
    std::unique_ptr<archive, Close> archive_;
    std::unique_ptr<SevenZip> sevenZip_;  // reads instead
    std::vector<std::byte> buffer_;
};

std::string SafeName(std::string name);        // throws for one that leads elsewhere
bool HoldsEncrypted(const std::string& file);  // names or contents

// Names in archives are UTF-8 while this lives, whatever the program's own language settings are.
class Utf8Names {
  public:
    Utf8Names();
    ~Utf8Names();
    Utf8Names(const Utf8Names&) = delete;
    Utf8Names& operator=(const Utf8Names&) = delete;

  private:
    const locale_t own_, previous_;
};

// All entries. Throws for a wrong password too, as far as the archive can tell.
std::vector<ArchiveEntry> ListArchive(const std::string& file, const std::string& password);

}  // namespace installer
