#include "tools/capture/page_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "platform/com/error_info.h"
#include "platform/system/paths.h"
#include "tools/capture/texts.h"

namespace fs = std::filesystem;

void PageFiles::Open(IWkEngine& engine) const {
    fs::create_directories(folder_);
    Check(engine.put_OutputDirectory(BStr(SystemPath(fs::absolute(folder_).string()))));
}

KeptPage PageFiles::Keep(IWkPage& page) {
    BStr file;
    LONG bits = 0;
    KeptPage kept;
    page.get_FileName(file.Out());
    page.get_Width(&kept.width);
    page.get_Height(&kept.height);
    page.get_BitsPerPixel(&bits);
    kept.file = NameFile(LinuxPath(file.Text())).lexically_normal();
    kept.kind = Text(bits == 1 ? TEXT_BLACK_AND_WHITE : bits > 8 ? TEXT_COLOUR : TEXT_GREY);
    return kept;
}

// The engine's names are made for programs. An empty file keeps the new name from others who scan into the same folder.
fs::path PageFiles::NameFile(const fs::path& file) {
    fs::path path;
    int taken = -1;
    do {
        char name[30];
        std::snprintf(name, sizeof(name), "page-%03d.tif", ++lastNumber_);
        path = folder_ / name;
        taken = open(path.c_str(), O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    } while (taken < 0 && errno == EEXIST);
    if (taken < 0) return file;
    close(taken);
    std::error_code failure;
    fs::rename(file, path, failure);
    if (!failure) return path;
    fs::remove(path, failure);
    return file;
}
