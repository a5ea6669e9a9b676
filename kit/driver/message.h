// A message from the runtime, as the functions get it that answer it: a row each in message_table.cpp, and in the tables of
// drivers that do something of their own before or behind.
#pragma once

#include "kit/driver/driver.h"

template <typename Driver>
struct MessageCall {
    Driver& driver;
    UINT message;
    WPARAM param1;
    LPARAM param2;

    int TagId() const { return LOWORD(param1); }
    int Element() const { return HIWORD(param1); }
    SDKTagBaseC& Tag() const { return driver.GetTag(TagId()); }
    HWND Window() const { return static_cast<HWND>(param1); }
    const char* First() const { return reinterpret_cast<const char*>(param1); }
    const char* Text() const { return reinterpret_cast<const char*>(param2); }

    template <typename Value>
    Value& Answer() const {
        return *reinterpret_cast<Value*>(param2);
    }
    template <typename Value>
    ResultWord Give(Value value) const {
        if (param2) Answer<Value>() = value;
        return 0;
    }
    ResultWord GiveText(const std::string& text, std::size_t size) const {
        if (param2) SDKSafeStrCopy(&Answer<char>(), text.c_str(), size);
        return 0;
    }
};
