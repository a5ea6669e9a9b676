// Once a batch: do the settings fit together, and what is to become of the pages?
#include "drivers/wendrel/osprey/driver.h"

#include <algorithm>

#include "kit/module/catch_error.h"
#include "kit/settings/standard_settings.h"

void OspreyDriverC::OnStackStart() {
    WendrelDriverC::OnStackStart();
    sheet_ = separator_ = 0;
    found_.patch = found_.sheet = 0;
    hasToldWear_ = false;
    orders_.clear();
    log_ = {};
    result_.reset();
}

void OspreyDriverC::PrepareScan() {
    if (const int code = GetRehearsedError()) throw code;
    WendrelDriverC::PrepareScan();
    if (IsOn("MyScanType")) GetTag(tag::ScanType).SetLong(0, scan_type::Duplex);
    FindOwnCurves();
    CheckSettings();
    plan_ = Device().IsNoDevice() ? ScanPlan{} : MakePlan();  // demo pages stay as they are
    const auto set = [&](const char* name, TagLong value) { GetTagByName(name).SetLong(0, value); };
    // One picture, of which two kinds of page can be made, or a control sheet may ask for the back's.
    if (plan_.isAutoColour || plan_.obeysControlSheets)
        for (const char* count : {"WindowCountFront", "WindowCountBack"}) set(count, 1);
    if (plan_.joinsSides) {
        set("WindowCountBack", GetTagLong("WindowCountFront"));
        set("ScanType", scan_type::Duplex);
    }
    filters_.clear();
    if (!log_ && plan_.LeavesPagesOut()) log_ = SkipLog(folder_, GetTag(tag::ScannerId).GetAscii());
    if (plan_.NeedsWholePages()) filters_ = MakePictureFilters();
    filterNumber_ = 0;
    chosen_.Reset(filters_);
}

ScanPlan OspreyDriverC::MakePlan() {
    constexpr TagLong straight = 1, straightAndSmooth = 3;
    const TagLong deskew = GetTagLong("Deskew2");
    ScanPlan plan{.hasTwoPictures = GetTagLong("WindowCountFront") == 2 && !IsOn("AutoColor"),
                  .isAutoColour = IsOn("AutoColor"),
                  .joinsSides = IsOn("DoubleExposure") && GetTagLong(tag::ScanType) == scan_type::Feeder,
                  .removesBlankPages = IsOn("RemoveBlankPage"),
                  .crops = IsOn("Crop2"),
                  .straightens = deskew == straight || deskew == straightAndSmooth,
                  .removesBorder = IsOn("BorderRemoval"),
                  .hasMargin = IsOn("Margin"),
                  .separators = static_cast<int>(GetTagLong("DetectJobSep"))};
    // Only cropping finds out where paper ends whose size nobody has told.
    plan.isOfUnknownSize = IsOn("LengthControl") || (IsOn("DetectPageSize") && IsHandFed());
    const bool isOnWhite = straightensOnWhite && !GetFeatures().hasBlackRollers;
    if (plan.straightens && plan.isOfUnknownSize && !isOnWhite) plan.crops = true;
    plan.asksPrint = plan.straightens && isOnWhite && !plan.crops;
    plan.keepsSize = plan.crops && IsOn("CropOption") && !plan.isOfUnknownSize;
    const bool isCalendar = IsOn("DuplexType"), isSideways = plan.joinsSides && IsQuarterTurned(*this);
    plan.turnsBacks = isCalendar != isSideways;
    {
        const KeyValue first(GetTag(tag::Window), 1);
        plan.comesAsJpeg = WantsJpeg() && GetTagLong(tag::Compression) != compression::Jpeg;
        // Where the scanner finds the threshold by itself, that follows the writing; a pattern of its own shows it, too.
        const bool hasPattern = HalftoneCode(GetTag(tag::Dither).GetAscii()) > 0;
        plan.looksForPencil = plan.removesBlankPages && !plan.hasTwoPictures && IsImageType(BitonalImage) &&
                              !IsOn("BrightnessAuto") && !hasPattern;
    }
    for (const int window : GetWantedPictures()) {
        const KeyValue picture(GetTag(tag::Window), window);
        plan.dropsColours |= IsOn("MCDCheckBox");
    }
    plan.obeysControlSheets = DetectsControlSheets();
    // The scanner looks for no orders where it sees more than the page, and for no separators in what isn't its picture.
    plan.findsControlSheets = plan.obeysControlSheets && plan.SeesWholeSheet();
    plan.findsSeparators = plan.separators != 0 && (plan.findsControlSheets || plan.HasFilters());
    plan.leavesControlSheetsOut = plan.obeysControlSheets && GetTagLong("DetectControlSheet") == 2;
    if (GetTagLong(tag::ScanAhead) == 1) plan.resetsCounter = static_cast<int>(GetTagLong("CounterReset"));
    return plan;
}

