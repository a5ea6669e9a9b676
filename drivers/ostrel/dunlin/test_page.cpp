// Prints the scanner's own pattern on a sheet.
#include "drivers/ostrel/dunlin/driver.h"

using namespace dunlin;

void DunlinDriverC::PrintTestPage() {
    constexpr int longest = 10;  // seconds
    WaitUntilReady();
    ClearScanner();
    ScannerConfig page;
    // Read first, so that fields not set below go back as the scanner had them.
    items_.Read("SC", page);
    page.Length = static_cast<std::uint32_t>(page.GetLength());
    page.ImageOrder1 = 3;
    page.ImageOrder2 = page.ImageOrder3 = page.ImageOrder4 = 0;
    page.TransportTimeout = 15;
    page.TransportTOResponse = 1;
    page.UltrasonicDetectionMode = page.UDDSSensor = 0;
    page.LengthDetectionLength = 0;
    page.MultifeedResponse = 2;
    page.TogglePatch = 0;
    page.PageOnDemand = 1;
    page.DP_Position = 600;
    page.DP_Font = page.DP_Orientation = page.DP_DateDelimiter = page.DP_CountFormat = 0;
    page.SequentialCounter = 0;
    page.DP_PrintWidth = 9;
    page.DP_Messages = "";
    page.DP_Template = "#Z";
    try {
        items_.Send("SC", page);
        device_.SendCmd(ScanCDB());
        items_.StartTransport();
        AwaitCompletion(longest);
        // Reached only when the wait ends without an error. After a failure ClearScanner orders
        // the same stop and clears the rest.
        items_.Order("GX");  // the transport would run on
    } catch (int code) {
        ClearScanner();
        // A refused command is reported as missing paper, other errors as they are. The
        // configuration is sent inside the same block, so a refusal of it reads the same way.
        throw code == error::CommandFailed ? error::NoPage : code;
    }
}
