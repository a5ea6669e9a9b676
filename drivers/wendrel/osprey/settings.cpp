// All settings of the scanner, in the order in which applications see them.
#include "drivers/wendrel/osprey/settings.h"

#include <algorithm>
#include <array>
#include <string_view>

using namespace osprey::rules;

namespace {

// clang-format off
constexpr const char* order[] = {
    "Margin", "Margin_mm", "ColorMatching", "RemoveBlankPage", "RemoveBlankPageRatioHScroll",
    "RemoveBlankPageRatio", "ImprinterHelpLine1", "ImprinterHelpLine2", "ImprinterHelpLine3", "ImprinterHelpLine4",
    "MySide2", "MySideRadio1", "MySideRadio2", "MySideRadio3", "MySideRadio4", "MySideRadio5", "MySideRadio6",
    "SideIcon1", "SideIcon2", "SideIcon3", "SideIcon4", "SideIcon5", "SideIcon6", "ChromaIcon1", "ChromaIcon2",
    "UiSettingName", "UiSetting", "UiString", "Crop2", "BorderRemoval", "Deskew2", "DeskewCheckbox", "DeskewOption",
    "ReadSkewDataCheckbox", "AreaEnabled", "MultiStreamEnabled", "SubWindowEnabled2", "SubWindowButton",
    "FrontBackButton", "SkewStop", "MyScanType", "FirmVersion", "ScsiVersion", "MsgStringNoLoc", "MsgString",
    "ReplaceRoller", "CleanRoller", "DeskewPitch", "DeskewGradient", "DitherPattern", "DitherLength",
    "IsGammaDownloadGrey", "GammaDataM", "GammaLengthM", "GammaDownloadedM", "GammaDataR", "GammaLengthR",
    "GammaDownloadedR", "GammaDataG", "GammaLengthG", "GammaDownloadedG", "GammaDataB", "GammaLengthB",
    "GammaDownloadedB", "IsGammaDownloadMono", "LastPageEndorser", "OSKAImprinterString", "ImprinterString",
    "ImprinterEnabled", "ImprinterType", "ImprinterSide", "ImprinterStep", "ImprinterOffset", "ImprinterOrient",
    "ImprinterOrientNumber", "ImprinterStart", "ImprinterBoldFontCheckbox", "ImprinterBoldFont",
    "ImprinterAutoIncrement", "WhichThreshold", "AdaptiveThreshold", "DynamicThreshold", "AutomaticSeparation",
    "LengthControl", "AutomaticThreshold", "WhiteLevel", "FitToPage", "RemoveShadow", "ReverseImage", "MirrorImage",
    "FeedingSpeed", "Sensitivity", "DoubleFeedAction", "DetectDoubleFeed", "GammaFile", "DitherFile",
    "DetectPageSize", "LongPaper", "LightSource", "Gamma", "GammaEnabled", "DownloadGammaEnabled", "NoiseReduction",
    "NoiseKind", "ImgEmphasis", "ImgEmphasisCombo",

    "Configurations...DefaultPageSize", "DetectControlSheet", "DetectControlSheetCheckbox", "SkipControlSheet",
    "Feeder...ManualTimeout", "ManualTimeoutMax", "NopageTimeout...PageSize", "SubWindowEnabled", "ResolutionRate",
    "XResolution", "XResolutionUI", "SubResolution", "SubResolutionDummy", "YResolution...ImageLengthInch",
    "XPositionDriver", "YPositionDriver", "ImageWidthDriver", "ImageLengthDriver", "XPosition...Mode", "MyMode",
    "SamplesPerPixel...Dither", "DitherDownLoadEnabled", "ColorReductMethod...DetectJobSep",

    "ContextLines", "EnhancedJBIG", "StopMode", "FeederOffset", "JpegQuality", "DebugStr_1", "DebugStr_2",
    "DebugStr_3", "DebugStr_4", "DebugStr_5", "MCDCondName", "Hue", "RedHue", "BlueHue", "MCDCheckBox", "MCDList",
    "CustomSizeUnit", "DelBtnEnabled", "SaveBtnEnabled", "CustomFuncEnabled", "MoireRemoval", "JPEGSampling",
    "ShowResult", "CustomGammaName", "DitherDownloaded", "GrayModeDropOutEnable", "AutoColor", "AutoColorCheckbox",
    "ColorPixelRatio", "ColorPixelRatioHScroll", "ColorPixelRatioEdit", "IgnoreBackColor", "AutoColorEnable",
    "ColorEnable", "UISaveFileVersion", "DuplexType", "DoubleExposure", "DoubleExposureKind", "SmoothBackground",
    "CropOption", "DetectionLevel", "CalendarIcon", "BookIcon", "H21Icon", "V12Icon", "V21Icon", "H12Icon",
    "JpegTransfer", "ResolutionRateAutoColor", "SubResolutionAutoColor", "CounterReset", "ImprinterDocStart",
};
// clang-format on

// These change without anybody's preset being another one: they follow from others, or report something.
constexpr std::string_view outsidePresets[] = {
    "PhotoMetric",   "ScanBitsPerPixel",  "ColorReductMethod", "ColorMap",
    "BarType",       "DetectJobSep",      "JPEGSampling",      "RedHue",
    "BlueHue",       "AutoColor",         "PreviewSpeed",      "StopMode",
    "PreviewMode",   "PreviewResolution", "FeederOffset",      "ContrastAuto",
    "NopageTimeout", "CustomGammaName",
};

// A row that doesn't say whether it is saved counts as saved when it has an id. "Crop2" (id 5718)
// is therefore part of presets without saying so, and "ResolutionRate", which has no id in its
// table, says .saved = true. Views are left out since the row that they show is there already:
// "DeskewCheckbox" would only repeat "Deskew2".
bool IsPartOfPresets(const Setting& row) {
    const bool isSaved = row.saved.value_or(row.id != 0) && row.viewOf.size() == 0;
    return isSaved && std::ranges::find(outsidePresets, row.name) == std::end(outsidePresets);
}

// What stands there changes without the user, but by these he changes it.
bool ShowsWhatIsOutside(std::string_view name) {
    // A name that matches here makes the preset forgotten even when its row isn't saved, as the
    // caller joins both tests with "or".
    return name == "Hue" || name == "PatchcodeEnabled" || name.starts_with("Barcode");
}

// The prefix takes in the help lines and "ImprinterDocStart" too. The other two names don't begin
// with it and have to be spelled out; "CounterReset" isn't found here and asks for the imprinter
// in its own row.
bool IsOfImprinter(std::string_view name) {
    return name.starts_with("Imprinter") || name == "OSKAImprinterString" || name == "LastPageEndorser";
}

}  // namespace

