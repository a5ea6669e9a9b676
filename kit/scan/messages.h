// What travels from the scanner to the application inside a driver: page starts, settings of the page, bytes,
// page ends, errors. One object each, owned by whoever holds it; queues pass them on (queue.h).
//
// A page is: window start, tag messages, data, window done; or a "left out" where a page would be that nobody wants.
// Between pages stands a next page, at the end of the batch a scan done or an error.
#pragma once

#include <any>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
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
    SDK_MSG_NOTE,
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

// The message as what its type says that it is, or null when it is another one:
//
//     if (const auto* tag = As<SDKMsgTagLongC>(*message)) values[tag->tag] = tag->value;
template <typename Message, typename Any>
auto* As(Any& message) {
    using Wanted = std::conditional_t<std::is_const_v<Any>, const Message, Message>;
    return message.GetType() == Message::type ? static_cast<Wanted*>(&message) : nullptr;
}

// ... where it can't be another one.
template <typename Message, typename Any>
auto& To(Any& message) {
    auto* const wanted = As<Message>(message);
    if (!wanted) throw error::General;
    return *wanted;
}

// ... for its owner, who keeps it when it is another one.
template <typename Message>
std::unique_ptr<Message> Take(SDKMsgPtr& message) {
    auto* const wanted = As<Message>(*message);
    if (wanted) (void)message.release();
    return std::unique_ptr<Message>(wanted);
}

struct SDKMsgWindowStartC : SDKMsgC {
    static constexpr auto type = SDK_MSG_WINDOW_START;
    explicit SDKMsgWindowStartC(int window) : SDKMsgC(type), window(window) {}
    int window;
};

struct SDKMsgWindowDoneC : SDKMsgC {
    static constexpr auto type = SDK_MSG_WINDOW_DONE;
    SDKMsgWindowDoneC() : SDKMsgC(type) {}
};

struct SDKMsgScanDoneC : SDKMsgC {
    static constexpr auto type = SDK_MSG_SCAN_DONE;
    SDKMsgScanDoneC() : SDKMsgC(type) {}
};

struct SDKMsgBardataReadyC : SDKMsgC {
    static constexpr auto type = SDK_MSG_BARDATAREADY;
    SDKMsgBardataReadyC() : SDKMsgC(type) {}
};

struct SDKMsgNextPageC : SDKMsgC {
    static constexpr auto type = SDK_MSG_NEXTPAGE;
    SDKMsgNextPageC() : SDKMsgC(type) {}
};

struct SDKMsgPageLeftOutC : SDKMsgC {
    static constexpr auto type = SDK_MSG_PAGELEFTOUT;
    SDKMsgPageLeftOutC() : SDKMsgC(type) {}
};

struct SDKMsgTagC : SDKMsgC {
    int tag;

  protected:
    SDKMsgTagC(SDKMsgTypeE type, int tag) : SDKMsgC(type), tag(static_cast<WORD>(tag)) {}
};

struct SDKMsgTagLongC : SDKMsgTagC {
    static constexpr auto type = SDK_MSG_TAG_LONG;
    SDKMsgTagLongC(int tag, std::int32_t value) : SDKMsgTagC(type, tag), value(value) {}
    std::int32_t value;
};

struct SDKMsgTagRatC : SDKMsgTagC {
    static constexpr auto type = SDK_MSG_TAG_RAT;
    SDKMsgTagRatC(int tag, Rational value) : SDKMsgTagC(type, tag), value(value) {}
    Rational value;
};

struct SDKMsgTagAsciiC : SDKMsgTagC {
    static constexpr auto type = SDK_MSG_TAG_ASCII;
    SDKMsgTagAsciiC(int tag, std::string text) : SDKMsgTagC(type, tag), text(std::move(text)) {}
    std::string text;
};

// From a driver's scan thread to one of its stages, in a type of their own: the application never sees it.
struct SDKMsgNoteC : SDKMsgC {
    static constexpr auto type = SDK_MSG_NOTE;
    explicit SDKMsgNoteC(std::any note) : SDKMsgC(type), note(std::move(note)) {}
    std::any note;
};

// The note if the message is one of this type, else null.
template <typename Note>
const Note* NoteIn(const SDKMsgC& message) {
    const auto* const any = As<SDKMsgNoteC>(message);
    return any ? std::any_cast<Note>(&any->note) : nullptr;
}

struct SDKMsgErrorC : SDKMsgC {
    static constexpr auto type = SDK_MSG_ERROR;
    // `retry` goes with "no page": the reader may look once more.
    explicit SDKMsgErrorC(int code, bool retry = false)
        : SDKMsgC(type), code(code), time(GetTickCount()), retry(retry) {}
    int code;
    DWORD time;
    bool retry;
};

// Whether the message ends a page: it is complete, left out, or broken off while the scan goes on.
inline bool EndsPage(const SDKMsgC& message) {
    if (message.GetType() == SDK_MSG_WINDOW_DONE || message.GetType() == SDK_MSG_PAGELEFTOUT) return true;
    const auto* const failure = As<SDKMsgErrorC>(message);
    return failure && failure->code == error::ScanStopped;
}

// Whether the message ends the scan: what else is on its way is void then.
inline bool EndsScan(const SDKMsgC& message) {
    return message.GetType() == SDK_MSG_SCAN_DONE ||
           (message.GetType() == SDK_MSG_ERROR && !EndsPage(message));
}

// What the scanner has done so far: that holds, whatever becomes of the pages.
inline bool IsSheetCount(const SDKMsgC& message) {
    const auto* const number = As<SDKMsgTagLongC>(message);
    return number && (number->tag == tag::ScannedPages || number->tag == tag::FedSheets);
}

// Bytes of a page. Several messages may share one buffer, so a large read is cut up without copying.
class SDKMsgDataC : public SDKMsgC {
  public:
    static constexpr auto type = SDK_MSG_DATA;
    using Buffer = std::shared_ptr<std::uint8_t[]>;

    explicit SDKMsgDataC(std::size_t capacity) : SDKMsgC(type), buffer_(NewBuffer(capacity)) {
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
