// Modules and pages of the runtime that close at the end of their scope, also when something is thrown.
#pragma once

#include <string>
#include <utility>

#include "runtime/lw1.h"

class OpenModule {
  public:
    OpenModule() = default;
    ~OpenModule() { LW1_CloseModule(&record); }
    OpenModule(const OpenModule&) = delete;
    OpenModule& operator=(const OpenModule&) = delete;

    ResultWord Open(const std::string& name) { return LW1_OpenModule(0, name.c_str(), &record); }

    ModuleRecord record;
};

class RuntimePage {
  public:
    explicit RuntimePage(HANDLE page = 0) : page_(page) {}
    RuntimePage(RuntimePage&& other) noexcept : page_(std::exchange(other.page_, 0)) {}
    RuntimePage& operator=(RuntimePage other) noexcept {
        std::swap(page_, other.page_);
        return *this;
    }
    ~RuntimePage() {
        if (page_) LW1_ReleasePage(page_);
    }
    operator HANDLE() const { return page_; }

  private:
    HANDLE page_;
};
