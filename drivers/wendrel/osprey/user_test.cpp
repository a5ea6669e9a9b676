// What the user is told, and what the scanner keeps for him.
#include <fstream>

#include "drivers/wendrel/testing/fixture.h"
#include "makers/comm_ui/comm_ui.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "sim/testing/drawn_sheet.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int gamma = 1295, preset = 1800, pictures = 1708, mirror = 1401, autoColour = 5792;

class OspreyUser : public Wendrel {
  protected:
    void SetUp() override {
        Wendrel::SetUp();
        Start("DT-R4826");
    }
    std::string ScannerId() {
        char name[100] = "";
        host->driver.Send(message::GetText, TagParameter(tag::ScannerId, sizeof name), name);
        return name;
    }
    std::string Folder() { return "C:\\Windows\\orrinlt\\" + ScannerId() + "\\"; }
    void StartAgain() {
        host.reset();
        host.emplace("osprey");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    }
    std::size_t CountPages(const char* paper) {
        PutPaper(paper);
        return host->ScanAll().size();
    }
    std::vector<std::string> Told() {
        std::vector<std::string> texts;
        for (const ShownMessage& message : user.messages()) texts.push_back(message.text);
        return texts;
    }
};

// ---- Curves of the user's own

TEST_F(OspreyUser, CurvesGoToEachSideAndColour) {
    constexpr int firstOwnCurve = 17;
    const std::string file = Folder() + ScannerId() + ".ini";
    WritePrivateProfileString("CustomGamma", "1", "22,Light", file.c_str());
    WritePrivateProfileString("CustomColorGamma", "1", "7,110,90,Dark", file.c_str());
    StartAgain();
    auto* table =
        FindExport<decltype(CommUIGetGammaTable)>(LoadLibrary("TarqScnCommUI.dll"), "CommUIGetGammaTable");
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        SCOPED_TRACE(static_cast<int>(kind));
        CommUITables tables;
        const bool isColour = kind == ImageKind::Colour;
        table(isColour ? CommUICurve{7, 110, 90} : CommUICurve{22}, isColour, &tables);
        Choose(kind, true);
        host->Set(gamma, firstOwnCurve);
        PutPaper("letter");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        for (const SheetSide side : {SheetSide::Front, SheetSide::Back}) {
            std::vector<std::uint8_t> light(std::rbegin(tables.ink[0]), std::rend(tables.ink[0]));
            std::ranges::transform(light, light.begin(), std::bit_not<>());
            const auto expected = Photograph("letter", side, {.kind = kind, .tones = light});
            EXPECT_TRUE(pages[side == SheetSide::Back].data == expected);
        }
    }
}

TEST_F(OspreyUser, CurvesAreKnownByTheirNames) {
    constexpr int secondOwnCurve = 18;
    constexpr char settings[] = "C:\\settings.ini", section[] = "CustomGamma";
    const std::string scanner = ScannerId(), file = Folder() + scanner + ".ini";
    const auto write = [&](const char* number, const char* curve) {
        WritePrivateProfileString(section, number, curve, file.c_str());
    };
    const auto scan = [&] {
        PutPaper("letter");
        const auto pages = host->ScanAll();
        return pages.empty() ? std::vector<std::uint8_t>() : pages.front().data;
    };
    write("1", "22,Light");
    write("2", "7,Dark");
    StartAgain();
    Choose(ImageKind::Grey, false);
    host->Set(gamma, secondOwnCurve);
    const auto dark = scan();
    host->driver.Send(message::WriteSettings, 0, settings);
    write("1", "7,Dark");
    write("2", nullptr);
    StartAgain();
    host->driver.Send(message::ReadSettings, 0, settings);
    EXPECT_TRUE(scan() == dark);
    host->Set(gamma, 0);
    EXPECT_FALSE(scan() == dark);
}

// ---- Forms

