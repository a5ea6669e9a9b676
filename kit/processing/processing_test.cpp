// Image processing as users meet it: settings, the dialog, and what arrives of the pages.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>

#include "kit/driver/testing/dialog_user.h"
#include "makers/processing/engines.h"
#include "platform/com/objects.h"
#include "platform/controls/controls.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"
#include "runtime/testing/scan_host.h"
#include "sim/picture.h"
#include "sim/simulator.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int deskew = 5101, blackBorderRemoval = 5102, barcodeDialog = 5103;  // settings of the test driver
// Values for the elements of tag::BarType, where 0 asks for nothing. They needn't be the number
// that is reported: patch codes are asked for with 8, but a patch T arrives as 1730=11.
constexpr LONG code39 = 3, code128 = 15, patchcodes = 8;

// The end of a pipe that notes the codes that go by.
struct CodeReader {
    // In order of arrival, since the tests compare the sequence as well.
    std::vector<std::string> seen;

    // Notes a type with its value, as "1730=3". Of the other numbers it keeps the value when that
    // is 0, as "1731=0", and otherwise the tag alone, as "1731", so that the tests don't depend on
    // the exact place of a code. Texts are noted as they come, without their tag.
    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& reader = *static_cast<CodeReader*>(context);
        const int tag = LOWORD(param1);
        const bool isCode = tag >= tag::BarcodeType && tag <= tag::BarcodeText;
        if (message == message::SetLong && isCode && (tag == tag::BarcodeType || param2 == 0))
            reader.seen.push_back(std::to_string(tag) + "=" + std::to_string(param2));
        if (message == message::SetLong && isCode && tag != tag::BarcodeType && param2 != 0)
            reader.seen.push_back(std::to_string(tag));
        if (message == message::SetText && isCode)
            reader.seen.push_back(reinterpret_cast<const char*>(param2));
        if (message == message::BarDataReady) reader.seen.push_back("ready");
        // Whoever begins a document or a part of it gets this same reader as the receiver, so what
        // is sent to that receiver lands in the same list.
        if (message >= message::BeginDocument && message <= message::BeginWindow)
            *reinterpret_cast<ModuleRecord*>(param2) = {.procedure = Take, .context = context};
        return 0;
    }
};

// Gives each test a simulated scanner that the test driver is set to use, and freshly registered
// engines. The helpers work on a host that the test owns and leave the result of the last run in
// `end`.
class Processing : public testing::Test {
  protected:
    // FilterDialog inherits this and is a suite of its own, so in a process that runs both suites
    // the scanner is added twice.
    static void SetUpTestSuite() {
        sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}});
    }
    void SetUp() override {
        WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", "SCSI 2", "setscan.ini");
        // Registered anew for each test, because one of them takes the engines away. A fatal
        // failure in here keeps gtest from running the test's body.
        Install("DllRegisterServer");
    }
    void TearDown() override { Install("DllUnregisterServer"); }
    // ASSERT_GE needs a function that returns void, and leaves just this one when it fails.
    // Unregistering has to succeed twice in a row, too:
    // AMissingEngineIsToldAndLosesNoPageInSilence does it by itself before TearDown does.
    static void Install(const char* action) {
        ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), action)(), 0);
    }

    // Replaces the stack, so sheets that an earlier part of the test left over can't come first.
    // Commas separate kinds of sheets and a star repeats one: "skewed*2, border*2" makes four
    // sheets.
    void PutPaper(const char* paper) {
        const auto scanner = sim::FindScanner("TS-20");
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
    }
    // Writes elements 0, 1 and so on, as many as there are types. Later elements keep what they
    // had, so a shorter list has to end with 0 to switch off what an earlier call asked for.
    void LookFor(ScanHost& host, std::initializer_list<LONG> types) {
        int element = 0;
        for (const LONG type : types)
            host.driver.Send(message::SetLong, TagParameter(tag::BarType, element++), type);
    }
    // One run of the driver, which the tests count on to take one sheet. The page's data goes into
    // a buffer that nobody looks at; the codes reach the reader as messages.
    std::vector<std::string> ReadCodes(ScanHost& host) {
        CodeReader reader;
        const ModuleRecord output{.procedure = CodeReader::Take, .context = &reader};
        host.driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
        BYTE buffer[32768];
        end = ErrorNumber(LW1_RunModule(&host.driver, buffer, sizeof(buffer)));
        // The reader and its record end with this function, so the driver must let go of them
        // first.
        host.driver.Send(message::SetOutput);
        return reader.seen;
    }
    // Without a page in the file this returns a default ViewedPage; a look at `pixels` tells the
    // difference.
    ViewedPage ScanPage(ScanHost& host) {
        const std::string file = "C:\\page.tif";
        end = host.ScanTo(file);
        const std::vector<ViewedPage> pages = ViewTiff(LinuxPath(file));
        return pages.empty() ? ViewedPage() : pages.back();
    }

    // The result of the last ReadCodes or ScanPage; 0 when all went well.
    int end = 0;
};

