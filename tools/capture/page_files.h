// The pages of a folder: "page-001.tif" and so on, behind those that are there already.
#pragma once

#include <filesystem>

#include "scanengine/interfaces.h"

struct KeptPage {
    std::filesystem::path file;
    LONG width = 0, height = 0;  // dots
    std::string kind;            // "black and white", in the user's language
};

class PageFiles {
  public:
    explicit PageFiles(std::filesystem::path folder) : folder_(std::move(folder)) {}

    // Makes the folder where the engine is to put its pages.
    void Open(IWkEngine& engine) const;
    KeptPage Keep(IWkPage& page);  // gives its file a number

  private:
    std::filesystem::path NameFile(const std::filesystem::path& file);

    const std::filesystem::path folder_;
    int lastNumber_ = 0;
};
