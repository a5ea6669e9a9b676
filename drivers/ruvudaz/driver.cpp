#include "drivers/ruvudaz/driver.h"

#include <algorithm>

#include "drivers/ruvudaz/settings_tone.h"
#include "kit/settings/standard_settings.h"

RuvudazDriverC::RuvudazDriverC(const FamilyTables& tables)
    : tables_(tables), capabilities_(CapabilitiesOf(tables.device.models)), device_(tables.device) {
    AddTags(tables.settings);
}

const ScannerModel& RuvudazDriverC::Model() {
    const auto models = tables_.device.models;
    const auto model = std::ranges::find(models, State().model, &ScannerModel::number);
    return model == models.end() ? models.front() : *model;
}

bool RuvudazDriverC::IsDtcModeIn(unsigned modes) {
    const TagLong mode = GetTagLong("DTCSelection");
    return (hasImageProcessing_ || hasAdvancedThreshold_) && mode > 0 && mode < 32 && (modes >> mode & 1);
}

// ---- Messages

ResultWord RuvudazDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    if (LOWORD(message) == message::ResetTags) GetTagByName("Mode").ResetAllCells();
    return SDKDriverBaseC::MessageProc(message, param1, param2);
}

int RuvudazDriverC::ShowSetupDialog(HWND parent, int flags) {
    return SDKDriverBaseC::ShowSetupDialog(parent, flags | DialogShowsRestricted | DialogShowsPreview);
}

int RuvudazDriverC::ShowMoreDialog(HWND parent, int flags) {
    return SDKDriverBaseC::ShowMoreDialog(parent, flags | DialogShowsRestricted | DialogShowsPreview);
}

// Controls of the dialogs that belong to a setting without showing it.
void RuvudazDriverC::OnHelpReady() {
    constexpr struct {
        int control;
        const char* setting;
        int topic = 0;
    } entries[] = {
        {1207, "XPosition"},
        {1208, "YPosition"},
        {1209, "ImageWidth"},
        {1210, "ImageLength"},
        {1142, "Brightness"},
        {1211, "Brightness"},
        {1212, "Brightness"},
        {1213, "Brightness"},
        {1144, nullptr, tag::Orientation},
        {1141, nullptr, tag::Dither},
        {1143, nullptr, tag::Contrast},
        {1145, nullptr, tag::ScanOrientation},
        {1146, nullptr, tag::Window},
        {1134, "DFDetectEnable"},
        {1136, "Backing"},
        {1161, "CroppingArgument"},
        {1162, "CroppingArgument"},
        {1151, "SimpleDTC"},
    };
    for (const auto& entry : entries) {
        if (!entry.setting)
            Help().AddEntry(entry.control, entry.topic);
        else if (SDKTagBaseC* tag = FindTagByName(entry.setting))
            Help().AddEntry(entry.control, *tag);
    }
}

// ---- Paper

// Very narrow paper is never fed sideways. (Settings ask all the time, and most paper is too long.)
bool RuvudazDriverC::FitsPageSize() {
    SDKTagBaseC* pageSize = FindTag(tag::PageSize);
    if (!pageSize || !pageSize->IsEnabled() || !SDKDriverBaseC::FitsPageSize()) return false;
    const SDKChoiceBaseC sizes = pageSize->GetChoice();
    const SDKAsciiChoiceItemC* size = sizes.FindAsciiItem(pageSize->GetAscii());
    return size && SDKRatC(208, 100) < UnpackRatio(size->value);
}

// The glass is shorter than the feeder's way. A scan that finds only then that it is from the glass has areas of the other
// one, and tells which lie beyond the glass (window.cpp).
Extent<SDKRatC> RuvudazDriverC::GetAreaMaximum(Axis axis) {
    Extent<SDKRatC> area = SDKDriverBaseC::GetAreaMaximum(axis);
    const bool isAlong = (axis == Vertical) != IsQuarterTurned(*this);
    if (isAlong && IsFlatbed() && (!IsScanThread() || isGlassChosen_))
        area.maximum = std::min(area.maximum, SDKRatC(GetTagLong("MaxLengthDots"), 1200));
    return area;
}

// Lines of black and white and of JPEG pages are whole steps wide. So that no paper is cut off, the last step
// may go beyond the page, as long as the scanner reaches that far and shows no black there.
Extent<int> RuvudazDriverC::GetAxisLimits(Axis axis) {
    Extent<int> limits = SDKDriverBaseC::GetAxisLimits(axis);
    if ((axis == Horizontal) == IsQuarterTurned(*this)) return limits;

    const bool hasSteps = IsImageType(BitonalImage) || IsJpeg();
    limits.step = hasSteps ? std::max(GetCapabilities().width.limitStep, 1) : 1;
    const SDKRatC resolution = GetTag(axis == Horizontal ? tag::XResolution : tag::YResolution).GetRat();
    const auto most = static_cast<int>((GetAreaMaximum(axis).maximum * resolution).Whole());
    const auto reach = static_cast<int>((SDKRatC(GetTagLong("MaxWidthDots"), 1200) * resolution).Whole());
    const int beyond = IsBackedBlack() ? 0 : limits.step - 1;
    limits.maximum = std::min(most + beyond, reach) / limits.step * limits.step;
    limits.minimum = std::min(limits.minimum, limits.maximum);
    return limits;
}

// ---- Tables from files

int RuvudazDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    return LoadTable([&] { return SDKDriverBaseC::LoadGammaFile(data, length, owner); });
}

int RuvudazDriverC::LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) {
    return LoadTable([&] { return SDKDriverBaseC::LoadDitherFile(data, length, width, owner); });
}
