#include "makers/lumbrisk/scan_object.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <thread>

#include "imaging/dib.h"
#include "platform/com/server.h"
#include "platform/scsi/scanners.h"
#include "platform/scsi/scsi_blocks.h"
#include "platform/system/files.h"
#include "platform/system/meanwhile.h"
#include "platform/system/sync.h"

namespace {

constexpr char scannerName[] = "Glimmerton 755";
constexpr int unitsPerInch = 1200, widest = 17 * unitsPerInch / 2;

struct Settings {
    LONG resolution = 200;
    LONG brightness = 50, contrast = 50;  // percent
    LONG mode = 0;
    LONG detectsSize = 0;
    LONG deskews = 0;
    BStr statusText{}, imageFile{};
};

// What the sensors at the feeder say.
struct PaperData : SDKCmdC {
    PaperData() : SDKCmdC("PaperData") {}
    Byte IsWaiting{this, "IsWaiting"};
    Dword Width{this, "Width"};  // of the sheet that has been fed, 1/1200 inch
    Dword Length{this, "Length"};
    Word Skew{this, "Skew"};  // 1/100 degree, clockwise
};

// Throws a failure as a ComError.
class Scanner {
  public:
    explicit Scanner(std::shared_ptr<ScsiUnit> unit) : unit_(std::move(unit)) {}

    // The count of bytes that moved: the last read of a picture is short.
    std::size_t Send(SDKCmdC& command, std::span<std::uint8_t> data = {},
                     ScsiTransfer transfer = ScsiTransfer::None) {
        constexpr std::uint8_t shortRead = 0x20, keyBits = 0x0F, unitAttention = 6, notReady = 2;
        constexpr int becomesReady = 0x0401, pause = 500, mostPauses = 120;  // milliseconds; a minute
        const auto execute = [&] {
            return unit_->Execute({.bytes = command.Span(), .transfer = transfer, .data = data});
        };
        ScsiResult result = execute();
        if (result.targetStatus != 0 && (result.sense[2] & keyBits) == unitAttention)
            result = execute();  // it had just been switched on, which it tells once
        const auto warmsUp = [&] {
            return result.targetStatus != 0 && (result.sense[2] & keyBits) == notReady &&
                   (result.sense[12] << 8 | result.sense[13]) == becomesReady;
        };
        for (int pauses = 0; warmsUp() && pauses < mostPauses && isAwaited(); ++pauses) {
            Sleep(pause);
            result = execute();
        }
        hasEndedShort = result.targetStatus != 0 && (result.sense[2] & shortRead) != 0;
        const bool isGood = result.targetStatus == 0 || hasEndedShort;
        if (result.aborted || result.adapterStatus != 0 || !isGood) throw ComError(E_FAIL);
        return result.transferred;
    }

    bool hasEndedShort = false;                              // the last command
    std::function<bool()> isAwaited = [] { return false; };  // while it warms up

    void AskForPaper(PaperData& paper) {
        constexpr int sensors = 0x81;
        scsi::ReadCDB read(sensors, paper.GetLength());
        Send(read, paper.Span(), ScsiTransfer::FromScanner);
    }

    void Feed(scsi::Position position) {
        scsi::ObjectPositionCDB feed(position);
        Send(feed);
    }

  private:
    const std::shared_ptr<ScsiUnit> unit_;
};

struct Picture {
    int width = 0, lines = 0, bits = 1;
    std::vector<std::uint8_t> data{};

