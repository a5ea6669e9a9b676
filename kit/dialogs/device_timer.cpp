// Asks the scanner now and then while a dialog is open, so that the dialog shows what happens there: "500" is
// the time between two questions in ms.
#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"

namespace {

class SDKTimerC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    static constexpr UINT_PTR timer = 1;
    static constexpr int slowInterval = 10000;  // ms, while the scanner has other things to do
    static constexpr int scannerIsBusyTag = 5632;

    void ParseText(const std::string& text) override { interval_ = LeadingNumber(text); }
    void OnCreated() override {
        ShowWindow(window_, SW_HIDE);
        Start(interval_);
    }
    void OnDestroy() override { KillTimer(window_, timer); }
    void Update() override {}

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message != WM_TIMER) return SDKCustCtrlC::OnMessage(message, wParam, lParam);
        if (!isAsking) Tick();
        return 0;
    }

    void Tick() {
        const bool isBusy = driver_.IsScanning() || driver_.GetTagLong(scannerIsBusyTag) != 0;
        if (isBusy != isSlow_) {
            isSlow_ = isBusy;
            return Start(isBusy ? slowInterval : interval_);
        }
        if (!isBusy) Ask();
    }

    void Ask() {
        isAsking = true;
        KillTimer(window_, timer);
        Attempt(driver_, [&] {
            AskScanner();
            driver_.UpdateControls(true);
        });
        isAsking = false;
        if (IsWindow(window_)) Start(interval_);
    }

    void AskScanner() {
        const ScanThreadMark asScan(driver_);
        driver_.OnDialogTimer();
    }

    void Start(int milliseconds) const { SetTimer(window_, timer, static_cast<UINT>(milliseconds), nullptr); }

    static inline thread_local bool isAsking = false;  // or the user reads what went wrong; for all dialogs

    int interval_ = 0;
    bool isSlow_ = false;
};

}  // namespace

const ControlFactory MakeTimer = MakeControl<SDKTimerC>;
