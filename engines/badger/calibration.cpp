// A white sheet tells how much light each dot of the sensor sees. Gains, the time of exposure and a factor for each dot
// make it even; the scanner keeps them, and so does a file.
#include <algorithm>
#include <cmath>

#include "engines/badger/korvel.h"
#include "platform/system/files.h"
#include "platform/window/dialog.h"

using namespace korvel;
using namespace korvel::calibration;

class Korvel::Calibration {
  public:
    Calibration(Korvel& scanner, int speed) : scanner_(scanner), speed_(speed) {
        Load();
        scanner.setup_.SetModes(configuration::BothSides | configuration::Grey |
                                (speed ? configuration::Fast : 0));
        scanner.setup_.SetResolution(configuration::High);
    }

    void Run(int side, int steps);
    void EjectSheet() {
        if (!std::exchange(hasSheet_, false)) return;
        scanner_.device.Send(Eject, {}, EjectFailed);
        scanner_.device.WaitUntilReady();
    }
    void Load();
    void SendAll();

  private:
    using Area = std::span<std::uint8_t>;
    Area AreaOf(int side) {
        return std::span(data_).subspan(static_cast<std::size_t>(side) * areaBytes, areaBytes);
    }
    Area Entry(int side) const;
    void ResetArea(int side);
    void Save();
    void SendSensor(int side);

    void FindGain(int side);
    void FindExposure(int side);
    void EvenOut(int side);
    void UseFactors(int side);

    struct Light {
        std::array<std::vector<std::uint32_t>, 2> sums{std::vector<std::uint32_t>(lineDots),
                                                       std::vector<std::uint32_t>(lineDots)};
        std::uint32_t lines = 0;
    };
    Light Measure();
    void AskForSheet();

    Korvel& scanner_;
    const int speed_;
    std::array<std::uint8_t, calibrationBytes> data_{};
    bool hasSheet_ = false;
    std::optional<Deadline> pause_;  // between two looks at the sheet
};

// ---- The file

void Korvel::Calibration::ResetArea(int side) {
    constexpr std::uint8_t usualGain = 128;
    const Area area = AreaOf(side);
    std::ranges::fill(area, std::uint8_t{0});
    for (const std::size_t entry : {std::size_t{0}, entryBytes}) {
        area[entry] = 32;
        area[entry + 1] = 73;
        std::fill_n(area.begin() + static_cast<std::ptrdiff_t>(entry + exposure), exposureBytes,
                    std::uint8_t{204});
    }
    std::fill_n(area.begin() + gains, 4, usualGain);
}

void Korvel::Calibration::Load() {
    const char* const file = scanner_.calibrationFile_.c_str();
    const auto content = ReadWholeFile(file);
    if (content && content->size() == data_.size()) {
        std::ranges::copy(*content, data_.begin());
        return;
    }
    if (content && !content->empty()) throw Failure{FileProblem};  // that's something else
    const auto tell = [&](const std::string& text) {
        MessageBox(0, text.c_str(), "System message", MB_OK | MB_ICONINFORMATION);
    };
    tell("File " + scanner_.calibrationFile_ + " doesn't exist. Creation in progress");
    for (const int side : {0, 1}) ResetArea(side);
    try {
        Save();
    } catch (const Failure&) {
        tell("Error creating file " + scanner_.calibrationFile_);
        throw;
    }
}

void Korvel::Calibration::Save() {
    constexpr std::size_t sum = calibrationBytes - 2;
    SetWord(data_, sum, Sum(Bytes(data_).first(sum)));
    const std::string_view content(reinterpret_cast<const char*>(data_.data()), data_.size());
    if (!WriteWholeFile(scanner_.calibrationFile_, content)) throw Failure{FileProblem};
}

// ---- To the scanner

void Korvel::Calibration::SendAll() {
    constexpr std::size_t sum = calibrationBytes - 2;
    constexpr DWORD pause = 2000;
    SetWord(data_, sum, Sum(Bytes(data_).first(sum)));
    if (!(scanner_.device.ReadStatus().states & TakesCalibration)) throw Failure{CalibrationFailed};
    scanner_.device.Send(SetCalibration, data_, CalibrationFailed);
    Sleep(pause);
    scanner_.device.WaitUntilReady();
    if (scanner_.device.ReadStatus().errors & CommandFailed) throw Failure{CalibrationRefused};
}

