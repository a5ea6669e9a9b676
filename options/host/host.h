// What all stand-in drivers have: paper in a feeder, a folder for pages, and a place for settings.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "imaging/mink.h"
#include "sim/picture.h"

struct HostOptions {
    std::string library;
    std::string folder = ".";
    std::string paper = "letter, letter, patch:2, form, photo, letter";
    int doubleFeed = 0;  // the sheet that takes the next one along
    bool showsSetup = true;
    bool showsState = false;  // in place of scanning
    bool failsOnce = false;   // the first thing that the scanner does with itself
};

// A driver for one option library: shows its set-up, then scans.
struct OptionHost {
    const char* library;
    void (*run)(const HostOptions& options);
};
void RunIndexing(const HostOptions& options);  // marten
void RunParvex(const HostOptions& options);    // otter
void RunVelmor(const HostOptions& options);    // ferret

inline constexpr char hostSettings[] = "OptionHost.INI";

// Makes the folder that option libraries look for, and names it in WIN.INI.
void PrepareHostFolder();

// Throws when settings are lost. It comes behind the scan: the pages are there all the same.
void RequireKept(bool isKept);

// The pages of each sheet, as "page-001.png" and so on. `feed` sees each before and says whether there are pages of it.
using FeedSheet = std::function<bool(sim::Sheet& sheet, std::string& remark)>;
using TakePages = std::function<std::vector<sim::Picture>(const sim::Sheet& sheet)>;
std::vector<sim::Picture> TakeFront(const sim::Sheet& sheet);  // in colour
void ScanStack(const HostOptions& options, const FeedSheet& feed, const TakePages& take = &TakeFront);

// By mink; the page is grey, with rows of whole 32 bits.
sim::Picture MakeBlackAndWhite(const sim::Picture& page, int dotsPerInch, ZELK_IMG_PRM filters);
