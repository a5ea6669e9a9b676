#include "options/host/parvex_values.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace {

template <typename Data>
std::vector<BYTE> BytesOf(const Data& data) {
    const auto* bytes = reinterpret_cast<const BYTE*>(&data);
    return {bytes, bytes + sizeof(data)};
}

// Each colour stays what it is: 5 bits of red, 6 of green, 5 of blue.
std::vector<BYTE> MakeColourFilter() {
    std::vector<BYTE> filter;
    for (int colour = 0; colour < 65536; ++colour)
        filter.insert(filter.end(), {static_cast<BYTE>(colour), static_cast<BYTE>(colour >> 8)});
    return filter;
}

std::vector<BYTE> MakeGreyFilter() {
    std::vector<BYTE> filter;
    for (int colour = 0; colour < 65536; ++colour) {
        const int red = (colour >> 11) * 255 / 31, green = (colour >> 5 & 63) * 255 / 63,
                  blue = (colour & 31) * 255 / 31;
        filter.push_back(static_cast<BYTE>((30 * red + 59 * green + 11 * blue) / 100));
    }
    return filter;
}

std::vector<BYTE> MakeTones(int tables) {
    std::vector<BYTE> tones;
    for (int i = 0; i < tables * 256; ++i) tones.push_back(static_cast<BYTE>(i));
    return tones;
}

}  // namespace

ParvexValues::ParvexValues() {
    constexpr LONG frame = 1;
    AddNumber(SD_INPUTMODE, 0, InputStacker, InputManual, InputStacker);
    AddNumber(SD_ULTRASONIC, 0, DoubleFeedOff, DoubleFeedOnBottom, DoubleFeedOn);
    AddNumber(SD_FEEDERADJUST, 0, 0, 20, 10);
    AddNumber(SD_IGNORE_PAPERSTATUS_TIMEOUT, 0, 0, 60, 5);
    AddNumber(SD_LENGTHCONTROL, 0, 0, 1, 1);
    AddNumber(SD_ERROR_HANDLING, 0, 0, 0, 0);
    AddNumber(SD_SCANNERBUFFER, 0, 0, 0, 0);
    AddNumber(SD_INTERLEAVED_SCAN_COMMANDS, 0, 0, 0, 0);
    AddNumber(SD_TESTMODE, 0, 0, 0, 0);
    AddNumber(SD_IA_ON_OFF, 0, 0, 0, 0);
    AddNumber(SD_IA_RECALL_MODE, 0, 0, 15, 0);
    AddNumber(SD_ENDORSER_ONOFF, 0, 0, 0, 0);
    AddNumber(SD_COLORMODE, 0, FrontBlackAndWhite,
              FrontBlackAndWhite | FrontGrey | FrontColour | BackBlackAndWhite | BackGrey | BackColour,
              FrontBlackAndWhite | FrontColour);
    AddNumber(SD_RSOD_ON_OFF, 0, 0, 1, 0);
    AddTable(SD_RSOD_INFO, 0, BytesOf(ParvexPreviewInfo{}));
    AddTable(SD_FRAME, frame, BytesOf(ParvexFrame{}));
    entries_[{SD_FRAME, frame}].largest = BytesOf(ParvexFrame{.crop = 1});

    for (const LONG side : {1, 2}) {
        AddNumber(SD_ROTATION, side, 0, 3, 0);
        AddNumber(SD_CAMERA_MODE, side, ColourCamera, GreyCamera, ColourCamera);
        for (const ParvexValue use :
             {SD_USE_KFACTOR, SD_USE_GRAYFILTER, SD_USE_GAMMATABLE_GRAY, SD_USE_GAMMATABLE_COLOR,
              SD_USE_COLORFILTER, SD_USE_COLORFILTER_CORRECTION})
            AddNumber(use, side, 0, 1, 0);
        AddTable(SD_THRESHOLD_OPTION, side, BytesOf(ThresholdOptions{.staticThreshold = 128}));
        AddTable(SD_DESKEW_OPTION, side,
                 BytesOf(DeskewOptions{.minimumBorders = 2, .fillColor = 0xFFFFFF, .fillColorGray = 255}));
        entries_[{SD_THRESHOLD_OPTION, side}].largest = BytesOf(ThresholdOptions{.staticThreshold = 255,
                                                                                 .useBackTracker = 1,
                                                                                 .dynamicThreshold = 255,
                                                                                 .noiseRemoval = 3,
                                                                                 .noiseThreshold = 20});
        entries_[{SD_DESKEW_OPTION, side}].largest =
            BytesOf(DeskewOptions{.doDeskew = 1, .fillColor = 0xFFFFFF, .fillColorGray = 255});
        AddTable(SD_KFACTOR, side, BytesOf(KFactors{.red = 77, .green = 150, .blue = 28}), SD_USE_KFACTOR);
        AddTable(SD_GRAYFILTER, side, MakeGreyFilter(), SD_USE_GRAYFILTER);
        AddTable(SD_COLORFILTER, side, MakeColourFilter(), SD_USE_COLORFILTER);
        AddTable(SD_GAMMATABLE_GRAY, side, MakeTones(1), SD_USE_GAMMATABLE_GRAY);
        AddTable(SD_GAMMATABLE_COLOR, side, MakeTones(3), SD_USE_GAMMATABLE_COLOR);
    }
}

