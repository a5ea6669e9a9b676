// An application that takes pages as the driver delivers them, for the drivers' tests:
//
//     DriverHost host("kestrel");
//     host.Set(tag::ScanType, 4);
//     for (const DeliveredPage& page : host.ScanAll()) ...
//     EXPECT_EQ(host.end, error::NoPage);
#pragma once

#include <map>
#include <mutex>
#include <utility>

#include "runtime/testing/scan_host.h"
#include "sim/picture.h"

struct DeliveredPage {
    std::map<int, LONG> tags;  // as they were at the page's end
    std::map<int, std::string> texts;
    std::vector<std::uint8_t> data;
};

// As settings files have them, for those that only dialogs and such files know.
using SavedSettings = std::map<std::string, std::string>;

class DriverHost : public ScanHost {
  public:
    explicit DriverHost(const char* driverName) : ScanHost(driverName) {
        if (result >= 0) driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output_));
    }

    std::string ErrorText(ResultWord code) {
        char text[256] = "";
        LW1_GetErrorText(0, &driver, code, text, sizeof(text));
        return text;
    }

    void SetKind(sim::ImageKind kind) {
        Set(tag::SamplesPerPixel, kind == sim::ImageKind::Colour ? 3 : 1);
        Set(tag::BitsPerSample, kind == sim::ImageKind::Lineart ? 1 : 8);
    }

    void Load(const SavedSettings& settings) {
        loading_ = &settings;
        driver.Send(message::LoadSettings, reinterpret_cast<WPARAM>(&ReadLoading), "");
    }

    // Without a page, `end` tells why: error::NoPage when the feeder is empty.
    bool Scan(DeliveredPage& page) { return Pass(driver.Send(message::StartScan)) && Read(page); }
    bool ScanNext(DeliveredPage& page) {
        LONG answer = NoPageNow;
        const ResultWord result = driver.Send(message::NextPage, 1, &answer);
        return Pass(result < 0 || answer == PageWaiting ? result : error::NoPage) && Read(page);
    }

    // Until there are no more.
    std::vector<DeliveredPage> ScanAll() {
        std::vector<DeliveredPage> pages;
        DeliveredPage page;
        for (bool isThere = Scan(page); isThere; isThere = ScanNext(page)) pages.push_back(std::move(page));
        return pages;
    }

    int end = 0;  // how the last page ended: error::EndOfData when it is complete

    std::size_t atOnce = 32768;   // bytes
    std::size_t most = SIZE_MAX;  // that are read of a page: its end isn't asked for then

  private:
    static int ReadLoading(const char*, const char* name, const char* fallback, char* buffer, DWORD size,
                           const char*) {
        const auto setting = loading_->find(name);
        return std::snprintf(buffer, size, "%s",
                             setting == loading_->end() ? fallback : setting->second.c_str());
    }

    bool Pass(ResultWord result) {
        end = ErrorNumber(result);
        return result >= 0;
    }

    DeliveredPage TakePage() {
        const std::lock_guard lock(lock_);
        return std::exchange(page_, {});
    }

    bool Read(DeliveredPage& page) {
        TakePage();
        ModuleRecord next;
        constexpr int beginToEnd = message::EndDocument - message::BeginDocument;
        for (int begin = message::BeginDocument; begin <= message::BeginWindow; ++begin) {
            if (Pass(driver.Send(begin, 0, &next))) continue;
            while (--begin >= message::BeginDocument) driver.Send(begin + beginToEnd);
            return false;
        }
        std::vector<std::uint8_t> buffer(atOnce);
        ResultWord read = MakeResult(error::EndOfData, 0);
        while (page_.data.size() < most) {
            const std::size_t wanted = std::min(buffer.size(), most - page_.data.size());
            read = driver.Send(message::ReadData, wanted, buffer.data());
            if (read <= 0) break;
            page_.data.insert(page_.data.end(), buffer.begin(), buffer.begin() + read);
        }
        if (page_.data.size() == most) read = MakeResult(error::EndOfData, 0);
        for (const int finish : {message::EndWindow, message::EndPage, message::EndDocument})
            driver.Send(finish);
        end = ErrorNumber(read);
        page = TakePage();
        return end == error::EndOfData;
    }

    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& host = *static_cast<DriverHost*>(context);
        const std::lock_guard lock(host.lock_);
        if (message == message::SetLong) host.page_.tags[LOWORD(param1)] = static_cast<LONG>(param2);
        if (message == message::SetText)
            host.page_.texts[LOWORD(param1)] = reinterpret_cast<const char*>(param2);
        if (message >= message::BeginDocument && message <= message::BeginWindow) {
            *reinterpret_cast<ModuleRecord*>(param2) = host.output_;
        }
        return 0;
    }

    static inline const SavedSettings* loading_ = nullptr;
    std::mutex lock_;  // of the page's attributes: settings of other threads come here, too
    DeliveredPage page_;
    ModuleRecord output_{.procedure = Take, .context = this};
};
