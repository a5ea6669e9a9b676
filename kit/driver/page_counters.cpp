#include "kit/driver/page_counters.h"

#include "kit/driver/driver.h"
#include "kit/driver/page_reader.h"
#include "platform/system/sync.h"

namespace {

constexpr int counterTags[] = {tag::NextNumber, 1770, 1771, 1772};

// True when the scan is over after five seconds at most.
bool WaitForScanner(const SDKDriverBaseC& driver) {
    for (int waits = 0; driver.IsScanning(); ++waits) {
        if (waits == 10) return false;
        Sleep(500);
    }
    return true;
}

}  // namespace

std::string GetPageCounters(SDKDriverBaseC& driver, const PageReader& pages) {
    std::string text;
    const auto add = [&](TagLong number) { text += (text.empty() ? "" : ",") + std::to_string(number); };

    if (driver.GetTagLong(tag::CountersEnabled) == 1) {  // at once: those of pages as the last one left them
        const auto& [first, second, third] = pages.GetCounters();
        if (SDKTagBaseC* next = driver.FindTag(tag::NextNumber)) add(next->GetLong());
        if (driver.FindTag(1770)) add(first + 1), add(second), add(third);
        return text;
    }
    WaitForScanner(driver);
    for (const int id : counterTags) {
        if (SDKTagBaseC* tag = driver.FindTag(id)) add(tag->GetLong());
    }
    return text;
}

void SetPageCounters(SDKDriverBaseC& driver, const std::string& text) {
    if (!WaitForScanner(driver)) throw error::NothingThere;
    std::string_view rest = text;
    for (const int id : counterTags) {
        SDKTagBaseC* tag = driver.FindTag(id);
        if (!tag) continue;
        const auto number = TakeNumber(rest);
        if (!number) return;
        tag->SetLong(0, *number);
        rest.remove_prefix(std::min(rest.find(',') + 1, rest.size()));
    }
}
