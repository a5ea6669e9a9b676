// What dialogs call by name, beside what all drivers of the family export (drivers/ostrel/callbacks.h).
#pragma once

#include "drivers/ostrel/calibration.h"
#include "drivers/ostrel/dunlin/driver.h"

// The cast isn't checked at run time, so this is only for callbacks that are handed a
// DunlinDriverC, as those exported below are.
inline DunlinDriverC& Dunlin(SDKDriverBaseC* driver) {
    return static_cast<DunlinDriverC&>(*driver);
}

// Declares functions that share one signature, a driver and an LPARAM. In the table below their
// names end in @8, the eight bytes that these two parameters take in a 32-bit __stdcall call.
DialogCallback CalibrateSensors, CalibrateImageChain;               // calibration.cpp
// The log's dialog does its work at the start and by its two buttons; both ways of closing it lead
// to NothingToDo.
DialogCallback OperatorLogStart, SaveOperatorLog, CopyOperatorLog;  // operator_log.cpp
// Exported as ACDLearnFunc. Its dialog, unlike the log's, ends with InnerExit or InnerCancel.
DialogCallback LearnColours;                                        // learning.cpp

// clang-format off
#define DUNLIN_DIALOG_EXPORTS                                                       \
    FEEDER_DIALOG_EXPORTS,                                                          \
    {"_CalibrateUDDS@8", 0, ExportedFunction(&CalibrateSensors)},                   \
    {"_CalibrateImageChain@8", 0, ExportedFunction(&CalibrateImageChain)},          \
    {"_DLG_OPERATORLOG_start@8", 0, ExportedFunction(&OperatorLogStart)},           \
    {"_DLG_OPERATORLOG_exit@8", 0, ExportedFunction(&NothingToDo)},                 \
    {"_DLG_OPERATORLOG_exitcancel@8", 0, ExportedFunction(&NothingToDo)},           \
    {"_OperatorLogSave@8", 0, ExportedFunction(&SaveOperatorLog)},                  \
    {"_OperatorLogCopy@8", 0, ExportedFunction(&CopyOperatorLog)},                  \
    {"_DLG_ACD_start@8", 0, ExportedFunction(&NothingToDo)},                        \
    {"_DLG_ACD_exit@8", 0, ExportedFunction(&InnerExit)},                           \
    {"_DLG_ACD_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                   \
    {"_ACDLearnFunc@8", 0, ExportedFunction(&LearnColours)}
// clang-format on
