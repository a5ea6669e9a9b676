// Capture programs that need answers of their own. Which ones is up to the user, in setscan.ini:
//
//     [curlew-CAPTURE.EXE]
//     TrickDither=1              two halftones instead of all
//
//     [curlew-Hosts]             programs that have the habits of a known one (hosts.cpp), by its number
//     INVOICES.EXE=14
//     DataSource=other.ds        another maker's scanner module, whose users have habits, too
#pragma once

#include <string>

struct HostHabits {
    bool speaksTwain = false;  // it has asked for what only such programs want to know
    bool hasTwoHalftones = false;
    bool hasNoAutomaticBrightness = false;
    bool asksDepthsAhead = false;  // for the samples that it has just read, not for those that are set
    bool countsNoPagesAhead = false;
    bool setsSizeWithoutMargin = false;
    bool setsSizeWithinMargin = false;  // ... where that makes pages larger
    bool seesPositionWithoutMargin = false;
    bool seesWholePage = false;    // whatever part of it is scanned
    bool setsLargerSizes = false;  // than the page's: it gets the scanner's largest one
    bool hasNoMargin = false;
    bool scansPageAlone = false;  // also when it is to be straightened
    bool hasNoDialog = false;
    bool findsSizeAsChosen = false;  // a page size that it chooses says whether sizes are looked for
    bool getsBlankSides = false;
    bool asksForPages = false;  // not for paper: blank sheets are passed before it hears that there is more
    bool asksAgainAtOnce = false;     // when the feeder is empty; it hears that for a while without a look
    bool hearsErrorsLate = false;     // a page that breaks off ends in white, and the next one fails
    bool keepsSides = false;          // while blank ones are left out, until the last page has been read
    bool changesSidesInScan = false;  // those that it sets count for the next sheet, not for the next scan
    bool hasNoSinglePages = false;
    bool scansNothingAhead = false;
    bool scansAheadOnce = false;
    bool keepsScanner = false;  // it stays reserved when the driver closes
    bool scansNothing = false;
};

HostHabits FindHostHabits(const std::string& program, bool speaksTwain);
