// Engines that clean, straighten and read scanned pages. Classes are created by their identifiers, through
// the registry; operations stand at the places where the engines of all makers have them.
//
// A page goes through a chain of filters:
//
//     ComPtr<IPageImage> image = ...;              // the class pageImage, after IPageSource::put_Page
//     chain->Add(filter, 1);
//     chain->Process(image.Get(), processed.Out());
//     processed->get_Output(&module);              // delivers the page, as a scanner's driver would
//     processed->get_Results(codes.Out());         // what detectors in the chain have found
//
// Settings are texts that only the engine understands.
#pragma once

#include "platform/com/automation.h"
#include "runtime/protocol.h"

// An interface whose own operations begin so many places later. What stands there is called by nobody.
template <typename Parent, int places>
struct Behind : Behind<Parent, places - 1> {
    virtual HRESULT Unused(Behind*) { return E_NOTIMPL; }

  protected:
    ~Behind() = default;
};
template <typename Parent>
struct Behind<Parent, 0> : Parent {
  protected:
    ~Behind() = default;
};

struct IFilter : Interface<"8709061B-99A4-4DCE-97DB-440548E2BD7E", IDispatch> {
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT Clone(IFilter** copy) = 0;
    virtual HRESULT get_Settings(BSTR* settings) = 0;
};

// ---- Pages

struct ICode : Interface<"5B0C9E52-7E0B-4B59-9B35-0C6B2B5A7D10", IDispatch> {
    virtual HRESULT get_Name(BSTR* name) = 0;  // "Barcode" or "Patchcode"
    virtual HRESULT Unused8() { return E_NOTIMPL; }
    // An IBarcode, or the patch code's letter.
    virtual HRESULT get_Value(VARIANT* value) = 0;
};

struct IBarcode : Interface<"F90F3AB2-63F3-4315-A1AF-FD8851CFF4CB", IDispatch> {
    virtual HRESULT get_Text(BSTR* text) = 0;
    virtual HRESULT get_TypeMask(LONG* mask) = 0;  // one bit
    virtual HRESULT get_Left(LONG* dots) = 0;
    virtual HRESULT get_Top(LONG* dots) = 0;
    virtual HRESULT get_Width(LONG* dots) = 0;
    virtual HRESULT get_Length(LONG* dots) = 0;
};

struct ICodes : Interface<"8C5B610D-09AE-413E-8C11-70014A988D44", Behind<IDispatch, 1>> {
    virtual HRESULT get_Item(LONG index, ICode** code) = 0;  // from 1
    virtual HRESULT get_Count(LONG* count) = 0;
};

struct IPageSource : Interface<"62C2F7D0-25E5-4101-A9DF-88C822FF712B", IDispatch> {
    virtual HRESULT put_Page(HANDLE page) = 0;  // in the runtime's memory (LW1_OpenPage)
};

struct IPageImage : Interface<"F19989C9-2665-4533-A4BB-E623A8A0393E", Behind<IDispatch, 7>> {
    virtual HRESULT get_Output(ModuleRecord** module) = 0;  // open; the caller closes it
    virtual HRESULT get_Results(ICodes** codes) = 0;
};

inline constexpr CLSID pageImage{"7472B8A5-AD0E-45EA-881D-56FCC9657924"};

// ---- Chains

struct IFilterChain : Interface<"04E3B08F-82C0-4240-9320-13A789E8AA71", Behind<IDispatch, 1>> {
    virtual HRESULT get_Item(LONG index, IFilter** filter) = 0;  // from 1
    virtual HRESULT Unused9() { return E_NOTIMPL; }
    virtual HRESULT get_Count(LONG* count) = 0;
    virtual HRESULT Add(IFilter* filter, LONG position) = 0;  // from 1
    virtual HRESULT Remove(VARIANT index) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT Unused14() { return E_NOTIMPL; }
    virtual HRESULT Unused15() { return E_NOTIMPL; }
    virtual HRESULT get_Settings(BSTR* settings) = 0;
    virtual HRESULT put_Settings(BSTR settings) = 0;  // with all filters
    virtual HRESULT Process(IPageImage* image, IPageImage** processed) = 0;
};

inline constexpr CLSID filterChain{"69FAB274-9608-4026-9A56-8910401F4A61"};

// ---- Detectors. Types of bar codes are bits of a mask

struct DetectorSettings : Behind<IDispatch, 2> {
    virtual HRESULT get_Settings(BSTR* settings) = 0;
    virtual HRESULT put_Settings(BSTR settings) = 0;

  protected:
    ~DetectorSettings() = default;
};

struct IBarcodeDetector : Interface<"CD821052-1334-43DF-866C-11A836597182", Behind<DetectorSettings, 9>> {
    virtual HRESULT put_TypeMask(LONG mask) = 0;
    virtual HRESULT get_TypeMask(LONG* mask) = 0;
};
// The second generation works alike.
struct IBarcodeDetector2 : Interface<"FF816CEC-6EF8-4940-8FF4-B7F743346838", IBarcodeDetector> {};