// With red boxes and blue lines, or what somebody has written in them in black. The paper is a bit blue itself.
void DrawAnswers(const char* path, bool isOnForm) {
    sim::DrawSheet(path, 2550, 3300, [&](cairo_t* page) {
        cairo_scale(page, 1.5, 1.5);
        cairo_set_source_rgb(page, 0.88, 0.91, 0.96);
        cairo_paint(page);
        cairo_set_line_width(page, 3);
        for (int y = 200; y < 2000 && isOnForm; y += 150) {
            cairo_set_source_rgb(page, 0.9, 0.2, 0.15);
            cairo_rectangle(page, 200, y, 1300, 100);
            cairo_stroke(page);
            cairo_set_source_rgb(page, 0.2, 0.3, 0.8);
            cairo_rectangle(page, 220, y + 80, 1260, 2);
            cairo_fill(page);
        }
        cairo_set_font_size(page, 60);
        cairo_set_operator(page, CAIRO_OPERATOR_DARKEN);
        for (const int colour : {0, 1, 2}) {  // scanners see them a bit beside each other
            cairo_set_source_rgb(page, colour == 0 ? 0.1 : 1, colour == 1 ? 0.1 : 1, colour == 2 ? 0.1 : 1);
            for (int y = 200; y < 2000; y += 150) {
                cairo_move_to(page, 300 + 0.15 * colour, y + 75);
                cairo_text_path(page, "Lindqvist, Astrid");
                cairo_fill(page);
            }
        }
        cairo_set_operator(page, CAIRO_OPERATOR_OVER);
        cairo_set_source_rgb(page, 0.1, 0.1, 0.1);
        cairo_rectangle(page, 1400, 150, 6, 1900);  // across all boxes
        cairo_fill(page);
    });
}

TEST_F(OspreyUser, SeveralColoursVanishFromForms) {
    constexpr int advanced = 1142, several = 1087, chosen = 1622, name = 101;
    DrawAnswers("C:\\form.png", true);
    DrawAnswers("C:\\answers.png", false);
    Choose(ImageKind::Lineart, true);
    Open([&](HWND dialog) {
        OpenInner(dialog, advanced, [&](HWND inner) {
            OpenInner(inner, several, [&](HWND colours) { TypeText(GetDlgItem(colours, name), "Forms"); });
            EXPECT_EQ(Text(inner, chosen), "Forms");
        });
        Click(dialog, IDOK);
    });
    constexpr char settings[] = "C:\\settings.ini";
    host->driver.Send(message::WriteSettings, 0, settings);
    StartAgain();
    host->driver.Send(message::ReadSettings, 0, settings);
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey}) {
        Choose(kind, true);
        PutPaper("C:\\form.png");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        const auto expected = Photograph("C:\\answers.png", SheetSide::Front, {.kind = kind});
        ASSERT_EQ(pages[0].data.size(), expected.size());
        int different = 0;  // where black meets a line, a dot is half of each
        for (std::size_t i = 0; i < expected.size(); ++i)
            different += std::abs(pages[0].data[i] - expected[i]) > 8;
        EXPECT_LT(different, 200);
    }
}

