// The driver of a Velmor scanner: ferret shows its set-up and keeps it, the pages show what it's worth.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "options/ferret.h"
#include "options/host/feeder.h"
#include "options/host/host.h"
#include "options/host/index_control.h"
#include "options/host/library.h"
#include "options/host/main_page.h"
#include "options/shared/profile.h"
#include "platform/system/fill_in.h"
#include "platform/system/optional_library.h"
#include "platform/system/time.h"

namespace {

constexpr char section[] = "Velmor";
constexpr int dotsPerInch = 150;

constexpr VelmorInquiry inquiry = {
    {}, {'V', 'e', 'l', 'm', 'o', 'r', ' ', ' '}, {'V', 'S', '-', '2', '0'}, {'1', '.', '0', '4'}};
constexpr VelmorRanges ranges = {{}, VelmorFixed, VelmorClarix, {{0, 1, 9, 0}, {0, 1, 128, 0}}};
constexpr VelmorAbilities abilities = {.sides = 2,
                                       .lastDoubleFeedMode = DoubleFeedInactive,
                                       .canSkipLengthControl = 1,
                                       .canFeedByHand = 1,
                                       .clarixFilters = 9,
                                       .handlesThreshold = 1,
                                       .handlesAutoThreshold = 1,
                                       .handlesClarixContrast = 1,
                                       .hasIndex = 1,
                                       .doubleFeedSensor = 1,
                                       .cleansRollers = 1,
                                       .calibratesWhite = 1};

// --- What the scanner does with itself ---

class Task {
  public:
    enum State { Ready, Runs, Done, Failed };

    static inline bool failsOnce = false;

    State Perform(LONG request) {
        constexpr DWORD duration = 5000;
        if (request == StartTask) {
            state_ = Runs;
            start_ = GetTickCount();
        }
        if (request == StopTask && state_ == Runs) state_ = Done;
        if (state_ == Runs && GetTickCount() - start_ >= duration)
            state_ = std::exchange(failsOnce, false) ? Failed : Done;
        return state_;
    }

