// Whether a page could be kept under a name: to be asked before paper moves that would be scanned in vain.
#pragma once

#include <string>

// Its folder is there and may be written to, and the name isn't a folder's. Folders are the application's business.
bool CanWriteFile(const std::string& path);