TEST_F(Processing, CodesComeWithTheirPages) {
    PutPaper("barcode:BATCH-7, patch:T, letter");
    ScanHost host("testdriver");
    LookFor(host, {code39, patchcodes});
    EXPECT_THAT(ReadCodes(host), ElementsAre("1730=3", "BATCH-7", "1731", "1732", "1733", "1734", "ready"));
    // A patch code comes without a place, so its four numbers are 0. Here they arrive before the
    // type, and 1734 before 1733.
    EXPECT_THAT(ReadCodes(host),
                ElementsAre("1731=0", "1732=0", "1734=0", "1733=0", "1730=11", "PATCHT", "ready"));
    // The letter bears no code, and an empty list must not be the sign of a failed scan, hence the
    // look at `end`.
    EXPECT_THAT(ReadCodes(host), IsEmpty());
    EXPECT_EQ(end, 0);

    PutPaper("barcode:BATCH-7");
    // The 0 overwrites the patch codes in element 1, which would otherwise still be looked for.
    LookFor(host, {code128, 0});
    EXPECT_THAT(ReadCodes(host), IsEmpty()) << "not a type that is looked for";
}

// The engine by itself, on a page as scanners with a fax chip send it.
TEST_F(Processing, CompressedPagesAreReadToo) {
    // COM has to be ready on this thread before the first object is made. Declared first, the
    // scope ends last, after the pointers below have released their objects.
    const ApartmentScope apartment;
    const sim::Sheet sheet = sim::ReadStack("barcode:FAX 1").front();
    const auto picture =
        TakePicture(sheet, sim::SheetSide::Front, {.width = sheet.width, .length = sheet.length});
    // The coding must match the tag Compression below, where 4 is TIFF's number for Group 4.
    const auto fax = EncodeFax(*picture, sim::FaxCoding::Group4);
    HANDLE page = 0;
    ASSERT_EQ(LW1_OpenPage(&page), 0);
    for (const auto& [tag, value] :
         {std::pair(tag::ImageWidth, picture->width), std::pair(tag::ImageLength, picture->rows),
          std::pair(tag::BitsPerSample, 1), std::pair(tag::SamplesPerPixel, 1),
          std::pair(tag::Compression, 4)})
        LW1_SetPageTag(page, tag, value);
    LW1_AddPageData(page, fax.data(), static_cast<UINT>(fax.size()));
    LW1_EndPage(page);

    ComPtr<IPageSource> source;
    ComPtr<IFilterChain> chain;
    ComPtr<IFilter> detector;
    ASSERT_EQ(CreateObject(pageImage, source), S_OK);
    ASSERT_EQ(CreateObject(filterChain, chain), S_OK);
    ASSERT_EQ(CreateObject(barcodeDetector, detector), S_OK);
    chain->Add(detector.Get(), 1);
    // The page goes in through IPageSource, and Process then reads the same object as an
    // IPageImage. The test keeps the handle and releases it itself once the chain is through.
    source->put_Page(page);
    ComPtr<IPageImage> processed;
    ASSERT_EQ(chain->Process(source.As<IPageImage>().Get(), processed.Out()), S_OK);
    ComPtr<ICodes> codes;
    LONG count = 0;
    processed->get_Results(codes.Out());
    codes->get_Count(&count);
    EXPECT_EQ(count, 1);
    LW1_ReleasePage(page);
}

// How much of the print lies in the same rows: most when its lines are straight.
double Straightness(const ViewedPage& page) {
    // Squares favour rows that are full: 100 black pixels in one row count 10000, but 50 in each
    // of two rows only 5000. Two pages can be compared this way as long as they hold about the
    // same amount of black.
    double sum = 0;
    for (std::uint32_t y = 0; y < page.length; ++y) {
        const auto* row = &page.pixels[std::size_t{y} * page.width];
        const auto black =
            std::count_if(row, row + page.width, [](std::uint32_t pixel) { return (pixel & 0xFF) < 128; });
        sum += static_cast<double>(black * black);
    }
    return sum;
}

