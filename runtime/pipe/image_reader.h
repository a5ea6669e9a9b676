// Reads the pages of image files as uncompressed rows.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/pipe/page_format.h"

class ImageReader {
  public:
    // By the file's content, whatever its name; null when it's no image.
    static std::unique_ptr<ImageReader> Open(const std::string& path);
    virtual ~ImageReader() = default;

    // False when there is no further page.
    virtual bool NextPage() { return false; }

    const PageFormat& Format() const { return format_; }
    std::vector<BYTE> ReadPage();  // throws an error number when it's damaged

  protected:
    virtual void ReadRow(BYTE* row) = 0;

    PageFormat format_;
};

std::unique_ptr<ImageReader> OpenTiff(const std::string& linuxPath);
std::unique_ptr<ImageReader> OpenJpeg(const std::string& linuxPath);
