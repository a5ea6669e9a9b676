// The driver of the models RM-93k and RM-84k: whole batches, with sheets that separate jobs.
#include "drivers/ruvudaz/egret/driver.h"

#include "drivers/ruvudaz/egret/channel_tones.h"
#include "kit/entry.h"
#include "kit/module/text.h"

namespace {

class EgretDriverC final : public RuvudazDriverC {
  public:
    using RuvudazDriverC::RuvudazDriverC;

  private:
    // Model 150 has the choice of fonts with any firmware. Other models need a level above 0x900;
    // exactly 0x900 isn't enough.
    void NoteFeatures(const ruvudaz::VendorUniqueData&) override {
        constexpr int firstModel = 150, lastWithoutFonts = 0x900;  // 0J00
        features_.hasFontChoice =
            Model().number == firstModel || FirmwareLevel(features_.firmware) > lastWithoutFonts;
    }

    // The scanner has one table for all colours. With a curve for each, the computer does it.
    std::vector<ToneTable> MakeToneTables() override {
        return UsesChannels() ? std::vector{MakeToneTable({})} : RuvudazDriverC::MakeToneTables();
    }
    void AddStages(PageStages& stages) override {
        RuvudazDriverC::AddStages(stages);
        // This must follow the same condition as MakeToneTables. If only one of them changed, the
        // curves would be applied twice or not at all.
        if (UsesChannels()) stages.push_back(std::make_unique<ChannelTones>(*this));
    }
    bool UsesChannels() { return IsOn("ChannelEnable"); }
};

LRESULT EgretPreviewStart(SDKDriverBaseC* driver, LPARAM dialog) {
    const LRESULT result = PreviewStart(driver, dialog);
    // The preview has been started by now, and its result is returned either way. Without the
    // library its callback is cleared before the user is told.
    const OptionalLibrary pageMemory(
        "QELMDLN.DLL", {"QelmInitialize", "QelmDone", "QelmPageNew", "QelmPageGet", "QelmPageFree",
                        "QelmSettingsNew", "QelmSettingsSet", "QelmSettingsFree", "QelmRectPaint"});
    if (pageMemory) return result;
    const HWND window = static_cast<HWND>(dialog);
    driver->GetTagByName("PreviewCallback").SetLong(0, 0);
    MessageBox(window, Localised("Could not load QELMDLN.DLL.   Preview will not be available").c_str(),
               Localised("JPEG Quality").c_str(), MB_OK | MB_ICONINFORMATION);
    return result;
}

}  // namespace

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr ImprinterFault imprinterFaults[] = {{0xB4, -4923}, {0xB5, -4924}};
    // What isn't named keeps the default of FamilyTables. hostModes has a bit for each value of
    // DTCSelection: 0x3F0 sets bits 4 to 9, so the host makes the image for those values and not
    // for 10. With both rollers at 240000, one sheet can bring two reminders. The tables are
    // static, as the driver made from them outlives this call.
    static const FamilyTables egret{
        .settings = EgretSettings(),
        .device = {.models = EgretModels(),
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = FamilySense(),
                   .imprinterFaults = imprinterFaults,
                   .stillImage = {.localOnly = true}},
        .simulatedProduct = "RM-93a",
        .simulatedFirmware = "0J00",
        .rollers = {.section = "RMN93 Counters", .pick = 240000, .brake = 240000},
        .imaging = {.requestKind = 4},
        .libraries = Processing,
        .hostModes = 0x3F0,
        .largeRead = 0x80000,
        .shortCounterBase = 0,
        .pagesAhead = 40,
    };
    return std::make_unique<EgretDriverC>(egret);
}

ExportTable ModuleExports() {
    return {
        {"DLG_PREVIEW_start", EgretPreviewStart},  // in place of the family's
        KitExports(),
        RuvudazDialogs(),
    };
}
