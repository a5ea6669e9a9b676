// The dialogs as their user works with them, without a scanner.
#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/settings/capabilities.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"

namespace {

using testing::Contains;
using testing::Field;
using testing::HasSubstr;
using testing::SizeIs;
using testing::StartsWith;

// Of SETDIALOG.
constexpr int sides = 1010, turn = 1013, frontColour = 1020, frontBitonal = 1021, frontOrder = 1022,
              camera = 1030, grey = 1031, resolution = 1032, cropping = 1034, copy = 1035,
              binarization = 1036, threshold = 1039, more = 1050, scannerControl = 1051, imprinter = 1052,
              defaults = 1055, area = 1056;

// Google Test builds this fixture anew for each test, so each one starts with a freshly opened
// driver. The entries in setscan.ini outlive it, though: a test that writes others has to think of
// those that run after it.
class OstrelDialogs : public testing::Test, protected DialogUser {
  protected:
    OstrelDialogs() {
        // The ini entries have to be there before the host is made, because the driver identifies
        // its scanner while it opens. With "None" as the connection it tells what a scanner of
        // this model would say.
        WritePrivateProfileString("dunlin", "Model", "Ostrel s195", "setscan.ini");
        WritePrivateProfileString("dunlin", "Connection", "None", "setscan.ini");
        WritePrivateProfileString("Simulate", "dunlin.Imprinter", "1", "setscan.ini");
        host.emplace("dunlin");
    }

    void Open(std::function<void(HWND)> act) {
        // The handler is handed over first, because the dialog is worked and closed while Send is
        // still running. What a test reads after Open is therefore what the closed dialog left
        // behind.
        user.onDialog(std::move(act));
        host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    }

    // Reads a setting of one picture: 1 and 2 are in front, -1 and -2 on the back. Window goes
    // back to 0 afterwards, so that a query doesn't change which picture the next dialog or query
    // starts from.
    LONG Get(int tag, int window = 0) {
        host->Set(tag::Window, window);
        LONG value = -1;
        host->driver.Send(message::GetLong, tag, &value);
        host->Set(tag::Window, 0);
        return value;
    }
    Rational GetResolution(int window) {
        host->Set(tag::Window, window);
        Rational value;
        host->driver.Send(message::GetRational, tag::XResolution, &value);
        host->Set(tag::Window, 0);
        return value;
    }

    std::string Settings() {
        constexpr char file[] = "C:\\settings.ini";
        // Without the old file, what is read can only come from this call, and keys of an earlier
        // one can't linger in a comparison.
        DeleteFile(file);
        host->driver.Send(message::WriteSettings, 0, file);
        return ReadWholeFile(file).value_or("");
    }

