// Pages of the connection "None", for trying the driver out without a scanner: a test pattern, or a page that somebody has
// recorded. Each step is taken as with a scanner, and the trace shows what that would be told.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/window/input.h"
#include "platform/window/screen.h"

std::unique_ptr<DevHooks> RuvudazDriverC::MakeSimulatedPages() {
    class Pages final : public HooksAround {
      public:
        explicit Pages(RuvudazDriverC& driver) : HooksAround(driver), driver_(driver) {}

      private:
        void DevStartWindow() override {
            HooksAround::DevStartWindow();
            if (!driver_.Scan().IsSheetStart()) return;
            if (GetAsyncKeyState(VK_SHIFT) < 0 || IsFeederEmpty()) throw error::NoPage;
            if (GetAsyncKeyState(VK_CONTROL) < 0) throw error::PaperJam;
        }

        // It never is while somebody could hold Shift.
        bool IsFeederEmpty() {
            constexpr int fullFeeder = 3;
            if (HasScreen() || driver_.IsFlatbed() || sheets_++ < fullFeeder) return false;
            sheets_ = 0;
            return true;
        }

        void DevReadFirst(SDKMsgPtr& data) override {
            if (driver_.IsJpeg()) throw error::NotSimulated;
            const bool isHostMode = driver_.host_.processes;
            if (isHostMode) {
                driver_.PutTag(tag::SamplesPerPixel, 1);
                driver_.PutTag(tag::BitsPerSample, 8);
            }
            const auto number = [&](int id) { return static_cast<std::size_t>(driver_.GetTagLong(id)); };
            const std::size_t bits = isHostMode ? 8 : number(tag::BitsPerSample);
            const std::size_t samples = isHostMode ? 1 : number(tag::SamplesPerPixel);
            left_ = (number(tag::ImageWidth) * samples * bits + 7) / 8 * number(tag::ImageLength);
            piece_ = 0;
            recording_.reset();
            if (GetPrivateProfileInt("Simulate", "RAMScan", 0, settingsFile))
                recording_ = OpenStream(FillIn("c:\\KorvathRaw%d%d.dat", {bits, samples}), "rb");
            if (recording_) {
                driver_.PutTag(tag::ImageWidth, 2432);
                driver_.PutTag(tag::ImageLength, 2451);
            }
            DevReadNext(data);
        }

        void DevReadNext(SDKMsgPtr& data) override {
            auto piece = std::make_unique<SDKMsgDataC>(driver_.tables_.simulatedRead);
            const std::span<std::uint8_t> bytes = piece->Data();
            const std::size_t size =
                recording_ ? std::fread(bytes.data(), 1, bytes.size(), recording_.get()) : Draw(bytes);
            const bool isLast = recording_ ? size < bytes.size() : left_ == 0;
            piece->Shorten(size);
            driver_.Deliver(std::move(piece), data);
            if (!isLast) return;
            if (!recording_) driver_.CountFourBitGrey(static_cast<int>(driver_.GetTagLong(tag::ImageWidth)));
            throw error::EndOfData;
        }

        // Each piece in another tone. Answers how much of it belongs to the page.
        std::size_t Draw(std::span<std::uint8_t> bytes) {
            const int number = piece_++;
            if (driver_.IsImageType(BitonalImage) && !driver_.host_.processes) {
                std::ranges::fill(bytes, number % 2 ? 0xFF : 0x00);
            } else if (!driver_.IsImageType(ColourImage)) {
                constexpr std::uint8_t greys[] = {0, 17, 51, 85, 119, 255, 119, 85, 51, 17};
                std::ranges::fill(bytes, greys[number % std::size(greys)]);
            } else {
                const bool isBlackFull = driver_.GetCapabilities().photometric[ColourImage] == 0;
                for (std::size_t i = 0; i < bytes.size(); ++i) {
                    const bool isOn = static_cast<int>(i % 3) == number % 3;
                    bytes[i] = isOn != isBlackFull ? 0xFF : 0x00;
                }
            }
            const std::size_t size = std::min(left_, bytes.size());
            left_ -= size;
            return size;
        }

        RuvudazDriverC& driver_;
        int sheets_ = 0;        // that were fed since it was full
        std::size_t left_ = 0;  // bytes of the page
        int piece_ = 0;
        Stream recording_;  // takes the place of the pattern
    };
    return std::make_unique<Pages>(*this);
}
