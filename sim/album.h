// The pictures that were wanted last, so that a stack of equal sheets costs one drawing.
#pragma once

#include <algorithm>
#include <list>
#include <memory>
#include <mutex>

#include "sim/picture.h"

namespace sim {

template <typename Key>
class Album {
  public:
    explicit Album(std::size_t roomInBytes) : room_(roomInBytes) {}

    // `make` takes the picture when it isn't there.
    template <typename Make>
    std::shared_ptr<const Picture> Find(const Key& key, Make make) {
        const std::lock_guard guard(lock_);
        const auto known = std::ranges::find(pages_, key, &Page::key);
        if (known != pages_.end()) {
            pages_.splice(pages_.begin(), pages_, known);
            return pages_.front().picture;
        }
        pages_.push_front({key, std::make_shared<const Picture>(make())});
        filled_ += pages_.front().picture->data.size();
        for (; filled_ > room_ && pages_.size() > 1; pages_.pop_back())
            filled_ -= pages_.back().picture->data.size();
        return pages_.front().picture;
    }

  private:
    struct Page {
        Key key;
        std::shared_ptr<const Picture> picture;
    };

    const std::size_t room_;
    std::mutex lock_;
    std::list<Page> pages_;  // the latest first
    std::size_t filled_ = 0;
};

}  // namespace sim
