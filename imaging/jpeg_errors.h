// For who calls libjpeg.
#pragma once

#include <csetjmp>
#include <cstdio>

#include "platform/types.h"

#include <jerror.h>
#include <jpeglib.h>

// libjpeg leaves by an error through its caller. `work` may only hold what needs no destructor.
class JpegErrors {
  public:
    JpegErrors() {
        jpeg_std_error(&manager_);
        manager_.error_exit = [](j_common_ptr codec) {
            std::longjmp(reinterpret_cast<JpegErrors*>(codec->err)->back_, 1);
        };
        manager_.emit_message = [](j_common_ptr codec, int level) {
            const int code = codec->err->msg_code;
            const bool missing = code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER;
            if (level < 0 && missing) reinterpret_cast<JpegErrors*>(codec->err)->dataMissing_ = true;
        };
    }
    jpeg_error_mgr* Manager() { return &manager_; }
    // libjpeg goes on with grey when an image ends early.
    bool IsDataMissing() const { return dataMissing_; }

    template <typename Work>
    bool Succeeds(Work work) {
        if (setjmp(back_)) return false;
        work();
        return true;
    }

  private:
    jpeg_error_mgr manager_;  // first: libjpeg hands its address back
    std::jmp_buf back_;
    bool dataMissing_ = false;
};
