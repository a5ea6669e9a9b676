// Errors are thrown as their numbers. Where they may go no further, the door of a driver or the end of a thread, they
// become values.
#pragma once

#include <exception>
#include <new>

#include "runtime/protocol.h"

// What the work threw; 0 when it went well.
template <typename Work>
int CatchError(Work work) {
    try {
        work();
        return 0;
    } catch (int code) {
        return code;
    } catch (const std::bad_alloc&) {
        return error::OutOfMemory;
    } catch (const std::exception&) {
        return error::General;
    }
}
