/*
 * Scans ahead when a page seems to wait, and changes the answer to NoPageNow if that scan finds
 * none.
 */
#include "drivers/brisca/next_page.h"

#include "kit/module/catch_error.h"

void brisca::PassBlankPages(SDKDriverBaseC& driver, LONG& answer) {
    if (answer != PageWaiting) return;
    const int failure = CatchError([&] { driver.SDKDriverBaseC::MessageProc(message::StartScan, 0, 0); });
    if (failure && failure != error::NoPage) throw failure;
    if (failure) answer = NoPageNow;
}
