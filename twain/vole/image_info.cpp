// What the next page will be like, and which part of the paper it shows.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/system/memory.h"
#include "twain/page_steps.h"
#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

struct PixelRow {
    TW_INT16 type, samples, bits;  // of a sample
};
constexpr PixelRow pixelRows[] = {
    // by PageType
    {TWPT_BW, 1, 1},      {TWPT_BW, 1, 1},   {TWPT_GRAY, 1, 8},  {TWPT_RGB, 3, 8},  {TWPT_RGB, 3, 8},
    {TWPT_PALETTE, 1, 8}, {TWPT_GRAY, 1, 4}, {TWPT_GRAY, 1, 16}, {TWPT_RGB, 3, 16},
};

// Document, page, camera, frame (its number and itself), and which colour is 0.
constexpr TW_UINT16 infoTypes[] = {TWTY_UINT32, TWTY_UINT32, TWTY_STR255,
                                   TWTY_UINT32, TWTY_INT16,  TWTY_UINT16};

void ExpectMemory() {
    constexpr std::int64_t most = 1 << 24;  // bytes that this application can take
    // Colour of 7650 bytes by 3300 lines is 25245000 and too much; grey of 2550 bytes a line is
    // 8415000 and passes. The product is made in 64 bits, as it may not fit in 32.
    if (ApplicationName() != "Image Edition" ||
        std::int64_t{source.page.realLine} * source.page.realByte < most)
        return;
    const std::string text = SourceText("IDS_LOWMEMORY", "Error");
    // The part before the first comma is shown; a text without one stays whole.
    Warn(text.substr(0, text.find(',')), "");
    throw Refused{TWCC_LOWMEMORY};
}

}  // namespace

TW_UINT16 ImageInfoMsg(TW_UINT16 message, TW_IMAGEINFO& info) {
    ExpectState({State::Ready, State::Delivered});
    if (message != MSG_GET) throw Refused{TWCC_BADPROTOCOL};
    // Only a page not yet begun is worked out afresh. Once lines have gone out or it's scanned,
    // the numbers must go on describing that page.
    const bool isToCome =
        source.state == State::Ready && source.page.currentLine == 0 && !source.page.isScanned;
    if (isToCome) {
        const int result = SetParameter(WholeOf(ICAP_XFERMECH));
        if (result != Done) throw Refused{ReportError(result)};
    }
    const ScanSettings& page = source.page;
    // Automatic cropping leaves the size open until the paper has been scanned. An application
    // that takes undefined sizes gets -1 for both; for others the page is scanned ahead.
    const bool isUnknown = isToCome && page.autoCrop && WholeOf(ICAP_UNDEFINEDIMAGESIZE) != 0;
    if (isToCome && page.autoCrop && !isUnknown) ScanAhead();
    const PixelRow& pixels = pixelRows[page.type];
    info = {};
    info.XResolution.Whole = static_cast<TW_INT16>(page.xResolution);
    info.YResolution.Whole = static_cast<TW_INT16>(page.yResolution);
    // Black and white rows are told in whole bytes, so a row of 319 bytes is 2552 dots wide, even
    // if realPixel is less.
    info.ImageWidth = pixels.bits == 1 ? page.realByte * 8 : page.realPixel;
    info.ImageLength = page.realLine;
    info.SamplesPerPixel = pixels.samples;
    info.BitsPerPixel = static_cast<TW_INT16>(page.bitsPixel);
    info.PixelType = pixels.type;
    // Separate planes are told for colour in memory transfers alone.
    info.Planar = page.planar && pixels.samples == 3 && WholeOf(ICAP_XFERMECH) == TWSX_MEMORY;
    if (isUnknown) info.ImageWidth = info.ImageLength = -1;
    std::fill_n(info.BitsPerSample, pixels.samples, pixels.bits);
    ExpectMemory();
    Trace(1, "pII->",
          {{"XResolution.Whole", page.xResolution},
           {"YResolution.Whole", page.yResolution},
           {"ImageWidth", info.ImageWidth},
           {"ImageLength", info.ImageLength},
           {"SamplesPerPixel", info.SamplesPerPixel},
           {"BitsPerPixel", info.BitsPerPixel},
           {"PixelType", info.PixelType}});
    return TWRC_SUCCESS;
}

