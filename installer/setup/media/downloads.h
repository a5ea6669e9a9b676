// Fetching one file from the web, going on where an earlier attempt broke off.
#pragma once

#include <functional>

#include "installer/script/host.h"
#include "installer/script/messages.h"

namespace installer {

struct Download {
    std::string address;
    std::string file;
    ProxySettings proxy{};
    bool resumes = false;
    std::stop_token stop{};
    std::function<void(const std::string& text, int percent)> progress{};
    ToldFailure failed{};
};

// True when the whole file is there. What has come before a failure stays, for the next attempt.
bool DownloadUrlToFile(const Download& download, const Messages& messages);

}  // namespace installer
