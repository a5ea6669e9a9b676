// The base of all modules that take a page from one side and hand it, changed, to the next.
//
// The buffer that brings a block belongs to the pipe: a converter may change the bytes where they are.
#pragma once

#include <span>
#include <vector>

#include "runtime/module.h"
#include "runtime/pipe/page_format.h"

using Block = std::span<BYTE>;

class Converter : public BuiltInModule {
  protected:
    // `page` is what comes in; each changes `next` to what goes out. All may throw an error number.
    virtual void Begin(PageFormat& next) = 0;
    virtual void Convert(Block data) = 0;
    virtual void Finish() {}

    void Output(std::span<const BYTE> data);
    // At the end of a page whose length the output must know: the rows that came, unless the page's length
    // was put right after the data had begun.
    void OutputRows(LONG rows);

    PageFormat page;

  private:
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) final;
    ResultWord PassOn(UINT message, WPARAM param1, LPARAM param2);
    void BeginOnce();

    bool begun_ = false;
    bool lengthIsFinal_ = false;
};

// Cuts a stream of blocks into whole units (rows, pixels). Only a unit that lies across two blocks is copied.
class UnitCutter {
  public:
    void Reset(std::size_t unit) {
        unit_ = std::max<std::size_t>(unit, 1);
        rest_.clear();
    }

    // Calls use(Block) with one or more whole units at a time.
    template <typename Use>
    void Cut(Block data, Use use) {
        if (!rest_.empty()) {
            const std::size_t missing = std::min(unit_ - rest_.size(), data.size());
            rest_.insert(rest_.end(), data.begin(), data.begin() + static_cast<std::ptrdiff_t>(missing));
            data = data.subspan(missing);
            if (rest_.size() < unit_) return;
            use(Block(rest_));
            rest_.clear();
        }
        const std::size_t whole = data.size() / unit_ * unit_;
        if (whole) use(data.first(whole));
        rest_.assign(data.begin() + static_cast<std::ptrdiff_t>(whole), data.end());
    }

  private:
    std::size_t unit_ = 1;
    std::vector<BYTE> rest_;
};