  private:
    State state_ = Ready;
    DWORD start_ = 0;
};

LONG CleanRollers(LONG request) {
    static Task cleaning;
    const Task::State state = cleaning.Perform(request);
    return state == Task::Failed ? -1 : state == Task::Done ? CleaningEnded : CleaningRuns;
}

LONG AnswerIndexOrCalibration(LONG subject, LONG request) {
    static Task calibration;
    if (subject != -1) return 0;
    const Task::State state = calibration.Perform(request);
    return state == Task::Failed ? LONG{CalibrationFailed} : static_cast<LONG>(state);
}

// --- The index record: texts, each with its zero ---

constexpr int recordTexts = 24;

std::string NameOfText(int number) {
    return FillIn("LastIndex%02d", {number});
}

LONG GiveLastIndex(char* record, LONG size) {
    const CProfile settings(hostSettings, section);
    std::string all;
    for (int i = 0; settings.Exists() && i < recordTexts; ++i) all += settings.ReadText(NameOfText(i)) + '\0';
    if (all.find_first_not_of('\0') == std::string::npos) return 0;
    return static_cast<LONG>(all.copy(record, static_cast<std::size_t>(size)));
}

void KeepLastIndex(const sim::Sheet& sheet, const IndexControl& control, const IndexControl::Outcome& outcome,
                   const IndexParameters& parameters) {
    const IndexValues& values = control.Values();
    SYSTEMTIME now;
    GetLocalTime(&now);
    const auto number = [](LONG value) { return std::to_string(value); };
    const std::string texts[recordTexts] = {"Front",
                                            number(values.sequence),
                                            number(static_cast<LONG>(outcome.index.size())),
                                            number(values.level),
                                            number(values.mode + 1),
                                            number(sheet.width * dotsPerInch / sim::unitsPerInch),
                                            number(sheet.length * dotsPerInch / sim::unitsPerInch),
                                            PrintedFixedText(parameters),
                                            number(values.counters[2]),
                                            number(values.counters[1]),
                                            number(values.counters[0]),
                                            number(values.isMomentary),
                                            number(values.isLatched),
                                            "0",
                                            FillIn("%04d-%02d-%02d", {now.wYear, now.wMonth, now.wDay}),
                                            FillIn("%02d:%02d:%02d", {now.wHour, now.wMinute, now.wSecond}),
                                            number(values.counters[3]),
                                            number(dotsPerInch),
                                            "0",
                                            number(sheet.skew != 0),
                                            "1.04",
                                            parameters.fixedText,
                                            outcome.patch ? number(*outcome.patch) : "-",
                                            outcome.index};
    CProfile settings(hostSettings, section);
    for (int i = 0; i < recordTexts; ++i) settings.Write(NameOfText(i), texts[i]);
}

// --- The counters go on from one scan to the next ---

constexpr char countersKey[] = "Counters";

IndexValueBlock ReadCounters(const IndexParameters& parameters) {
    IndexValueBlock block{};
    const std::string text = CProfile(hostSettings, section).ReadText(countersKey);
    if (text.empty()) {
        IndexValues first;
        for (std::size_t i = 0; i < first.counters.size(); ++i)
            first.counters[i] = parameters.counters[i].reset;
        WriteValues(block, first);
    }
    for (std::size_t i = 0; 2 * i + 1 < text.size() && i < block.size(); ++i)
        block[i] = static_cast<BYTE>(std::strtol(text.substr(2 * i, 2).c_str(), nullptr, 16));
    return block;
}

bool SaveCounters(const IndexValues& values) {
    IndexValueBlock block{};
    WriteValues(block, values);
    std::string text;
    for (const BYTE byte : block) text += FillIn("%02X", {byte});
    CProfile settings(hostSettings, section);
    settings.Write(countersKey, text);
    return settings.Flush();
}

// --- Pages ---

sim::Picture TakePage(const sim::Sheet& sheet, sim::SheetSide side, const VelmorSide& options) {
    constexpr int dot = sim::unitsPerInch / dotsPerInch, step = 32 * dot;  // rows of whole 32 bits
    constexpr int shortest = 11 * sim::unitsPerInch;
    const auto fill = [&](BYTE bit) { return options.fill & bit ? std::uint8_t{0} : std::uint8_t{255}; };
    sim::Picture page = *TakePicture(sheet, side,
                                     {.xResolution = dotsPerInch,
                                      .yResolution = dotsPerInch,
                                      .width = sheet.width / step * step,
                                      .length = sheet.length,
                                      .kind = sim::ImageKind::Grey,
                                      .backing = fill(FillBesideSkewed)});
    constexpr int neutral = 128;
    ZELK_IMG_PRM filters;
    const bool isClarix = options.method == VelmorClarix;
    filters.binaryMode = isClarix ? DynamicThreshold : FixedThreshold;
    filters.whiteLevel = options.method == VelmorAuto || options.clarix & TrackBrightness;
    filters.threshold = static_cast<BYTE>(255 - options.threshold);
    filters.bright = isClarix ? std::max<BYTE>(options.threshold, 1) : neutral;
    filters.contrast = static_cast<BYTE>(options.method == VelmorAuto ? 56 + 16 * options.level
                                         : isClarix                   ? 64 + options.level
                                                                      : neutral);
    filters.dth_level = options.clarix & TrackContrast ? 4 : 2;
    filters.noise_matrix = options.clarix & FilterNumber;
    filters.noise_kind = 1;
    page = MakeBlackAndWhite(page, dotsPerInch, filters);
    page.rows = std::max(page.rows, shortest / dot);
    page.data.resize(static_cast<std::size_t>(page.rows) * page.rowBytes, fill(FillBelowShort) ? 0 : 0xFF);
    return page;
}

// --- The set-up ---

void ShowTones(const VelmorSide& front, const VelmorSide& back, MainPage& page) {
    const auto levelOf = [](const VelmorSide& side) { return std::max(side.level - 1, 0); };
    page.tones[MainPage::Brightness].sides = {front.threshold, back.threshold};
    page.tones[MainPage::Contrast].sides = {levelOf(front), levelOf(back)};
}

void TakeTones(const MainPage& page, VelmorSide& front, VelmorSide& back) {
    VelmorSide* sides[] = {&front, &back};
    for (std::size_t i = 0; i < std::size(sides); ++i) {
        VelmorSide& side = *sides[i];
        side.threshold = static_cast<BYTE>(page.tones[MainPage::Brightness].sides[i]);
        if (side.method != VelmorFixed)
            side.level = static_cast<BYTE>(page.tones[MainPage::Contrast].sides[i] + 1);
    }
}

void ShowSheet(const char* title, const std::vector<PROPSHEETPAGE>& pages) {
    PROPSHEETHEADER sheet;
    sheet.dwFlags = PSH_PROPSHEETPAGE;
    sheet.pszCaption = title;
    sheet.nPages = static_cast<UINT>(pages.size());
    sheet.ppsp = pages.data();
    PropertySheet(&sheet);
}

}  // namespace

