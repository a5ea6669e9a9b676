/*
 * Takes the runtime's messages for a driver and hands them to the driver object. An open makes an
 * instance, whose handle block travels through the runtime as a bare pointer and comes back with
 * the later messages; a close takes it back and deletes it. Each open driver holds one attachment
 * to the runtime, which must outlast the driver object. The module's export table and the entries
 * for checking a driver are here too.
 */
#include "kit/entry.h"

#include "kit/dialogs/choice_texts.h"
#include "kit/dialogs/control_states.h"
#include "kit/driver_checks.h"
#include "kit/module/catch_error.h"
#include "kit/preview/preview_update.h"
#include "kit/settings/table_faults.h"
#include "platform/system/module.h"
#include "runtime/lw1.h"

// Tests link the kit without being a driver: the factory may be missing there.
[[gnu::weak]] std::unique_ptr<SDKDriverBaseC> CreateDriver();

namespace {

// What the runtime holds a driver by.
struct Instance : SDKHandleBlock {
    // Owns the driver; the `driver` of the block only points to the same object.
    std::unique_ptr<SDKDriverBaseC> object;
};

// Holds the runtime for the length of an open. Keep hands the attachment on to the open driver,
// and Close then gives it back; without Keep, the destructor does.
class RuntimeUse {
  public:
    RuntimeUse() { LW1_Attach(); }
    ~RuntimeUse() {
        if (attached_) LW1_Detach();
    }
    void Keep() { attached_ = false; }

  private:
    bool attached_ = true;
};

std::unique_ptr<Instance> CreateInstance(OpenRecord& record) {
    auto instance = std::make_unique<Instance>();
    instance->procedure = record.procedure;
    instance->runtime = record.runtime;
    instance->run = record.run;
    // The runtime keeps this as void*, so it has to be the address of the base that QelMain casts
    // back to.
    record.context = instance->context = static_cast<SDKHandleBlock*>(instance.get());
    instance->object = CreateDriver();
    instance->object->block = instance.get();
    // Set last: QelMain answers 0 to a block without it, so no message reaches a driver that is
    // only half made.
    instance->driver = instance->object.get();
    return instance;
}

// An open that fails leaves nothing behind: the runtime doesn't close what it couldn't open.
ResultWord Open(WPARAM param1, LPARAM param2) {
    if (!param2) return error::BadParameter;
    auto& record = *reinterpret_cast<OpenRecord*>(param2);
    // Lives outside the work below, so that after a failure the instance is gone before the
    // runtime is let go.
    RuntimeUse use;
    const int failure = CatchError([&] {
        std::unique_ptr<Instance> instance = CreateInstance(record);
        const ResultWord opened = instance->object->Answer(message::Open, param1, param2);
        if (opened < 0) throw opened;
        use.Keep();
        instance.release();  // Close takes it back
    });
    // CreateInstance had already entered the block, which is deleted by now.
    if (failure) record.context = nullptr;
    return failure;
}

// A dialog's procedure may be on the way back into a module that the runtime has let go.
void KeepThisModule() {
    // Takes one more reference to the library, once, and never gives it back, so the code stays
    // loaded for calls still on the stack.
    static const bool isKept = LoadLibrary(ModulePath(ThisModule()).c_str());
    static_cast<void>(isKept);
}

// Deletes the instance, or puts that off while the driver is in use. The runtime gets 0 in both
// cases; the same call then runs again after the use and must find the instance untouched, so
// ownership is taken only past this check.
ResultWord Close(Instance* instance, WPARAM param1, LPARAM param2) {
    if (instance->object->IsInUse()) {
        KeepThisModule();
        instance->object->CloseAfterUse([=] { Close(instance, param1, param2); });
        return 0;
    }
    const std::unique_ptr<Instance> last(instance);
    last->object->Answer(message::Close, param1, param2);
    // Its thread calls the driver's hooks. A driver's own way to close may have failed before the kit's ended it.
    last->object->Scan().Abandon();
    // The driver goes before the runtime does, as its destructor may still call it.
    last->object.reset();
    LW1_Detach();
    return 0;
}

}  // namespace

