// A maker's library that need not be installed. It counts only when it has every function that the driver
// wants:
//
//     OptionalLibrary skew("leveret.dll", {"CalcDetectSkew"});
//     if (skew) skew.Find<decltype(CalcDetectSkew)>("CalcDetectSkew")(...);
#pragma once

#include <initializer_list>
#include <utility>

#include "platform/system/module.h"

class OptionalLibrary {
  public:
    OptionalLibrary() = default;
    OptionalLibrary(const char* file, std::initializer_list<const char*> functions)
        : OptionalLibrary(LoadLibrary(file), functions) {}
    // Takes the handle over, for who has looked for the library himself.
    OptionalLibrary(HMODULE module, std::initializer_list<const char*> functions) : module_(module) {
        for (const char* function : functions) {
            if (module_ && !GetProcAddress(module_, function)) FreeLibrary(std::exchange(module_, 0));
        }
    }
    OptionalLibrary(OptionalLibrary&& other) noexcept : module_(std::exchange(other.module_, 0)) {}
    OptionalLibrary& operator=(OptionalLibrary other) noexcept {
        std::swap(module_, other.module_);
        return *this;
    }
    ~OptionalLibrary() {
        if (module_) FreeLibrary(module_);
    }

    explicit operator bool() const { return module_ != 0; }

    // Null without the library.
    template <typename Function>
    Function* Find(const char* name) const {
        return module_ ? FindExport<Function>(module_, name) : nullptr;
    }

  private:
    HMODULE module_ = 0;
};
