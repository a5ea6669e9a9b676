// The installer's data on their way to the support and cache folders: unpacked, downloaded or copied.
#pragma once

#include <functional>

#include "installer/script/host.h"
#include "installer/script/messages.h"
#include "installer/script/worker.h"

namespace installer {

struct Extraction {
    std::string archive;
    std::string folder;  // is made
    std::string password{};
    bool keepPaths = true;   // else all files go into the folder itself
    bool overwrites = true;  // else files that are there stay as they are
    OthersUse others{};
    std::function<bool(const std::string& file, int percent)> progress{};  // false ends it
};

// Empty when all is there. Any archive that ArchiveReader reads; entries that would leave the folder are
// refused.
std::string ExtractSetupArchive(const Extraction& extraction);

inline constexpr const char* archiveNotReadable =
    "The archive cannot be opened: unsupported archive or incorrect password";

class SetupMedia : public Media {
  public:
    SetupMedia(const Messages& messages, const Product& product, Progress& progress)
        : messages_(messages), product_(product), progress_(progress) {}

    std::string ExtractArchive(const ArchiveJob& job, std::stop_token stop) override;
    bool DownloadWebMedia(const WebMediaJob& job, std::stop_token stop) override;
    void KeepDownload(const WebMediaJob& job) override;
    ExtractResult ExtractWebMedia(const WebMediaJob& job, std::stop_token stop) override;
    bool CopyMedia(const std::string& source, const std::string& folder, std::stop_token stop) override;

  private:
    std::string WaitingFile(const WebMediaJob& job) const;
    bool ShowFile(const std::string& title, const std::string& file, int percent,
                  const std::stop_token& stop);
    std::string InUsersWords(const std::string& error) const;  // of ExtractSetupArchive
    bool PlaceFiles(const std::string& archive, const std::string& unpacked, const std::string& folder);

    const Messages& messages_;
    const Product& product_;
    Progress& progress_;
};

}  // namespace installer
