// Something that has another value for a while.
#pragma once

#include <utility>

template <typename T>
class Meanwhile {
  public:
    Meanwhile(T& place, T value) : place_(place), before_(std::exchange(place, std::move(value))) {}
    ~Meanwhile() { place_ = std::move(before_); }
    Meanwhile(const Meanwhile&) = delete;
    Meanwhile& operator=(const Meanwhile&) = delete;

  private:
    T& place_;
    T before_;
};
