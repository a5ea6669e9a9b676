// The driver starts: who is the scanner, and what can it do?
#include <algorithm>
#include <map>
#include <mutex>
#include <numeric>

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/trace.h"
#include "kit/module/catch_error.h"
#include "platform/system/fill_in.h"
#include "platform/window/dialog.h"

using namespace brisca;

// Brings a scanner into service and lets it go again. OnStart opens it through the base class,
// then LearnFeatures wakes and reserves it and fills features_ from its name, vendor page, service
// record and tables. Each command passes through Execute, which marks the read buffer before the
// logging base class sends it. Reservations counts, over all drivers in the process, who holds the
// scanner at a place, so that ReleaseUnit sends its command only when the last holder goes;
// isReserved_ tells whether this driver is counted there.
bool CurlewDeviceC::AcceptsDevice(const std::string& name) {
    Log("MatchSTI \"%s\"", {name});
    return name == "Brisca KT-52/57";
}

void CurlewDeviceC::LogInColumns(const Sent& sent) {
    constexpr std::size_t nameWidth = 32, commandWidth = 3 * 10;
    const auto padded = [](std::string text, std::size_t width) {
        // Pads but never cuts: a longer command pushes DATA to the right instead of losing bytes.
        text.resize(std::max(text.size(), width), ' ');
        return text;
    };
    Log(padded(sent.name, nameWidth) + "CDB:" + padded(ToHex(sent.command), commandWidth) +
        "  DATA:" + ToHex(sent.data));
}

void CurlewDeviceC::LogSense(std::span<const std::uint8_t> sense) {
    Log("SENSE:" + ToHex(sense));
}

// What the scanner leaves out shows in pictures of a dump, until ClearReadBuffer=0 stands in setscan.ini.
void CurlewDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                            Direction direction, std::shared_ptr<void> owner) {
    constexpr std::size_t first = 256, step = 512;
    static const bool marks = ReadDriverSetting("ClearReadBuffer", "1") != "0";
    // Only reads are marked, one byte in 512 from 256 on, and the last 256 bytes are spared. With
    // 1024 bytes only byte 256 is marked, as 768 + 256 isn't below 1024.
    if (marks && direction == Direction::In)
        for (std::size_t at = first; at + first < data.size(); at += step) data[at] = 'j';
    LoggedBriscaDeviceC::Execute(command, data, direction, std::move(owner));
}

// Several drivers in a program may use one scanner: it is let go with the last of them.
class Reservations {
  public:
    static void Add(const std::string& place) {
        const std::lock_guard alone(lock);
        ++Counts()[place];
    }
    static bool RemoveLast(const std::string& place) {
        const std::lock_guard alone(lock);
        // Needs an earlier Add for the same place. With two holders the first call brings 2 to 1
        // and says false, the second says true.
        return --Counts()[place] == 0;
    }

  private:
    static std::map<std::string, int>& Counts() {
        static std::map<std::string, int> counts;
        return counts;
    }
    static inline std::mutex lock;
};

void CurlewDriverC::OnStart() {
    if (IsLogging() && ReadDriverSetting("WriteLogWarn", "0") != "0" &&
        MessageBox(0, Localised("Do you want to write the log file?").c_str(), "curlew",
                   MB_YESNO | MB_ICONQUESTION) == IDNO)
        StopLog();
    const LogStep step("StartDriver");
    KeepClaim(DeviceClaim("KT57driver_mutex"));            // programs of the scanner's maker look for it
    // The flag is cleared before the release, so one reservation is never given back twice. This
    // stands before the base class starts, while device_ and its place are still those that were
    // counted.
    if (std::exchange(isReserved_, false)) ReleaseUnit();  // started anew, maybe with another scanner
    {
        const LogStep ofKit("SDKBaseClassC::StartDriver");
        BriscaDriverC::OnStart();
    }
    Log("m_dwMaxTransferLength = %d", {std::min(device_.GetMaxTransferLength(), device_.mostBytes)});
    LearnFeatures();
    wyvern_.Attach(device_.Place());
}

