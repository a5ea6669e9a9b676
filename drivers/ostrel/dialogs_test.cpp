// The dialogs as their user works with them, without a scanner.
#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/settings/capabilities.h"
#include "platform/system/ini.h"

namespace {

using testing::Contains;
using testing::Field;
using testing::HasSubstr;
using testing::SizeIs;

// Of SETDIALOG.
constexpr int sides = 1010, frontBitonal = 1021, frontOrder = 1022, camera = 1030, resolution = 1032,
              cropping = 1034, copy = 1035, imprinter = 1052, defaults = 1055;

class OstrelDialogs : public testing::Test, protected DialogUser {
  protected:
    OstrelDialogs() {
        WritePrivateProfileString("dunlin", "Model", "Ostrel s195", "setscan.ini");
        WritePrivateProfileString("dunlin", "Connection", "None", "setscan.ini");
        WritePrivateProfileString("Simulate", "dunlin.Imprinter", "1", "setscan.ini");
        host.emplace("dunlin");
    }

    void Open(std::function<void(HWND)> act) {
        user.onDialog(std::move(act));
        host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    }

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

    std::optional<DriverHost> host;
};

TEST_F(OstrelDialogs, CamerasBecomePicturesInTheChosenOrder) {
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
        Choose(dialog, frontOrder, "Binary First");
        Choose(dialog, camera, "Front - color");
        Choose(dialog, resolution, "240");
        Click(dialog, IDOK);
    });
    expectBothKinds();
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
    EXPECT_EQ(Get(tag::WindowCountFront), 1);
    EXPECT_EQ(Get(tag::BitsPerSample, 1), 8);
}

TEST_F(OstrelDialogs, OneSideCanBeMadeLikeTheOther) {
    constexpr int detectsPageSize = 1403;
    user.answer("front color camera settings to the back color camera", IDYES);
    Open([](HWND dialog) {
        Choose(dialog, sides, "Duplex");
        Choose(dialog, camera, "Front - color");
        Choose(dialog, cropping, "Automatic");
        Click(dialog, copy);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Get(detectsPageSize, 1), 1);
    EXPECT_EQ(Get(detectsPageSize, -1), 1);
}

TEST_F(OstrelDialogs, QuestionsAreAskedInTheUsersLanguage) {
    const LANGID before = LW1_GetLanguageId();
    LW1_SetLanguageId(0x407);  // German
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

TEST_F(OstrelDialogs, ATextThatIsTooLongKeepsTheImprintersDialogOpen) {
    constexpr int enabled = 1500, text = 1501, endorser = 1411;
    Open([&](HWND dialog) {
        user.onDialog([](HWND inner) {
            Click(inner, enabled);
            Type(inner, text, "12345678901234567890123456789012345678901");
            Click(inner, IDOK);
            EXPECT_TRUE(IsWindowVisible(inner));
            Type(inner, text, "Paid %05S");
            Click(inner, IDOK);
        });
        Click(dialog, imprinter);
        Click(dialog, IDOK);
    });
    EXPECT_THAT(user.messages(), Contains(Field(&ShownMessage::text, HasSubstr("maximum length of 40"))));
    char kept[100] = "";
    host->driver.Send(message::GetText, TagParameter(endorser, sizeof kept), kept);
    EXPECT_STREQ(kept, "Paid %05S");
}

}  // namespace
