// Which stages pages pass on the host.
#include <algorithm>
#include <functional>

#include "drivers/ruvudaz/imaging/rurezev.h"
#include "drivers/ruvudaz/imaging/straighten_pages.h"

namespace {

RureZevParameters ReadParameters(RuvudazDriverC& driver) {
    constexpr struct {
        RureZevParameters::Parameter parameter;
        const char* setting;
    } settings[] = {
        {RureZevParameters::Mode, "DTCSelection"},      {RureZevParameters::Brightness, "DTCBrightness"},
        {RureZevParameters::Contrast, "DTCContrast"},   {RureZevParameters::Emphasis, "DTCEmphasis"},
        {RureZevParameters::Gradation, "DTCGradation"}, {RureZevParameters::Tracking, "ThresholdTracking"},
        {RureZevParameters::Patch, "OrrinPatch"},       {RureZevParameters::Smoothing, "DTCSmoothing"},
        {RureZevParameters::ImageType, "DTCImageType"}, {RureZevParameters::Filter, "DTCFilter"},
        {RureZevParameters::Outline, "Outline"},
    };
    RureZevParameters parameters;
    for (const auto& [parameter, setting] : settings)
        parameters.Set(parameter, static_cast<LONG>(driver.GetTagLong(setting)));
    SDKTagBaseC& dither = driver.GetTag(tag::Dither);
    const SDKChoiceBaseC halftones = dither.GetChoice();
    if (const auto* halftone = halftones.FindAsciiItem(dither.GetAscii()))
        parameters.Set(RureZevParameters::Halftone, static_cast<LONG>(halftone->value));
    return parameters;
}

class Negate final : public PageFilter {
    void OnData(std::unique_ptr<SDKMsgDataC> data) override {
        std::ranges::transform(data->Data(), data->Data().begin(), std::bit_not<std::uint8_t>());
        Put(std::move(data));
    }
};

}  // namespace

void RuvudazDriverC::AddStages(PageStages& stages) {
    tonesOnHost_.reset();
    if (preview_.isScanning) return stages.clear();  // it shows the page as it was, too
    auto place = stages.begin();
    const auto add = [&](std::unique_ptr<PageStage> stage) {
        place = stages.insert(place, std::move(stage)) + 1;
    };
    if (IsOn("Cropping") || host_.binarisation) {
        const bool isReversed = IsOn("ReverseImageFormat") && !host_.negates;
        // A dark tone would make one black of a photo's edges and what lies behind it.
        const bool comesInTones = !IsImageType(BitonalImage) || host_.binarisation;
        if (IsOn("Cropping") && IsRaw() && comesInTones && !host_.processes && !device_.IsNoDevice())
            tonesOnHost_ = std::make_shared<std::vector<ToneTable>>();
        add(std::make_unique<StraightenPages>(*this, host_.binarisation, isReversed, tonesOnHost_));
    }
    if (host_.processes) {
        add(std::make_unique<RureZevStage>(libraries_, tables_.imaging.requestKind, ReadParameters(*this)));
    }
    if (host_.negates) add(std::make_unique<Negate>());
}

// The back of a sheet may be made in a way of its own. Where it has none, the scanner sends grey all the same, and it gets
// the front's.
void RuvudazDriverC::PostRureZevParameters() {
    if (!preview_.isScanning && host_.processes && IsHostMode()) PutNote(ReadParameters(*this));
}
