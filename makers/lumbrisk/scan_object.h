// The scan object of the maker Lumbrisk: it scans a sheet into a bitmap file and tells by events how far it is.
//
//     CreateObject(scanObjectClass, scanner);
//     scanner->put_ImageFile(BStr(path));
//     scanner->Open();
//     scanner->Scan();  // returns at once; PageWritten, PageEnded or PageFailed follows
//
// Of a page that the disk has no room for it leaves an empty file, and of one that is too large for the memory
// `pageWithoutMemory`.
//
// Callers that know no names find the operations by their places, so the order counts.
#pragma once

#include "platform/com/members.h"

inline constexpr CLSID scanObjectClass = "EFB4AF77-F452-4AAE-BE1C-AD8EDA2020B4";
inline constexpr IID scanObjectEvents = "BF53A548-D47E-408B-A872-031F16AF4EB3";

// The one event has its kind as argument.
inline constexpr DISPID scanEvent = 1;
namespace scan_event {
inline constexpr LONG PaperIn = 0x1001;
inline constexpr LONG PaperOut = 0x1002;
inline constexpr LONG Refused = 0x1003;
inline constexpr LONG PageFailed = 0x30010000;
inline constexpr LONG PageWritten = 0x30020000;
inline constexpr LONG PageEnded = 0x30030000;  // broken off, without a page
}  // namespace scan_event

enum class ScanMode : LONG { BlackAndWhite, Grey, Colour };

inline constexpr char pageWithoutMemory[] = "no memory";

struct IScanObject : Interface<"2BF0F63D-7BC8-4AB9-A164-82D8D9BFE46A", IDispatch> {
    static const MemberTable members;

    virtual HRESULT get_HasPaper(LONG* has) = 0;
    virtual HRESULT Close() = 0;
    virtual HRESULT Abort() = 0;  // PageEnded follows, also when no page was on its way
    virtual HRESULT get_Resolution(LONG* dotsPerInch) = 0;
    virtual HRESULT put_Resolution(LONG dotsPerInch) = 0;
    virtual HRESULT get_Brightness(LONG* percent) = 0;
    virtual HRESULT put_Brightness(LONG percent) = 0;
    virtual HRESULT get_Contrast(LONG* percent) = 0;
    virtual HRESULT put_Contrast(LONG percent) = 0;
    virtual HRESULT get_Mode(LONG* mode) = 0;
    virtual HRESULT put_Mode(LONG mode) = 0;
    virtual HRESULT get_IsOpen(LONG* open) = 0;
    virtual HRESULT get_LastEvent(LONG* kind) = 0;
    virtual HRESULT get_DetectsSize(LONG* detects) = 0;
    virtual HRESULT put_DetectsSize(LONG detects) = 0;  // else pages are as wide as the scanner
    virtual HRESULT get_Deskews(LONG* deskews) = 0;
    virtual HRESULT put_Deskews(LONG deskews) = 0;
    virtual HRESULT get_StatusText(BSTR* text) = 0;
    virtual HRESULT put_StatusText(BSTR text) = 0;
    virtual HRESULT get_ImageFile(BSTR* path) = 0;
    virtual HRESULT put_ImageFile(BSTR path) = 0;
    virtual HRESULT Open() = 0;
    virtual HRESULT Scan() = 0;
};
