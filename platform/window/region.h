// A set of pixels, kept as rectangles that don't overlap.
#pragma once

#include <cairo.h>

#include <memory>
#include <vector>

#include "platform/types.h"

class Region {
  public:
    Region() : region_(cairo_region_create(), cairo_region_destroy) {}
    explicit Region(const RECT& rect) : Region() { Add(rect); }
    Region(const Region& other) : region_(cairo_region_copy(other.region_.get()), cairo_region_destroy) {}
    Region& operator=(const Region& other) {
        region_.reset(cairo_region_copy(other.region_.get()));
        return *this;
    }

    void Add(const RECT& rect) {
        if (const auto area = Area(rect); area.width > 0) cairo_region_union_rectangle(region_.get(), &area);
    }
    void Add(const Region& other) { cairo_region_union(region_.get(), other.region_.get()); }
    void Remove(const RECT& rect) {
        if (const auto area = Area(rect); area.width > 0)
            cairo_region_subtract_rectangle(region_.get(), &area);
    }
    void Remove(const Region& other) { cairo_region_subtract(region_.get(), other.region_.get()); }
    void Limit(const RECT& rect) {
        const auto area = Area(rect);
        cairo_region_intersect_rectangle(region_.get(), &area);
    }
    void Limit(const Region& other) { cairo_region_intersect(region_.get(), other.region_.get()); }
    void Move(int dx, int dy) { cairo_region_translate(region_.get(), dx, dy); }
    void Clear() { *this = Region(); }

    bool IsEmpty() const { return cairo_region_is_empty(region_.get()); }
    RECT Bounds() const {
        cairo_rectangle_int_t area;
        cairo_region_get_extents(region_.get(), &area);
        return Rect(area);
    }
    std::vector<RECT> Rects() const {
        std::vector<RECT> rects(cairo_region_num_rectangles(region_.get()));
        for (std::size_t i = 0; i < rects.size(); ++i) {
            cairo_rectangle_int_t area;
            cairo_region_get_rectangle(region_.get(), static_cast<int>(i), &area);
            rects[i] = Rect(area);
        }
        return rects;
    }

  private:
    static cairo_rectangle_int_t Area(const RECT& rect) {
        const int width = rect.right - rect.left;
        const int height = rect.bottom - rect.top;
        return width > 0 && height > 0 ? cairo_rectangle_int_t{rect.left, rect.top, width, height}
                                       : cairo_rectangle_int_t{rect.left, rect.top, 0, 0};
    }
    static RECT Rect(const cairo_rectangle_int_t& area) {
        return {area.x, area.y, area.x + area.width, area.y + area.height};
    }

    std::unique_ptr<cairo_region_t, decltype(&cairo_region_destroy)> region_;
};