namespace {

// By its number. Texts are the application's to free.
TW_INFO InfoOf(TW_UINT16 id) {
    constexpr std::size_t camera = 2, flavor = 5;
    // A number below the first wraps round to a huge one, so a single comparison refuses both
    // ends.
    const std::size_t index = static_cast<std::size_t>(id) - TWEI_DOCUMENTNUMBER;
    if (index >= std::size(infoTypes)) return {id, 0, 0, TWRC_INFONOTSUPPORTED, 0};
    // The Item of 1 is the answer for whatever isn't changed below.
    TW_INFO info{id, infoTypes[index], 1, TWCC_SUCCESS, 1};
    if (index == flavor) info.Item = source.page.invert != 0;
    if (index != camera) return info;
    info.Item = GlobalAlloc(GHND, sizeof(TW_STR255));
    if (void* const text = info.Item ? GlobalLock(info.Item) : nullptr) {
        // GHND has zeroed the block, so the text is closed after its three letters.
        std::memcpy(text, "TOP", 3);
        GlobalUnlock(info.Item);
    } else {
        // The failure stays in this entry; the call itself still succeeds.
        info.CondCode = TWCC_LOWMEMORY;
    }
    return info;
}

}  // namespace

// As many entries as the application has room for. Who names none hears them in their order.
TW_UINT16 ExtImageInfoMsg(TW_UINT16 message, TW_EXTIMAGEINFO& info) {
    ExpectState({State::Delivered});
    if (message != MSG_GET) throw Refused{TWCC_BADPROTOCOL};
    // The plus makes a value of the packed field, as std::min takes references. The application
    // reads back how many entries were filled, six at most.
    info.NumInfos = std::min<TW_UINT32>(+info.NumInfos, std::size(infoTypes));
    for (std::size_t i = 0; i < info.NumInfos; ++i) {
        // TW_EXTIMAGEINFO declares one entry and the rest lie behind it in the application's
        // memory, possibly unaligned: hence the sum in bytes and memcpy.
        BYTE* const place =
            reinterpret_cast<BYTE*>(&info) + offsetof(TW_EXTIMAGEINFO, Info) + i * sizeof(TW_INFO);
        TW_INFO entry;
        std::memcpy(&entry, place, sizeof(entry));
        // An entry in third place with an InfoID of 0 gets the camera, for instance.
        entry = InfoOf(entry.InfoID ? entry.InfoID : static_cast<TW_UINT16>(TWEI_DOCUMENTNUMBER + i));
        std::memcpy(place, &entry, sizeof(entry));
    }
    return TWRC_SUCCESS;
}

// ---- The layout

namespace {

// Not quite as ToFix32: applications have always got these numbers.
TW_FIX32 ToLayout(double edge) {
    if (WholeOf(ICAP_UNITS) == TWUN_PIXELS) return {static_cast<TW_INT16>(edge), 0};
    // 8.27 has the fraction 17694 here and 17695 in ToFix32. With 65535 parts the added half can't
    // carry it past 16 bits.
    constexpr double parts = 65535;
    const double whole = std::trunc(edge);
    return {static_cast<TW_INT16>(whole), static_cast<TW_UINT16>((edge - whole) * parts + 0.5)};
}

void TellLayout(TW_IMAGELAYOUT& layout) {
    const Frame frame = FrameInUnits();
    layout.Frame = {ToLayout(frame.left), ToLayout(frame.top), ToLayout(frame.right), ToLayout(frame.bottom)};
    layout.DocumentNumber = layout.PageNumber = layout.FrameNumber = source.layoutNumber;
}

void UseLetter() {
    SetFrame(UsualFrameInUnits());
}

// Applications count on it that asking for the usual layout chooses it, too, and inches.
void GiveUsualLayout(TW_IMAGELAYOUT& layout) {
    source.layoutNumber = 1;
    // The unit has to be set before the frame, which is worked out and told in the units of the
    // moment.
    source.settings.unit = 0;
    UseLetter();
    TellLayout(layout);
}

void SetLayout(const TW_IMAGELAYOUT& layout) {
    source.layoutNumber = layout.PageNumber;
    const bool alwaysWantsLetters =
        WholeOf(ICAP_UNITS) == TWUN_PIXELS && ApplicationName() == "OmniPage Limited Edition";
    if (alwaysWantsLetters) {
        UseLetter();
        ChooseBrightness(0.0);
    }
    // For the application named above the frame it sent isn't looked at, and its request counts as
    // fulfilled.
    const bool isPossible = alwaysWantsLetters || SetFrame(FromFrame(layout.Frame));
    if (!isPossible) UseLetter();
    // A refused frame still puts the usual one into the settings, and they are kept before the
    // refusal goes out.
    KeepSettings();
    if (!isPossible) throw Refused{TWCC_BADVALUE};
}

}  // namespace