TEST_F(OspreyUser, HalftonesHaveToBeThere) {
    constexpr int advanced = 1142, load = 1606;
    Choose(ImageKind::Lineart, false);
    host->Set(tag::Dither, "User Downloaded");
    EXPECT_EQ(CountPages("photo"), 0u);
    EXPECT_EQ(host->ErrorText(host->end), "Dither file is not downloaded.");
    std::ofstream file(LinuxPath("C:\\even.qxh"));
    file << "Table\n8 8\n";
    for (int i = 0; i < 64; ++i) file << i * 4 + 2 << (i % 8 == 7 ? '\n' : ' ');
    file.close();
    Open([&](HWND dialog) {
        OpenInner(dialog, advanced, [&](HWND inner) {
            user.chooseFile("C:\\even.qxh");
            Click(inner, load);
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(CountPages("photo"), 1u) << host->ErrorText(host->end);
}

TEST_F(OspreyUser, DefaultIsForEachSide) {
    constexpr int advanced = 1142, byDefault = 1670, back = -1;
    Choose(ImageKind::Lineart, true);
    const auto chooseHalftone = [&] {
        host->Set(tag::Window, back);
        host->Set(tag::Dither, "Error Diffusion");
    };
    chooseHalftone();
    host->Set(gamma, 7);
    host->Set(tag::Window, 0);
    Open([&](HWND dialog) {
        OpenInner(dialog, advanced, [&](HWND inner) { Click(inner, byDefault); });
        Click(dialog, IDOK);
    });
    chooseHalftone();
    EXPECT_EQ(host->Get(gamma), 0);
}

// ---- Presets

TEST_F(OspreyUser, PresetsAreKept) {
    constexpr int list = 1101, save = 1102, remove = 1103, name = 1200;
    const auto savePreset = [&](const char* text, int mirrors) {
        host->Set(mirror, mirrors);
        Open([&](HWND dialog) {
            OpenInner(dialog, save, [&](HWND inner) { Type(inner, name, text); });
            EXPECT_EQ(Text(dialog, list), text);
            Click(dialog, IDOK);
        });
    };
    savePreset("One", 0);
    savePreset("Two", 1);
    savePreset("Three", 0);
    savePreset("Four", 1);
    Open([&](HWND dialog) {
        host->Set(preset, 2);
        OpenInner(dialog, remove, [](HWND) {});
        host->Set(preset, 3);
        Click(dialog, IDOK);
    });
    constexpr char settings[] = "C:\\settings.ini";
    host->driver.Send(message::WriteSettings, 0, settings);
    StartAgain();
    host->driver.Send(message::ReadSettings, 0, settings);
    EXPECT_EQ(host->Get(preset), 3);
    Open([&](HWND dialog) {
        std::vector<std::string> names{Text(dialog, list)};
        for (int number = 1; number <= 3; ++number) {
            host->Set(preset, number);
            names.push_back(Text(dialog, list));
            EXPECT_EQ(host->Get(mirror), number == 3) << number;
        }
        EXPECT_THAT(names, ElementsAre("Four", "One", "Three", "Four"));
        for (const auto& [setting, value] :
             std::map<int, const char*>{{tag::PageSize, "Legal - 8.5 x 14 in"}, {tag::XResolution, "150"}}) {
            host->Set(preset, 1);
            host->Set(setting, value);
            EXPECT_EQ(host->Get(preset), 0) << "it is another one with " << value;
        }
        host->Set(mirror, 0);
        Click(dialog, IDCANCEL);
    });
    Choose(ImageKind::Colour, false);
    EXPECT_EQ(host->Get(preset), 0) << "an application has changed it";

    DeleteFile((Folder() + "UI_0001.ini").c_str());  // as when somebody pulls the plug
    StartAgain();
    Open([&](HWND dialog) {
        host->Set(preset, 2);
        EXPECT_EQ(Text(dialog, list), "Four");
        Click(dialog, IDCANCEL);
    });
}

TEST_F(OspreyUser, AnotherHueIsNoLongerThePreset) {
    constexpr int save = 1102, name = 1200, advanced = 1142, hue = 1613;
    Choose(ImageKind::Colour, false);
    Open([&](HWND dialog) {
        OpenInner(dialog, save, [&](HWND inner) { Type(inner, name, "Photos"); });
        EXPECT_EQ(host->Get(preset), 1);
        OpenInner(dialog, advanced, [&](HWND inner) {
            SetFocus(GetDlgItem(inner, hue));
            PressKey(GetFocus(), VK_RIGHT);
        });
        EXPECT_EQ(host->Get(preset), 0);
        Click(dialog, IDOK);
    });
}

// Cropping needs the paper's edges, and print tells how it lies.
TEST_F(OspreyUser, PagesAreStraightenedBeforeWhiteRollers) {
    constexpr int advanced = 1142, crop = 1630, straighten = 1631;
    TearDown();
    Start("white rollers");
    Choose(ImageKind::Grey, false);
    Open([&](HWND dialog) {
        OpenInner(dialog, advanced, [&](HWND inner) {
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(inner, crop)));
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(inner, straighten)));
            Click(inner, straighten);
            Click(inner, IDOK);
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(host->Get(1110), 1);
}

TEST_F(OspreyUser, PageSizesOfTheUsersOwnAreCutWithTheirArea) {
    constexpr int sizes = 1110, remove = 103;
    const std::string scanner = ScannerId(), file = Folder() + scanner + ".ini";
    WritePrivateProfileString("CustomSizes", "1", "800,2000,receipt", file.c_str());
    WritePrivateProfileString("CustomSizes", "2", "1000,1500,Receipt", file.c_str());
    StartAgain();
    Choose(ImageKind::Grey, false);
    host->Set(tag::PageSize, "Receipt");
    EXPECT_NEAR(host->Get(tag::ImageLength), 1181, 2);
    host->Set(tag::PageSize, "receipt");
    EXPECT_NEAR(host->Get(tag::ImageLength), 1575, 2);
    Open([&](HWND dialog) {
        user.onDialog([&](HWND inner) {
            SendMessage(GetDlgItem(inner, 100), LB_SETCURSEL, 0, 0);
            SendMessage(inner, WM_COMMAND, MAKELONG(100, LBN_SELCHANGE), 0);
            Click(inner, remove);
            Click(inner, IDOK);
        });
        Click(dialog, sizes);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(host->Get(tag::ImageLength), 2200);
}

// ---- Switches of the driver's settings file

TEST_F(OspreyUser, PagesTellWhatIsPrintedOnThem) {
    constexpr char file[] = "C:\\Windows\\orrinlt\\OSPREY.ini";
    constexpr int imprint = 1411, printed = 5086;
    WritePrivateProfileString("SupportFunction", "OutputLastPageEndorser", "1", file);
    StartAgain();
    WritePrivateProfileString("SupportFunction", "OutputLastPageEndorser", nullptr, file);
    testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 7, .wHour = 9, .wMinute = 30});
    host->Set(imprint, "No. %3# of %1D, %1T");
    host->Set(tag::ScanAhead, 1);
    PutPaper("letter*2");
    std::vector<std::string> lines;
    for (const DeliveredPage& page : host->ScanAll()) lines.push_back("behind: " + page.texts.at(printed));
    EXPECT_EQ(lines, scanner->Printed());
    EXPECT_THAT(lines, SizeIs(2)) << host->ErrorText(host->end);
}

// ---- Without a scanner

// Also where the user has wanted both sides as one page, which colours found by themselves can't be.
TEST_F(OspreyUser, AsManySidesComeAsTheDialogSays) {
    constexpr int sides = 1105, onePage = 1114, kind = 1121;
    for (const bool isApplication : {false, true}) {
        host->driver.Send(message::ResetTags);
        Open([&](HWND dialog) {
            DialogUser::Choose(dialog, sides, "Duplex");
            Click(dialog, onePage);
            DialogUser::Choose(dialog, kind, "Auto Color");
            EXPECT_EQ(Text(dialog, sides), "Duplex");
            Click(dialog, IDOK);
        });
        EXPECT_EQ(CountPages("letter"), 2u);
        if (isApplication)
            host->Set(tag::ScanType, 3);
        else
            Open([&](HWND dialog) {
                DialogUser::Choose(dialog, sides, "Simplex");
                Click(dialog, IDOK);
            });
        EXPECT_EQ(CountPages("letter"), 1u);
    }
}

TEST_F(OspreyUser, DemoPagesComeWithoutAScanner) {
    host.reset();
    WritePrivateProfileString("osprey", "Connection", "None", "setscan.ini");
    host.emplace("osprey");
    Choose(ImageKind::Colour, false);
    host->Set(autoColour, 1);
    EXPECT_THAT(host->ScanAll(), SizeIs(3)) << host->ErrorText(host->end);

    constexpr int imprint = 1411, counter = 1412, doubleFeed = 4712;  // errors can be rehearsed
    host->Set(imprint, "#");
    host->Set(counter, doubleFeed);
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_EQ(host->end, -doubleFeed);
}

// ---- Wear

TEST_F(OspreyUser, WearIsToldOnceADayAndDirtyGlassAlways) {
    Choose(ImageKind::Lineart, true);
    scanner->Wear({.cleanRollers = 100, .frontLamp = true, .backPlate = true});
    for (int batch = 0; batch < 2; ++batch) EXPECT_EQ(CountPages("letter"), 2u) << host->ErrorText(host->end);
    EXPECT_THAT(Told(), ElementsAre(HasSubstr("clean the rollers"), HasSubstr("front light"),
                                    HasSubstr("Plate(Back) is dirty"), HasSubstr("Plate(Back) is dirty")));
}

// ---- Pages that nobody sees

TEST_F(OspreyUser, BlankPagesAreToldIfTheUserWantsToKnow) {
    constexpr int advanced = 1142, leaveOut = 1635, tell = 1641;
    Choose(ImageKind::Lineart, true);
    host->Set(tag::ScanAhead, 1);
    Open([&](HWND dialog) {
        OpenInner(dialog, advanced, [&](HWND inner) {
            Click(inner, leaveOut);
            Click(inner, tell);
        });
        Click(dialog, IDOK);
    });
    EXPECT_EQ(CountPages("blank*3, form, blank, letter"), 4u) << host->ErrorText(host->end);
    EXPECT_EQ(CountPages("letter"), 2u) << host->ErrorText(host->end);
    host.reset();
    EXPECT_THAT(Told(), testing::Contains(HasSubstr("Front: 1-3, 5\nBack: 1-3, 5")));
    EXPECT_THAT(Told(), testing::Contains(HasSubstr("blank")).Times(1));
}

// ---- Who may scan, and what goes wrong

TEST_F(OspreyUser, OneProgramAtATimeUnlessTheUserWantsMore) {
    constexpr char file[] = "C:\\Windows\\orrinlt\\OSPREY.ini";
    {
        DriverHost other("osprey");
        EXPECT_THAT(other.ErrorText(other.result), HasSubstr("Scanner is busy"));
    }
    WritePrivateProfileString("SupportFunction", "IgnoreMultiRun", "1", file);
    DriverHost other("osprey");
    DeleteFile(file);
    EXPECT_EQ(ErrorNumber(other.result), 0) << other.ErrorText(other.result);
    other.Set(pictures, 2);
    other.Set(autoColour, 1);
    EXPECT_EQ(other.Get(autoColour), 1) << "what the file leaves out stays as it was";
}

TEST_F(OspreyUser, ScannersInTheNetworkAreOfferedButNeverTakenUnasked) {
    const std::string connection = ReadIniText("osprey", "Connection", "", "setscan.ini");
    const IniValues entries = {{"Network.Connection/001", ""},
                               {"Network.UserName/001", ""},
                               {"Network.Connection/002", "NET - Archive"},
                               {"Network.UserName/002", "Ada"},
                               {"Network.Connection/003", "NET - Nobody's"}};
    for (const auto& [key, value] : entries)
        WritePrivateProfileString("osprey", key.c_str(), value.c_str(), "setscan.ini");
    scanner->Unplug();
    user.onDialog([](HWND dialog) {
        const HWND list = Inner(dialog, 1500);
        std::vector<std::string> offered;
        for (LRESULT i = 0; i < SendMessage(list, LB_GETCOUNT, 0, 0); ++i) {
            char text[100] = "";
            SendMessage(list, LB_GETTEXT, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(text));
            offered.emplace_back(text);
        }
        EXPECT_THAT(offered, testing::Each(HasSubstr(" on NET - Archive")));
        EXPECT_THAT(offered, testing::Not(IsEmpty()));
        Click(dialog, IDCANCEL);
    });
    host.reset();
    host.emplace("osprey");
    EXPECT_THAT(host->ErrorText(host->result), HasSubstr("none has been set up"));
    EXPECT_EQ(ReadIniText("osprey", "Connection", "", "setscan.ini"), connection);
    for (const auto& [key, value] : entries)
        WritePrivateProfileString("osprey", key.c_str(), nullptr, "setscan.ini");
    scanner->PlugIn();
}

TEST_F(OspreyUser, FaultsAreToldAndTheNextBatchWorks) {
    constexpr int doubleFeeds = 5048, doubleFeedStops = 5422;
    Choose(ImageKind::Colour, true);
    host->Set(tag::ScanAhead, 1);
    host->Set(doubleFeeds, 1);
    host->Set(doubleFeedStops, 1);
    const std::vector<Fault> faults = {
        {"jam", [&] { scanner->FailPage(2, sim::Trouble::Jam); }},
        {"Double", [&] { scanner->FailPage(2, sim::Trouble::DoubleFeed); }},
        {"cover is open", [&] { scanner->FailPage(1, sim::Trouble::CoverOpen); }},
        {"able", [&] { scanner->UnplugAfter(100'000); }},
    };
    ExpectTellsFaults(*host, *scanner, faults, 2);
}

}  // namespace
