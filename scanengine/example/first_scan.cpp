// The smallest capture application: scans what lies in the scanner, and names the files.
//
//     first_scan FOLDER      which has to be there
#include <cstdio>
#include <filesystem>

#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/paths.h"
#include "platform/window/message.h"
#include "scanengine/interfaces.h"

int main(int count, char** arguments) {
    // Declared first and so destroyed last, after the connection and the engine have been
    // released.
    const ApartmentScope apartment;  // events come to this thread, while it waits for messages
    ComPtr<IWkEngine> engine;
    if (FAILED(CreateObject("lynx.WkEngine", engine))) {
        std::fputs("The scan engine is not installed.\n", stderr);
        return 1;
    }
    // The listener writes to it, so it has to outlive `events` and is declared before it.
    bool hasFailed = false;
    // Connected before Scan is called, so that no event is missed.
    const EventConnection events(engine.Get(), engineEvents,
                                 MakeListener(engineEvents, [&](DISPID event, auto given) {
                                     if (event == PageReady) {
                                         BStr file;
                                         given[0].template Object<IWkPage>()->get_FileName(file.Out());
                                         std::puts(LinuxPath(file.Text()).c_str());
                                     }
                                     // Only notes the failure. The program goes on waiting,
                                     // because ScanEnds still follows.
                                     if (event == ScanError) {
                                         hasFailed = true;
                                         std::fprintf(stderr, "%s\n", given[0].Text().c_str());
                                     }
                                     // Makes GetMessage answer 0, which ends the loop below.
                                     if (event == ScanEnds) PostQuitMessage(0);
                                 }));
    try {
        // Made absolute, as a relative folder would depend on the directory of whoever resolves
        // it. Without an argument it is the current one.
        Check(engine->put_OutputDirectory(
            BStr(SystemPath(std::filesystem::absolute(count > 1 ? arguments[1] : ".").string()))));
        Check(engine->Scan(nullptr, nullptr));  // comes back at once
    } catch (const ComError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    // Events arrive through these messages, so without the loop none would be delivered.
    // GetMessage answers -1 on failure, hence the comparison with 0.
    for (MSG message; GetMessage(&message, 0, 0, 0) > 0;) DispatchMessage(&message);
    return hasFailed ? 1 : 0;
}
