// Engines that read codes. They leave the page as it is.
#pragma once

#include "makers/processing/engine.h"

// Both generations read the same codes.
template <typename Class, typename Interface>
class BarcodeEngine : public Engine<Class, Interface> {
  public:
    BarcodeEngine();
    void Process(Page& page) override;

  private:
    HRESULT put_Settings(BSTR settings) override { return this->Restore(settings); }
    HRESULT put_TypeMask(LONG mask) override { return this->Set(0, mask); }
    HRESULT get_TypeMask(LONG* mask) override { return this->Answer(0, mask); }
};

class BarcodeDetection final : public BarcodeEngine<BarcodeDetection, IBarcodeDetector> {
  public:
    static constexpr CLSID id = barcodeDetector;
    static constexpr char name[] = "BinaryBarcodeDetection";
};

class BarcodeDetection2 final : public BarcodeEngine<BarcodeDetection2, IBarcodeDetector2> {
  public:
    static constexpr CLSID id = barcodeDetector2;
    static constexpr char name[] = "BinaryBarcodeDetectionV2";
};

class PatchcodeDetection final : public Engine<PatchcodeDetection, IPatchcodeDetector> {
  public:
    static constexpr CLSID id = patchcodeDetector;
    static constexpr char name[] = "BinaryPatchcodeDetection";

    // How much of the page's width the bars cover at least.
    PatchcodeDetection() : Engine({{"leastwidth", 25}}) {}
    void Process(Page& page) override;

  private:
    HRESULT put_Settings(BSTR settings) override { return Restore(settings); }
};
