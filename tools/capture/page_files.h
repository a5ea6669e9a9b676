// The pages of a folder: "page-001.tif" and so on, behind those that are there already.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "scanengine/interfaces.h"

struct KeptPage {
    std::filesystem::path file;
    LONG width = 0, height = 0;  // dots
    std::string kind;            // "black and white", in the user's language
};

// The disk or network folder that holds a folder. When it has gone, an empty folder may still stand where it was, and what goes
// there is hidden as soon as it is back.
class HoldingDisk {
  public:
    HoldingDisk() = default;
    explicit HoldingDisk(const std::filesystem::path& folder);
    bool IsThere() const;

  private:
    std::filesystem::path mountPoint_;  // empty: the folder isn't on a disk that could go
};

class PageFiles {
  public:
    PageFiles(std::filesystem::path folder, HoldingDisk disk)
        : folder_(std::move(folder)), disk_(std::move(disk)) {}

    // Makes the folder where the engine is to put its pages. Throws when its disk has gone.
    void Open(IWkEngine& engine) const;
    // Gives its file a number. None: the disk has gone, and the page with it.
    std::optional<KeptPage> Keep(IWkPage& page);
    std::string DiskHasGone() const;  // in the user's words

  private:
    std::filesystem::path NameFile(const std::filesystem::path& file);

    const std::filesystem::path folder_;
    const HoldingDisk disk_;
    int lastNumber_ = 0;
};
