// What a library does, line by line, for its makers: to the debugger, to a file, or nowhere, as its section of KVT.INI
// says (LogEnabled, LogFileName, LogFileMaxKB ...).
//
//     log.Write("Current mode: %ld", {mode});
//     log.Write(2, "Handle: %p", {window});      // only where LogListMode has that bit
#pragma once

#include <initializer_list>
#include <string>

#include "platform/system/fill_in.h"
#include "platform/types.h"

class ebvLog {
  public:
    // As KVT.INI says, and where it says nothing, into the library's own path with the extension ".LOG".
    void Open();

    // The length of the line; 0 when nobody reads it.
    LONG Write(std::string_view format, std::initializer_list<TextValue> values = {});
    LONG Write(DWORD kinds, std::string_view format, std::initializer_list<TextValue> values = {});

    void LeaveSpace();  // two empty lines
    void TellStart();
    void TellLibrary();  // its path and build
    void TellStop();

    bool goesToDebugger = false;
    bool goesToFile = false;
    bool appends = true;
    DWORD kinds = 0;             // that are written
    LONG largestKilobytes = -1;  // then the file becomes the backup, and a new one begins; 0 and below: never
    std::string file;
    std::string prefix;
    std::string timeFormat;  // of strftime, with "%@" for the milliseconds

  private:
    void Send(const std::string& line);
    bool IsFull() const;
    std::string BackupFile() const;
    void BeginNewFile();
    bool AppendToFile(const std::string& line);
    void WriteToFile(const std::string& line);
};
