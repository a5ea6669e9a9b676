// The files of a batch. Compressing takes longer than all else in a scan, so several pages are written at
// once while the next ones are being scanned.
#pragma once

#include <deque>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "runtime/lw1.h"

// A page in memory, as the scanner delivered it.
class PageImage {
  public:
    PageImage() { LW1_OpenPage(&handle_); }
    ~PageImage() { LW1_ReleasePage(handle_); }
    PageImage(const PageImage&) = delete;
    PageImage& operator=(const PageImage&) = delete;

    HANDLE Handle() const { return handle_; }
    void Clear() { LW1_ClearPage(handle_); }
    LONG Tag(int tag) const;
    std::size_t Size() const;

  private:
    HANDLE handle_ = 0;
};

// Black and white becomes Group 4, grey and colour JPEG, and pages with a palette lose nothing; what the
// scanner has compressed stays as it is.
ResultWord WritePage(const PageImage& image, const std::string& fileName, bool compresses);

class PageWriter {
  public:
    explicit PageWriter(bool compresses) : compresses_(compresses) {}
    ~PageWriter() { Finish(); }
    PageWriter(const PageWriter&) = delete;
    PageWriter& operator=(const PageWriter&) = delete;

    std::unique_ptr<PageImage> NewPage();  // an empty one, in the memory of one that has been written

    // The result comes when this page and all before it are written: behind one that failed there are no
    // files. Waits while many large pages are in memory.
    std::shared_future<ResultWord> Write(std::unique_ptr<PageImage> image, const std::string& fileName);

    bool HasFailed() const;
    ResultWord Finish() const;  // the first failure, or 0

  private:
    const bool compresses_;
    std::deque<std::shared_future<ResultWord>> pages_;

    std::mutex lock_;
    std::vector<std::unique_ptr<PageImage>> written_;
};
