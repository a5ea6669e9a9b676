// What the scanner remembers of its life: when it was first used, and how many sheets its rollers have moved.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"
#include "platform/window/window.h"

using namespace ruvudaz;

// ---- First use

void RuvudazDriverC::ReadFirstDate() {
    DateBlock answer;
    try {
        device_.Diagnose("GET FIRST DATE  ", answer);
    } catch (int) {
        return;
    }
    firstReadDate_ = answer.date.Day | answer.date.Month << 8 | answer.date.Year << 16;
}

// Asked for with the first batch of a new scanner. It is no reason not to scan.
void RuvudazDriverC::WriteFirstDate() {
    SYSTEMTIME today;
    GetLocalTime(&today);
    SetDateBlock question;
    question.date.Year = today.wYear - 2000u;
    question.date.Month = today.wMonth;
    question.date.Day = today.wDay;
    std::uint8_t refused = 0;
    try {
        device_.Diagnose(question.Span(), {&refused, 1});
    } catch (int) {
        return;
    }
    if (!refused) firstReadDate_ = question.date.Day | question.date.Month << 8 | question.date.Year << 16;
}

// ---- Rollers

namespace {

enum Roller { PickRoller = 1, BrakeRoller = 2 };  // values of "RollerText"

class CounterFile {
  public:
    explicit CounterFile(std::string section) : section_(std::move(section)) {}
    int Get(const char* key, int fallback) const {
        return static_cast<int>(GetPrivateProfileInt(section_.c_str(), key, fallback, settingsFile));
    }
    void Set(const char* key, TagLong value) const {
        WritePrivateProfileString(section_.c_str(), key, std::to_string(value).c_str(), settingsFile);
    }

  private:
    const std::string section_;
};

}  // namespace

void RuvudazDriverC::CheckRollers() {
    const RollerLimits& rollers = tables_.rollers;
    if (!rollers.section || device_.IsNoDevice()) return;
    CounterBlock counters;
    try {
        device_.Diagnose("READ COUNT      ", counters);
    } catch (int) {
        return;
    }
    const auto sheets = [&](int high, int low) {
        return ((high * 256 + low) * 50 + counters.ADFBatchCounter10) * 10;
    };

    const TagLong scanner = GetTagLong("SerialNumber");  // or it doesn't say
    const CounterFile file(rollers.section + (scanner > 0 ? " " + std::to_string(scanner) : ""));
    SDKTagBaseC& notAgain = GetTagByName("NotAgain");
    SDKTagBaseC& later = GetTagByName("ShowAgainLater");
    notAgain.SetLong(0, file.Get("Do Not Show Again", 0));
    later.SetLong(0, file.Get("Show Later", 1));

    const auto remind = [&](Roller roller, const char* key, int count, int limit) {
        constexpr int pause = 1000;  // sheets from one reminder to the next
        int remindedAt = file.Get(key, 0);
        if (count < remindedAt) remindedAt = 0;  // there is a new roller
        if (count >= limit && count - remindedAt >= pause && !notAgain.GetLong() && later.GetLong()) {
            GetTagByName("RollerText").SetLong(0, roller);
            RunDialog(GetDesktopWindow(), "ROLLERDIALOG", 0);
            remindedAt = count;
        }
        file.Set(key, remindedAt);
    };
    remind(PickRoller, "Pick", sheets(counters.ADF1Counter500High, counters.ADF1Counter500Low), rollers.pick);
    remind(BrakeRoller, "Brake", sheets(counters.ADF2Counter500High, counters.ADF2Counter500Low),
           rollers.brake);
    file.Set("Separation", std::min(file.Get("Separation", 0), 0));
    file.Set("Do Not Show Again", notAgain.GetLong());
    file.Set("Show Later", later.GetLong());
}
