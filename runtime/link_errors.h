// What keeps another computer's scanner away, as an error.
#pragma once

#include "platform/scsi/shared_scanners.h"
#include "runtime/protocol.h"

inline int LinkError(LinkFailure failure) {
    switch (failure) {
        case LinkFailure::None: break;
        case LinkFailure::NotReached: return error::ComputerNotReached;
        case LinkFailure::NotAllowed: return error::ComputerNotAllowed;
        case LinkFailure::NoProgram: return error::NoProgramThere;
        case LinkFailure::NotShared: return error::NothingShared;
        case LinkFailure::Taken: return error::DriverBusy;
        case LinkFailure::NotKept: return error::WriteFailed;
    }
    return 0;
}
