/*
 * Decodes the first pages of coming image files on other threads. Begin queues a path with its
 * stamp and starts the work; Take waits for the result and opens the file anew if its stamp no
 * longer fits.
 */
#include "runtime/pipe/read_ahead.h"

#include <algorithm>

#include "platform/system/paths.h"

namespace {

constexpr std::size_t mostFiles = 6;
constexpr std::size_t largest = std::size_t{64} << 20;  // bytes of a page

ReadAhead::File ReadFirstPage(const std::string& path) {
    ReadAhead::File file{ImageReader::Open(path), {}, {}};
    if (!file.image || file.image->PageSize() > largest) return file;
    try {
        file.image->ReadPage(file.rows);
    } catch (...) {
        file.damage = std::current_exception();
    }
    return file;
}

}  // namespace

void ReadAhead::Begin(const std::string& path) {
    // Skipping a file costs only time, as Take opens those that aren't queued.
    if (begun_.size() >= mostFiles || std::ranges::find(begun_, path, &Begun::path) != begun_.end()) return;
    begun_.push_back({path, FileStamp(LinuxPath(path)), std::async(std::launch::async, ReadFirstPage, path)});
}

// Who has saved it anew meanwhile wants to see that.
ReadAhead::File ReadAhead::Take(const std::string& path) {
    // A path that isn't found empties the whole queue. Dropping a future of std::async waits for
    // its task to end.
    begun_.erase(begun_.begin(), std::ranges::find(begun_, path, &Begun::path));
    if (begun_.empty()) return {ImageReader::Open(path), {}, {}};
    Begun begun = std::move(begun_.front());
    begun_.pop_front();
    File file = begun.file.get();
    return begun.stamp.Shows(FileStamp(LinuxPath(path))) ? std::move(file)
                                                         : File{ImageReader::Open(path), {}, {}};
}