    std::size_t RowBytes() const {
        return (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 7) / 8;
    }
    PixelRows Rows() const { return {data.data(), RowBytes(), width, lines, bits}; }
};

int Dots(int units, LONG resolution) {
    return static_cast<int>(std::int64_t{units} * resolution / unitsPerInch);
}

constexpr std::size_t atOnce = 0x40000;  // bytes of a picture

// Behind the picture. A few rows more than asked for do no harm, nor does a scanner that refuses to be asked again.
bool GoesOnForEver(Scanner& scanner) {
    std::vector<std::uint8_t> beyond(atOnce);
    scsi::ReadCDB read(0, beyond.size());
    try {
        return scanner.Send(read, beyond, ScsiTransfer::FromScanner) == beyond.size();
    } catch (const ComError&) {
        return false;
    }
}

// `isWanted` answers false as soon as the page isn't wanted any more; then nothing comes back.
template <typename IsWanted>
std::optional<Picture> TakePicture(Scanner& scanner, const PaperData& paper, const Settings& settings,
                                   IsWanted isWanted) {
    constexpr int bits[] = {1, 8, 24};
    const auto mode = static_cast<std::size_t>(std::clamp<LONG>(settings.mode, 0, 2));
    const auto level = [](LONG percent) { return static_cast<std::uint32_t>(1 + percent * 254 / 100); };
    scsi::WindowData window;
    window.XResolution = window.YResolution = static_cast<std::uint32_t>(settings.resolution);
    window.Width = settings.detectsSize ? std::uint32_t{paper.Width} : std::uint32_t{widest};
    window.Length = paper.Length;
    window.Brightness = level(settings.brightness);
    window.Contrast = level(settings.contrast);
    window.ImageComposition = scsi::compositions[mode];
    window.BitsPerPixel = static_cast<std::uint32_t>(bits[mode]);
    scsi::SetWindowCDB setWindow(window.GetLength());
    scanner.Send(setWindow, window.Span(), ScsiTransfer::ToScanner);

    std::array<std::uint8_t, 1> windows{};
    scsi::ScanCDB scan(1);
    scanner.Send(scan, windows, ScsiTransfer::ToScanner);

    Picture picture{.width = Dots(static_cast<int>(window.Width), settings.resolution),
                    .lines = Dots(static_cast<int>(window.Length), settings.resolution),
                    .bits = bits[mode]};
    picture.data.resize(picture.RowBytes() * static_cast<std::size_t>(picture.lines));
    constexpr int moment = 10, mostMoments = 2500;  // milliseconds; in which nothing more comes
    int moments = 0;
    for (std::span<std::uint8_t> left = picture.data; !left.empty();) {
        if (!isWanted()) return {};
        const auto piece = left.first(std::min(left.size(), atOnce));
        scsi::ReadCDB read(0, piece.size());
        const std::size_t count = scanner.Send(read, piece, ScsiTransfer::FromScanner);
        left = left.subspan(count);
        moments = count > 0 ? 0 : moments + 1;
        const bool hasLostItsEnd = moments > 0 && (scanner.hasEndedShort || moments > mostMoments);
        if (hasLostItsEnd) throw ComError(E_FAIL);
        if (moments > 0) Sleep(moment);
    }
    if (GoesOnForEver(scanner)) throw ComError(E_FAIL);
    return picture;
}

void Straighten(Picture& picture, double degrees) {
    std::vector<std::uint8_t> upright(picture.data.size());
    const TurnedArea page{picture.width / 2.0, picture.lines / 2.0, picture.width, picture.lines, degrees};
    const Paper white(picture.bits == 1 ? 0 : 255);
    TurnUpright(picture.Rows(), page, white, upright.data(), picture.RowBytes());
    picture.data = std::move(upright);
}

bool WriteBitmap(Picture picture, const Settings& settings) {
    if (picture.bits == 1)
        for (std::uint8_t& byte : picture.data) byte = ~byte;  // in bitmaps 0 is black
    const auto file = PackDib(picture.Rows(), static_cast<int>(settings.resolution), true);
    return WriteWholeFile(settings.imageFile.Text(),
                          {reinterpret_cast<const char*>(file.data()), file.size()});
}

// Settings are taken over when a page begins.
class ScanObject final : public Object<Automation<IScanObject>, EventSource<scanObjectEvents>> {
  public:
    ~ScanObject() override { Close(); }

    HRESULT Open() override {
        if (thread_.joinable()) return S_OK;
        for (const AttachedScanner& scanner : ListScanners()) {
            if (scanner.name != scannerName) continue;
            thread_ = std::jthread([this, device = scanner.device](std::stop_token stop) {
                Serve(Scanner(device), std::move(stop));
            });
            return S_OK;
        }
        return E_FAIL;
    }
    HRESULT Close() override {
        thread_ = {};
        return S_OK;
    }
    HRESULT Scan() override { return Ask(isScanAsked_); }
    HRESULT Abort() override { return Ask(isEndAsked_); }