void Korvel::Calibration::SendSensor(int side) {
    scanner_.device.Send(SetSensor, AreaOf(side).first(sensorBytes), SensorFailed);
    if (scanner_.device.ReadStatus().errors & CommandFailed) throw Failure{SensorRefused};
}

// ---- The white sheet

void Korvel::Calibration::AskForSheet() {
    constexpr int mostQuestions = 120;  // where nobody can answer them
    constexpr DWORD pause = 500;
    if (hasSheet_) return;
    MessageBox(0, "Insert a white document", "badger", MB_OK | MB_ICONINFORMATION);
    for (int questions = 0; !(scanner_.device.ReadStatus().states & HasDocument); ++questions) {
        if (questions == mostQuestions || MessageBox(0, "Insert document or cancel calibration", "badger",
                                                     MB_OKCANCEL | MB_ICONQUESTION) == IDCANCEL)
            throw Failure{Cancelled};
        Sleep(pause);
    }
    scanner_.device.Send(DrawIn, {}, DrawInFailed);
    hasSheet_ = true;
    scanner_.device.WaitUntilReady();
}

Korvel::Calibration::Light Korvel::Calibration::Measure() {
    constexpr DWORD pause = 1000;
    AskForSheet();
    scanner_.SendSetup();
    while (pause_ && !pause_->Passed()) Sleep(10);
    pause_.emplace(pause);
    scanner_.device.Send(korvel::Measure, {}, FeedFailed);
    Light light;
    scanner_.ReadLines(2 * lineDots, [&](Bytes lines) {
        for (; !lines.empty(); lines = lines.subspan(2 * lineDots), ++light.lines)
            for (std::size_t dot = firstDot; dot < lineDots; ++dot)
                for (std::size_t side = 0; side < 2; ++side) light.sums[side][dot] += lines[2 * dot + side];
    });
    if (light.lines == 0) throw Failure{LinesFailed};
    return light;
}

namespace {
std::span<const std::uint32_t> UnderPaper(const std::vector<std::uint32_t>& sums) {
    return std::span(sums).subspan(firstDot, endDot - firstDot);
}
}  // namespace

// ---- The steps

// Until three tenths of the dots are brighter than a medium grey.
void Korvel::Calibration::FindGain(int side) {
    constexpr std::uint32_t medium = 110;
    constexpr std::ptrdiff_t wanted = (lineDots * 3 - 72) / 10;
    constexpr int mostRounds = 40;
    ResetArea(side);
    const Area own = AreaOf(side).subspan(gains + 2 * static_cast<std::size_t>(side), 2);
    int step = 40, way = 0;
    for (int round = 0; round < mostRounds; ++round) {
        SendSensor(side);
        const Light light = Measure();
        const auto bright =
            std::ranges::count_if(UnderPaper(light.sums[static_cast<std::size_t>(side)]),
                                  [&](std::uint32_t sum) { return sum > medium * light.lines; });
        if (bright == wanted) return;
        const int next = bright > wanted ? -1 : 1;
        if (next == -way) {
            if (step == 1) return;
            step = (step + 1) / 2;
        }
        way = next;
        for (std::uint8_t& gain : own)
            gain = static_cast<std::uint8_t>(std::clamp(gain + way * step, 0, 255));
    }
    throw Failure{NoGainFound};
}

// Factors need a range. A dot at the edge sees little more than half of the light.
void Korvel::Calibration::UseFactors(int side) {
    constexpr std::uint8_t fourfold = 2;
    std::uint8_t& entry = AreaOf(side)[static_cast<std::size_t>(speed_) * entryBytes];
    if (Range(entry) == 1) entry = static_cast<std::uint8_t>((entry & ~7) | fourfold);
}