std::int64_t CountBlack(const ViewedPage& page) {
    return std::ranges::count_if(page.pixels, [](std::uint32_t pixel) { return (pixel & 0xFF) < 128; });
}

// The values of SamplesPerPixel and BitsPerSample that make up a kind of page; their product is
// the depth: 1, 8 or 24 bits.
struct PixelForm {
    const char* name;
    LONG samples, bits;
};
constexpr PixelForm forms[] = {{"black and white", 1, 1}, {"grey", 1, 8}, {"colour", 3, 8}};

TEST_F(Processing, PagesComeStraightAndWithoutBlackBorders) {
    ScanHost host("testdriver");
    for (const PixelForm& form : forms) {
        SCOPED_TRACE(form.name);
        host.Set(tag::SamplesPerPixel, form.samples);
        host.Set(tag::BitsPerSample, form.bits);
        // Four sheets for the four scans below: a skewed one without and with deskewing, then a
        // bordered one without and with border removal. A scan more or less would shift the pairs.
        PutPaper("skewed*2, border*2");
        const ViewedPage crooked = ScanPage(host);
        host.Set(deskew, 1);
        const ViewedPage straight = ScanPage(host);
        // Deskewing keeps the size of the page.
        ASSERT_EQ(straight.pixels.size(), crooked.pixels.size());
        EXPECT_EQ(straight.samples * straight.bits, form.samples * form.bits);
        EXPECT_GT(Straightness(straight), 1.5 * Straightness(crooked));
        // Straightness grows with the amount of black, too. That this stays within a tenth shows
        // that the gain comes from straighter lines.
        EXPECT_NEAR(CountBlack(straight), CountBlack(crooked), CountBlack(crooked) / 10);

        // Off again, so that the bordered sheets differ by the border removal alone.
        host.Set(deskew, 0);
        const ViewedPage bordered = ScanPage(host);
        host.Set(blackBorderRemoval, 1);
        const ViewedPage clean = ScanPage(host);
        host.Set(blackBorderRemoval, 0);
        ASSERT_FALSE(clean.pixels.empty());
        // Three points within the border: the upper left corner, the top and the right edge.
        // Before the removal they need only be dark, afterwards they must be pure white.
        for (const auto& [x, y] : {std::pair(5u, 5u), std::pair(clean.width / 2, 20u),
                                   std::pair(clean.width - 9, clean.length / 2)}) {
            EXPECT_LT(bordered.At(x, y) & 0xFF, 100);
            EXPECT_EQ(clean.At(x, y), 0xFFFFFF);
        }
        // A filter that wiped the whole page white would pass the checks above.
        EXPECT_GT(CountBlack(clean), 10000) << "the text stays";
    }
}

TEST_F(Processing, AMissingEngineIsToldAndLosesNoPageInSilence) {
    Install("DllUnregisterServer");
    PutPaper("letter*8");
    ScanHost host("testdriver");
    LookFor(host, {code39});
    ReadCodes(host);
    EXPECT_EQ(end, error::FilterFailed);
    // All eight sheets are still there: the scan fails before it draws in the first one.
    EXPECT_EQ(sim::FindScanner("TS-20")->SheetsLeft(), 8u);
    // With no codes to look for the engine isn't needed, and the same scan succeeds without it.
    LookFor(host, {0});
    ReadCodes(host);
    EXPECT_EQ(end, 0);
}

// ---- The dialog

enum Filters { Available = 204, Selected = 207, Add = 208, Remove = 209, Arrows = 210, Configure = 211 };
constexpr int imageFilters = 1046;  // the button in the test driver's settings

// Works the dialogs as a user would. A handler given to user.onDialog has to be in place before
// the click or message that opens its dialog, which is why the handlers below are nested.
class FilterDialog : public Processing, protected DialogUser {
  protected:
    // Opens the dialog for the pages that are set, and leaves it with OK unless `use` has closed it.
    void Open(std::function<void(HWND)> use) {
        user.onDialog([this, use](HWND settings) {
            user.onDialog([use](HWND dialog) {
                use(dialog);
                // A dialog that `use` has cancelled is no longer visible and gets no second click.
                if (IsWindowVisible(dialog)) Click(dialog, IDOK);
            });
            Click(settings, imageFilters);
            // The settings are left with OK even when the filter dialog was cancelled, so the
            // tests can see that its Cancel alone drops the changes.
            Click(settings, IDOK);
        });
        host.driver.Send(message::ShowSetupDialog);
    }

