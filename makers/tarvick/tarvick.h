// Makes black and white of grey pages in a thread of its own. There are two libraries of this kind:
// "TARVK.DLL" with thresholds and halftones, "TARVKS.dll" with the advanced dynamic threshold.
//
//     RureZevRequest request{.mode = ..., .width = 2480, .lines = 3508, .input = grey, .output = bits};
//     HANDLE worker = tarvick(&request);             a thread, or noWorker
//     request.command = RureZevRequest::ProcessBand;
//     ResetEvent(request.done), SetEvent(request.go), wait for request.done
//     if (request.command & RureZevRequest::Failed) ...
//     request.command = RureZevRequest::Finish;
//     SetEvent(request.go), wait for the worker
//
// The library closes all three handles at the end: who waits for the worker duplicates its handle before.
#pragma once

#include "platform/types.h"

struct RureZevRequest {
    enum Command : DWORD {
        Starting = 0x80000000,
        ProcessBand = 0x4000FFFF,
        Finish = 0x20000000,
        Failed = 0x10000000
    };

    DWORD reserved1 = 0;
    DWORD kind = 3;    // the scanner family's: 3 to 5
    DWORD filter = 0;  // these three: see process.cpp
    DWORD mode = 0;
    DWORD options = 0;
    DWORD width = 0;
    DWORD lines = 0;
    DWORD reserved2[3] = {};
    const BYTE* input = nullptr;  // a byte a pixel, rows without gaps; 0 is white
    BYTE* output = nullptr;       // a bit a pixel, rows padded to 32; 1 is black
    DWORD command = 0;
    HANDLE go = 0;  // filled in by the library, as is `done`
    HANDLE done = 0;
    DWORD reserved3 = 0;
};

inline constexpr HANDLE noWorker = 0xFFFFFFFF;

HANDLE Tarvick(RureZevRequest* request);
