#include "options/ferret/maintenance.h"

#include <cstdio>

#include "options/ferret/resource.h"
#include "options/shared/dialog.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "options/shared/profile.h"
#include "platform/system/locale.h"
#include "platform/system/meanwhile.h"

namespace {

enum class Progress { Ready, Runs, Done, Failed, Unknown };

Progress ProgressOfCleaning(LONG status) {
    return status == CleaningRuns    ? Progress::Runs
           : status == CleaningEnded ? Progress::Done
                                     : Progress::Failed;
}

Progress ProgressOfCalibration(LONG status) {
    switch (status) {
        case CalibrationReady: return Progress::Ready;
        case CalibrationRuns: return Progress::Runs;
        case CalibrationDone: return Progress::Done;
        case CalibrationFailed: return Progress::Failed;
        default: return Progress::Unknown;
    }
}

LONG Clean(const VelmorHost& host, LONG task) {
    return host.cleanRollers(task);
}
LONG Calibrate(const VelmorHost& host, LONG task) {
    return host.indexOrCalibration(-1, task);
}

struct ServiceForm {
    const char* name;  // in KVT.INI: "LastRC"
    UINT dialog;
    int note, start, help;
    UINT noteText, lastText, doneText, failedText, runningText;
    const char* unknownStatus;
    LONG (*perform)(const VelmorHost& host, LONG task);
    Progress (*progressOf)(LONG status);
    bool canBeLeft;  // while it runs
};
constexpr ServiceForm forms[] = {
    {"RC", DIALOG_CLEANING, CLEANING_NOTE, CLEANING_START, CLEANING_HELP, TEXT_CLEANING_NOTE,
     TEXT_LAST_CLEANING, TEXT_CLEANED, TEXT_NOT_CLEANED, TEXT_STILL_CLEANING,
     "Unknown status on roller cleaning", &Clean, &ProgressOfCleaning, true},
    {"WC", DIALOG_CALIBRATION, CALIBRATION_NOTE, CALIBRATION_START, CALIBRATION_HELP, TEXT_CALIBRATION_NOTE,
     TEXT_LAST_CALIBRATION, TEXT_CALIBRATED, TEXT_NOT_CALIBRATED, TEXT_STILL_CALIBRATING,
     "Unknown status from WC 0x%08X", &Calibrate, &ProgressOfCalibration, false}};

const ServiceForm& FormOf(Service service) {
    return forms[static_cast<std::size_t>(service)];
}

// --- The dialog ---

class ServiceDialog final : public OptionDialog {
  public:
    ServiceDialog(Service service, Maintenance& maintenance, const VelmorHost& host, ebvLog& log)
        : OptionDialog(FormOf(service).dialog),
          service_(service),
          form_(FormOf(service)),
          maintenance_(maintenance),
          host_(host),
          log_(log) {}

  private:
    void OnOpen() override {
        ShowNote("");
        Reveal(form_.help, HasHelp());
    }

    void OnClick(int control) override {
        if (control == form_.help) ShowHelp();
        if (control != form_.start) return;
        if (isRunning_) {  // the scanner's next answer tells what has become of it
            form_.perform(host_, StopTask);
            return;
        }
        form_.perform(host_, StartTask);
        isRunning_ = true;
        startTime_ = GetTickCount();
        EnableButtons(form_.canBeLeft);
        SetTimer(Window(), timer, 250, nullptr);
        ShowStart();
        ShowTime();
    }

    bool OnMessage(UINT message, WPARAM, LPARAM, LRESULT&) override {
        if (message == WM_CLOSE && isRunning_) {  // with a button that is disabled it would say nothing
            if (OnCancel()) Close(IDCANCEL);
            return true;
        }
        if (message != WM_TIMER) return false;
        if (isRunning_ && !isAsking_) Poll();
        return true;
    }

    // Both buttons close the cleaning's dialog; while the calibration runs there is none.
    bool OnApply() override { return OnCancel(); }
    bool OnCancel() override {
        if (!isRunning_) return true;
        const Meanwhile asking(isAsking_, true);
        const UINT buttons = form_.canBeLeft ? MB_YESNO | MB_ICONQUESTION : MB_OK | MB_ICONINFORMATION;
        if (Say(form_.runningText, buttons) != IDYES) return false;
        // It may have ended while the question stood there.
        const LONG status = form_.perform(host_, AskTask);
        if (form_.progressOf(status) == Progress::Done) maintenance_.Note(service_, Seconds());
        return true;
    }

    void Poll() {
        const LONG status = form_.perform(host_, AskTask);
        const Progress progress = form_.progressOf(status);
        if (progress == Progress::Runs) return ShowTime();
        const LONG seconds = Seconds();
        End();
        if (progress == Progress::Ready) return;  // it hasn't begun
        if (progress == Progress::Done) {
            maintenance_.Note(service_, seconds);
            Say(form_.doneText, MB_OK | MB_ICONINFORMATION);
        } else if (progress == Progress::Failed) {
            if (service_ == Service::Cleaning) log_.Write("%s", {form_.unknownStatus});
            Say(form_.failedText, MB_OK | MB_ICONEXCLAMATION);
        } else {
            log_.Write(form_.unknownStatus, {status});
        }
        if (!form_.canBeLeft) Close(progress == Progress::Done ? IDOK : IDCANCEL);
    }

    void End() {
        isRunning_ = false;
        KillTimer(Window(), timer);
        ShowNote("");
        EnableButtons(true);
    }