    // LB_GETTEXT isn't told the size of the buffer, so an item may have 63 characters at most.
    static std::vector<std::string> Items(HWND dialog, int list) {
        std::vector<std::string> items;
        const LRESULT count = SendDlgItemMessage(dialog, list, LB_GETCOUNT, 0, 0);
        for (LRESULT i = 0; i < count; ++i) {
            char text[64] = "";
            SendDlgItemMessage(dialog, list, LB_GETTEXT, static_cast<WPARAM>(i),
                               reinterpret_cast<LPARAM>(text));
            items.push_back(text);
        }
        return items;
    }
    // Clicks the items, the first one alone and the others with the Ctrl key.
    static void Mark(HWND dialog, int list, std::initializer_list<const char*> texts) {
        // Each text has to be in the list. The first click drops the old selection, and Ctrl adds
        // the others to it.
        const std::vector<std::string> items = Items(dialog, list);
        WPARAM keys = MK_LBUTTON;
        for (const char* text : texts) {
            const auto item = std::ranges::find(items, text) - items.begin();
            RECT place;
            SendDlgItemMessage(dialog, list, LB_GETITEMRECT, static_cast<WPARAM>(item),
                               reinterpret_cast<LPARAM>(&place));
            // Clicks rather than LB_SETSEL, because a list box tells its parent of a selection
            // made with the mouse but not of one made by that message, and the dialog's buttons
            // depend on the selection.
            SendDlgItemMessage(dialog, list, WM_LBUTTONDOWN, keys, MAKELPARAM(place.left + 5, place.top + 3));
            SendDlgItemMessage(dialog, list, WM_LBUTTONUP, 0, MAKELPARAM(place.left + 5, place.top + 3));
            keys |= MK_CONTROL;
        }
    }
    static void ClickUpArrow(HWND dialog) {
        const HWND arrows = GetDlgItem(dialog, Arrows);
        RECT area;
        GetClientRect(arrows, &area);
        // The upper half of the control is the up arrow, so 4 pixels from the top hit it.
        ClickAt(arrows, area.right / 2, 4);
    }

    // gtest makes the fixture before it calls SetUp and destroys it after TearDown, so this host
    // exists before the ini entries are written and the engines registered.
    ScanHost host{"testdriver"};
};

TEST_F(FilterDialog, PutsFiltersIntoOrder) {
    Open([&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Add)));
        Mark(dialog, Available, {"Deskew", "Invert Image", "Noise Removal"});
        Click(dialog, Add);
        // A filter may be used more than once; the number behind the name tells its uses apart.
        Mark(dialog, Available, {"Noise Removal"});
        Click(dialog, Add);
        EXPECT_THAT(Items(dialog, Selected),
                    ElementsAre("Deskew 1", "Invert Image 1", "Noise Removal 1", "Noise Removal 2"));

        Mark(dialog, Selected, {"Invert Image 1", "Noise Removal 2"});
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Configure)));
        // Marked items move as a block, even when others lie between them. Items 1 and 3 of the
        // four gather at the top, and the unmarked ones follow in their old order.
        ClickUpArrow(dialog);
        EXPECT_THAT(Items(dialog, Selected),
                    ElementsAre("Invert Image 1", "Noise Removal 2", "Deskew 1", "Noise Removal 1"));
        SetFocus(GetDlgItem(dialog, Selected));
        PressKey(GetFocus(), VK_TAB);  // onto the arrows
        // The block is still marked and moves one place down, behind "Deskew 1".
        PressKey(GetFocus(), VK_DOWN);
        EXPECT_THAT(Items(dialog, Selected),
                    ElementsAre("Deskew 1", "Invert Image 1", "Noise Removal 2", "Noise Removal 1"));

        Mark(dialog, Selected, {"Noise Removal 1"});
        PressKey(GetDlgItem(dialog, Selected), VK_DELETE);
        Mark(dialog, Selected, {"Noise Removal 2"});
        user.onDialog([](HWND settings) {
            SaveWindowPicture(settings, testing::TempDir() + "noise.png");
            SendDlgItemMessage(settings, 100, CB_SETCURSEL, 3, 0);
            ClickControl(GetDlgItem(settings, IDOK));
        });
        Click(dialog, Configure);
        SaveWindowPicture(dialog, testing::TempDir() + "filters.png");
    });
    EXPECT_EQ(host.Get(deskew), 1) << "this one has a setting of its own";
    EXPECT_EQ(host.Get(tag::FilterEnabled), 1);
    PutPaper("blank");
    // A blank sheet is white, so black here proves that the chosen filters reached the scan.
    EXPECT_EQ(ScanPage(host).At(300, 300), 0u) << "inverted";

    Open([&](HWND dialog) {
        // The numbers are given anew when the dialog opens: what was "Noise Removal 2" is now the
        // first of its kind.
        EXPECT_THAT(Items(dialog, Selected), ElementsAre("Deskew 1", "Invert Image 1", "Noise Removal 1"));
        Mark(dialog, Selected, {"Deskew 1", "Invert Image 1"});
        Click(dialog, Remove);
        Click(dialog, IDCANCEL);
    });
    // Cancel has dropped the removal, though the settings around it were closed with OK.
    EXPECT_EQ(host.Get(deskew), 1);
    Open([&](HWND dialog) {
        Mark(dialog, Selected, {"Deskew 1", "Invert Image 1", "Noise Removal 1"});
        Click(dialog, Remove);
    });
    EXPECT_EQ(host.Get(deskew), 0);
    EXPECT_EQ(host.Get(tag::FilterEnabled), 0);
}

