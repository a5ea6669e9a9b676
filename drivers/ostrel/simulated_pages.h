// Without a scanner (connection "None") raw pictures may come from files, for trying out what the host makes of them. Section
// "Simulate" of setscan.ini:
//
//     RAMScan=1
//     RAMScan300dpiFile=C:\Raw\letter.raw     for what is wanted at 300 dpi; 150 and 200 are others
//     RAMScan300dpiWidth=3584
//     RAMScan300dpiLength=3300
//     RAMScan300dpiResolution=300
//
// The files have the scanner's own bytes: rows of light in 1, 3, 6 or 7 bytes a dot.
#pragma once

#include <string>

#include "platform/types.h"

class SimulatedPages {
  public:
    struct Page {
        LONG width, length, resolution, bits;
        std::string data;
    };

    static bool AreThere();  // else the kit draws pages

    // Throws error::NoPage behind the last sheet, when somebody puts new ones in, and error::PaperJam while Shift is held.
    void Feed();
    Page Read(int resolution) const;

  private:
    static constexpr int fullFeeder = 3;
    int sheets_ = fullFeeder;
};
