// The last module of a pipe that runs inside a driver: the page that reaches it becomes messages in a queue.
#pragma once

#include "kit/scan/queue.h"
#include "runtime/protocol.h"

// The module's procedure, for who opens it himself. Its start (message 1312) names the queue; until then
// nothing is put.
struct QueueSinkTarget {
    LPARAM reserved = 0;
    SDKQueueC* queue = nullptr;
};
ResultWord SDKQueueSink(void* block, UINT message, WPARAM param1, LPARAM param2);

class QueueSink {
  public:
    explicit QueueSink(SDKQueueC& queue);  // throws the runtime's error
    ~QueueSink();
    QueueSink(const QueueSink&) = delete;
    QueueSink& operator=(const QueueSink&) = delete;

    const ModuleRecord& Module() const { return module_; }

  private:
    QueueSinkTarget target_;
    ModuleRecord module_;
};
