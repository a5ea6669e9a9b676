// What all stand-in drivers have: paper in a feeder, a folder for pages, and a place for settings.
#pragma once

#include <functional>
#include <string>

#include "sim/paper.h"

struct HostOptions {
    std::string library;
    std::string folder = ".";
    std::string paper = "letter, letter, patch:2, form, photo, letter";
    bool showsSetup = true;
};

// A driver for one option library: shows its set-up, then scans.
struct OptionHost {
    const char* library;
    void (*run)(const HostOptions& options);
};
void RunIndexing(const HostOptions& options);  // marten

inline constexpr char hostSettings[] = "OptionHost.INI";

// Makes the folder that option libraries look for, and names it in WIN.INI.
void PrepareHostFolder();
bool HasScreen();

// The front of each sheet, as "page-001.png" and so on. `feed` sees each before and says whether there is a page of it.
void ScanStack(const HostOptions& options,
               const std::function<bool(sim::Sheet& sheet, std::string& remark)>& feed);
