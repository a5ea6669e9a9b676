/*
 * Walks a path part by part from "/", following links itself, to settle which place later calls
 * should use. For root, where somebody else could exchange a part on the way, the result is held
 * open and named through /proc/self/fd; otherwise the path stays as it was given. A link that
 * doesn't pass the checks ends the walk and is kept in `foreignLink_`.
 */
#include "platform/system/held_path.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <vector>

namespace fs = std::filesystem;

namespace {

struct stat StatusOf(int file) {
    struct stat status = {};
    fstat(file, &status);
    return status;
}

Descriptor OpenPart(int folder, const fs::path& name) {
    // O_PATH needs no right to read the file, and together with O_NOFOLLOW it opens a link itself,
    // so that StatusOf sees the link and not its target.
    return Descriptor(openat(folder, name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
}

// Ordinary users trust whose folder it is, and whom he lets write there: all but everybody.
bool IsTrustedLink(const struct stat& link, const struct stat& folder) {
    const bool isOwn = link.st_uid == 0 || link.st_uid == geteuid();
    return isOwn || (geteuid() != 0 && (link.st_uid == folder.st_uid || !(folder.st_mode & S_IWOTH)));
}

// The first one last.
void AddParts(std::vector<fs::path>& parts, const fs::path& path) {
    // `parts` is a stack whose back is the next part. With "b" still to go, a link to "c/d" makes
    // it b, d, c. ".." stays in, since its meaning depends on the links before it.
    const std::vector<fs::path> all(path.begin(), path.end());
    for (auto part = all.rbegin(); part != all.rend(); ++part)
        if (!part->empty() && *part != "." && !part->is_absolute()) parts.push_back(*part);
}

}  // namespace

static constexpr const char* held = "/proc/self/fd/";

void HeldPath::Hold(Descriptor file, const std::string& name) {
    held_ = std::move(file);
    // The name leads to the open file even after a rename, but only while `held_` stays open.
    place_ = held + std::to_string(held_) + name;
}

bool HeldPath::IsHeld(const std::string& place) {
    return place.starts_with(held);
}

HeldPath::HeldPath(const std::string& linuxPath, What what) : place_(linuxPath) {
    if (linuxPath.empty()) return;
    const bool isRoot = geteuid() == 0;
    std::vector<fs::path> parts;  // still to go
    AddParts(parts, fs::absolute(linuxPath));
    fs::path way = "/";
    Descriptor reached = OpenPart(AT_FDCWD, way);
    bool isFixed = true;  // nobody else can put anything else there
    for (int linksLeft = 40; !parts.empty();) {
        const fs::path name = parts.back();
        parts.pop_back();
        const struct stat folder = StatusOf(reached);
        const bool isRoots = isFixed && folder.st_uid == 0;
        const bool isClosed = isRoots && !(folder.st_mode & (S_IWGRP | S_IWOTH));
        Descriptor next = parts.empty() && what == ItsName ? Descriptor() : OpenPart(reached, name);
        if (next < 0) {
            // If only the last part is missing or left unopened, its folder is held and the name
            // added, so that it can still be created there. If an earlier part is missing, the
            // place names no open descriptor and later calls fail.
            if (isRoot && !isClosed) Hold(parts.empty() ? std::move(reached) : Descriptor(), "/" + name.string());
            return;
        }
        const struct stat found = StatusOf(next);
        // In folders such as /tmp nobody else can move what is root's.
        isFixed = !isRoot || isClosed || (isRoots && folder.st_mode & S_ISVTX && found.st_uid == 0);
        const bool isLink = S_ISLNK(found.st_mode), leadsOn = isLink || name == "..";
        // Forty links are followed and the next is refused, which also ends links that lead in a
        // circle.
        if ((leadsOn && !isFixed) || (isLink && (!IsTrustedLink(found, folder) || linksLeft-- == 0))) {
            foreignLink_ = way / name;
            Hold(Descriptor(), "");
            return;
        }
        if (!isLink) {
            way /= name;
            reached = std::move(next);
            continue;
        }
        std::error_code none;
        const fs::path target = fs::read_symlink(way / name, none);
        AddParts(parts, target);
        // A relative target goes on from the link's own folder, which `reached` still holds.
        if (target.is_absolute()) reached = OpenPart(AT_FDCWD, way = "/");
    }
    if (!isFixed) Hold(std::move(reached), "");
}