TEST_F(FilterDialog, ClosesWithItsDriver) {
    // A copy, because LW1_CloseModule gets the host's own record while the call through this one
    // is still running.
    const ModuleRecord driver = host.driver;
    user.onDialog([&](HWND settings) {
        // Closes the driver while both of its dialogs are open. They have to go away by
        // themselves, or ShowSetupDialog would not return.
        user.onDialog([&](HWND) { LW1_CloseModule(&host.driver); });
        Click(settings, imageFilters);
    });
    const Deadline soon(5000);
    EXPECT_EQ(driver.Send(message::ShowSetupDialog), 0);
    EXPECT_FALSE(soon.Passed());
}

TEST_F(FilterDialog, OffersWhatSuitsThePages) {
    Open([](HWND dialog) { EXPECT_EQ(Items(dialog, Available).size(), 15u); });
    // Three samples of 8 bits are colour pages, for which four of the 15 filters remain.
    host.Set(tag::SamplesPerPixel, 3);
    host.Set(tag::BitsPerSample, 8);
    Open([](HWND dialog) {
        EXPECT_THAT(Items(dialog, Available), ElementsAre("Barcode Detection", "Black Overscan Removal",
                                                          "Deskew", "Patchcode Detection"));
    });
}

TEST_F(FilterDialog, HasGermanNamesForAll) {
    std::ifstream file(std::string(std::getenv("SCANNING_SOURCE")) + "/kit/dialogs/standard.loc");
    const std::string texts{std::istreambuf_iterator(file), {}};
    // Accepts an empty text, the name of a code, or one with a translation right behind it: for
    // "Deskew" the file must have the line "English=Deskew" and then one that begins with
    // "German=".
    const auto expectGerman = [&](const std::string& text) {
        constexpr const char* codes[] = {"Codabar", "Code ", "EAN ", "UCC ", "UPC "};
        const bool isName =
            std::ranges::any_of(codes, [&](const char* code) { return text.starts_with(code); });
        EXPECT_TRUE(text.empty() || isName || texts.find("English=" + text + "\nGerman=") != texts.npos)
            << text;
    };
    const auto expectAllGerman = [&](HWND settings) {
        for (HWND control = GetWindow(settings, GW_CHILD); control;
             control = GetWindow(control, GW_HWNDNEXT)) {
            expectGerman(WindowText(control));
            // Asked of every control; those that aren't combo boxes don't know the message and
            // leave the loop without a round.
            const LRESULT choices = SendMessage(control, CB_GETCOUNT, 0, 0);
            for (LRESULT choice = 0; choice < choices; ++choice) {
                char text[256] = "";
                SendMessage(control, CB_GETLBTEXT, static_cast<WPARAM>(choice),
                            reinterpret_cast<LPARAM>(text));
                expectGerman(text);
            }
        }
        ClickControl(GetDlgItem(settings, IDCANCEL));
    };
    Open([&](HWND dialog) {
        for (const std::string& name : Items(dialog, Available)) {
            expectGerman(name);
            Mark(dialog, Available, {name.c_str()});
            Click(dialog, Add);
            // Each filter is added once, so its number is 1.
            Mark(dialog, Selected, {(name + " 1").c_str()});
            // Filters without a dialog of their own have nothing more to check.
            if (!IsWindowEnabled(GetDlgItem(dialog, Configure))) continue;
            user.onDialog(expectAllGerman);
            Click(dialog, Configure);
        }
        Click(dialog, IDCANCEL);
    });
}

