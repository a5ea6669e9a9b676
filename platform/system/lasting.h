// An object that is there until the process is gone: threads may still use it while the program ends.
#pragma once

#include <cstddef>
#include <memory>
#include <new>

template <typename Kind>
class Lasting {
  public:
    Lasting() { std::construct_at(reinterpret_cast<Kind*>(storage_)); }
    Kind* operator->() { return std::launder(reinterpret_cast<Kind*>(storage_)); }
    Kind& operator*() { return *operator->(); }

  private:
    alignas(Kind) std::byte storage_[sizeof(Kind)];
};
