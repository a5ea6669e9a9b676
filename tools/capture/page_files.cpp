/*
 * Puts scanned pages under numbered names into a folder, as long as the disk that held the folder
 * at the start is mounted. HoldingDisk finds the mount point once, and PageFiles asks it before
 * the engine is told where to write and again for each page. Open has to come before Keep, since
 * it makes the folder.
 */
#include "tools/capture/page_files.h"

#include <sys/stat.h>

#include <stdexcept>

#include "platform/com/error_info.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "tools/capture/texts.h"

namespace fs = std::filesystem;

// Of what is mounted there, if anything is.
static dev_t DeviceAt(const fs::path& folder) {
    // 0 stands for nothing there, or for something that isn't a folder.
    struct stat status {};
    return stat((folder / ".").c_str(), &status) == 0 ? status.st_dev : 0;
}

HoldingDisk::HoldingDisk(const fs::path& folder) {
    std::error_code failure;
    // Climbs until a place has another device than its parent: from /media/stick/scans to
    // /media/stick. Folders that don't exist yet give 0 and are passed over. The root is never
    // tried, so a folder on its disk leaves mountPoint_ empty.
    for (fs::path place = fs::weakly_canonical(folder, failure); place.has_relative_path();
         place = place.parent_path()) {
        const dev_t device = DeviceAt(place);
        if (!device || device == DeviceAt(place.parent_path())) continue;
        mountPoint_ = place;
        return;
    }
}

bool HoldingDisk::IsThere() const {
    if (mountPoint_.empty()) return true;
    const dev_t device = DeviceAt(mountPoint_);
    return device && device != DeviceAt(mountPoint_.parent_path());
}

std::string PageFiles::DiskHasGone() const {
    return Text(TEXT_DISK_HAS_GONE, {folder_.string()});
}

void PageFiles::Open(IWkEngine& engine) const {
    // Comes before create_directories, which would otherwise make the folder on the disk beneath
    // the mount point.
    if (!disk_.IsThere()) throw std::runtime_error(DiskHasGone());
    const bool isNew = fs::create_directories(folder_);
    const BStr name(SystemPath(fs::absolute(folder_).string()));
    std::error_code isMissing;  // not every name can be told to the engine
    if (!fs::equivalent(folder_, LinuxPath(name.Text()), isMissing)) {
        if (isNew) fs::remove(folder_, isMissing);
        throw fs::filesystem_error("", folder_, std::make_error_code(std::errc::invalid_argument));
    }
    Check(engine.put_OutputDirectory(name));
}

std::optional<KeptPage> PageFiles::Keep(IWkPage& page) {
    BStr file;
    LONG bits = 0;
    KeptPage kept;
    page.get_FileName(file.Out());
    page.get_Width(&kept.width);
    page.get_Height(&kept.height);
    page.get_BitsPerPixel(&bits);
    if (!disk_.IsThere()) {
        std::error_code failure;
        fs::remove(LinuxPath(file.Text()), failure);
        return std::nullopt;
    }
    kept.file = NameFile(LinuxPath(file.Text())).lexically_normal();
    page.Load(BStr(SystemPath(fs::absolute(kept.file).string())));  // so the engine's messages name it
    // 1 bit is black and white, 2 to 8 are grey, 24 are colour.
    kept.kind = Text(bits == 1 ? TEXT_BLACK_AND_WHITE : bits > 8 ? TEXT_COLOUR : TEXT_GREY);
    return kept;
}

// The engine's names are made for programs. An empty file keeps the new name from others who scan into the same folder.
fs::path PageFiles::NameFile(const fs::path& file) {
    const auto path = MakeNumberedFile(folder_.string(), "tif", lastNumber_);
    if (!path) return file;
    std::error_code failure;
    // The rename replaces the empty file. If it fails, that file is removed and the page keeps the
    // engine's name.
    fs::rename(file, *path, failure);
    if (!failure) return *path;
    fs::remove(*path, failure);
    return file;
}
