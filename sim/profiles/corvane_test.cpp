/*
 * Drives a simulated scanner through raw commands, as a driver would, and compares its pages with
 * a photograph of the same original. The fixture builds the commands and turns the sense data into
 * one number, so tests can expect 0 or an exact refusal. A page needs a window, a lit lamp, a scan
 * and a read, in that order. One test goes through the whole calibration, and the other leaves out
 * steps.
 */
#include "sim/profiles/corvane.h"

#include <gmock/gmock.h>

#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace sim {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using Bytes = std::vector<std::uint8_t>;

constexpr int width = 400, lines = 300, resolution = 200;  // of a grey picture

class Corvane : public testing::Test {
  protected:
    // The sense key and code, or 0.
    int Run(const Bytes& command, ScsiTransfer transfer, Bytes& data) {
        const ScsiResult result = scanner->Execute({.bytes = command, .transfer = transfer, .data = data});
        // Byte 2 holds the key and byte 12 the code: key 5 with code 0x2C gives 0x52C.
        return result.sense[2] << 8 | result.sense[12];
    }
    int Send(int type, int qualifier, Bytes data) {
        return Run(Transfer(0x2A, type, qualifier, data.size()), ScsiTransfer::ToScanner, data);
    }
    Bytes Read(int type, std::size_t length) {
        Bytes data(length);
        // The result is dropped, so a refused read shows only in the data and in the scanner's
        // complaints.
        Run(Transfer(0x28, type, 0x0A0D, length), ScsiTransfer::FromScanner, data);
        return data;
    }
    static Bytes Transfer(int operation, int type, int qualifier, std::size_t length) {
        Reply command(10);
        command.Byte(0, operation).Byte(2, type).Word(4, qualifier).ThreeBytes(6, static_cast<int>(length));
        return {command.Bytes().begin(), command.Bytes().end()};
    }

    int SetWindow(bool fromFeeder) {
        Reply window(70);
        // 62 bytes of descriptor after a header of 8 make the 70 announced in the command.
        window.Word(6, 62).Word(10, resolution).Word(12, resolution);
        // 400 dots at 200 dpi are 2400 units, the width the reference photograph is given.
        window.Dword(22, width * unitsPerInch / resolution).Dword(26, lines * unitsPerInch / resolution);
        window.Byte(33, 2)
            .Byte(34, 8)
            .Byte(50, fromFeeder ? 0xF0 : 0x70)
            .Byte(51, 255)
            .Word(53, width)
            .Word(55, lines);
        Bytes data(window.Bytes().begin(), window.Bytes().end());
        return Run({0x24, 0, 0, 0, 0, 0, 0, 0, 70, 0}, ScsiTransfer::ToScanner, data);
    }
    int Scan() {
        Bytes windows{0};
        return Run({0x1B, 0, 0, 0, 1, 0}, ScsiTransfer::ToScanner, windows);
    }

    const std::shared_ptr<Scanner> scanner =
        AddScanner(testing::UnitTest::GetInstance()->current_test_info()->name(),
                   {{"Profile", "nightjar"}, {"Glass", "form"}});
};

TEST_F(Corvane, IsEvenOnceItsFactorsAreSentAndUnevenAfterPowerOn) {
    const Bytes seen = Photograph("form", SheetSide::Front,
                                  {.xResolution = resolution,
                                   .yResolution = resolution,
                                   .width = 2400,
                                   .length = 1800,
                                   .kind = ImageKind::Grey})
                           .data;
    // Sends window and lamp each time, so that it also works after a power cycle.
    const auto scan = [&] {
        EXPECT_EQ(SetWindow(false), 0);
        EXPECT_EQ(Send(0xA0, 0, {1}), 0);
        EXPECT_EQ(Scan(), 0);
        return Read(0, width * lines);
    };
    EXPECT_NE(scan(), seen);

    const Bytes white = Read(0x61, width * 2 * 9);
    Bytes factors;
    for (int column = 0; column < width; ++column) {
        int brightest = 0;  // some lines are dusty
        // Steps from line to line, 800 bytes at a time, within one column.
        for (std::size_t at = static_cast<std::size_t>(column) * 2; at < white.size(); at += width * 2)
            brightest = std::max(brightest, white[at] | white[at + 1] << 8);
        // Lifts the column to 0xFFFF, with 16384 as a factor of one: a brightest value of 43690
        // gives 24576, or 1.5. The product still fits an int of 32 bits.
        const int factor = 0xFFFF * 16384 / brightest;
        factors.push_back(static_cast<std::uint8_t>(factor));
        factors.push_back(static_cast<std::uint8_t>(factor >> 8));
    }
    EXPECT_EQ(Send(0x82, 0x11, factors), 0);
    EXPECT_TRUE(scan() == seen);

    scanner->PowerCycle();
    // The result is left unchecked, since the scan below sends the lamp again. The factors aren't
    // sent again, hence the uneven page.
    Send(0xA0, 0, {1});  // hears of it
    EXPECT_FALSE(scan() == seen);
    EXPECT_THAT(scanner->Complaints(), IsEmpty());
}

TEST_F(Corvane, RefusesToScanInTheDarkOrWithoutAWindow) {
    constexpr int wrongOrder = 5 << 8 | 0x2C;
    EXPECT_EQ(Scan(), wrongOrder);
    // No sheet was put into the feeder, which doesn't matter: the lamp is checked before one is
    // fed.
    EXPECT_EQ(SetWindow(true), 0);
    EXPECT_EQ(Scan(), wrongOrder);
    EXPECT_THAT(scanner->Complaints(),
                ElementsAre(HasSubstr("no window"), HasSubstr("the lamp isn't ready")));
}

}  // namespace

}  // namespace sim
