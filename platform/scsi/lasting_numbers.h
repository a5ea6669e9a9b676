// The numbers by which programs name devices that have no better name: "SCSI 1-2" is a scanner at adapter 1. Who was ever
// there keeps his number while others come and go, in all programs of the user, also when the computer is started anew.
#pragma once

#include <string>
#include <vector>

inline constexpr char adapterNumbers[] = "Adapters", stillImageNumbers[] = "Still Image",
                      networkNumbers[] = "Network";

struct NumberedDevice {
    std::string kind;   // who is new has the number of one of his kind that has gone: he may have moved
    std::string place;  // by which he is known again
};

// In the order of `devices`, which are all that are there now.
std::vector<int> LastingNumbers(const char* group, const std::vector<NumberedDevice>& devices);
// Those that have been given, to devices that are there or have gone.
int CountLastingNumbers(const char* group);
