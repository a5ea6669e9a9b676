// An object that is there until the process is gone: threads may still use it while the program ends.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

template <typename Kind>
class Lasting {
  public:
    template <typename... Arguments>
    explicit Lasting(Arguments&&... arguments) {
        std::construct_at(reinterpret_cast<Kind*>(storage_), std::forward<Arguments>(arguments)...);
    }
    Lasting(const Lasting&) = delete;
    Lasting& operator=(const Lasting&) = delete;
    Kind* operator->() { return std::launder(reinterpret_cast<Kind*>(storage_)); }
    Kind& operator*() { return *operator->(); }

  private:
    alignas(Kind) std::byte storage_[sizeof(Kind)];
};