void Korvel::Calibration::FindExposure(int side) {
    constexpr std::uint8_t usualFactor = 96;
    constexpr std::uint32_t darkest = 240, brightest = 250, dots = endDot - firstDot;
    const Area area = AreaOf(side),
               entry = area.subspan(static_cast<std::size_t>(speed_) * entryBytes, entryBytes);
    for (const std::size_t start : {std::size_t{0}, entryBytes})
        std::fill_n(area.begin() + static_cast<std::ptrdiff_t>(start) + 2, 9, std::uint8_t{0});
    area[entryBytes - 1] = 0;
    std::ranges::fill(area.subspan(Factors(speed_), lineDots), usualFactor);
    UseFactors(side);
    SendAll();
    for (int low = 0, high = 255; low <= high;) {
        const int middle = (low + high) / 2;
        std::ranges::fill(entry.subspan(exposure, exposureBytes), static_cast<std::uint8_t>(middle));
        SendSensor(side);
        const Light light = Measure();
        const auto seen = UnderPaper(light.sums[static_cast<std::size_t>(side)]);
        const std::uint64_t level =
            std::accumulate(seen.begin(), seen.end(), std::uint64_t{0}) / (std::uint64_t{dots} * light.lines);
        if (level >= darkest && level <= brightest) return;
        if (level < darkest)
            low = middle + 1;
        else
            high = middle - 1;
    }
    throw Failure{NoExposureFound};
}

void Korvel::Calibration::EvenOut(int side) {
    constexpr std::uint8_t start = 128;
    constexpr double darkest = 240, brightest = 250, white = (darkest + brightest) / 2;
    constexpr int mostRounds = 15;
    UseFactors(side);
    const Area factors = AreaOf(side).subspan(Factors(speed_), lineDots);
    const int range = Range(AreaOf(side)[static_cast<std::size_t>(speed_) * entryBytes]);
    std::ranges::fill(factors, start);
    bool isMoving = true;
    for (int round = 0; isMoving && round < mostRounds; ++round) {
        isMoving = false;
        SendAll();
        const Light light = Measure();
        for (std::size_t dot = firstDot; dot < endDot; ++dot) {
            const double level =
                std::max(1.0, light.sums[static_cast<std::size_t>(side)][dot] * 1.0) / light.lines;
            if (level >= darkest && level <= brightest) continue;
            const double now = (range - 1) * factors[dot] / 255.0 + 1;
            const double wanted = std::round((now * white / level - 1) * 255 / (range - 1));
            factors[dot] = static_cast<std::uint8_t>(std::clamp(wanted, 0.0, 255.0));
            isMoving = isMoving || (wanted >= 0 && wanted <= 255);
        }
    }
    // Images may show more than the sheet has covered. That gets as much light as its edges.
    std::fill(factors.begin(), factors.begin() + firstDot, factors[firstDot]);
    std::fill(factors.begin() + endDot, factors.end(), factors[endDot - 1]);
}

void Korvel::Calibration::Run(int side, int steps) {
    scanner_.device.ReadStatus();
    const Area area = AreaOf(side),
               entry = area.subspan(static_cast<std::size_t>(speed_) * entryBytes, entryBytes);
    if (steps & Reset) {
        constexpr std::uint8_t usual[] = {200, 220};
        std::fill_n(area.begin() + 2 * side, 2, usual[side]);
    } else if (steps & korvel::FindGain) {
        FindGain(side);
    }
    if (steps & ClearExposure) std::ranges::fill(entry.subspan(exposure, exposureBytes), std::uint8_t{0});
    if (steps & korvel::FindExposure) FindExposure(side);
    if (steps & ClearDarkLevels)
        std::ranges::fill(area.subspan(DarkLevels(speed_), lineDots), std::uint8_t{0});
    if (steps & korvel::EvenOut) EvenOut(side);
    Save();
}

// What has failed leaves the scanner as it was before. The first problem is told.
void Korvel::Calibrate(int speed, int steps) {
    if (!(steps & (CalibrateFront | CalibrateBack))) throw Failure{NoSuchSide};
    if (speed != 0 && speed != 1) throw Failure{CalledWrongly};
    Open();
    const struct Closer {
        Korvel& scanner;
        ~Closer() { scanner.Close(); }
    } closer{*this};
    int problem = 0;
    const auto attempt = [&](auto work) {
        try {
            work();
        } catch (const Failure& failure) {
            if (problem == 0) problem = failure.number;
        }
    };
    attempt([&] {
        Calibration calibration(*this, speed);
        attempt([&] {
            for (const int side : {0, 1})
                if (steps & 1 << side) calibration.Run(side, steps);
        });
        attempt([&] { calibration.EjectSheet(); });
        setup_ = Acquisition::ReadProfile(profile_.c_str());
        attempt([&] { SendSetup(); });
        calibration.Load();
        try {
            calibration.SendAll();
        } catch (const Failure&) {  // else all later pages would show it
            calibration.SendAll();
        }
    });
    if (problem != 0) throw Failure{problem};
}