TEST_F(FilterDialog, KeepsWhatItDoesntOffer) {
    Open([&](HWND dialog) {
        Mark(dialog, Available, {"Barcode Detection"});
        Click(dialog, Add);
        // The item is still marked after the first click, so this adds it again.
        Click(dialog, Add);  // the second one becomes a setting of its own
    });
    user.onDialog([](HWND dialog) {
        EXPECT_THAT(Items(dialog, Available), testing::Not(testing::Contains("Barcode Detection")));
        EXPECT_THAT(Items(dialog, Selected), ElementsAre("Barcode Detection 1"));
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    // Opens the filter dialog directly, without the settings around it. Opened this way it doesn't
    // offer bar codes, but must keep the one that was chosen before.
    host.Set(tag::FilterConfigure, 1);
    EXPECT_THAT(user.messages(), IsEmpty());
}

TEST_F(FilterDialog, ChoosesTypesOfBarcodesAlone) {
    // Opens the dialog by its setting, ticks Code 39 and leaves with the given button. All boxes
    // must be empty at the start, in the second call too, since the first one was cancelled.
    const auto choose = [&](int button) {
        user.onDialog([button](HWND types) {
            for (int type = 100; type < 112; ++type) {
                const HWND box = GetDlgItem(types, type);
                EXPECT_EQ(SendMessage(box, BM_GETCHECK, 0, 0), BST_UNCHECKED) << "nothing was looked for";
                if (WindowText(box) == "Code 39") ClickControl(box);
            }
            ClickControl(GetDlgItem(types, button));
        });
        host.Set(barcodeDialog, 1);
        return host.Get(tag::BarType);
    };
    EXPECT_EQ(choose(IDCANCEL), 0);
    EXPECT_EQ(choose(IDOK), code39);
}

TEST_F(FilterDialog, AllTypesOfBarcodesMayMeanNone) {
    for (const char* meansNone : {"0", "1"}) {
        WritePrivateProfileString("internal", "nobarcodeschecked", meansNone, "qelip.ini");
        Open([](HWND dialog) {
            Mark(dialog, Available, {"Barcode Detection"});
            Click(dialog, Add);
        });
        // With "1", a choice of all types is stored as none and leaves the tag 0; with "0" the
        // types are entered.
        EXPECT_EQ(host.Get(tag::BarType) == 0, *meansNone == '1');
        // The second round must not find the filter and types of the first.
        host.driver.Send(message::ResetTags);
    }
    // A null value deletes the entry, so other tests don't meet it.
    WritePrivateProfileString("internal", "nobarcodeschecked", nullptr, "qelip.ini");
}

TEST_F(FilterDialog, ChoosesWhichCodesAreRead) {
    Open([&](HWND dialog) {
        Mark(dialog, Available, {"Barcode Detection", "Patchcode Detection"});
        Click(dialog, Add);
        Mark(dialog, Selected, {"Patchcode Detection 1"});
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Configure)));
        Mark(dialog, Selected, {"Barcode Detection 1"});
        user.onDialog([](HWND types) {
            SaveWindowPicture(types, testing::TempDir() + "barcodes.png");
            // A filter that was just added starts with its types ticked, unlike the dialog in
            // ChoosesTypesOfBarcodesAlone, so these clicks take away all but Code 39.
            for (int type = 100; type < 112; ++type) {
                if (WindowText(GetDlgItem(types, type)) != "Code 39") ClickControl(GetDlgItem(types, type));
            }
            ClickControl(GetDlgItem(types, IDOK));
        });
        Click(dialog, Configure);
    });
    LONG types[2] = {};
    for (int element = 0; element < 2; ++element)
        host.driver.Send(message::GetLong, TagParameter(tag::BarType, element), &types[element]);
    // Both detectors share the one list of types, and their order in it doesn't matter.
    EXPECT_THAT(types, testing::UnorderedElementsAre(code39, patchcodes));
    PutPaper("barcode:BATCH-7");
    EXPECT_THAT(ReadCodes(host), testing::Contains("BATCH-7"));
}

}  // namespace
