// The capabilities, a row each, and how applications ask for them and choose. Rules of their own stand in
// capability_rules.cpp.
#include <algorithm>
#include <cmath>
#include <fstream>

#include "platform/system/fill_in.h"
#include "platform/system/numbers.h"
#include "platform/system/paths.h"
#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

// ICAP_AUTOCROP is the only one here without the high bit. FindRow has to leave it out when it
// turns older numbers into these.
enum : TW_UINT16 {  // our own
    ICAP_COLORMATCH = 0x9197,
    ICAP_SHARPEN = 0x9198,
    ICAP_DESCREEN = 0x9199,
    ICAP_AUTOCROP = 0x1200,
    ICAP_GUISETTING = 0x9206,
    ICAP_HUE = 0x9207,
    ICAP_SATURATION = 0x9208,
    ICAP_LIGHTNESS = 0x9209,
    ICAP_ENERGYSAVINGENABLE = 0x9211,
    ICAP_SAVINGTIME = 0x9212,
    ICAP_DEVICENAME = 0x9213,
    ICAP_DEVICESN = 0x9214,
    ICAP_DUMP = 0x9215,
    ICAP_FWVER = 0x9216,
    ICAP_BACKGROUNDCOLOR = 0x9219,
    ICAP_LEADINGEDGE = 0x921A,
    ICAP_TRAILEDGE = 0x921B,
};

// Handle tests the bit of each message against these masks, and MSG_QUERYSUPPORT hands the mask
// itself to the application.
constexpr int settable = TWQC_GET | TWQC_SET | TWQC_GETDEFAULT | TWQC_GETCURRENT | TWQC_RESET;
constexpr int readable = TWQC_GET | TWQC_GETDEFAULT | TWQC_GETCURRENT;

// A row holds what is fixed about a capability. What changes while the source is open, the items
// offered now and the value chosen last, stands in source.choices at the same index.
struct Row {
    TW_UINT16 id;
    const char* name;
    TW_UINT16 type, container;
    int operations;
    // For a range these are three numbers: minimum, maximum and step. For the other containers
    // they are the values themselves. Null means that there is no list to choose from.
    Values (*items)() = nullptr;
    // Also stands in as the only item when an enumeration has nothing to offer, and is the first
    // value chosen.
    Value fallback = 0.0;
    Value (*current)() = nullptr;  // what the settings or the scanner say; else what was chosen last
    void (*choose)(const Value&) = nullptr;  // what follows from it
    Value (*usual)() = nullptr;              // the default, where it isn't always the same
};

// Makes a separate function for each list of numbers, because a row can only hold a plain function
// pointer.
template <int... numbers>
Values Are() {
    return {double{numbers}...};
}

template <int ScanSettings::*field, int base = 0>
Value Setting() {
    return double(source.settings.*field - base);
}
// The value has to hold a number, as std::get throws on text or a frame. Take has checked it
// against the offer before this is called.
template <int ScanSettings::*field>
void Choose(const Value& value) {
    source.settings.*field = static_cast<int>(std::lround(std::get<double>(value)));
}
// The base moves a setting that is kept from zero up to a scale around zero. With a base of 180 a
// hue of -20 is kept as 160, and reads as 160 - 180 = -20 again.
template <int Tones::*field, int base = 0>
Value MasterTone() {
    return double(source.settings.tones[0].*field - base);
}
template <int Tones::*field, int base = 0>
void ChooseMasterTone(const Value& value) {
    source.settings.tones[0].*field = static_cast<int>(std::lround(std::get<double>(value))) + base;
}
// Reads the tones of whichever channel ToneChannel names at the time, so the same capability can
// give another value once that changes. With 100 parts a gamma kept as 220 is given as 2.2.
template <int Tones::*field, int parts = 1>
Value ChannelTone() {
    return double(source.settings.tones[static_cast<std::size_t>(ToneChannel())].*field) / parts;
}
template <int Tones::*field, int parts = 1>
void ChooseChannelTone(const Value& value) {
    // Marks the tones as the application's own before one of them is changed.
    source.hasOwnTones = true;
    // The product of a fraction and its parts is seldom exact in binary, so it is rounded rather
    // than cut off: 2.2 times 100 has to become 220.
    source.settings.tones[static_cast<std::size_t>(ToneChannel())].*field =
        static_cast<int>(std::lround(std::get<double>(value) * parts));
}

// A command is over once it's done: who gives its answer back moves no sheet.
Value IsCommanded() {
    return 0.0;
}

Values ListSupported();