// The list is built at the first call and stays unchanged until the program ends, so the span and
// pointers to its rows remain valid.
std::span<const Setting> OspreySettings() {
    static const std::vector<Setting> settings = [] {
        // The groups of this scanner and those of the family go in separately. Their own order
        // doesn't decide what applications see; the names in "order" do.
        std::vector<Setting> all = InOrder(
            order,
            {SideSettings(), ModeSettings(), ProcessingChoices(), InterfaceSettings(), AreaOfEachPart()},
            WendrelSettings());
        for (Setting& row : all) {
            // This has to come first. The tests below ask which members are still empty and what
            // id, keys and saved say, and they must see the completed row.
            row = WithStandard(row);
            if (!row.readOnly) row.readOnly = Never;  // dialogs work with one of two pictures
            // Rows with a value for each window can differ between front and back, so these are
            // the ones where a dialog may have to write both.
            const bool isKeyed = std::ranges::find(row.keys, std::string_view("Window")) != row.keys.end();
            // A row that has its own afterStore keeps it: "SubWindowEnabled2" counts parts and
            // isn't shared. Rows with a fetch are passed over because sharing copies cells, and
            // what they show is worked out from elsewhere.
            if (isKeyed && !row.afterStore && !row.fetch) row.afterStore = ShareSecondPicture;
            const bool isPart = IsPartOfPresets(row) || ShowsWhatIsOutside(row.name);
            // An afterChange from a table wins, so such a function has to call ForgetPreset
            // itself, as PrepareCounterReset and ChooseOnePage do. Without that call a changed
            // value would still be shown under the preset's name.
            if (!row.afterChange && isPart) row.afterChange = ForgetPreset;
            // Unlike the lines above, this replaces whatever the row had in "declared".
            if (IsOfImprinter(row.name)) row.declared = HasImprinter;
        }
        return all;
    }();
    return settings;
}
