// One page in the runtime's memory. Failures are thrown as the runtime's result.
#pragma once

#include <span>
#include <utility>

#include "kit/scan/messages.h"
#include "runtime/lw1.h"

class PageBuffer {
  public:
    PageBuffer();
    ~PageBuffer();
    PageBuffer(const PageBuffer&) = delete;
    PageBuffer& operator=(const PageBuffer&) = delete;

    // Whether the tag says something about the page's form, which is kept with it.
    bool Take(const SDKMsgC& tag);
    void Add(std::span<const BYTE> data);
    void End();

    LONG GetTag(int tag) const;
    HANDLE Handle() const { return page_; }
    HANDLE Detach() { return std::exchange(page_, 0); }

  private:
    HANDLE page_ = 0;
};