// The place of a row is also its index in source.choices, so both must keep the same length and
// order. A row that can't be set and has no items needs a current function, because DefaultOf
// calls it without a test.
const Row rows[] = {
    {CAP_CUSTOMDSDATA, "CAP_CUSTOMDSDATA", TWTY_BOOL, TWON_ONEVALUE, readable, Are<0, 1>, 0.0,
     [] { return Value(1.0); }},
    {CAP_DEVICEONLINE, "CAP_DEVICEONLINE", TWTY_BOOL, TWON_ONEVALUE, readable, nullptr, 1.0,
     [] { return Value(double(CallModule("TestScanner", source.parent, &source.settings) != 0)); }},
    {CAP_DUPLEX, "CAP_DUPLEX", TWTY_UINT16, TWON_ONEVALUE, readable, DuplexChoices, 0.0,
     [] { return Value(double(HasDuplex(source.ability))); }},
    {CAP_DUPLEXENABLED, "CAP_DUPLEXENABLED", TWTY_BOOL, TWON_ONEVALUE, settable, DuplexChoices, 0.0,
     [] {
         const int now = source.settings.source;
         return Value(double(now == FeederBothSides || now == BothSides));
     },
     ChooseDuplex},
    {CAP_ENABLEDSUIONLY, "CAP_ENABLEDSUIONLY", TWTY_BOOL, TWON_ONEVALUE, readable, Are<0, 1>, 1.0},
    {CAP_FEEDERENABLED, "CAP_FEEDERENABLED", TWTY_BOOL, TWON_ONEVALUE, settable, FeederUses, 0.0,
     [] { return Value(double(IsOfFeeder(source.settings.source))); }, ChooseFeeder,
     [] { return Value(double(!HasGlass(source.ability))); }},
    {CAP_AUTOFEED, "CAP_AUTOFEED", TWTY_BOOL, TWON_ONEVALUE, settable, FeederChoices, 1.0},
    {CAP_CLEARPAGE, "CAP_CLEARPAGE", TWTY_BOOL, TWON_ONEVALUE, settable, FeederChoices, 0.0, IsCommanded,
     MoveSheet},
    {CAP_FEEDERLOADED, "CAP_FEEDERLOADED", TWTY_BOOL, TWON_ONEVALUE, readable, nullptr, 0.0,
     [] {
         BYTE hasPaper = 0;  // the scan will tell why the scanner can't be asked
         // Without an answer there is no value to give, so the request fails. A dump catches this
         // and leaves the value blank.
         if (!CallModule("GetADFStatus", &hasPaper)) throw Refused{TWCC_OPERATIONERROR};
         return Value(double(hasPaper != 0));
     }},
    {CAP_FEEDPAGE, "CAP_FEEDPAGE", TWTY_BOOL, TWON_ONEVALUE, settable, FeederChoices, 0.0, IsCommanded,
     MoveSheet},
    {CAP_FEEDERALIGNMENT, "CAP_FEEDERALIGNMENT", TWTY_UINT16, TWON_ONEVALUE, readable, AlignmentChoices,
     double{TWFA_NONE}, CurrentAlignment},
    {CAP_FEEDERORDER, "CAP_FEEDERORDER", TWTY_UINT16, TWON_ONEVALUE, readable, Are<TWFO_LASTPAGEFIRST>,
     double{TWFO_LASTPAGEFIRST}},
    {CAP_INDICATORS, "CAP_INDICATORS", TWTY_BOOL, TWON_ONEVALUE, settable, Are<1, 0>, 1.0, nullptr,
     Choose<&ScanSettings::indicator>},
    {CAP_SUPPORTEDCAPS, "CAP_SUPPORTEDCAPS", TWTY_UINT16, TWON_ARRAY, readable, ListSupported},
    {CAP_UICONTROLLABLE, "CAP_UICONTROLLABLE", TWTY_BOOL, TWON_ONEVALUE, readable, Are<1, 0>, 1.0},
    {CAP_XFERCOUNT, "CAP_XFERCOUNT", TWTY_INT16, TWON_ONEVALUE, settable, Are<-1>, -1.0},
    {ICAP_AUTOBRIGHT, "ICAP_AUTOBRIGHT", TWTY_BOOL, TWON_ONEVALUE, settable, Are<0>},
    {ICAP_BITDEPTH, "ICAP_BITDEPTH", TWTY_UINT16, TWON_ENUMERATION, settable, DepthChoices, 1.0, CurrentDepth,
     ChooseDepth},
    {ICAP_BITORDER, "ICAP_BITORDER", TWTY_UINT16, TWON_ENUMERATION, settable, Are<TWBO_MSBFIRST>,
     double{TWBO_MSBFIRST}},
    {ICAP_BRIGHTNESS, "ICAP_BRIGHTNESS", TWTY_FIX32, TWON_RANGE, settable, Are<-1000, 1000, 10>, 0.0,
     [] { return Value((BrightnessOf(source.settings) - 100) * 10.0); }, ChooseBrightness},
    {ICAP_COMPRESSION, "ICAP_COMPRESSION", TWTY_UINT16, TWON_ENUMERATION, settable, Are<TWCP_NONE>},
    {ICAP_CONTRAST, "ICAP_CONTRAST", TWTY_FIX32, TWON_RANGE, settable, Are<-1000, 1000, 10>, 0.0,
     [] { return Value((source.settings.tones[0].contrast - 100) * 10.0); },
     [](const Value& value) {
         // The scale of -1000 to 1000 in steps of 10 falls on 0 to 200 without a gap. A contrast
         // of 250 is kept as 25 + 100 = 125, and reads as (125 - 100) * 10 = 250.
         source.settings.tones[0].contrast =
             static_cast<int>(std::lround(std::get<double>(value) * 0.1 + 100));
     }},
    {ICAP_EXTIMAGEINFO, "ICAP_EXTIMAGEINFO", TWTY_BOOL, TWON_ONEVALUE, settable, Are<1, 0>, 0.0},
    {ICAP_FILTER, "ICAP_FILTER", TWTY_UINT16, TWON_ONEVALUE, settable, FilterChoices, double{TWFT_GREEN},
     CurrentFilter, ChooseFilter},
    {ICAP_FLIPROTATION, "ICAP_FLIPROTATION", TWTY_UINT16, TWON_ENUMERATION, settable, Are<37400, 37399>,
     37400.0, [] { return Value(source.settings.mirror ? 37399.0 : 37400.0); },
     [](const Value& value) { source.settings.mirror = value == Value(37399.0); }},
    {ICAP_FRAMES, "ICAP_FRAMES", TWTY_FRAME, TWON_ONEVALUE, settable, nullptr, Frame{0, 0, 8.5, 11},
     [] { return Value(FrameInUnits()); }, ChooseFrame, [] { return Value(UsualFrameInUnits()); }},
    {ICAP_GAMMA, "ICAP_GAMMA", TWTY_FIX32, TWON_ONEVALUE, settable, GammaChoices, 2.2,
     ChannelTone<&Tones::gamma, 100>, ChooseChannelTone<&Tones::gamma, 100>, UsualGamma},
    {ICAP_HALFTONES, "ICAP_HALFTONES", TWTY_STR32, TWON_ENUMERATION, settable, HalftoneChoices, "Halftone 1",
     CurrentHalftone, ChooseHalftone},
    {ICAP_HIGHLIGHT, "ICAP_HIGHLIGHT", TWTY_FIX32, TWON_RANGE, settable, Are<1, 255, 1>, 255.0,
     ChannelTone<&Tones::highlight>, ChooseChannelTone<&Tones::highlight>},
    {ICAP_IMAGEFILEFORMAT, "ICAP_IMAGEFILEFORMAT", TWTY_UINT16, TWON_ENUMERATION, settable, Are<TWFF_BMP>,
     double{TWFF_BMP}},
    {ICAP_LIGHTPATH, "ICAP_LIGHTPATH", TWTY_UINT16, TWON_ENUMERATION, settable, LightPathChoices,
     double{TWLP_REFLECTIVE}, CurrentLightPath, ChooseLightPath},
    {ICAP_LIGHTSOURCE, "ICAP_LIGHTSOURCE", TWTY_UINT16, TWON_ENUMERATION, settable, Are<TWLS_WHITE>,
     double{TWLS_WHITE}},
    {ICAP_MAXFRAMES, "ICAP_MAXFRAMES", TWTY_UINT16, TWON_ONEVALUE, settable, Are<1>, 1.0},
    {ICAP_MINIMUMHEIGHT, "ICAP_MINIMUMHEIGHT", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.22,
     SmallestPage},
    {ICAP_MINIMUMWIDTH, "ICAP_MINIMUMWIDTH", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.22,
     SmallestPage},
    {ICAP_ORIENTATION, "ICAP_ORIENTATION", TWTY_UINT16, TWON_ENUMERATION, settable, Are<0>},
    {ICAP_PIXELFLAVOR, "ICAP_PIXELFLAVOR", TWTY_UINT16, TWON_ENUMERATION, settable,
     Are<TWPF_CHOCOLATE, TWPF_VANILLA>, double{TWPF_CHOCOLATE},
     [] { return Value(source.settings.invert ? double{TWPF_VANILLA} : double{TWPF_CHOCOLATE}); },
     Choose<&ScanSettings::invert>},
    {ICAP_PIXELTYPE, "ICAP_PIXELTYPE", TWTY_UINT16, TWON_ENUMERATION, settable, PixelTypeChoices,
     double{TWPT_BW}, CurrentPixelType, ChoosePixelType},
    {ICAP_BITDEPTHREDUCTION, "ICAP_BITDEPTHREDUCTION", TWTY_UINT16, TWON_ENUMERATION, settable,
     ReductionChoices, double{TWBR_THRESHOLD}, CurrentReduction, ChooseReduction},
    {ICAP_PLANARCHUNKY, "ICAP_PLANARCHUNKY", TWTY_UINT16, TWON_ENUMERATION, settable,
     Are<TWPC_CHUNKY, TWPC_PLANAR>, double{TWPC_CHUNKY}, Setting<&ScanSettings::planar>,
     Choose<&ScanSettings::planar>},
    {ICAP_SHADOW, "ICAP_SHADOW", TWTY_FIX32, TWON_RANGE, settable, Are<0, 254, 1>, 0.0,
     ChannelTone<&Tones::shadow>, ChooseChannelTone<&Tones::shadow>},
    {ICAP_SUPPORTEDSIZES, "ICAP_SUPPORTEDSIZES", TWTY_UINT16, TWON_ENUMERATION, settable, PaperSizeChoices,
     double{TWSS_USLETTER}, CurrentPaperSize, ChoosePaperSize},
    {ICAP_THRESHOLD, "ICAP_THRESHOLD", TWTY_FIX32, TWON_RANGE, settable, Are<0, 255, 1>, 128.0,
     CurrentThreshold, ChooseThreshold},
    {ICAP_TILES, "ICAP_TILES", TWTY_BOOL, TWON_ONEVALUE, settable, Are<0>},
    {ICAP_UNDEFINEDIMAGESIZE, "ICAP_UNDEFINEDIMAGESIZE", TWTY_BOOL, TWON_ONEVALUE, settable, Are<1, 0>, 0.0},
    {ICAP_UNITS, "ICAP_UNITS", TWTY_UINT16, TWON_ENUMERATION, settable,
     Are<TWUN_INCHES, TWUN_CENTIMETERS, TWUN_PIXELS>, double{TWUN_INCHES}, CurrentUnit, ChooseUnit},
    {ICAP_PHYSICALHEIGHT, "ICAP_PHYSICALHEIGHT", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.0,
     PhysicalHeight},
    {ICAP_PHYSICALWIDTH, "ICAP_PHYSICALWIDTH", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.0,
     PhysicalWidth},
    {ICAP_XFERMECH, "ICAP_XFERMECH", TWTY_UINT16, TWON_ENUMERATION, settable,
     Are<TWSX_NATIVE, TWSX_FILE, TWSX_MEMORY>, double{TWSX_NATIVE}},
    {ICAP_XNATIVERESOLUTION, "ICAP_XNATIVERESOLUTION", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.0,
     [] { return Value(double(source.ability.opticalResolution)); }},
    {ICAP_XRESOLUTION, "ICAP_XRESOLUTION", TWTY_FIX32, TWON_RANGE, settable, ResolutionChoices, 300.0,
     Setting<&ScanSettings::xResolution>, ChooseXResolution},
    {ICAP_XSCALING, "ICAP_XSCALING", TWTY_FIX32, TWON_ONEVALUE, settable, Are<1>, 1.0},
    {ICAP_YNATIVERESOLUTION, "ICAP_YNATIVERESOLUTION", TWTY_FIX32, TWON_ONEVALUE, readable, nullptr, 0.0,
     [] { return Value(double(source.ability.opticalResolution)); }},
    {ICAP_YRESOLUTION, "ICAP_YRESOLUTION", TWTY_FIX32, TWON_RANGE, settable, ResolutionChoices, 300.0,
     Setting<&ScanSettings::yResolution>, ChooseYResolution},
    {ICAP_YSCALING, "ICAP_YSCALING", TWTY_FIX32, TWON_ONEVALUE, settable, Are<1>, 1.0},
    {ICAP_COLORMATCH, "ICAP_COLORMATCH", TWTY_BOOL, TWON_ONEVALUE, settable, Are<0, 1>, 0.0,
     Setting<&ScanSettings::colorMatch>, ChooseColorMatch},
    {ICAP_AUTOCROP, "ICAP_AUTOCROP", TWTY_BOOL, TWON_ONEVALUE, settable, Are<0, 1>, 0.0,
     Setting<&ScanSettings::autoCrop>, Choose<&ScanSettings::autoCrop>},
    {ICAP_SHARPEN, "ICAP_SHARPEN", TWTY_UINT16, TWON_ENUMERATION, settable, Are<0, 1, 2, 3, 4>, 0.0,
     Setting<&ScanSettings::sharpen>, Choose<&ScanSettings::sharpen>},
    {ICAP_DESCREEN, "ICAP_DESCREEN", TWTY_UINT16, TWON_ENUMERATION, settable, Are<0, 1, 2, 3>, 0.0,
     Setting<&ScanSettings::descreen>, Choose<&ScanSettings::descreen>},
    {ICAP_GUISETTING, "ICAP_GUISETTING", TWTY_BOOL, TWON_ONEVALUE, settable, Are<0, 1>},
    {ICAP_HUE, "ICAP_HUE", TWTY_FIX32, TWON_RANGE, settable, Are<-180, 180, 1>, 0.0,
     MasterTone<&Tones::hue, 180>, ChooseMasterTone<&Tones::hue, 180>},
    {ICAP_SATURATION, "ICAP_SATURATION", TWTY_FIX32, TWON_RANGE, settable, Are<-100, 100, 1>, 0.0,
     MasterTone<&Tones::saturation, 100>, ChooseMasterTone<&Tones::saturation, 100>},
    {ICAP_LIGHTNESS, "ICAP_LIGHTNESS", TWTY_FIX32, TWON_RANGE, settable, Are<-100, 100, 1>, 0.0,
     MasterTone<&Tones::lightness, 100>, ChooseMasterTone<&Tones::lightness, 100>},
    {ICAP_ENERGYSAVINGENABLE, "ICAP_ENERGYSAVINGENABLE", TWTY_BOOL, TWON_ONEVALUE, settable, Are<1, 0>, 1.0,
     Setting<&ScanSettings::enabledSaving>, ChooseSaving},
    {ICAP_SAVINGTIME, "ICAP_SAVINGTIME", TWTY_FIX32, TWON_RANGE, settable, SavingTimeChoices, 15.0,
     Setting<&ScanSettings::savingTime>, ChooseSavingTime},
    {ICAP_DEVICENAME, "ICAP_DEVICENAME", TWTY_STR32, TWON_ONEVALUE, readable, nullptr, "",
     [] { return Value(source.ability.product); }},
    {ICAP_DEVICESN, "ICAP_DEVICESN", TWTY_STR32, TWON_ONEVALUE, readable, nullptr, "",
     [] { return Value(source.serialNumber); }},
    {ICAP_DUMP, "ICAP_DUMP", TWTY_BOOL, TWON_ONEVALUE, TWQC_GET, Are<1>, 1.0},
    {ICAP_FWVER, "ICAP_FWVER", TWTY_STR32, TWON_ONEVALUE, readable, nullptr, "",
     [] { return Value(source.ability.revision); }},
    {ICAP_BACKGROUNDCOLOR, "ICAP_BACKGROUNDCOLOR", TWTY_UINT16, TWON_ENUMERATION, settable, Are<0>, 0.0,
     Setting<&ScanSettings::background>, Choose<&ScanSettings::background>},
    {ICAP_LEADINGEDGE, "ICAP_LEADINGEDGE", TWTY_UINT16, TWON_RANGE, readable, Are<0, 600, 1>, 0.0,
     Setting<&ScanSettings::leadingEdge>},
    {ICAP_TRAILEDGE, "ICAP_TRAILEDGE", TWTY_UINT16, TWON_RANGE, readable, Are<0, 600, 1>, 0.0,
     Setting<&ScanSettings::trailEdge>},
};

