// Reads the pages of image files as uncompressed rows.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "runtime/pipe/page_format.h"

class ImageReader {
  public:
    // By the file's content, whatever its name; null when it's no image that can be read.
    static std::unique_ptr<ImageReader> Open(const std::string& path);
    virtual ~ImageReader() = default;

    // False when there is no further page.
    virtual bool NextPage() { return false; }

    // The bytes read, 0 at the end of the page. Throws an error number when the file is damaged.
    std::size_t Read(std::span<BYTE> buffer);
    const PageFormat& Format() const { return format_; }

  protected:
    void BeginPage(PageFormat format);
    virtual void ReadRow(BYTE* row) = 0;

  private:
    PageFormat format_;
    LONG rowsLeft_ = 0;
    std::vector<BYTE> row_;    // one that is larger than the reader's buffer
    std::size_t rowRead_ = 0;  // how much of it has been handed out
};

std::unique_ptr<ImageReader> OpenTiff(const std::string& linuxPath);
std::unique_ptr<ImageReader> OpenJpeg(const std::string& linuxPath);