// ---- What can't be scanned is told before paper moves

void OspreyDriverC::CheckSettings() {
    constexpr TagLong mostDots = 0x7FFF;  // that filters and bar codes can count
    const bool hasTwo = GetTagLong("WindowCountFront") == 2, isAutoColour = IsOn("AutoColor");
    if (!IsOn("DoubleExposure") && GetTagLong(tag::ScanType) == scan_type::Duplex) CheckSides();
    if (isAutoColour) {
        for (const int window : {1, -1}) {
            if (window < 0 && GetTagLong(tag::ScanType) != scan_type::Duplex) continue;
            const KeyValue side(GetTag(tag::Window), window);
            if (GetTagLong(tag::SamplesPerPixel) != 3 || GetTagLong(tag::BitsPerSample) != 8)
                throw error::WrongColourSettings;
        }
    }
    const bool countsDots = IsOn("FilterEnabled") || IsOn("BarcodeEnabled");
    if (countsDots && std::max(GetTagLong(tag::ImageWidth), GetTagLong(tag::ImageLength)) > mostDots)
        throw error::DocumentTooLong;
    if (!HasItsPattern()) throw error::DitherMissing;
    constexpr int coarsest = 100;
    if (hasTwo &&
        GetTagByName(isAutoColour ? "SubResolutionAutoColor" : "SubResolution").GetRat() < SDKRatC(coarsest))
        throw error::BadResolution;
}

// Front and back are scanned in one go, so they are of one kind.
void OspreyDriverC::CheckSides() {
    const TagLong pictures = GetTagLong("WindowCountFront");
    if (pictures != GetTagLong("WindowCountBack")) throw error::SidesDiffer;
    for (int picture = 1; picture <= pictures; ++picture) {
        for (const int kind : {tag::SamplesPerPixel, tag::BitsPerSample, tag::Compression}) {
            const auto ofSide = [&](int window) {
                const KeyValue side(GetTag(tag::Window), window);
                return GetTagLong(kind);
            };
            if (ofSide(picture) != ofSide(-picture)) throw error::SidesDiffer;
        }
    }
}

void OspreyDriverC::DevStartBatch() {
    picture_ = {};
    Device().WaitUntilReady();
    if (!std::exchange(hasToldWear_, true)) TellWear();
    WendrelDriverC::DevStartBatch();
    const bool comesInPairs = !plan_.removesBlankPages || GetTagLong(tag::ScanAhead) != 1;
    if (Scan().IsDuplex() && !comesInPairs) PutTag(tag::ScanType, scan_type::Feeder);
}

void OspreyDriverC::ReadBackLevels() {
    wendrel::BackLevelData levels;
    const int failure = CatchError([&] { Device().SendCmdReadBlock(wendrel::GetBackLevelCDB(), levels); });
    constexpr int usual = 70;
    frontLevel_ = failure ? usual : static_cast<int>(levels.FrontLevel);
    backLevel_ = failure ? usual : static_cast<int>(Scan().IsDuplex() ? levels.BackLevel : levels.FrontLevel);
}

// What becomes black and white, or may, has to come as it is.
bool OspreyDriverC::WantsJpeg() {
    return IsOn("JpegTransfer") && !IsOn("AutoColor") && !IsOn("MCDCheckBox") && !IsImageType(BitonalImage);
}

bool OspreyDriverC::IsCompressed() {
    if (GetScannedBits() == 1 && IsOn("LengthControl")) return false;  // else nobody knows how long it is
    if (GetScannedBits() > 1 && WantsJpeg() && !plan_.isAutoColour) return true;
    return !plan_.NeedsWholePages() && !prohibitsCompression &&
           GetTagLong(tag::Compression) != compression::None;
}

int OspreyDriverC::GetFeedTimeout() {
    constexpr int forEver = 0xFFFF;
    return IsOn("ManualTimeoutMax") ? forEver : WendrelDriverC::GetFeedTimeout();
}
