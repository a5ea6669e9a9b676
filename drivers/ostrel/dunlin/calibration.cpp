// The scanner adjusts itself: its cameras to a white sheet, its double-feed sensors to a usual one.
#include "drivers/ostrel/dunlin/dialogs.h"
#include "platform/window/dialog.h"

const char* DunlinDriverC::GetCalibration() {
    // The setting is the index: 0 gives no order, 1 gives IC and 2 gives UC. It must stay within 0
    // to 2.
    constexpr const char* orders[] = {nullptr, "IC", "UC"};  // by "CalMode"
    return orders[GetTagLong("CalMode")];
}

static LRESULT CalibrateAndTell(SDKDriverBaseC* driver, int question, const char* order) {
    const FeederHabits& habits = Feeder(driver).GetHabits();
    const int failure = CalibrateAfter(*driver, question, order);
    // Whoever cancels hears nothing more. Otherwise 0 brings the message of success and any other
    // code that of failure.
    if (failure != error::Cancelled)
        Ask(*driver, failure ? habits.calibrationFailed : habits.calibrationComplete,
            MB_OK | MB_ICONINFORMATION);
    return 0;
}

static LRESULT CalibrateSensors(SDKDriverBaseC* driver, LPARAM) {
    constexpr int question = 513;
    // The same order that GetCalibration gives for 2, here after a question of its own.
    return CalibrateAndTell(driver, question, "UC");
}

static LRESULT CalibrateImageChain(SDKDriverBaseC* driver, LPARAM) {
    constexpr int question = 510;
    return CalibrateAndTell(driver, question, "IC");
}

ExportTable CalibrationButtons() {
    return {{"CalibrateUDDS", CalibrateSensors}, {"CalibrateImageChain", CalibrateImageChain}};
}
