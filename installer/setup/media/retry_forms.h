// What the user is asked when data from the web don't arrive or can't be unpacked. Their dialogs are in
// retry_forms.rc, which the program's own resource script includes.
#pragma once

#include "installer/script/host.h"
#include "installer/script/messages.h"

namespace installer {

// "Yes" also takes the proxy that was entered; so does the close box.
Wizard::Retry AskDownloadAgain(HWND owner, const Messages& messages, ProxySettings& proxy,
                               const std::string& reason);

// Nobody answers within a minute: Again, with a fresh download.
Wizard::Retry AskExtractAgain(HWND owner, const Messages& messages, const std::string& reason);

}  // namespace installer
