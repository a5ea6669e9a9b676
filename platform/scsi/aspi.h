// ASPI: SCSI commands for adapters, targets and units.
//
// A request is a record whose first byte says what is wanted. Commands run in the background: the call
// returns 0, and the request's status turns from 0 into the result when it has ended; with aspi::Notify its
// event is set then.
//
//     AspiCommand request;
//     request.adapter = 0;
//     request.target = 3;
//     request.flags = aspi::DataIn | aspi::Notify;
//     request.event = event;
//     ...
//     if (SendASPI32Command(&request) == aspi::Pending) WaitForSingleObject(event, INFINITE);
//
// The request, its data and its event belong to the layer until the status has changed. To get them back
// earlier, send an AspiAbort and wait for that.
//
// Others find the same functions by name in wnaspi32.dll. Behind the addresses stand the kernel's SCSI
// scanners and the simulated ones (scanners.h).
#pragma once

#include <atomic>

#include "platform/types.h"

namespace aspi {

enum Request : BYTE { InquireAdapter = 0, Execute = 2, Abort = 3, Rescan = 7, SetTimeouts = 8 };

enum Status : BYTE {
    Pending = 0,
    Done = 1,
    Aborted = 2,
    Failed = 4,  // the adapter's and the target's status say more
    InvalidRequest = 0x80,
    InvalidAdapter = 0x81,
    NoDevice = 0x82,
    NoAdapters = 0xE8,
};

// With Residue the request's dataLength becomes, at its end, the count of bytes that didn't go over: a scanner may
// give less than it was asked for and call that good.
enum Flag : BYTE { Residue = 0x04, DataIn = 0x08, DataOut = 0x10, Notify = 0x40 };

enum AdapterStatus : BYTE {
    AdapterGood = 0,
    CommandTimeout = 0x0B,
    SelectionTimeout = 0x11,
    OtherLength = 0x12,  // more or less data than was asked for
    BusFailure = 0x14
};

enum TargetStatus : BYTE { Good = 0, CheckCondition = 2, Busy = 8, ReservationConflict = 0x18 };

}  // namespace aspi

struct AspiCommand {
    BYTE request = aspi::Execute;
    std::atomic<BYTE> status = aspi::Pending;
    BYTE adapter = 0;
    BYTE flags = 0;
    BYTE target = 0;
    BYTE unit = 0;
    DWORD dataLength = 0;
    void* data = nullptr;
    HANDLE event = 0;  // set at the end
    BYTE senseLength = 0;
    BYTE commandLength = 0;
    BYTE adapterStatus = 0;
    BYTE targetStatus = 0;
    BYTE command[16] = {};
    BYTE sense[64] = {};
};

// Callers may also pass 64 plain bytes, since nothing here needs aligning.
struct AspiAdapterInquiry {
    BYTE request = aspi::InquireAdapter;
    std::atomic<BYTE> status = aspi::Pending;
    BYTE adapter = 0;
    BYTE flags = 0;
    BYTE reserved[4] = {};
    BYTE adapterCount = 0;
    BYTE scsiId = 0;  // 0xFF: there is no adapter of this number
    char manager[16] = {};
    char identifier[16] = {};
    BYTE alignmentMask[2] = {};  // from here on little-endian: the adapter's own 16 bytes
    BYTE limits[2] = {};
    BYTE maxTransfer[4] = {};  // bytes
    BYTE maxPages[4] = {};     // pages of 4096 bytes, one more than a transfer may have
    BYTE reserved2[10] = {};
};
static_assert(sizeof(AspiAdapterInquiry) == 64 && alignof(AspiAdapterInquiry) == 1);

struct AspiAbort {
    BYTE request = aspi::Abort;
    std::atomic<BYTE> status = aspi::Pending;
    BYTE adapter = 0;
    BYTE flags = 0;
    AspiCommand* command = nullptr;
};

struct AspiRescan {
    BYTE request = aspi::Rescan;
    std::atomic<BYTE> status = aspi::Pending;
    BYTE adapter = 0;
    BYTE flags = 0;
};

struct AspiTimeouts {
    BYTE request = aspi::SetTimeouts;
    std::atomic<BYTE> status = aspi::Pending;
    BYTE adapter = 0;
    BYTE flags = 0x10;
    BYTE target = 0;
    BYTE unit = 0;
    DWORD seconds = 0;
};

struct AspiBuffer {
    void* data = nullptr;
    DWORD length = 0;
    DWORD zeroFill = 0;
    DWORD reserved = 0;
};

DWORD SendASPI32Command(void* request);  // returns the request's status
DWORD GetASPI32SupportInfo();            // adapters in the low byte, aspi::Done above it when there are any
BOOL GetASPI32Buffer(AspiBuffer* buffer);
BOOL FreeASPI32Buffer(AspiBuffer* buffer);
BOOL TranslateASPI32Address(DWORD* path, DWORD* node);  // no device has a node here: FALSE