// In the order in which applications have always got them.
Values ListSupported() {
    // FindRow doesn't look here, so a row works without being named. An application that goes by
    // this list, however, learns of a capability only from its entry here.
    return Are<CAP_AUTOFEED, CAP_FEEDERLOADED, CAP_FEEDERENABLED, CAP_CLEARPAGE, CAP_CUSTOMDSDATA,
               CAP_DEVICEONLINE, CAP_DUPLEX, CAP_DUPLEXENABLED, CAP_ENABLEDSUIONLY, CAP_FEEDPAGE,
               CAP_FEEDERALIGNMENT, CAP_FEEDERORDER, CAP_INDICATORS, CAP_SUPPORTEDCAPS, CAP_XFERCOUNT,
               CAP_UICONTROLLABLE, ICAP_AUTOBRIGHT, ICAP_BITDEPTH, ICAP_BITDEPTHREDUCTION, ICAP_BITORDER,
               ICAP_BRIGHTNESS, ICAP_COMPRESSION, ICAP_CONTRAST, ICAP_EXTIMAGEINFO, ICAP_FILTER, ICAP_FRAMES,
               ICAP_GAMMA, ICAP_HALFTONES, ICAP_HIGHLIGHT, ICAP_IMAGEFILEFORMAT, ICAP_LIGHTPATH,
               ICAP_LIGHTSOURCE, ICAP_MAXFRAMES, ICAP_MINIMUMHEIGHT, ICAP_MINIMUMWIDTH, ICAP_ORIENTATION,
               ICAP_PHYSICALHEIGHT, ICAP_PHYSICALWIDTH, ICAP_PIXELFLAVOR, ICAP_PIXELTYPE, ICAP_PLANARCHUNKY,
               ICAP_SUPPORTEDSIZES, ICAP_SHADOW, ICAP_THRESHOLD, ICAP_TILES, ICAP_UNDEFINEDIMAGESIZE,
               ICAP_UNITS, ICAP_XFERMECH, ICAP_XNATIVERESOLUTION, ICAP_XRESOLUTION, ICAP_XSCALING,
               ICAP_YNATIVERESOLUTION, ICAP_YRESOLUTION, ICAP_YSCALING, ICAP_FLIPROTATION, ICAP_COLORMATCH,
               ICAP_SHARPEN, ICAP_DESCREEN, ICAP_GUISETTING, ICAP_HUE, ICAP_SATURATION, ICAP_LIGHTNESS,
               ICAP_ENERGYSAVINGENABLE, ICAP_SAVINGTIME, ICAP_DEVICENAME, ICAP_DEVICESN, ICAP_DUMP,
               ICAP_FWVER, ICAP_BACKGROUNDCOLOR, ICAP_LEADINGEDGE, ICAP_TRAILEDGE>();
}

