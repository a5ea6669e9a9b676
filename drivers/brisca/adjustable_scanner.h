// A scanner whose lights can be evened out by the maker's adjustment tool (tools/shading): a KT-41.
#pragma once

#include "drivers/brisca/device.h"

class AdjustableScannerC : public BriscaDeviceC {
  public:
    bool Find();  // over Still Image, else on SCSI 0 to 6

  private:
    bool AcceptsDevice(const std::string& name) override;
};
