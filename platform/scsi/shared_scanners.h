// Scanners that computers share with each other.
//
// Who shares one has two files for it below SharedFolder(): qelshare.ini lists the names, and qelnets.ini in the folder of that
// name says which scanner it is. Who wants to use it adds the computer, as ssh knows it, and has a copy of these files below
// \\scan@reception\qelshare from then on. Commands go through ssh to serve_scanner there (scanner_link.h).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scsi/scanners.h"

std::string SharedFolder();

struct SharedScanner {
    std::string name;        // "Desk"
    std::string driver;      // that has shared it: no other one can use it
    std::string model;       // as that driver calls it
    std::string connection;  // at its own computer; copies have none
    std::string inquiry;     // how the scanner describes itself, two hexadecimal digits a byte
    std::string nameHere;    // in copies: "Desk at reception"
    bool highSpeed = false;  // as for Still Image
    int timeout = 60;        // seconds without a command, after which others may have it

    // For the way to another computer. None: that makes no sense.
    std::string Line() const;
    static std::optional<SharedScanner> Parse(const std::string& line);
};

// A name becomes a folder: it must not lead anywhere else.
bool IsShareName(std::string_view name);
std::vector<SharedScanner> SharedScannersIn(const std::string& folder);
// Asks the scanner who it is. None: nobody answers there.
std::optional<AttachedScanner> FindSharedScanner(SharedScanner& scanner);
// So that others see what it is while it is switched off.
void DescribeSharedScanner(const std::string& name);

std::string OwnComputerName();                 // by which others add this one
std::vector<std::string> MissingForSharing();  // commands

// ---- Other computers

// "scan@reception" or "reception".
bool IsComputerName(std::string_view text);

enum class LinkFailure {
    None,
    NotReached,
    NotAllowed,  // by ssh
    NoProgram,   // there, or one that speaks otherwise
    NotShared,
    Taken,
    NotKept,  // here: no file can be written
};

LinkFailure AddComputer(const std::string& computer);
void ForgetComputer(const std::string& computer);
std::vector<std::string> AddedComputers();

struct NetworkScanner {
    std::string computer;
    std::string name;  // "Desk at reception": by this name Still Image lists it
    SharedScanner shared;
};
std::vector<NetworkScanner> ListNetworkScanners();
std::vector<AttachedScanner> FindNetworkScanners();

// Of the last attempt to reach one. The second line is what helps: a command, or the computer's name.
LinkFailure LastLinkFailure();
std::string HelpWithLink();