void ParvexValues::AddNumber(ParvexValue value, LONG side, LONG smallest, LONG largest, LONG usual) {
    entries_[{value, side}] = {BytesOf(smallest), BytesOf(largest), BytesOf(usual), BytesOf(usual)};
}

void ParvexValues::AddTable(ParvexValue value, LONG side, std::vector<BYTE> usual, ParvexValue use) {
    const std::size_t size = usual.size();
    entries_[{value, side}] = {std::vector<BYTE>(size), std::vector<BYTE>(size, 0xFF), usual, usual, use};
}

void ParvexValues::OfferPreview(LONG sheets, Preview preview) {
    preview_ = std::move(preview);
    AddNumber(SD_RSOD_IMG_NO, 0, 1, sheets, 1);
    AddTable(SD_RSOD_INFO, 0, BytesOf(ParvexPreviewInfo{.first = 1, .last = sheets}));
}

LONG ParvexValues::Complain(LONG value, LONG side, const char* reason) {
    ++complaints_;
    std::printf("The scanner refuses value %d of side %d: %s.\n", value, side, reason);
    return 1;
}

LONG ParvexValues::Exchange(LONG value, LONG side, LONG operation, void* data) {
    if (value == SD_RSOD_PROCESS && preview_ && (operation == PREVIEW_OPEN || operation == PREVIEW_PROCESS)) {
        if (!Get(SD_RSOD_ON_OFF)) return Complain(value, side, "previews are off");
        preview_(ParvexOperation(operation), Get(SD_RSOD_IMG_NO), *static_cast<ParvexPreview*>(data));
        return 0;
    }
    const auto found = entries_.find({value, side});
    if (found == entries_.end()) return Complain(value, side, "it isn't there");
    Entry& entry = found->second;
    const auto give = [&](const std::vector<BYTE>& bytes) {
        std::memcpy(data, bytes.data(), bytes.size());
        return 0;
    };
    const bool hasPanel = value == SD_INPUTMODE || value == SD_ULTRASONIC || value == SD_FEEDERADJUST ||
                          value == SD_ENDORSER_ONOFF;
    switch (operation) {
        case GET_VAL: return give(entry.current);
        case GET_MIN: return give(entry.smallest);
        case GET_MAX: return give(entry.largest);
        case GET_DEFAULT: return give(entry.usual);
        case TEST_VAL: return Accept(value, side, entry, data) ? 0 : 1;
        case SET_DEFAULT: entry.current = entry.usual; return 0;
        case SET_VAL:
            if (!Accept(value, side, entry, data)) return 1;
            std::memcpy(entry.current.data(), data, entry.current.size());
            if (value == SD_CAMERA_MODE) {
                Entry& images = entries_.at({SD_COLORMODE, 0});
                Accept(SD_COLORMODE, 0, images, images.current.data());
            }
            return 0;
        case SET_PANELMODE:
        case GET_PANELMODE:
        case GET_PANELMAX: break;
        default: return Complain(value, side, "the operation is unknown");
    }
    if (!hasPanel) return Complain(value, side, "the panel doesn't have it");
    LONG& mode = *static_cast<LONG*>(data);
    if (operation == GET_PANELMODE) return mode = entry.panelMode, 0;
    if (operation == GET_PANELMAX) return mode = PanelDecides, 0;
    if (mode < PanelSets || mode > PanelDecides) return Complain(value, side, "there is no such panel mode");
    entry.panelMode = mode;
    return 0;
}

bool ParvexValues::Accept(LONG value, LONG side, const Entry& entry, void* data) {
    if (entry.use && !Get(entry.use, side)) return Complain(value, side, "it isn't in use"), false;
    if (value == SD_COLORMODE) {  // what isn't possible goes
        DWORD& images = *static_cast<DWORD*>(data);
        images &= static_cast<DWORD>(*reinterpret_cast<const LONG*>(entry.largest.data()));
        const auto replaceColour = [&](LONG side, DWORD colour, DWORD grey, DWORD blackAndWhite) {
            if (Get(SD_CAMERA_MODE, side) != GreyCamera || !(images & colour)) return;
            images &= ~colour;
            if (!(images & grey)) images |= blackAndWhite;
        };
        replaceColour(1, FrontColour, FrontGrey, FrontBlackAndWhite);
        replaceColour(2, BackColour, BackGrey, BackBlackAndWhite);
        if (!images) images = FrontBlackAndWhite;
        return true;
    }
    if (entry.current.size() != sizeof(LONG) || value == SD_KFACTOR) return true;
    LONG limits[2], number = *static_cast<const LONG*>(data);
    std::memcpy(&limits[0], entry.smallest.data(), sizeof(LONG));
    std::memcpy(&limits[1], entry.largest.data(), sizeof(LONG));
    return (number >= limits[0] && number <= limits[1]) ||
           (Complain(value, side, "it's out of its limits"), false);
}
