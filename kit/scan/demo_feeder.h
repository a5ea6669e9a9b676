// The scanner behind the connection "None": three sheets that are drawn, for trying a driver out and for showing it.
#pragma once

#include "kit/scan/scan_hooks.h"

class DemoFeeder : public DevHooks {
  public:
    explicit DemoFeeder(ScanHooks& driver) : driver_(driver) {}

  private:
    static constexpr int fullFeeder = 3;

    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    bool DevPaperReady() override;

    // How much light a dot sends, in the red, green and blue.
    struct Light {
        std::uint8_t colours[3];
    };
    Light LightAt(int x, int y) const;
    void DrawRow(int y, std::span<std::uint8_t> row) const;

    ScanHooks& driver_;
    int sheets_ = fullFeeder;  // left in the feeder, which somebody fills whenever it was found empty

    // Of the page that comes now. Measures in dots
    struct Page {
        int width = 0, lines = 0;
        int dotsPerInch = 1, linesPerInch = 1;
        int bits = 1, samples = 1;
        bool isInk = false;  // samples count ink, not light
    };
    Page page_;
    int row_ = 0;
};