    HRESULT get_HasPaper(LONG* has) override { return Get(hasPaper_, has); }
    HRESULT get_IsOpen(LONG* open) override { return *open = thread_.joinable(), S_OK; }
    HRESULT get_LastEvent(LONG* kind) override { return Get(lastEvent_, kind); }
    HRESULT get_Resolution(LONG* value) override { return Get(settings_.resolution, value); }
    HRESULT put_Resolution(LONG value) override { return Put(settings_.resolution, value, 100, 600); }
    HRESULT get_Brightness(LONG* value) override { return Get(settings_.brightness, value); }
    HRESULT put_Brightness(LONG value) override { return Put(settings_.brightness, value, 0, 100); }
    HRESULT get_Contrast(LONG* value) override { return Get(settings_.contrast, value); }
    HRESULT put_Contrast(LONG value) override { return Put(settings_.contrast, value, 0, 100); }
    HRESULT get_Mode(LONG* value) override { return Get(settings_.mode, value); }
    HRESULT put_Mode(LONG value) override { return Put(settings_.mode, value, 0, 2); }
    HRESULT get_DetectsSize(LONG* value) override { return Get(settings_.detectsSize, value); }
    HRESULT put_DetectsSize(LONG value) override { return Put(settings_.detectsSize, value, 0, 1); }
    HRESULT get_Deskews(LONG* value) override { return Get(settings_.deskews, value); }
    HRESULT put_Deskews(LONG value) override { return Put(settings_.deskews, value, 0, 1); }
    HRESULT get_StatusText(BSTR* text) override { return Get(settings_.statusText, text); }
    HRESULT put_StatusText(BSTR text) override { return Put(settings_.statusText, text); }
    HRESULT get_ImageFile(BSTR* path) override { return Get(settings_.imageFile, path); }
    HRESULT put_ImageFile(BSTR path) override { return Put(settings_.imageFile, path); }

  private:
    HRESULT Get(const LONG& value, LONG* result) {  // read under the lock
        const std::lock_guard guard(lock_);
        return *result = value, S_OK;
    }
    HRESULT Put(LONG& place, LONG value, LONG lowest, LONG highest) {
        if (value < lowest || value > highest) return E_INVALIDARG;
        const std::lock_guard guard(lock_);
        return place = value, S_OK;
    }
    HRESULT Get(const BStr& text, BSTR* result) {
        const std::lock_guard guard(lock_);
        return *result = BStr(text).Detach(), S_OK;
    }
    HRESULT Put(BStr& place, BSTR text) {
        const std::lock_guard guard(lock_);
        return place = BStr(View(text)), S_OK;
    }

    HRESULT Ask(bool& request) {
        if (!thread_.joinable()) return E_FAIL;
        const std::lock_guard guard(lock_);
        request = true;
        changed_.notify_all();
        return S_OK;
    }

    void Tell(LONG kind) {
        {
            const std::lock_guard guard(lock_);
            lastEvent_ = kind;
        }
        Fire(scanEvent, {kind});
    }

    void Serve(Scanner scanner, std::stop_token stop) {
        const ApartmentScope apartment(COINIT_MULTITHREADED);
        while (!stop.stop_requested()) {
            LookForPaper(scanner);
            bool scans = false, ends = false;
            {
                constexpr std::chrono::milliseconds untilNextLook{100};
                std::unique_lock guard(lock_);
                changed_.wait_for(guard, stop, untilNextLook, [&] { return isScanAsked_ || isEndAsked_; });
                ends = std::exchange(isEndAsked_, false);
                scans = std::exchange(isScanAsked_, false) && !ends;
            }
            if (!scans && !ends) continue;
            const LONG end = scans ? ScanPage(scanner, stop) : scan_event::PageEnded;
            {
                const std::lock_guard guard(lock_);
                hasPaper_ = false;  // the next sheet is news, also the one that lies there still
            }
            Tell(end);
        }
    }