// Who the scanner is, and what it can do.
void CurlewDriverC::LearnFeatures() {
    constexpr int wakingUp = 30'000;  // milliseconds
    if (device_.IsNoDevice()) {
        const bool hasColours = State().model == modelWithColours;
        features_ = {.name = {hasColours ? "BRISCA KT-57" : "BRISCA KT-52", ""}, .dropsColours = hasColours};
        return;
    }
    // One that isn't ready yet can be set up all the same.
    CatchError([&] {
        // A retry begins again with TestUnitReady. If it fails for good, CatchError ends the block
        // before the flag and the count are set, so both change together or not at all.
        KeepTrying(wakingUp, {error::NotReady}, [&] {
            Log("TestUnitReady");
            device_.SendCmd(scsi::TestUnitReadyCDB());
            Log("ReserveUnit");
            device_.SendCmd(scsi::ReserveUnitCDB());
        });
        isReserved_ = true;
        Reservations::Add(device_.Place());
    });

    const ScannerName name = device_.ReadName();
    VendorPage page;
    ServiceRecord service;
    // Who doesn't know such a question hasn't what it asks for, and scans all the same.
    device_.Understands([&] { device_.Identify(page, VendorPage::documentLength); });
    device_.Understands([&] { device_.ReadService(service); });
    constexpr int dropOut = 0x30, fringes = 0x40, width = 0x80;
    constexpr std::uint32_t furthest = 300;  // lines; what is more can't be true
    // An offset of 299 is kept; 300 and above is logged and replaced by 0.
    const bool isSound = service.FrontBackOffset < furthest;
    if (!isSound)
        Log("Offset between front and back is illeagl(%d).", {std::uint32_t{service.FrontBackOffset}});
    features_ = {.name = name,
                 .backOffset = isSound ? static_cast<int>(service.FrontBackOffset) : 0,
                 .widthStep = name.version.starts_with("DE") ? 32 : 1,
                 .dropsColours = State().model == modelWithColours && (page.Function & dropOut) != 0,
                 .sharpensColours = (page.Function & fringes) == 0,
                 .measuresWidth = (page.Function & width) != 0};
    mayHaveTones_.reset();
    if (device_.Understands([&] { ReadTables(); })) mayHaveTones_.set();
}

std::array<ToneTable, 5> ScannerFeatures::StandardTones() {
    std::array<ToneTable, 5> tables;
    for (ToneTable& table : tables) std::iota(table.begin(), table.end(), std::uint8_t{0});
    return tables;
}

std::array<ToneTable, 2> ScannerFeatures::StandardSlices() {
    std::array<ToneTable, 2> tables;
    // Falls as brightness rises, and 255 caps the first entry. In a table of 256 entries, 0 and 1
    // both give 255, 2 gives 254 and 255 gives 1.
    for (ToneTable& table : tables)
        for (std::size_t brightness = 0; brightness < table.size(); ++brightness)
            table[brightness] =
                static_cast<std::uint8_t>(std::min<std::size_t>(table.size() - brightness, 255));
    return tables;
}

void CurlewDriverC::ReadTables() {
    constexpr int whichShift = 8, backSlices = 0x400;
    for (int which = 0; which < std::ssize(features_.tones); ++which) {
        // Tables 1 to 3 are asked of the colour model only; 0 and 4 of both. The number goes in
        // the second byte, so table 4 is asked for as 0x400.
        const bool isOfColour = which > 0 && which < 4;
        if (isOfColour && State().model != modelWithColours) continue;
        features_.tones[static_cast<std::size_t>(which)] =
            device_.ReadTable(brisca::StandardTones, which << whichShift);
    }
    features_.slices = {device_.ReadTable(SliceLevels, 0), device_.ReadTable(SliceLevels, backSlices)};
}

void CurlewDriverC::OnClose() {
    const LogStep step("EndDriver");
    isClosing_ = true;
    panel_.ForgetStart();
    BriscaDriverC::Answer(message::Flush, 0, 0);  // ends a scan, which still needs it all
    panel_.Close();
    // Comes after the flush, as a running scan needs the reservation, and before wyvern_.Leave, as
    // ReleaseUnit still asks and tells wyvern_.
    if (std::exchange(isReserved_, false)) ReleaseUnit();
    wyvern_.Leave();
    BriscaDriverC::OnClose();
}

void CurlewDriverC::ReleaseUnit() {
    // The count goes down first, whatever keeps the command from being sent afterwards; otherwise
    // a later holder would never be the last.
    if (!Reservations::RemoveLast(device_.Place()))
        return Log("Skip processes at EndDriver because nLoadCount != 0");
    if (wyvern_.HasScanner()) return;
    wyvern_.Tell(Wyvern::Idle);
    if (habits_.keepsScanner) return;
    Log("ReleaseUnit");
    const int code = CatchError([&] { device_.SendCmd(scsi::ReleaseUnitCDB()); });
    if (code) Log("ReleaseUnit --> Error %d raised and ignored", {code});
}

std::optional<int> CurlewDriverC::GetTotalCount() {
    if (!State().started || IsScanning() || device_.IsNoDevice()) return std::nullopt;
    ServiceRecord service;
    // A failed read gives no count rather than 0, which would look like a true one.
    if (CatchError([&] { device_.ReadService(service); })) return std::nullopt;
    return static_cast<int>(service.PaperSupply);
}
