// Holds a font, brush, bitmap or icon, and lets go of it at the end.
#pragma once

#include <utility>

#include "platform/drawing/gdi.h"

class GdiObject {
  public:
    GdiObject() = default;
    explicit GdiObject(HGDIOBJ object) : object_(object) {}
    GdiObject(GdiObject&& other) noexcept : object_(std::exchange(other.object_, 0)) {}
    GdiObject& operator=(GdiObject&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~GdiObject() {
        if (object_) DeleteObject(object_);
    }
    operator HGDIOBJ() const { return object_; }

  private:
    HGDIOBJ object_ = 0;
};