ResultWord QelMain(void* block, UINT message, WPARAM param1, LPARAM param2) {
    // Only the low word tells the messages apart here; the driver gets the whole number.
    const UINT number = LOWORD(message);
    if (number == message::Open) return Open(param1, param2);
    auto* instance = static_cast<Instance*>(static_cast<SDKHandleBlock*>(block));
    if (!instance || !instance->driver) return 0;
    // Applications leave that to the runtime, which would still know the driver.
    if (number == message::Close) {
        const bool isLetGo = instance->state == RuntimeState::Closing;
        return isLetGo ? Close(instance, param1, param2) : error::BadParameter;
    }
    return instance->object->Answer(message, param1, param2);
}

const DriverChecks& SDKCheckFunc() {
    using Texts = std::vector<std::string>;
    static constexpr DriverChecks checks{
        .findFaults =
            [](SDKDriverBaseC& driver, Texts& faults) {
                const SettingsChange undone(driver);
                // The list is assigned only when the search went through. After an error it keeps
                // what it had and gets the error as one more fault, so a broken rule can't pass
                // for a faultless table.
                if (const int code = CatchError([&] { faults = FindTableFaults(driver); }))
                    faults.push_back("one of the rules fails with " + std::to_string(code));
            },
        .findControlFaults = [](SDKDriverBaseC& driver,
                                Texts& faults) { CatchError([&] { faults = FindControlFaults(driver); }); },
        .listChoices = [](SDKDriverBaseC& driver,
                          Texts& texts) { CatchError([&] { texts = ChoiceTexts(driver); }); },
        .listControls =
            [](SDKDriverBaseC& driver, std::vector<ControlState>& controls) {
                // Here an error goes no further and isn't told: the caller's list stays as it was.
                CatchError([&] { controls = ListControls(driver); });
            },
        .listSettings =
            [](SDKDriverBaseC& driver, std::map<std::string, std::string>& settings, bool onlyKept) {
                CatchError([&] { settings = ListSettings(driver, onlyKept); });
            }};
    return checks;
}

// A driver joins this table with its own in ModuleExports. Several names share one function
// template and differ only in its numbers.
ExportTable KitExports() {
    return {
        {"QelMain", QelMain, 1},
        {"SDKCheckFunc", SDKCheckFunc},
        {"SDKUpdatePreviewFunc", SDKUpdatePreviewFunc},
        {"SDKDialogFunc", SDKDialogFunc},
        {"SDKDefaultFunc", SDKDefaultFunc},
        {"SDKDefaultChildrenFunc", SDKDefaultChildrenFunc},
        {"SDKShowDialogFunc", SDKShowDialogFunc},
        {"SDKNetworkDialogFunc", SDKNetworkDialogFunc},
        {"SDKShareScannerFunc", SDKShareScannerFunc},
        {"SDKStopSharingFunc", SDKStopSharingFunc},
        {"SDKAddComputerFunc", SDKAddComputerFunc},
        {"SDKForgetComputerFunc", SDKForgetComputerFunc},
        {"PPG_SCANNETWORK_exit", OtherComputersExit},
        {"PPG_SCANLOCAL_exit", ThisComputerExit},
        {"SDKGammaMonoReadFunc", SDKGammaReadFunc<1387, 1371>},
        {"SDKGammaRedReadFunc", SDKGammaReadFunc<1384, 1368>},
        {"SDKGammaGreenReadFunc", SDKGammaReadFunc<1385, 1369>},
        {"SDKGammaBlueReadFunc", SDKGammaReadFunc<1386, 1370>},
        {"SDKDitherAReadFunc", SDKDitherReadFunc<1352, 1304, 1336>},
        {"SDKDitherBReadFunc", SDKDitherReadFunc<1353, 1305, 1337>},
    };
}