// Our own are known by an older number, too.
const Row* FindRow(TW_UINT16 id) {
    // 0x1197 becomes 0x9197, which is ICAP_COLORMATCH. ICAP_AUTOCROP lies inside the span but has
    // its row under 0x1200 itself, and would no longer be found with the high bit set.
    if (id >= 0x1197 && id <= 0x1216 && id != ICAP_AUTOCROP) id |= 0x8000;
    const Row* const row = std::ranges::find(rows, id, &Row::id);
    // Null tells CapabilityMsg that the number is unknown. The helpers at the end of the file
    // don't test for it.
    return row == std::end(rows) ? nullptr : row;
}

// The index comes from the address, so the row must be the one in the table and not a copy.
// BuildCapabilities has to have run, or at throws because there are no choices yet.
Choice& ChoiceOf(const Row& row) {
    return source.choices.at(static_cast<std::size_t>(&row - rows));
}

// A current function may have to ask the scanner and can throw Refused, so callers must be ready
// for a value that can't be had.
Value CurrentOf(const Row& row) {
    return row.current ? row.current() : ChoiceOf(row).chosen;
}

// What nobody can choose is its own default.
Value DefaultOf(const Row& row) {
    // A default that depends on the scanner comes first. Otherwise a row with items or with the
    // right to be set has its fixed fallback, and the rest, such as CAP_FEEDERLOADED, give what
    // they read now.
    if (row.usual) return row.usual();
    return row.items || row.operations & TWQC_SET ? row.fallback : row.current();
}