void RunVelmor(const HostOptions& options) {
    const OptionalLibrary ferret("ferret.dll", {"InitOptDll", "ExtOpt"});
    if (!ferret) throw std::runtime_error("ferret.dll isn't there.");
    VelmorSide front{}, back{};
    VelmorDevice device{};
    front.threshold = back.threshold = 128;
    IndexSetup index = MakeFirstIndex();
    IndexValueBlock counters{};
    const VelmorScanner scanner{.inquiry = &inquiry, .ranges = &ranges, .abilities = &abilities};
    const VelmorData data{.front = &front,
                          .back = &back,
                          .device = &device,
                          .indexParameters = &index.parameters,
                          .indexControl = &index.control,
                          .indexValues = &counters};
    const VelmorHost host{.optionsChanged = [] {},
                          .lastIndex = &GiveLastIndex,
                          .indexOrCalibration = &AnswerIndexOrCalibration,
                          .aroundCounters = [](LONG, LONG) {},
                          .cleanRollers = &CleanRollers};
    Task::failsOnce = options.failsOnce;
    const auto ask = [&](ExtOptRequest request) {
        request.profile = hostSettings;
        request.section = section;
        return ferret.Find<ExtOptFunction>("ExtOpt")(SCN_EXT_OPTIONS, &request);
    };
    if (!ferret.Find<InitOptDllFunction>("InitOptDll")(const_cast<VelmorScanner*>(&scanner),
                                                       const_cast<VelmorData*>(&data),
                                                       const_cast<VelmorHost*>(&host)))
        throw std::runtime_error("ferret.dll doesn't know this scanner.");
    ask({.function = DPE_FUNC_READPROFILE});
    counters = ReadCounters(ReadParameters(index.parameters));
    if (options.showsState) return PrintState(ask);
    if (options.showsSetup) {
        MainPage page([&](const MainPage& applied) { TakeTones(applied, front, back); });
        ShowTones(front, back, page);
        std::vector<PROPSHEETPAGE> pages = {page.MakePage()};
        AddLibraryPages(ask, pages);
        ShowSheet("Velmor VS-20", pages);
        ask({.function = DPE_FUNC_W32_PAGESREMOVED});
        ask({.function = DPE_FUNC_PRESCAN_CONFIG, .argument = 1});
    }
    const bool isKept = !ask({.function = DPE_FUNC_WRITEPROFILE});

    IndexControl control(index.control, index.parameters);
    control.GoOnFrom(ReadValues(counters));
    Feeder feeder({.detectsDoubleFeed = device.doubleFeedMode != DoubleFeedInactive,
                   .checksLength = !device.skipsLengthControl,
                   .isByHand = device.feedsByHand != 0},
                  options.doubleFeed);
    const auto feed = [&](sim::Sheet& sheet, std::string& remark) {
        if (!feeder.Feed(sheet)) return false;
        const IndexControl::Outcome outcome = control.Feed(sheet);
        KeepLastIndex(sheet, control, outcome, ReadParameters(index.parameters));
        if (outcome.isLast) feeder.Stop();
        if (!outcome.index.empty()) remark = ", index \"" + outcome.index + "\"";
        return !outcome.isDiscarded;
    };
    ScanStack(options, feed, [&](const sim::Sheet& sheet) {
        return std::vector{TakePage(sheet, sim::SheetSide::Front, front),
                           TakePage(sheet, sim::SheetSide::Back, back)};
    });
    RequireKept(SaveCounters(control.Values()) && isKept);
}