    void EnableButtons(bool enable) {
        for (const int button : {form_.start, int{IDOK}, int{IDCANCEL}})
            if (Item(button)) Enable(button, enable);
    }

    void ShowNote(const std::string& more) { SetText(form_.note, Text(form_.noteText) + more); }

    void ShowStart() {
        SYSTEMTIME now;
        GetLocalTime(&now);
        if (form_.canBeLeft) ShowNote("\n\n" + Text(TEXT_STARTED, {now.wHour, now.wMinute, now.wSecond, ""}));
    }

    void ShowTime() {
        const LONG seconds = Seconds();
        if (Item(CALIBRATION_TIME))
            SetText(CALIBRATION_TIME,
                    Text(TEXT_DURATION, {seconds / 3600, seconds / 60 % 60, seconds % 60, ""}));
    }

    LONG Seconds() const { return static_cast<LONG>((GetTickCount() - startTime_) / 1000); }
    int Say(UINT text, UINT buttons) const {
        return MessageBox(Window(), Text(text).c_str(), WindowText(Window()).c_str(), buttons);
    }

    static constexpr UINT_PTR timer = 1;

    const Service service_;
    const ServiceForm& form_;
    Maintenance& maintenance_;
    const VelmorHost& host_;
    ebvLog& log_;
    bool isRunning_ = false;
    bool isAsking_ = false;
    DWORD startTime_ = 0;
};

// --- Times in KVT.INI ---

std::string AsDuration(LONG seconds) {
    return FillIn("%02ld,%02ld,%02ld,%02ld",
                  {seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60});
}

LONG ReadDuration(const std::string& text) {
    int days = 0, hours = 0, minutes = 0, seconds = 0;
    std::sscanf(text.c_str(), "%9d,%9d,%9d,%9d", &days, &hours, &minutes, &seconds);
    return static_cast<LONG>(((days * 24LL + hours) * 60 + minutes) * 60 + seconds);
}

std::string AsTime(const SYSTEMTIME& time) {
    return FillIn("%04ld,%02ld,%02ld,%02ld,%02ld,%02ld",
                  {time.wYear, time.wMonth, time.wDay, time.wHour, time.wMinute, time.wSecond});
}

// With the day of the week; what is no time stays at the beginning of 2000.
SYSTEMTIME ReadTime(const std::string& text) {
    SYSTEMTIME time, first = ServiceHistory().last;
    FILETIME whole;
    std::sscanf(text.c_str(), "%hu,%hu,%hu,%hu,%hu,%hu", &time.wYear, &time.wMonth, &time.wDay, &time.wHour,
                &time.wMinute, &time.wSecond);
    if (!SystemTimeToFileTime(&time, &whole)) SystemTimeToFileTime(&first, &whole);
    FileTimeToSystemTime(&whole, &time);
    return time;
}

}  // namespace

void Maintenance::ReadHistories() {
    const CProfile settings = OwnSettings();
    for (const Service service : {Service::Cleaning, Service::Calibration}) {
        const std::string name = FormOf(service).name;
        histories_[static_cast<std::size_t>(service)] = {
            .last = ReadTime(settings.ReadText("Last" + name, "2000,1,1,0,0,0")),
            .lastSeconds = ReadDuration(settings.ReadText("m_tspLast" + name)),
            .allSeconds = ReadDuration(settings.ReadText("m_tspAll" + name)),
            .times = settings.Read<LONG>("m_nAll" + name)};
    }
}

void Maintenance::Note(Service service, LONG seconds) {
    ServiceHistory& history = histories_[static_cast<std::size_t>(service)];
    GetLocalTime(&history.last);
    history.lastSeconds = seconds;
    history.allSeconds += seconds;
    ++history.times;
    CProfile settings = OwnSettings();
    const std::string name = FormOf(service).name;
    settings.Write("Last" + name, AsTime(history.last));
    settings.Write("m_tspLast" + name, AsDuration(history.lastSeconds));
    settings.Write("m_tspAll" + name, AsDuration(history.allSeconds));
    settings.Write("m_nAll" + name, history.times);
}

bool Maintenance::Has(Service service) const {
    const VelmorAbilities& abilities = records_.abilities;
    if (!records_.host) return false;
    return service == Service::Cleaning ? abilities.cleansRollers && records_.host->cleanRollers
                                        : abilities.calibratesWhite && records_.host->indexOrCalibration;
}

void Maintenance::Run(Service service, HWND owner) {
    if (Has(service)) ServiceDialog(service, *this, *records_.host, log_).Run(owner);
}

std::string Maintenance::TellLastTime(Service service) const {
    constexpr LCID german = 0x0407, english = 0x0409;
    const bool isGerman = Text(TEXT_LANGUAGE) == "7";
    return FormatTime(isGerman ? german : english, Text(TEXT_TIME_FORMAT).c_str(), History(service).last);
}

std::string Maintenance::TellLast(Service service) const {
    const ServiceHistory& history = History(service);
    std::string text = Text(FormOf(service).lastText, {TellLastTime(service)});
    if (history.times == 0) return text;
    const auto add = [&](UINT number, LONG seconds) {
        text += '\n' + Text(number, {seconds / 3600, seconds / 60 % 60, seconds % 60});
    };
    add(TEXT_LAST_DURATION, history.lastSeconds);
    add(TEXT_AVERAGE, history.allSeconds / history.times);
    return text;
}