struct IPatchcodeDetector : Interface<"4BDDD6AA-1D92-4EE6-B9B8-068A9A641C21", DetectorSettings> {};

inline constexpr CLSID barcodeDetector{"A363E080-8C26-4703-8E75-531B2C7BF99B"};
inline constexpr CLSID barcodeDetector2{"D0E6E695-7728-450F-8A08-F92B310D4C6E"};
inline constexpr CLSID patchcodeDetector{"14293E82-081B-45DF-8F2A-4D764D19041B"};

// ---- Filters that change a page's shape

struct IBlackOverscanRemoval : Interface<"366CB892-0DAC-4BDE-B289-8927A15948AD", Behind<IDispatch, 16>> {
    // 0: the border becomes white and the page keeps its size.
    virtual HRESULT put_Crops(std::int16_t crops) = 0;
    virtual HRESULT Unused24() { return E_NOTIMPL; }
    // What is darker than the threshold (0 black, 255 white) may be border; a contrast above 100 percent
    // draws it nearer to the middle.
    virtual HRESULT put_ColorThreshold(std::int16_t percent) = 0;
    virtual HRESULT get_ColorThreshold(std::int16_t* percent) = 0;
    virtual HRESULT put_GreyThreshold(std::int16_t percent) = 0;
    virtual HRESULT get_GreyThreshold(std::int16_t* percent) = 0;
    virtual HRESULT put_ColorContrast(std::int16_t percent) = 0;
    virtual HRESULT get_ColorContrast(std::int16_t* percent) = 0;
    virtual HRESULT put_GreyContrast(std::int16_t percent) = 0;
    virtual HRESULT get_GreyContrast(std::int16_t* percent) = 0;
};

// Which edges of print tell how crooked a page is.
enum SkewDirection : LONG { VerticalSkew = 1, HorizontalSkew = 2, AnySkew = 3 };

struct IDeskew : Interface<"20FC237A-880B-43E7-8F59-7C05D8A74302", Behind<IDispatch, 15>> {
    virtual HRESULT put_KeepsSize(std::int16_t keeps) = 0;
    virtual HRESULT Unused23() { return E_NOTIMPL; }
    virtual HRESULT Unused24() { return E_NOTIMPL; }
    virtual HRESULT Unused25() { return E_NOTIMPL; }
    virtual HRESULT Unused26() { return E_NOTIMPL; }
    virtual HRESULT put_FillColor(LONG color) = 0;  // RGB
    virtual HRESULT get_FillColor(LONG* color) = 0;
    virtual HRESULT put_Direction(LONG direction) = 0;
    virtual HRESULT get_Direction(LONG* direction) = 0;
};

inline constexpr CLSID blackOverscanRemoval{"1C48F3E0-CC3C-446F-AB94-F8FD5E7A2618"};
inline constexpr CLSID deskew{"A41AFC58-D28F-4ABF-BBA4-4BB76426E051"};

// ---- Filters that have nothing but their settings

namespace filter {
inline constexpr CLSID BorderRemoval{"683CD6A8-1E1D-43D0-8F3C-2B84D61DB4EB"};
inline constexpr CLSID Dilation{"7FDA70BB-8851-4242-9145-6D03871199F7"};
inline constexpr CLSID Erosion{"44B437EC-5E76-4D8D-8525-19694047BCBD"};
inline constexpr CLSID HalftoneRemoval{"0CE95B61-5507-4A85-89C7-633DA8599E67"};
inline constexpr CLSID HoleRemoval{"2C68FFFD-52FA-491E-A984-7E17B7A4879C"};
inline constexpr CLSID InvertImage{"22FACBB9-A2C3-47DB-BC12-9882B0D0A09B"};
inline constexpr CLSID LineRemoval{"A43B4778-1AEC-4649-8D6B-F32A1450660D"};
inline constexpr CLSID NoiseRemoval{"94B0B6A1-7139-4465-BF38-CF524890FD38"};
inline constexpr CLSID Skeleton{"82BE0CD5-7FEC-4868-9C8A-2245C1CA3C54"};
inline constexpr CLSID Smoothing{"7108E842-AA5F-485D-BC80-4CEE9B06D9CC"};
inline constexpr CLSID Crop{"E0534517-728E-4D88-9739-A922AAD33C69"};
}  // namespace filter

// ---- The user's way to a filter's settings

struct IFilterDialog : Interface<"A94CF496-8116-4E11-BA04-5482D6174538", Behind<IDispatch, 1>> {
    virtual HRESULT Show(IFilter* filter, std::int16_t offersPdf417, LONG* result) = 0;
};

inline constexpr CLSID filterDialog{"D1EC8711-B9F2-425F-99BD-4416DB51041A"};
