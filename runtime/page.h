// A page in memory: what drivers collect for image processing and previews.
#pragma once

#include <map>
#include <vector>

#include "platform/system/handles.h"
#include "platform/system/page_memory.h"
#include "runtime/pipe/page_format.h"

class Page : public HandleObject {
  public:
    // A resolution is one number here: the numerator in the low half, the denominator above it.
    void SetTag(int tag, LONG value);
    LONG GetTag(int tag) const;  // 0 when it was never set
    void SetResolution(int tag, Rational value) { resolutions_[tag] = value; }
    void SetColorMap(std::vector<WORD> colors) { colorMap_ = std::move(colors); }
    void Append(const void* data, std::size_t size);
    void End();
    void Clear();

    PageFormat Format() const;
    void SendTagsTo(const ModuleRecord& module) const;
    const PageBytes& Data() const { return data_; }

  private:
    std::size_t AnnouncedSize() const;

    std::map<int, LONG> tags_;
    std::map<int, Rational> resolutions_;
    std::vector<WORD> colorMap_;
    PageBytes data_;
    std::size_t mostBytes_ = 0;
};