TW_UINT16 ImageLayoutMsg(TW_UINT16 message, TW_IMAGELAYOUT& layout) {
    ExpectState({State::Open, State::Enabled, State::Ready, State::Delivered});
    const auto& [left, top, right, bottom] = layout.Frame;
    // Logged before the switch, which overwrites the frame when the application asks for one.
    Trace(2, "",
          {{"MSG", message},
           {"Left.Whole", left.Whole},
           {"Left.Frac", left.Frac},
           {"Top.Whole", top.Whole},
           {"Top.Frac", top.Frac},
           {"Right.Whole", right.Whole},
           {"Right.Frac", right.Frac},
           {"Bottom.Whole", bottom.Whole},
           {"Bottom.Frac", bottom.Frac}});
    switch (message) {
        // Shares its answer with MSG_GETCURRENT but is refused in State::Delivered, where that one
        // still works.
        case MSG_GET: ExpectState({State::Open, State::Enabled, State::Ready}); [[fallthrough]];
        case MSG_GETCURRENT: TellLayout(layout); break;
        case MSG_GETDEFAULT:
            ExpectState({State::Open, State::Enabled, State::Ready});
            // The settings change here, too, but KeepSettings isn't called; MSG_RESET calls it.
            GiveUsualLayout(layout);
            break;
        case MSG_RESET:
            ExpectState({State::Open});
            GiveUsualLayout(layout);
            KeepSettings();
            break;
        case MSG_SET:
            ExpectState({State::Open});
            SetLayout(layout);
            break;
        default: throw Refused{TWCC_BADPROTOCOL};
    }
    const ScanSettings& settings = source.settings;
    Trace(2, "ImageLayoutMsg CurScan.",
          {{"x", settings.x}, {"y", settings.y}, {"Cx", settings.width}, {"Cy", settings.length}});
    return TWRC_SUCCESS;
}

TW_UINT16 Palette8Msg(TW_UINT16 message, TW_PALETTE8& palette) {
    ExpectState({State::Open, State::Enabled, State::Ready});
    // This program is refused unless the page type is Palette; others get the colours for any
    // type.
    if (ApplicationName() == "TWAIN DS Test System" && source.settings.type != Palette)
        throw Refused{TWCC_BADPROTOCOL};
    switch (message) {
        case MSG_GET:
        case MSG_GETDEFAULT:
            palette.NumColors = 256;
            palette.PaletteType = TWPA_RGB;
            for (int i = 0; i < 256; ++i) {
                const auto [red, green, blue] = PaletteColour(i);
                palette.Colors[i] = {static_cast<BYTE>(i), red, green, blue};
            }
            return TWRC_SUCCESS;
        case MSG_SET:
        // Accepted in State::Open and without effect: the colours stay those of PaletteColour.
        case MSG_RESET: ExpectState({State::Open}); return TWRC_SUCCESS;
        default: throw Refused{TWCC_BADPROTOCOL};
    }
}

}  // namespace twain