    // Optional, so that a test can close the driver and open it, or another one, once setscan.ini
    // says something else.
    std::optional<DriverHost> host;
};

TEST_F(OstrelDialogs, CamerasBecomePicturesInTheChosenOrder) {
    // Checked after three dialogs that must all leave the same state: the one that sets it, one
    // confirmed untouched, and one whose defaults are cancelled.
    const auto expectBothKinds = [&] {
        EXPECT_EQ(Get(tag::ScanType), scan_type::Duplex);
        EXPECT_EQ(Get(tag::WindowCountFront), 2);
        EXPECT_EQ(Get(tag::WindowCountBack), 1);
        EXPECT_EQ(Get(tag::BitsPerSample, 1), 1);
        EXPECT_EQ(Get(tag::BitsPerSample, 2), 8);
        EXPECT_EQ(Get(tag::SamplesPerPixel, 2), 3);
        EXPECT_EQ(GetResolution(1), (Rational{200, 1}));
        EXPECT_EQ(GetResolution(2), (Rational{240, 1}));
    };
    Open([](HWND dialog) {
        Choose(dialog, sides, "Duplex");
        Click(dialog, frontBitonal);
        // Binary First makes the bitonal picture window 1 and the colour one window 2. The 240 dpi
        // are chosen for the colour camera, so they must arrive at window 2 while window 1 stays
        // at 200.
        Choose(dialog, frontOrder, "Binary First");
        Choose(dialog, camera, "Front - color");
        Choose(dialog, resolution, "240");
        Click(dialog, IDOK);
    });
    expectBothKinds();
    // The dialog turns windows into cameras and back again. Confirming it without a change must
    // lose nothing on the way.
    Open([](HWND dialog) { Click(dialog, IDOK); });
    expectBothKinds();
    Open([](HWND dialog) {
        Click(dialog, defaults);
        Click(dialog, IDCANCEL);
    });
    expectBothKinds();
    Open([](HWND dialog) {
        Click(dialog, defaults);
        Click(dialog, IDOK);
    });
    // The defaults have the colour camera alone in front: one picture, with 8 bits a sample
    // instead of the 1 bit that window 1 had before.
    EXPECT_EQ(Get(tag::WindowCountFront), 1);
    EXPECT_EQ(Get(tag::BitsPerSample, 1), 8);

    // Here the application arranges the pictures itself, without the dialog's cameras. One sample
    // of 8 bits is grey, and OK in an untouched dialog must not make three samples of it.
    host->Set(tag::WindowCountFront, 2);
    for (const int window : {1, 2}) {  // the second one is grey then
        host->Set(tag::Window, window);
        host->SetKind(sim::ImageKind::Lineart);
    }
    EXPECT_EQ(Get(tag::SamplesPerPixel, 2), 1);
    Open([](HWND dialog) { Click(dialog, IDOK); });
    EXPECT_EQ(Get(tag::SamplesPerPixel, 2), 1);
    EXPECT_EQ(Get(tag::BitsPerSample, 2), 8);
}

TEST_F(OstrelDialogs, WhatIsSetCountsForThePictureThatIsScanned) {
    Open([](HWND dialog) {
        // Colour is the only front camera by default, so this click would leave the side without
        // one. The bitonal camera steps in, which is why window 1 has 1 bit, and the resolution
        // chosen next must go to that picture.
        Click(dialog, frontColour);
        Choose(dialog, resolution, "300");
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Get(tag::BitsPerSample, 1), 1);
    EXPECT_EQ(GetResolution(1), (Rational{300, 1}));
}

// Wishes for the sheet hold for all of its pictures, and the scan area for both of its side.
TEST_F(OstrelDialogs, PicturesOfASheetStayInStep) {
    constexpr int width = 1209;
    Open([&](HWND dialog) {
        Choose(dialog, sides, "Duplex");
        Click(dialog, frontBitonal);
        Choose(dialog, turn, "180 Degrees");
        OpenInner(dialog, area, [](HWND inner) {
            // A negative width isn't taken: the field falls back to the 3 inches typed before it.
            for (const char* typed : {"3 in", "-4 in"}) Type(inner, width, typed);
            EXPECT_EQ(Text(inner, width), "3\"");
        });
        Click(dialog, IDOK);
    });
    // The turn belongs to the sheet, so it reaches -2 as well, although no second camera was
    // switched on for the back.
    for (const int window : {1, 2, -1, -2}) EXPECT_EQ(Get(tag::ScanOrientation, window), 3) << window;
    EXPECT_EQ(Get(tag::ImageWidth, 1), Get(tag::ImageWidth, 2));
    // The area belongs to a side: both front pictures become 3 inches wide, while the back keeps
    // its greater width.
    EXPECT_LT(Get(tag::ImageWidth, 1), Get(tag::ImageWidth, -1));
}

TEST_F(OstrelDialogs, TryingAnotherChoiceAndGoingBackChangesNothing) {
    Open([](HWND dialog) {
        Choose(dialog, sides, "Duplex");
        Click(dialog, grey);
        Click(dialog, frontBitonal);
        Choose(dialog, camera, "Front - black and white");
        Choose(dialog, binarization, "Fixed Processing (FP)");
        Type(dialog, threshold, "200");
        Click(dialog, IDOK);
    });
    const std::string before = Settings();
    // Each detour returns to where it began. The threshold of 200 must survive another
    // binarization, the front cameras being switched off and on, and a while with the back alone.
    Open([](HWND dialog) {
        Choose(dialog, binarization, "iThresholding");
        Choose(dialog, binarization, "Fixed Processing (FP)");
        Click(dialog, frontBitonal);
        for (int click = 0; click < 2; ++click) Click(dialog, frontColour);
        Click(dialog, frontBitonal);
        Choose(dialog, sides, "Simplex - Back");
        Choose(dialog, sides, "Duplex");
        // The front has no cameras to show while only the back is scanned, yet the one that was
        // chosen must be chosen again afterwards.
        EXPECT_EQ(Text(dialog, camera), "Front - black and white");
        Click(dialog, IDOK);
    });
    // Compares everything the driver writes, so a side effect on a setting that no step here
    // touches is noticed too.
    EXPECT_EQ(Settings(), before);
}

TEST_F(OstrelDialogs, WhatWasTypedWaitsWhileItIsSwitchedOff) {
    constexpr int detectsLength = 1300, isAsPage = 1301, length = 1302, hasBorder = 1234, border = 1235;
    // Off and on again: the field that depends on the switch must come back with what was typed,
    // not with a default.
    const auto switchTwice = [](HWND dialog, int control) {
        for (int click = 0; click < 2; ++click) Click(dialog, control);
    };
    Open([&](HWND dialog) {
        Choose(dialog, cropping, "Fixed");
        OpenInner(dialog, scannerControl, [&](HWND inner) {
            Click(inner, detectsLength);
            Click(inner, isAsPage);
            // Fractions are understood when typed but shown as decimals: 13 1/2 in comes back as
            // 13.50 in. The border below has three places, 0.250 in.
            Type(inner, length, "13 1/2 in");
            switchTwice(inner, detectsLength);
            EXPECT_EQ(Text(inner, length), "13.50 in");
        });
        OpenInner(dialog, more, [&](HWND inner) {
            Click(inner, hasBorder);
            Type(inner, border, "0.25 in");
            switchTwice(inner, hasBorder);
            EXPECT_EQ(Text(inner, border), "0.250 in");
        });
        Click(dialog, IDOK);
    });
}

TEST_F(OstrelDialogs, FilledEdgesKeepTheirLengthWhenTheResolutionChanges) {
    constexpr int left = 1212, fillsEdges = 5808, leftDots = 5809;
    WritePrivateProfileString("fulmar", "Model", "Ostrel s10", "setscan.ini");
    WritePrivateProfileString("fulmar", "Connection", "None", "setscan.ini");
    host.reset();
    host.emplace("fulmar");
    host->Set(tag::XResolution, 200);
    host->Set(fillsEdges, 2);
    // 50 dots at 200 dpi are 0.25 inches. At 300 dpi the same length takes 75 dots, which is what
    // the setting must hold after OK.
    host->Set(leftDots, 50);
    const auto expectLeft = [&](HWND dialog, const char* length) {
        OpenInner(dialog, more, [&](HWND inner) { EXPECT_EQ(Text(inner, left), length); });
    };
    Open([&](HWND dialog) {
        Choose(dialog, resolution, "300");
        expectLeft(dialog, "0.25 in");
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Get(leftDots), 75);
    Open([&](HWND dialog) {
        // Typed at 300 dpi, half an inch is 150 dots. The change to 100 dpi must bring that down
        // to 50 and leave the length shown as it is.
        OpenInner(dialog, more, [&](HWND inner) { Type(inner, left, "0.50 in"); });
        Choose(dialog, resolution, "100");
        expectLeft(dialog, "0.50 in");
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Get(leftDots), 50);
    Open([&](HWND dialog) {
        Choose(dialog, resolution, "300");
        // Cancel has to take back the dots together with the resolution. Otherwise 150 dots would
        // stay behind at 100 dpi.
        Click(dialog, IDCANCEL);
    });
    EXPECT_EQ(Get(leftDots), 50);
    // Outside a dialog nothing is converted: 50 dots stay 50, whatever length they make at the new
    // resolution.
    host->Set(tag::XResolution, 200);  // applications count dots
    EXPECT_EQ(Get(leftDots), 50);
}

TEST_F(OstrelDialogs, ShiftClosesTheSettingsTogetherWithTheDialogInFront) {
    for (const int button : {IDOK, IDCANCEL}) {
        Open([&](HWND dialog) {
            // Shift has to be down still when the button of the inner dialog is clicked, so it is
            // held until the whole handler ends.
            const HoldKey shift(VK_SHIFT);
            user.onDialog([&](HWND inner) { Click(inner, button); });
            Click(dialog, area);
            RunWaitingMessages();
            EXPECT_FALSE(IsWindowVisible(dialog)) << button;
            // Should the settings still be open, the check above has failed already. OK closes
            // them, so that the test ends instead of waiting for a user.
            if (IsWindowVisible(dialog)) Click(dialog, IDOK);
        });
    }
}

TEST_F(OstrelDialogs, SensorsAreSwitchedByKeysToo) {
    constexpr int bySound = 1304, sensitivity = 1305, firstSensor = 1306;
    WritePrivateProfileString("Simulate", "dunlin.UDDSSensor", "1", "setscan.ini");
    // The sensor entry was written after the fixture had opened the driver, which has to be opened
    // again to find it.
    host.reset();
    host.emplace("dunlin");
    std::string before, after;
    Open([&](HWND dialog) {
        OpenInner(dialog, scannerControl, [&](HWND inner) {
            // The sensitivity can only take the focus while detection by sound is on. Clicking
            // without looking could switch it off.
            if (!IsWindowEnabled(Inner(inner, sensitivity))) Click(inner, bySound);
            SetFocus(GetDlgItem(inner, sensitivity));
            PressKey(GetFocus(), VK_TAB);
            EXPECT_EQ(GetFocus(), Inner(inner, firstSensor));
            // Both texts are taken while the dialog is open, since a sensor's switch acts at once.
            // In bits, 7 is 111 and 3 is 011: the space bar has cleared the first sensor's bit,
            // worth 4.
            before = Settings();
            PressKey(GetFocus(), VK_SPACE);
            after = Settings();
            SaveWindowPicture(inner, testing::TempDir() + "sensors.png");
        });
        Click(dialog, IDOK);
    });
    EXPECT_THAT(before, HasSubstr("UltrasonicSensor=7"));
    EXPECT_THAT(after, HasSubstr("UltrasonicSensor=3"));
}

// It is tried out without a scanner, too.
TEST_F(OstrelDialogs, KeysSayWhatGoesWrongWithDrawnSheets) {
    constexpr int detectsLength = 5319, doubleFeed = -4765;
    host->Set(detectsLength, 1);
    for (const auto& [key, end] :
         {std::pair{VK_SHIFT, error::PaperJam}, {VK_CONTROL, error::NoPage}, {VK_END, doubleFeed}}) {
        // Held for one pass only, so the key is up before the next one is tried and before the
        // scans without a key.
        const HoldKey held(key);
        EXPECT_THAT(host->ScanAll(), SizeIs(0));
        EXPECT_EQ(host->end, end) << host->ErrorText(host->end);
    }
    EXPECT_THAT(host->ScanAll(), SizeIs(0));  // these were the sheets of the feeder
    EXPECT_THAT(host->ScanAll(), SizeIs(3));
}

TEST_F(OstrelDialogs, OnlyTheModelThatIsSimulatedStarts) {
    WritePrivateProfileString("Scanner", "Driver", "gryphel", "setscan.ini");
    for (const auto& [model, starts] : {std::pair{"195", true}, {"943", false}}) {
        WritePrivateProfileString("gryphel", "GryphelModel", model, "setscan.ini");
        EXPECT_EQ(DriverHost("dunlin").result == 0, starts) << model;
    }
    // A null value deletes the key. Left in the file, it would keep the tests after this one from
    // opening their driver.
    WritePrivateProfileString("Scanner", "Driver", nullptr, "setscan.ini");
}

TEST_F(OstrelDialogs, ThePictureOfTheApplicationStaysChosen) {
    constexpr LPARAM keepsChanges = 0x20;
    user.onDialog([](HWND dialog) { Click(dialog, IDCANCEL); });
    host->driver.Send(message::ShowSetupDialog, 0, keepsChanges);
    // A dialog moves Window from picture to picture as it shows them. After Cancel the application
    // must find its own choice again, here 0.
    EXPECT_EQ(host->Get(tag::Window), 0);
}

TEST_F(OstrelDialogs, ColourIsInColourAgainAfterADialogForBlackAndWhite) {
    constexpr LPARAM bitonalOnly = 1;
    user.onDialog([](HWND dialog) { Click(dialog, IDOK); });
    host->driver.Send(message::ShowSetupDialog, 0, bitonalOnly);
    Open([](HWND dialog) {
        // The black and white dialog has left the bitonal camera alone in front. The first click
        // adds colour and the second takes bitonal away, so window 1 must be the colour picture,
        // with three samples.
        Click(dialog, frontColour);
        Click(dialog, frontBitonal);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Get(tag::SamplesPerPixel, 1), 3);
}

TEST_F(OstrelDialogs, OneSideCanBeMadeLikeTheOther) {
    constexpr int detectsPageSize = 1403;
    // The answer is laid ready before the dialog opens, because the click on the copy button asks
    // at once.
    user.answer("front color camera settings to the back color camera", IDYES);
    Open([](HWND dialog) {
        Choose(dialog, sides, "Duplex");
        Choose(dialog, camera, "Front - color");
        Choose(dialog, cropping, "Automatic");
        Click(dialog, copy);
        Click(dialog, IDOK);
    });
    // Automatic cropping was chosen for the front only. That window -1 has it too shows that the
    // copy arrived.
    EXPECT_EQ(Get(detectsPageSize, 1), 1);
    EXPECT_EQ(Get(detectsPageSize, -1), 1);
}

TEST_F(OstrelDialogs, QuestionsAreAskedInTheUsersLanguage) {
    // The language isn't part of the host, so it is remembered here and put back for the tests
    // that follow.
    const LANGID before = LW1_GetLanguageId();
    LW1_SetLanguageId(0x407);  // German
    // Only with both sides scanned is there a back camera to pass settings on to.
    host->Set(tag::ScanType, scan_type::Duplex);
    user.answer(
        "Soll die vordere Farbkamera ihre Einstellungen an die hintere Farbkamera weitergeben?\n\nWas", IDNO);
    Open([](HWND dialog) {
        Click(dialog, copy);
        Click(dialog, IDCANCEL);
    });
    LW1_SetLanguageId(before);
    EXPECT_THAT(user.messages(), SizeIs(1));
}

TEST_F(OstrelDialogs, WhatCantBePrintedKeepsTheImprintersDialogOpen) {
    constexpr int enabled = 1500, text = 1501, endorser = 1411;
    Open([&](HWND dialog) {
        user.onDialog([](HWND inner) {
            Click(inner, enabled);
            EXPECT_EQ(Text(inner, text), "#");
            // One text is empty, the other has 41 characters, one more than fits. OK must refuse
            // both, each with its own message, and leave the dialog open for another try.
            for (const char* unprintable : {"", "12345678901234567890123456789012345678901"}) {
                Type(inner, text, unprintable);
                Click(inner, IDOK);
                EXPECT_TRUE(IsWindowVisible(inner));
            }
            Type(inner, text, "Paid %05S");
            Click(inner, IDOK);
        });
        Click(dialog, imprinter);
        Click(dialog, IDOK);
    });
    EXPECT_THAT(user.messages(), Contains(Field(&ShownMessage::text, HasSubstr("is invalid"))));
    EXPECT_THAT(user.messages(), Contains(Field(&ShownMessage::text, HasSubstr("maximum length of 40"))));
    char kept[100] = "";
    host->driver.Send(message::GetText, TagParameter(endorser, sizeof kept), kept);
    EXPECT_STREQ(kept, "Paid %05S");
}

TEST_F(OstrelDialogs, DefaultsAreThoseOfANewDriver) {
    // An untouched dialog is confirmed first, so that both texts are written after an OK and
    // differ only by the click on the defaults.
    Open([](HWND dialog) { Click(dialog, IDOK); });
    const std::string before = Settings();
    Open([](HWND dialog) {
        Click(dialog, defaults);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Settings(), before);
}

TEST_F(OstrelDialogs, TheImprintersPreviewShowsWhatWillBePrinted) {
    constexpr int enabled = 1500, text = 1501, begin = 1502, preview = 1512;
    // The rows build on each other: -5 and abc aren't taken as numbers, so the 12345 of the first
    // row stays. 1,5 is read up to the comma. A width is a minimum, so %04S prints 12345 in full,
    // and a plain %S pads 98 to 00098 unless a width came before it, as in %03S %S.
    constexpr struct {
        const char *begins, *text, *printed;
    } cases[] = {
        {"12345", "No %04S", "No 12345\nNo 12346"},
        {"-5", "No %S", "No 12345"},
        {"abc", "No %S", "No 12345"},
        {"1,5", "No %05S", "No 00001"},
        {"98", "%S %S", "00098 00098"},
        {"98", "%03S %S", "098 098\n099 099\n100 100"},
        {"98", "%12S", "Invalid String"},
        {"98", "%-S", "Invalid String"},
        {"98", "%*Y", "Invalid String"},
        {"98", "1 # 2 # 3", "Invalid String"},
    };
    Open([&](HWND dialog) {
        OpenInner(dialog, imprinter, [&](HWND inner) {
            Click(inner, enabled);
            for (const auto& [begins, typed, printed] : cases) {
                Type(inner, begin, begins);
                Type(inner, text, typed);
                EXPECT_THAT(Text(inner, preview), StartsWith(printed)) << begins << ", " << typed;
            }
            // The last row leaves an invalid text in the field. A valid one replaces it before the
            // dialog is confirmed.
            Type(inner, text, "No %S");
        });
        Click(dialog, IDOK);
    });
}

}  // namespace
