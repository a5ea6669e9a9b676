#include "scanengine/lynx/pages.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <random>

#include "platform/com/objects.h"
#include "platform/system/paths.h"
#include "scanengine/lynx/debug_output.h"
#include "scanengine/lynx/exception.h"

std::string MakeUniqueFileName(const std::string& folder) {
    static const unsigned run = std::random_device{}();
    static std::atomic<unsigned> counter = 0;
    const std::string start = LinuxPath(folder) + "/qpg";
    std::string name;
    do {
        char number[17];
        std::snprintf(number, sizeof(number), "%04x%04x%08x", run & 0x7FFF, run >> 16 & 0x7FFF, ++counter);
        name = start + number + ".tif";
    } while (std::filesystem::exists(name));
    WriteDebugOutput("Unique file name:" + name);
    return name;
}

ComPtr<IWkPage> CreatePageObject(const std::string& fileName, const MicrLine& micr) {
    ComPtr<IWkPage> page;
    HRESULT result = CreateObject("WkFiles.WkPage", page);
    if (SUCCEEDED(result)) result = page->Load(BStr(SystemPath(fileName)));
    if (FAILED(result)) throw CWkException(TEXT_PAGE_FAILED, HexText(result));
    if (micr.text.empty()) return page;
    for (const MicrToken& token : SplitMicrLine(micr))
        page->put_Token(BStr(EngineText(token.name)), BStr(token.value));
    return page;
}
