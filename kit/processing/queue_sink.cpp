/*
 * Turns the messages that reach a module into SDK messages in a queue. SDKQueueSink is the
 * module's procedure: Start stores the target in the handle block, and from then on PutMessage
 * translates what falls to the default case. QueueSink opens the module with this procedure and
 * hands the runtime the address of its own target_, which names the queue.
 */
#include "kit/processing/queue_sink.h"

#include <algorithm>
#include <cstring>

#include "kit/module/module.h"
#include "runtime/lw1.h"

namespace {

// The pieces share one buffer.
void PutData(SDKQueueC& queue, std::span<const BYTE> data) {
    // 10000 bytes become pieces of 4096, 4096 and 1808. They point into the copy made here, so the
    // caller's memory isn't needed after the call.
    constexpr std::size_t most = 4096;
    if (data.empty()) return;
    const SDKMsgDataC::Buffer buffer = SDKMsgDataC::NewBuffer(data.size());
    std::memcpy(buffer.get(), data.data(), data.size());
    for (std::size_t at = 0; at < data.size(); at += most) {
        const std::span part(buffer.get() + at, std::min(most, data.size() - at));
        queue.Put(std::make_unique<SDKMsgDataC>(buffer, part));
    }
}

void PutMessage(SDKQueueC& queue, UINT message, WPARAM param1, LPARAM param2) {
    // For ReadData the same low word is a byte count, so one message brings at most 65535 bytes.
    const int tag = LOWORD(param1);
    switch (message) {
        case message::SetText:
            queue.Put(
                std::make_unique<SDKMsgTagAsciiC>(tag, param2 ? reinterpret_cast<const char*>(param2) : ""));
            break;
        case message::SetLong:
            queue.Put(std::make_unique<SDKMsgTagLongC>(tag, static_cast<LONG>(param2)));
            break;
        case message::SetRational:
            queue.Put(std::make_unique<SDKMsgTagRatC>(tag, *reinterpret_cast<const Rational*>(param2)));
            break;
        case message::BeginWindow: queue.Put(std::make_unique<SDKMsgWindowStartC>(1)); break;
        case message::PageMark: queue.Put(std::make_unique<SDKMsgNextPageC>()); break;
        case message::ReadData:
            PutData(queue, {reinterpret_cast<const BYTE*>(param2), LOWORD(param1)});
            break;
        case message::BarDataReady: queue.Put(std::make_unique<SDKMsgBardataReadyC>()); break;
    }
}

}  // namespace

// Each open sink keeps its target in its own handle block, so that drivers of one process don't share it.
ResultWord SDKQueueSink(void* block, UINT message, WPARAM param1, LPARAM param2) {
    auto& target = static_cast<SDKHandleBlock*>(block)->driver;
    switch (message) {
        case message::Query1177:
        case message::Query1280:
        case message::Query1281:
        case message::Query1282: return 0;
        case message::GetInstance: *reinterpret_cast<HINSTANCE*>(param2) = ThisModule(); return 0;
        case message::Start: target = reinterpret_cast<void*>(param2); break;
        default:
            // What is put here still goes on to the runtime below; only the queries and
            // GetInstance end in this procedure.
            if (target) PutMessage(*static_cast<QueueSinkTarget*>(target)->queue, message, param1, param2);
    }
    return LW1_SendMessage(block, message, param1, param2);
}

QueueSink::QueueSink(SDKQueueC& queue) : target_{.queue = &queue} {
    // After a throw here the destructor doesn't run, so it only ever releases a module that was
    // opened.
    if (const ResultWord result = LW1_OpenModule(0, SDKQueueSink, &module_); result < 0) throw result;
    LW1_LinkModule(&module_, 0, &target_);
}

QueueSink::~QueueSink() {
    // Members are destroyed after this body, so target_ still exists while the module is released.
    LW1_ReleaseModule(&module_);
}
