#include "installer/setup/program/support_folder.h"

#include "installer/script/files.h"
#include "installer/script/messages.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"

namespace installer {

SupportFolder::SupportFolder(const std::string& temporaryFolder) : start_(temporaryFolder + "kze") {
    for (int number = 1; !lock_; ++number) {
        path_ = start_ + std::to_string(number);
        if (!CreateDirectory(path_.c_str(), nullptr)) {
            const DWORD reason = GetLastError();
            if (FolderExists(path_)) continue;
            throw Failure(Message::CannotMakeFolder, path_, reason);
        }
        lock_.emplace(path_);
        // Another run may have taken it for a forgotten one.
        if (lock_->IsTaken() || !FolderExists(path_)) lock_.reset();
    }
    path_ += "\\";
}

SupportFolder::~SupportFolder() {
    constexpr int passes = 3;  // a file that was still in use may be free the next time
    for (int i = 0; i < passes && FolderExists(path_); ++i) RemoveFolderTree(path_);
    for (const std::string& folder : ListSubfolders(FolderOf(start_), false)) {
        if (folder.starts_with(start_) && FolderLock(folder).IsHeld()) RemoveFolderTree(folder);
    }
}

}  // namespace installer
