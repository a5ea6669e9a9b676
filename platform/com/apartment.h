// The apartments of the process. For platform/com alone.
#pragma once

#include <functional>
#include <memory>

#include "platform/types.h"

class Apartment : public std::enable_shared_from_this<Apartment> {
  public:
    static std::shared_ptr<Apartment> Current();  // null for a thread without one
    // Where objects of a class live that names this threading model; null or empty: no model.
    static std::shared_ptr<Apartment> ForModel(const char* threadingModel);

    explicit Apartment(bool single) : isSingle(single) {}
    virtual ~Apartment() = default;

    // Runs the action there and waits for it. False when the apartment has ended.
    virtual bool Call(const std::function<void()>& action) = 0;
    // Runs it there before any later call, without waiting for a busy thread. False as above.
    virtual bool Post(const std::function<void()>& action) = 0;
    virtual void End() = 0;

    const bool isSingle;
};
