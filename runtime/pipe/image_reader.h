// Reads the pages of image files as uncompressed rows.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/system/files.h"
#include "platform/system/page_memory.h"
#include "runtime/pipe/page_format.h"

class ImageReader {
  public:
    // By the file's content, whatever its name; null when it's no image.
    static std::unique_ptr<ImageReader> Open(const std::string& path);
    virtual ~ImageReader() = default;

    // False when there is no further page.
    virtual bool NextPage() { return false; }

    const PageFormat& Format() const { return format_; }
    std::size_t PageSize() const { return format_.RowBytes() * static_cast<std::size_t>(format_.length); }
    // Fills `page`, whose memory may have held another one. Throws an error number when the image is damaged.
    void ReadPage(PageBytes& page);

  protected:
    virtual void ReadRow(BYTE* row) = 0;

    PageFormat format_;
};

Rational AsResolution(double dotsPerInch);  // whole where it is

// From the start of the file. Null when it's damaged.
std::unique_ptr<ImageReader> OpenTiff(Stream file);
std::unique_ptr<ImageReader> OpenJpeg(Stream file);
