// Applications may keep the settings of a job and bring them back later: what they get is the text of the settings file.
#include <algorithm>
#include <cstring>

#include "platform/system/files.h"
#include "platform/system/memory.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

constexpr std::size_t longest = 1 << 16;  // bytes

// What other applications have chosen lies aside in sections of their own, and isn't the job's.
std::string Sections(const std::string& text, bool areOthers) {
    std::string sections;
    bool isOthers = false;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find('\n', at), text.size() - 1) + 1;
        const std::string line = text.substr(at, end - at);
        if (line.starts_with('[')) isOthers = line.starts_with("[1 of ");
        if (isOthers == areOthers) sections += line;
        at = end;
    }
    if (!sections.empty() && sections.back() != '\n') sections += '\n';
    return sections;
}

void Give(TW_CUSTOMDSDATA& data) {
    if (!KeepSettings()) throw Refused{TWCC_OPERATIONERROR};
    const std::string text = Sections(ReadWholeFile(SettingsFile()).value_or(""), false);
    const HGLOBAL handle = GlobalAlloc(GHND, text.size() + 1);
    void* const memory = handle ? GlobalLock(handle) : nullptr;
    if (!memory) throw Refused{TWCC_LOWMEMORY};
    std::memcpy(memory, text.data(), text.size());
    GlobalUnlock(handle);
    data = {.InfoLength = static_cast<TW_UINT32>(text.size()), .hData = handle};
}

void Take(const TW_CUSTOMDSDATA& data) {
    const auto* const memory = static_cast<const char*>(GlobalLock(data.hData));
    const bool isWhole = memory && data.InfoLength <= std::min(longest, GlobalSize(data.hData));
    const std::string text = isWhole ? std::string(memory, data.InfoLength) : "";
    if (memory) GlobalUnlock(data.hData);
    if (!text.starts_with("[")) throw Refused{TWCC_BADVALUE};
    ClaimSettings();
    const std::string others = Sections(ReadWholeFile(SettingsFile()).value_or(""), true);
    if (!WriteWholeFile(SettingsFile(), Sections(text, false) + others)) throw Refused{TWCC_OPERATIONERROR};
    KeepForApplication();  // whoever has saved them
    LoadSettings();
}

}  // namespace

TW_UINT16 CustomDataMsg(TW_UINT16 message, TW_CUSTOMDSDATA& data) {
    ExpectState({State::Open});
    if (message != MSG_GET && message != MSG_SET) throw Refused{TWCC_BADPROTOCOL};
    message == MSG_GET ? Give(data) : Take(data);
    return TWRC_SUCCESS;
}

}  // namespace twain
