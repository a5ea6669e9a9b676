// The basic types of the operating-system interface that the whole system is written against.
//
// Three things differ from what 32-bit code would expect:
//  - a handle is a small number out of a table, never an address, so it fits everywhere;
//  - message parameters are as wide as a pointer;
//  - narrow text is UTF-8, wide text is UTF-16.
#pragma once

#include <cstddef>
#include <cstdint>

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using ULONGLONG = std::uint64_t;
using INT = std::int32_t;
using UINT = std::uint32_t;
using LONG = std::int32_t;
using LONGLONG = std::int64_t;
using BOOL = std::int32_t;
using WCHAR = char16_t;

using INT_PTR = std::intptr_t;
using UINT_PTR = std::uintptr_t;
using DWORD_PTR = std::uintptr_t;

using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using HRESULT = std::int32_t;
using COLORREF = std::uint32_t;
using ATOM = std::uint16_t;
using LCID = std::uint32_t;
using LANGID = std::uint16_t;

using HANDLE = std::uint32_t;
using HINSTANCE = HANDLE;
using HMODULE = HANDLE;
using HGLOBAL = HANDLE;
using HKEY = HANDLE;
using HWND = HANDLE;
using HMENU = HANDLE;
using HDC = HANDLE;
using HGDIOBJ = HANDLE;
using HBITMAP = HANDLE;
using HBRUSH = HANDLE;
using HPEN = HANDLE;
using HFONT = HANDLE;
using HRGN = HANDLE;
using HICON = HANDLE;
using HCURSOR = HANDLE;
using HHOOK = HANDLE;

#ifndef TRUE  // other libraries have macros of these names, with the same values
inline constexpr BOOL TRUE = 1;
#endif
#ifndef FALSE
inline constexpr BOOL FALSE = 0;
#endif
inline constexpr HANDLE INVALID_HANDLE_VALUE = 0xFFFFFFFF;
inline constexpr std::size_t MAX_PATH = 260;

struct POINT {
    LONG x = 0;
    LONG y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx = 0;
    LONG cy = 0;
    bool operator==(const SIZE&) const = default;
};

struct RECT {
    LONG left = 0;
    LONG top = 0;
    LONG right = 0;
    LONG bottom = 0;
    bool operator==(const RECT&) const = default;
};

constexpr WORD LOWORD(std::uintptr_t value) {
    return static_cast<WORD>(value & 0xFFFF);
}
constexpr WORD HIWORD(std::uintptr_t value) {
    return static_cast<WORD>((value >> 16) & 0xFFFF);
}
constexpr LONG MAKELONG(std::uint32_t low, std::uint32_t high) {
    return static_cast<LONG>((low & 0xFFFF) | (high & 0xFFFF) << 16);
}
constexpr LPARAM MAKELPARAM(std::uint32_t low, std::uint32_t high) {
    return static_cast<std::uint32_t>(MAKELONG(low, high));
}