// Applications look at the current one of a list: there always is one.
Values Offered(const Row& row) {
    // A single value with an empty list keeps it empty, and OfferedAs then finds nothing in it to
    // accept. Only an enumeration gets its fallback as an item.
    Values items = row.items ? row.items() : Values{};
    return items.empty() && row.container == TWON_ENUMERATION ? Values{row.fallback} : items;
}

// Needs three numbers in the order minimum, maximum, step, and doesn't check how many there are.
RangeOf RangeIn(const Values& items) {
    return {std::get<double>(items[0]), std::get<double>(items[1]), std::get<double>(items[2])};
}

// ---- Answers

// Some applications take an enumeration of kinds of pixels for an error.
bool WantsOneValue(const Row& row) {
    // An application without a name is treated like those known to have the trouble. They get the
    // current kind of pixel alone, and can still choose another by MSG_SET.
    const std::string application = ApplicationName();
    return row.id == ICAP_PIXELTYPE &&
           (application.empty() || application == "Photoshop" || application.starts_with("Adobe") ||
            application.starts_with("CorelDRAW"));
}

void Answer(const Row& row, TW_CAPABILITY& capability) {
    // These are the items as they stand, so an application that has narrowed a list gets its own
    // shorter one back.
    const Values& items = ChoiceOf(row).items;
    // An array has to leave before the current value is asked for, since it has none that would
    // mean anything.
    if (row.container == TWON_ARRAY) return PutArray(capability, row.type, items);
    const Value current = CurrentOf(row);
    if (row.container == TWON_RANGE)
        return PutRange(capability, row.type, RangeIn(items), std::get<double>(current),
                        std::get<double>(DefaultOf(row)));
    if (row.container == TWON_ENUMERATION && !WantsOneValue(row))
        return PutEnumeration(capability, row.type, items, current, DefaultOf(row));
    PutOneValue(capability, row.type, current);
}