    void LookForPaper(Scanner& scanner) {
        PaperData paper;
        bool isWaiting = true;  // for all we know: whoever scans then hears that the scanner is gone
        try {
            scanner.AskForPaper(paper);
            isWaiting = paper.IsWaiting != 0;
        } catch (const ComError&) {  // switched off, for one
        }
        {
            const std::lock_guard guard(lock_);
            if (std::exchange(hasPaper_, isWaiting) == LONG{isWaiting}) return;
        }
        Tell(isWaiting ? scan_event::PaperIn : scan_event::PaperOut);
    }

    LONG ScanPage(Scanner& scanner, const std::stop_token& stop) {
        Settings settings;
        {
            const std::lock_guard guard(lock_);
            settings = settings_;
        }
        bool isOver = false;
        const auto isWanted = [&] {
            const std::lock_guard guard(lock_);
            isOver |= std::exchange(isEndAsked_, false) || stop.stop_requested();
            return !isOver;
        };
        const Meanwhile patience(scanner.isAwaited, std::function<bool()>(isWanted));
        try {
            PaperData paper;
            scanner.Feed(scsi::Position::Load);
            scanner.AskForPaper(paper);
            auto picture = TakePicture(scanner, paper, settings, isWanted);
            scanner.Feed(scsi::Position::Unload);
            if (!picture) return scan_event::PageEnded;
            const int skew = static_cast<std::int16_t>(std::uint16_t{paper.Skew});
            if (settings.deskews && skew != 0) Straighten(*picture, skew / 100.0);
            if (WriteBitmap(std::move(*picture), settings)) return scan_event::PageWritten;
            WriteWholeFile(settings.imageFile.Text(), "");
            return scan_event::PageFailed;
        } catch (const std::bad_alloc&) {
            WriteWholeFile(settings.imageFile.Text(), pageWithoutMemory);
            return scan_event::PageFailed;
        } catch (const std::exception&) {
            return isOver ? scan_event::PageEnded : scan_event::PageFailed;
        }
    }

    std::mutex lock_;  // everything below but the thread
    std::condition_variable_any changed_;
    Settings settings_;
    bool isScanAsked_ = false, isEndAsked_ = false;
    LONG hasPaper_ = 0, lastEvent_ = 0;
    std::jthread thread_;  // from Open to Close
};

}  // namespace

const MemberTable IScanObject::members = {
    Property(1, "HasPaper", &IScanObject::get_HasPaper),
    Method(2, "Close", &IScanObject::Close),
    Method(3, "Abort", &IScanObject::Abort),
    Property(4, "Resolution", &IScanObject::get_Resolution, &IScanObject::put_Resolution),
    Property(5, "Brightness", &IScanObject::get_Brightness, &IScanObject::put_Brightness),
    Property(6, "Contrast", &IScanObject::get_Contrast, &IScanObject::put_Contrast),
    Property(7, "Mode", &IScanObject::get_Mode, &IScanObject::put_Mode),
    Property(8, "IsOpen", &IScanObject::get_IsOpen),
    Property(9, "LastEvent", &IScanObject::get_LastEvent),
    Property(10, "DetectsSize", &IScanObject::get_DetectsSize, &IScanObject::put_DetectsSize),
    Property(11, "Deskews", &IScanObject::get_Deskews, &IScanObject::put_Deskews),
    Property(12, "StatusText", &IScanObject::get_StatusText, &IScanObject::put_StatusText),
    Property(13, "ImageFile", &IScanObject::get_ImageFile, &IScanObject::put_ImageFile),
    Method(14, "Open", &IScanObject::Open),
    Method(15, "Scan", &IScanObject::Scan),
};

const ComServer comServer{
    .classes = {{.id = scanObjectClass,
                 .description = "Lumbrisk scan object",
                 .progId = "Lumbrisk.ScanObject",
                 .threadingModel = "Both",
                 .create = CreateInstance<ScanObject>}},
};
