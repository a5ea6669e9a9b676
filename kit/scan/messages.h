// What travels from the scanner to the application inside a driver: page starts, settings of the page, bytes,
// page ends, errors. One object each, owned by whoever holds it; queues pass them on (queue.h).
//
// A page is: window start, tag messages, data, window done; or a "left out" where a page would be that nobody wants.
// Between pages stands a next page, at the end of the batch a scan done or an error.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "platform/system/page_memory.h"
#include "platform/system/time.h"
#include "runtime/protocol.h"

enum SDKMsgTypeE {
    SDK_MSG_WINDOW_START,
    SDK_MSG_WINDOW_DONE,
    SDK_MSG_TAG_LONG,
    SDK_MSG_DATA,
    SDK_MSG_ERROR,
    SDK_MSG_SCAN_DONE,
    SDK_MSG_TAG_ASCII,
    SDK_MSG_TAG_RAT,
    SDK_MSG_BARDATAREADY,
    SDK_MSG_NEXTPAGE,
    SDK_MSG_PAGELEFTOUT,
};

class SDKMsgC {
  public:
    virtual ~SDKMsgC() = default;
    SDKMsgC(const SDKMsgC&) = delete;
    SDKMsgC& operator=(const SDKMsgC&) = delete;

    SDKMsgTypeE GetType() const { return type_; }

  protected:
    explicit SDKMsgC(SDKMsgTypeE type) : type_(type) {}

  private:
    SDKMsgTypeE type_;
};

using SDKMsgPtr = std::unique_ptr<SDKMsgC>;

struct SDKMsgWindowStartC : SDKMsgC {
    explicit SDKMsgWindowStartC(int window) : SDKMsgC(SDK_MSG_WINDOW_START), window(window) {}
    int window;
};

struct SDKMsgWindowDoneC : SDKMsgC {
    SDKMsgWindowDoneC() : SDKMsgC(SDK_MSG_WINDOW_DONE) {}
};

struct SDKMsgScanDoneC : SDKMsgC {
    SDKMsgScanDoneC() : SDKMsgC(SDK_MSG_SCAN_DONE) {}
};

struct SDKMsgBardataReadyC : SDKMsgC {
    SDKMsgBardataReadyC() : SDKMsgC(SDK_MSG_BARDATAREADY) {}
};

struct SDKMsgNextPageC : SDKMsgC {
    SDKMsgNextPageC() : SDKMsgC(SDK_MSG_NEXTPAGE) {}
};

struct SDKMsgPageLeftOutC : SDKMsgC {
    SDKMsgPageLeftOutC() : SDKMsgC(SDK_MSG_PAGELEFTOUT) {}
};

struct SDKMsgTagC : SDKMsgC {
    int tag;

  protected:
    SDKMsgTagC(SDKMsgTypeE type, int tag) : SDKMsgC(type), tag(static_cast<WORD>(tag)) {}
};

struct SDKMsgTagLongC : SDKMsgTagC {
    SDKMsgTagLongC(int tag, std::int32_t value) : SDKMsgTagC(SDK_MSG_TAG_LONG, tag), value(value) {}
    std::int32_t value;
};

struct SDKMsgTagRatC : SDKMsgTagC {
    SDKMsgTagRatC(int tag, Rational value) : SDKMsgTagC(SDK_MSG_TAG_RAT, tag), value(value) {}
    Rational value;
};

struct SDKMsgTagAsciiC : SDKMsgTagC {
    SDKMsgTagAsciiC(int tag, std::string text) : SDKMsgTagC(SDK_MSG_TAG_ASCII, tag), text(std::move(text)) {}
    std::string text;
};

struct SDKMsgErrorC : SDKMsgC {
    // `retry` goes with "no page": the reader may look once more.
    explicit SDKMsgErrorC(int code, bool retry = false)
        : SDKMsgC(SDK_MSG_ERROR), code(code), time(GetTickCount()), retry(retry) {}
    int code;
    DWORD time;
    bool retry;
};

// Whether the message ends a page: it is complete, left out, or broken off while the scan goes on.
inline bool EndsPage(const SDKMsgC& message) {
    if (message.GetType() == SDK_MSG_WINDOW_DONE || message.GetType() == SDK_MSG_PAGELEFTOUT) return true;
    return message.GetType() == SDK_MSG_ERROR &&
           static_cast<const SDKMsgErrorC&>(message).code == error::ScanStopped;
}

// Whether the message ends the scan: what else is on its way is void then.
inline bool EndsScan(const SDKMsgC& message) {
    return message.GetType() == SDK_MSG_SCAN_DONE ||
           (message.GetType() == SDK_MSG_ERROR && !EndsPage(message));
}

// What the scanner has done so far: that holds, whatever becomes of the pages.
inline bool IsSheetCount(const SDKMsgC& message) {
    if (message.GetType() != SDK_MSG_TAG_LONG) return false;
    const int number = static_cast<const SDKMsgTagLongC&>(message).tag;
    return number == tag::ScannedPages || number == tag::FedSheets;
}

// Bytes of a page. Several messages may share one buffer, so a large read is cut up without copying.
class SDKMsgDataC : public SDKMsgC {
  public:
    using Buffer = std::shared_ptr<std::uint8_t[]>;

    explicit SDKMsgDataC(std::size_t capacity) : SDKMsgC(SDK_MSG_DATA), buffer_(NewBuffer(capacity)) {
        bytes_ = {buffer_.get(), capacity};
    }
    SDKMsgDataC(Buffer buffer, std::span<std::uint8_t> part)
        : SDKMsgC(SDK_MSG_DATA), buffer_(std::move(buffer)), bytes_(part) {}

    // Not cleared: whoever asks for a buffer fills it.
    static Buffer NewBuffer(std::size_t size) { return NewPageBuffer(size); }

    std::span<std::uint8_t> Data() { return bytes_; }
    std::span<const std::uint8_t> Data() const { return bytes_; }
    std::size_t Count() const { return bytes_.size(); }
    const Buffer& Owner() const {
        return buffer_;
    }  // for reads that go straight into it (kit/device/scsi_transport.h)
    void Shorten(std::size_t count) { bytes_ = bytes_.first(count); }  // after a read that filled less

    int channel = 0;  // of colour data that comes line by line: which colour this line has (page_repair.h)

  private:
    Buffer buffer_;
    std::span<std::uint8_t> bytes_;
};