// Only fractions are written with decimals; other numbers come out whole. A frame is written in
// the order top, left, right, bottom.
std::string TextOf(const Value& value, TW_UINT16 type) {
    if (const auto* word = std::get_if<std::string>(&value)) return *word;
    if (const auto* frame = std::get_if<Frame>(&value))
        return FillIn("%5.2f %5.2f %5.2f %5.2f", {frame->top, frame->left, frame->right, frame->bottom});
    return WriteNumber(type == TWTY_FIX32 ? "%5.2f" : "%.0f", std::get<double>(value));
}

void WriteDump() {
    // Each dump is added behind the ones before it. Binary mode keeps the line ends just as they
    // are written below.
    std::ofstream file(LinuxPath(source.userFolder + "caps.txt"), std::ios::app | std::ios::binary);
    const auto textOf = [](const Row& row) {
        // Caught for each row by itself, so that one value the scanner won't tell doesn't end the
        // whole dump.
        try {
            return TextOf(CurrentOf(row), row.type);
        } catch (const Refused&) {  // nobody knows
            return std::string();
        }
    };
    for (const Row& row : rows) {
        if (row.container != TWON_ARRAY) file << row.name << ": " << textOf(row) << " \r\n";
    }
}

// ---- Choices

// The steps of a range are counted in tenths, and what is chosen between two of them doesn't exist.
std::optional<double> StepAt(const RangeOf& range, double value) {
    // A fraction sent as TW_FIX32 comes in steps of 1/65536, so 2.2 never arrives exactly.
    // Counting whole tenths makes it 22 again, and the comparisons are then free of rounding
    // errors.
    const auto tenths = [](double number) { return std::lround(number * 10); };
    const long number = tenths(value), first = tenths(range.minimum), step = tenths(range.step);
    // Steps are counted from the minimum. From -1000 in steps of 10, a value of 250 gives (2500 +
    // 10000) % 100 = 0 and is there, while 255 leaves 50 and is not. The step must come to at
    // least one tenth, because it divides.
    const bool isThere = number >= first && number <= tenths(range.maximum) && (number - first) % step == 0;
    return isThere ? std::optional(double(number) / 10) : std::nullopt;
}

// As it counts; nothing when it isn't offered.
std::optional<Value> OfferedAs(const Row& row, const Value& value) {
    const Values& items = ChoiceOf(row).items;
    // The only rows of these types are CAP_XFERCOUNT and ICAP_FRAMES. A number of pages other than
    // the listed -1 therefore passes, and a frame goes on to ChooseFrame unchecked.
    if (row.type == TWTY_INT16 || row.type == TWTY_FRAME) return value;
    // Gamma is answered as a single value, yet its items are the three numbers of a range and are
    // checked as one.
    if (row.container == TWON_RANGE || row.items == GammaChoices)
        return StepAt(RangeIn(items), std::get<double>(value));
    // Items of a list have to match exactly, whether they are numbers or text.
    return std::ranges::find(items, value) != items.end() ? std::optional(value) : std::nullopt;
}

