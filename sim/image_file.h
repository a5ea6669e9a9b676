// Image files as sheets of paper: PNG, JPEG and TIFF (its first page).
#pragma once

#include "sim/paper.h"

namespace sim {

struct ImageFile {
    int width = 0;  // 1/1200 inch, by the file's resolution or 300 dots per inch
    int length = 0;
    Painter painter;
};

ImageFile ReadImageFile(const std::string& path);  // throws std::invalid_argument with the path

}  // namespace sim
