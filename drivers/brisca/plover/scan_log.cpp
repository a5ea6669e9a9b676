// The steps of a scan in the driver's log, around the driver that takes them.
#include "drivers/brisca/plover/driver.h"

using brisca::Log, brisca::LogStep;

constexpr brisca::StepWords words[] = {
    {"ScanBatchStart", " Start", " END"},
    {"ScanPageStart", " START", " END"},
    {"ScanReadData", " START", " END"},
    {"ScanConditionSetup", " start", " finish"},
    {"BlankSkipFunction", " Start", " return"},
    {"m_pQuorlPanel->Prescan", " start", " finish"},
    {"", " Start", " End"},
};
constinit const brisca::LogHabits ploverLog{.file = "plover_Driver", .words = words, .showsThread = true};

std::unique_ptr<DevHooks> PloverDriverC::MakeLoggedHooks() {
    struct Steps final : HooksAround {
        using HooksAround::HooksAround;

        void DevStartBatch() override {
            Log("ScanPages Start");
            const LogStep step("ScanBatchStart");
            HooksAround::DevStartBatch();
        }
        void DevStartWindow() override {
            const LogStep step("ScanPageStart");
            HooksAround::DevStartWindow();
        }
        void DevReadFirst(SDKMsgPtr& data) override { DevReadNext(data); }
        void DevReadNext(SDKMsgPtr& data) override {
            const LogStep step("ScanReadData");
            try {
                HooksAround::DevReadNext(data);
            } catch (int code) {
                if (code == error::EndOfData) Log("ScanReadData QEL_ERR_ENDZONE");
                throw;
            }
        }
        void DevEndWindow() override {
            const LogStep step("ScanPageFinish");
            HooksAround::DevEndWindow();
        }
        void DevEndBatch() override {
            {
                const LogStep step("ScanBatchFinish");
                HooksAround::DevEndBatch();
            }
            Log("ScanPages Finish");
        }
        void DevCancel() override {
            const LogStep cancel("ScanCancel"), stop("ScanStop");
            HooksAround::DevCancel();
        }
        void DevStopFeeding() override {
            const LogStep step("ScanStop");
            HooksAround::DevStopFeeding();
        }
    };
    return std::make_unique<Steps>(*this);
}