// Has to run inside ChangeSettings: the value is noted before its consequences are drawn, and if
// choose refuses it, only ChangeSettings takes the note back.
void Take(const Row& row, const Value& value) {
    const auto offered = OfferedAs(row, value);
    if (!offered) throw Refused{TWCC_BADVALUE};
    ChoiceOf(row).chosen = *offered;
    if (row.choose) row.choose(*offered);
}

// A list or a range takes away from what is offered. Another list takes the place of the one before.
Value Narrow(const Row& row, const TW_CAPABILITY& capability) {
    // This is a reference into source.choices, so OfferedAs sees each change made here at once.
    // The value returned hasn't been checked yet; Take does that, against the narrowed items.
    Values& items = ChoiceOf(row).items;
    if (capability.ConType == TWON_ENUMERATION && row.container == TWON_ENUMERATION) {
        // Everything the row can offer is put back first, so that a second list may name items
        // which the one before had left out. If the new list is refused, ChangeSettings restores
        // the old one.
        items = Offered(row);
        const auto taken = TakeEnumeration(capability, row.type);
        const auto isOffered = [&](const Value& item) { return OfferedAs(row, item).has_value(); };
        if (!taken || !std::ranges::all_of(taken->items, isOffered)) throw Refused{TWCC_BADVALUE};
        items = taken->items;
        ChoiceOf(row).isNarrowed = true;
        return taken->items[taken->current];
    }
    // Unlike a list, a range is measured against the one in force. After narrowing to 100 to 300,
    // a maximum of 600 is refused until the capability is reset.
    if (capability.ConType == TWON_RANGE && row.container == TWON_RANGE) {
        const auto taken = TakeRange(capability, row.type);
        const auto first = taken ? OfferedAs(row, taken->range.minimum) : std::nullopt;
        const auto last = taken ? OfferedAs(row, taken->range.maximum) : std::nullopt;
        // Both ends are checked before either is stored, because the check itself reads the items.
        if (!first || !last || taken->range.minimum > taken->range.maximum) throw Refused{TWCC_BADVALUE};
        // Only the ends move. The step stays that of the scanner, whatever the application sent.
        items[0] = *first;
        items[1] = *last;
        ChoiceOf(row).isNarrowed = true;
        // The current value has to lie within the new ends, or Take refuses it and the narrowing
        // is undone with it.
        return taken->current;
    }
    // A single value is accepted for lists and ranges too and leaves their items alone. A
    // container that doesn't suit the row ends up as a bad value.
    const auto value =
        capability.ConType == TWON_ONEVALUE ? TakeOneValue(capability, row.type) : std::nullopt;
    if (!value) throw Refused{TWCC_BADVALUE};
    return *value;
}

// All of it happens, or nothing.
template <typename Work>
void ChangeSettings(Work work) {
    // Both are copied whole, because choosing one capability may change settings that others read.
    // The refusal is thrown on after they are put back, so that CapabilityMsg can report its code.
    const ScanSettings settings = source.settings;
    const std::vector<Choice> choices = source.choices;
    try {
        work();
    } catch (const Refused&) {
        source.settings = settings;
        source.choices = choices;
        throw;
    }
    // Reached only when nothing was refused, so settings that were half changed are never kept.
    KeepSettings();
}

void Reset(const Row& row, TW_CAPABILITY& capability) {
    // Found before anything changes, as the default may depend on the settings as they stand.
    const Value usual = DefaultOf(row);
    ChangeSettings([&] {
        // The full offer has to be back before Take, which would otherwise refuse a default that
        // the application had narrowed away.
        ChoiceOf(row).items = Offered(row);
        ChoiceOf(row).isNarrowed = false;
        if (row.id == ICAP_FILTER) source.settings.filter = 0;  // the usual light may be that of no filter
        Take(row, usual);
    });
    PutOneValue(capability, row.type, usual);
}

// A message that isn't about capabilities is refused here, before the row's mask is looked at.
// MSG_QUERYSUPPORT has no case because Handle answers it earlier.
int OperationOf(TW_UINT16 message) {
    switch (message) {
        case MSG_GET: return TWQC_GET;
        case MSG_GETCURRENT: return TWQC_GETCURRENT;
        case MSG_GETDEFAULT: return TWQC_GETDEFAULT;
        case MSG_SET: return TWQC_SET;
        case MSG_RESET: return TWQC_RESET;
        default: throw Refused{TWCC_CAPUNSUPPORTED};
    }
}

void Get(const Row& row, TW_CAPABILITY& capability) {
    if (row.id == ICAP_DUMP) WriteDump();
    // The answer is given before the settings are read from the file, so it shows the state in
    // which the question was asked.
    Answer(row, capability);
    // For ICAP_GUISETTING asking is also a command: once it has been set to something other than
    // zero, each MSG_GET loads the settings file over the current settings.
    if (row.id != ICAP_GUISETTING || WholeOf(ICAP_GUISETTING) == 0) return;
    ClaimSettings();
    ReadSettings(SettingsFile(), source.settings);
}

