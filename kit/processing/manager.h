// Image processing for a driver: cleans and straightens pages and reads their codes, with engines from other
// makers (makers/processing/engines.h).
//
// What is to be done stands in the driver's settings (kit/settings/processing.h). The user changes it in
// dialogs; a scan makes chains of filters from it once and runs each page through them (filter_pipe.cpp).
#pragma once

#include "imaging/quarter_turns.h"
#include "kit/processing/filter_driver.h"
#include "kit/settings/processing.h"
#include "makers/processing/engines.h"

class SDKDriverBaseC;

// Which generation of the engine reads bar codes for this scanner.
inline bool HasSecondBarcodeEngine(const Capabilities& can) {
    return can.barcodes != 0 && can.barcodeEngine == 2;
}

// A page that is turned on its way, with its size before that.
struct TurnedPage {
    QuarterTurn turn = QuarterTurn::None;
    LONG width = 0, length = 0;

    RECT PlaceOf(const RECT& place) const;
};

class CIPManager {
  public:
    explicit CIPManager(SDKDriverBaseC& driver) : driver_(driver) {}

    // Lets the user change the setup. Throws error::FilterFailed when an engine is missing or fails.
    void Configure(ProcessingDialog dialog, HWND parent, ProcessingSetup& setup);

    // For a scan, on its thread. `geometryOnly`: what suits grey and colour pages, too.
    static ComPtr<IFilterChain> CreateFilterChain(const ProcessingSetup& setup, bool geometryOnly);
    ComPtr<IFilterChain> CreateCodeChain(const ProcessingSetup& setup) const;
    // Tells a module the codes of a page: tags 1730 to 1735 and a mark behind each. They lie where they do on the page as it
    // is delivered.
    static void ReportCodes(IPageImage& page, const TurnedPage& delivered, const ModuleRecord& output);

  private:
    void ConfigureBarcodes(ProcessingSetup& setup) const;
    void ConfigureFilters(ProcessingDialog dialog, HWND parent, ProcessingSetup& setup) const;
    void TakeBarcodes(IBarcodeDetector& detector, ProcessingSetup& setup) const;

    ComPtr<IBarcodeDetector> AskBarcodeDetector(const ComPtr<IUnknown>& object) const;
    ComPtr<IBarcodeDetector> CreateBarcodeDetector(const ProcessingSetup& setup) const;
    static ComPtr<IPatchcodeDetector> CreatePatchcodeDetector(const ProcessingSetup& setup);

    SDKDriverBaseC& driver_;
};

// While one lives, the runtime knows that pages are processed.
class ProcessingUse {
  public:
    explicit ProcessingUse(const Capabilities& can);
    ~ProcessingUse();
    ProcessingUse(const ProcessingUse&) = delete;
    ProcessingUse& operator=(const ProcessingUse&) = delete;

  private:
    const FilterDriverUse filterDriver_;
    const bool tells_;
};
