// Drumlin, as drivers hold it: found where the setup has put it, made ready once, and told in its own log what they do.
#pragma once

#include <string>

#include "makers/ostrel/drumlin.h"
#include "platform/system/optional_library.h"
#include "platform/system/time.h"

class CHostIP {
  public:
    CHostIP();
    ~CHostIP();
    CHostIP(const CHostIP&) = delete;
    CHostIP& operator=(const CHostIP&) = delete;

    explicit operator bool() const { return static_cast<bool>(library_); }
    const std::string& VersionText() const { return versionText_; }  // "2.1.0"; empty without the library
    int Version() const;                                             // 0x020100

    // Section "Scanner" of SetScan.ini may name a folder and a mode ("HIPInitPath", "HIPInitMode"): with both the library
    // writes its log there. 0: it is ready, and stays so.
    int Init(int mode = 0, std::string folder = {});

    // One line: "JPEG: Using HIPJPG_GOOD quality table".
    void Trace(const std::string& message) const;

    // As in drumlin.h. HipUnsupported: the library hasn't got this function.
    int Start(const HipJob& job) const { return Call<decltype(hipStart)>("hipStart", &job); }
    int Stop() const { return Call<decltype(hipStop)>("hipStop"); }
    int Camera(int side, const HipCameraRecord& camera) const {
        return Call<decltype(hipCamera)>("hipCamera", side, &camera);
    }
    int Toggle(int side) const;
    int CalcWidthHeightSize(HipPage& page) const {
        return Call<decltype(hipCalcWidthHeightSize)>("hipCalcWidthHeightSize", &page);
    }
    int Run(HipPage& page) const { return Call<decltype(hipRun)>("hipRun", &page); }

  private:
    template <typename Function, typename... Arguments>
    int Call(const char* name, Arguments... arguments) const {
        auto* const function = library_.Find<Function>(name);
        return function ? function(arguments...) : HipUnsupported;
    }

    OptionalLibrary library_;
    std::string versionText_;
    DWORD loaded_ = 0;  // GetTickCount
    bool isReady_ = false;
};