void Handle(const Row& row, TW_UINT16 message, TW_CAPABILITY& capability) {
    // Comes before the test of the mask, because what a row supports may be asked of every row.
    if (message == MSG_QUERYSUPPORT) return PutOneValue(capability, TWTY_UINT32, double(row.operations));
    if (!(row.operations & OperationOf(message))) throw Refused{TWCC_CAPBADOPERATION};
    switch (message) {
        case MSG_GET: return Get(row, capability);
        case MSG_GETCURRENT:
        case MSG_GETDEFAULT:
            // An array has no single current or default value, so all three questions get the
            // whole of it.
            if (row.container == TWON_ARRAY) return Answer(row, capability);
            return PutOneValue(capability, row.type,
                               message == MSG_GETCURRENT ? CurrentOf(row) : DefaultOf(row));
        // Narrowing and choosing are one change: when the value is refused, the new list goes as
        // well.
        case MSG_SET: return ChangeSettings([&] { Take(row, Narrow(row, capability)); });
        // Only MSG_RESET can get here, since OperationOf has thrown for messages it doesn't know.
        default: return Reset(row, capability);
    }
}

// Before 1.6 there was one number for all that is wrong with a capability.
TW_UINT16 CodeFor(const TW_IDENTITY& application, TW_UINT16 code) {
    // An application of 1.5 gets TWCC_BADCAP where one of 1.6 gets TWCC_CAPBADOPERATION. Codes
    // outside the span, such as TWCC_BADVALUE, stay the same for both.
    const bool isOld = application.ProtocolMajor <= 1 && application.ProtocolMinor <= 5;
    return isOld && code > TWCC_BADDEST && code <= TWCC_CAPSEQERROR ? TW_UINT16{TWCC_BADCAP} : code;
}

}  // namespace

// Every request for a capability comes through here: the state is checked, the row found, and
// Handle does the work. Refusals from any depth arrive as Refused and leave with a code that the
// application's version knows.
TW_UINT16 CapabilityMsg(TW_UINT16 message, TW_CAPABILITY& capability) {
    ExpectState({State::Open, State::Enabled, State::Ready, State::Delivered});
    // Values may be read up to the transfer, but changed only while the source is open and not yet
    // enabled.
    if (message == MSG_SET || message == MSG_RESET) ExpectState({State::Open});
    // Indexed by the number of the message, so the gaps for messages that aren't used here have to
    // stay.
    constexpr const char* messages[] = {"", "Get", "Current", "Default",     "",
                                        "", "Set", "Reset",   "QuerySupport"};
    if (message < std::size(messages))
        Trace(1, TraceAt::Between, std::string("CapabilityMsg ") + messages[message], capability.Cap);
    try {
        if (const Row* const row = FindRow(capability.Cap)) {
            Handle(*row, message, capability);
            source.condition = TWCC_SUCCESS;
            return TWRC_SUCCESS;
        }
        // Asking whether an unknown capability is supported is no error: the answer is a mask of
        // zero and the call succeeds, though the condition still says unsupported. Any other
        // message about it is refused.
        if (message != MSG_QUERYSUPPORT) throw Refused{TWCC_CAPUNSUPPORTED};
        PutOneValue(capability, TWTY_UINT32, 0.0);
        source.condition = CodeFor(source.application, TWCC_CAPUNSUPPORTED);
        return TWRC_SUCCESS;
    } catch (const Refused& refused) {
        throw Refused{CodeFor(source.application, refused.code)};
    }
}

// What the application has chosen and no setting knows stays until it closes the source.
void BuildCapabilities() {
    // No choices at all mean that the source has just been opened. Only then are the fallbacks
    // taken as chosen, so building again later doesn't lose what the application wants.
    const bool isFirst = source.choices.empty();
    source.choices.resize(std::size(rows));
    for (const Row& row : rows) {
        if (isFirst) ChoiceOf(row).chosen = row.fallback;
        // Lists that the application narrowed are kept, and after the first time so are those of
        // settable rows without a current function. The rest are asked for again, because what
        // they offer can depend on the scanner and the settings.
        const bool isKept =
            ChoiceOf(row).isNarrowed || (!isFirst && !row.current && row.operations & TWQC_SET);
        if (!isKept) ChoiceOf(row).items = Offered(row);
    }
}

// For capabilities that have a row and hold a number; neither is checked. The value comes from the
// settings where the row reads them, and is rounded to a whole number.
int WholeOf(TW_UINT16 capability) {
    return static_cast<int>(std::lround(std::get<double>(CurrentOf(*FindRow(capability)))));
}

// Gives the choice itself even where a current function would say something else. The reference
// leads into source.choices, so a later choice shows through it.
const Value& ChosenLast(TW_UINT16 capability) {
    return ChoiceOf(*FindRow(capability)).chosen;
}

// Goes by the items as narrowed by the application, not by all that the scanner can do.
bool IsOffered(TW_UINT16 capability, int number) {
    return OfferedAs(*FindRow(capability), double(number)).has_value();
}

// Notes a value without checking it against the offer and without calling the row's choose
// function, so the settings stay as they are.
void SetChosen(TW_UINT16 capability, const Value& value) {
    ChoiceOf(*FindRow(capability)).chosen = value;
}

}  // namespace twain
