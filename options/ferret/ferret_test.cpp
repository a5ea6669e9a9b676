// A Velmor scanner's options, as its driver asks for them and as its user sets them.
#include "options/ferret.h"

#include <gmock/gmock.h>

#include <cstring>

#include "options/ferret/resource.h"
#include "options/marten.h"
#include "options/shared/testing/dialog_hands.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"
#include "platform/system/time.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr char file[] = "C:\\Kvt\\Host.INI";

// What the host's functions have heard, and what they answer.
int changes = 0;
std::string news;  // "i" for the index, "o" for options
// Global, because the host's functions are plain pointers and their lambdas can capture nothing of
// the fixture.
LONG calibration = CalibrationReady, cleaning = CleaningRuns;
std::vector<LONG> tasks;
// Each \000 ends after three octal digits, so 17 and 88 stay text. The length is given because the
// string has zeros inside: 5 + 1 + 2 + 1 + 2 characters and the closing zero make 12.
const std::string lastIndex("Front\00017\00088", 12);

class Ferret : public testing::Test {
  protected:
    // Each test starts without the profile and without KVT.INI, so nothing that an earlier one
    // stored there is read. The path for MakeSureDirectoryPathExists ends in a backslash, or its
    // last part would be taken for a file name.
    Ferret() {
        MakeSureDirectoryPathExists("C:\\Kvt\\");
        DeleteFile(file);
        DeleteFile("C:\\Kvt\\KVT.INI");
        WritePrivateProfileString("ebv-kvt", "KvtDrvs", "C:\\Kvt", "WIN.INI");
        changes = 0;
        news.clear();
        tasks.clear();
        // Tests compare with 128 to see that a threshold was left alone.
        front_.threshold = back_.threshold = 128;
    }
    // Runs before the members go, so the records still exist while the library unloads. Unloading
    // also ends its static provider, and the next test gets a new one.
    ~Ferret() override {
        if (module_) FreeLibrary(module_);
    }
    // Can be called again: the library is loaded once, and later calls hand over the same records
    // anew, with whatever the test has changed in them.
    LONG Begin() {
        if (!module_) module_ = LoadLibrary("ferret");
        return FindExport<InitOptDllFunction>(module_, "InitOptDll")(&scanner_, &data_, &host_);
    }
    // Fills in what a test leaves out. A section or language that is given stays; the profile is
    // always the test's own file.
    LONG Ask(ExtOptRequest request) {
        request.profile = file;
        if (!request.section) request.section = "Velmor";
        if (!request.language) request.language = 9;
        return FindExport<ExtOptFunction>(module_, "ExtOpt")(SCN_EXT_OPTIONS, &request);
    }
    // The script must be in place before the request, because the dialog is modal and Ask returns
    // after it has closed.
    LONG ShowSetup(const std::function<void(HWND)>& act) {
        user_.onDialog(act);
        return Ask({.function = DPE_FUNC_DIALOGSHOW});
    }
    // Unloading drops what the library remembers, and clearing the records drops what the host
    // had, so later values can come from a store alone. parameters_ and values_ are left as they
    // are.
    void Forget() {  // the host starts anew
        FreeLibrary(std::exchange(module_, 0));
        front_ = back_ = {};
        device_ = {};
        control_ = {};
        EXPECT_EQ(Begin(), 1);
    }

    VelmorInquiry inquiry_{{}, {'V', 'e', 'l', 'm', 'o', 'r'}, {'V', 'S', '-', '2', '0'}, {'1', '.', '0'}};
    // The methods go from 0 to 2. Levels run from 1 to 9 for VelmorAuto and from 1 to 128 for
    // VelmorClarix.
    VelmorRanges ranges_{{}, VelmorFixed, VelmorClarix, {{0, 1, 9, 0}, {0, 1, 128, 0}}};
    // A scanner with nearly everything; tests take abilities away from it.
    VelmorAbilities abilities_{.sides = 2,
                               .lastDoubleFeedMode = DoubleFeedInactive,
                               .canSkipLengthControl = 1,
                               .canFeedByHand = 1,
                               .clarixFilters = 9,
                               .hasIndex = 1,
                               .doubleFeedSensor = 1,
                               .cleansRollers = 1,
                               .calibratesWhite = 1};
    VelmorScanner scanner_{.inquiry = &inquiry_, .ranges = &ranges_, .abilities = &abilities_};
    VelmorSide front_{}, back_{};
    VelmorDevice device_{};
    IndexControlBlock control_{};
    IndexParameterBlock parameters_{};
    IndexValueBlock values_{};
    // The library gets the addresses of the fixture's members, so tests see what it sets right
    // there. A pointer changed here is made known with another Begin.
    VelmorData data_{.front = &front_,
                     .back = &back_,
                     .device = &device_,
                     .indexParameters = &parameters_,
                     .indexControl = &control_,
                     .indexValues = &values_};
    VelmorHost host_{.optionsChanged =
                         [] {
                             ++changes;
                             news += 'o';
                         },
                     .lastIndex = [](char* record, LONG) -> LONG {
                         // copy() adds no zero of its own; the 12 characters already have the last
                         // one.
                         return static_cast<LONG>(lastIndex.copy(record, lastIndex.size()));
                     },
                     .indexOrCalibration = [](LONG subject, LONG task) -> LONG {
                         // The subject tells the two uses of this function apart: -1 is the
                         // calibration, 1 the news that the index has changed.
                         if (subject == -1) tasks.push_back(task);
                         if (subject == 1) news += 'i';
                         return calibration;
                     },
                     .aroundCounters = [](LONG, LONG) {},
                     .cleanRollers = [](LONG task) -> LONG {
                         tasks.push_back(task);
                         return cleaning;
                     }};
    HMODULE module_ = 0;
    ModalScript user_;
};

// Goes through the answers for what isn't there yet or can't be used: the records, a function, a
// block, an open sheet, a valid address.
TEST_F(Ferret, TellsWhatIsMissing) {
    module_ = LoadLibrary("ferret");
    const auto query = FindExport<LONG()>(module_, "kvt_ext_querydialog");
    // Asked before InitOptDll, so there are no records at all.
    EXPECT_EQ(query(), 7);
    // One below velmorRevision, so the records are refused and the dialog can't be shown either.
    scanner_.revision = 15;
    EXPECT_EQ(Begin(), 0);
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 1);
    scanner_.revision = 16;
    EXPECT_EQ(Begin(), 1);
    EXPECT_EQ(query(), 0);
    EXPECT_EQ(Ask({.function = DPE_FUNC_SET_MEASURE_CB}), -1);
    // No block is given to write into.
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_PARAMS}), 64);
    OptionBlock block;
    EXPECT_EQ(Ask({.function = DPE_FUNC_READ_PARAMS, .argument = reinterpret_cast<INT_PTR>(&block)}), 8);
    // No sheet is open whose pages could be written.
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_DIALOG, .argument = reinterpret_cast<INT_PTR>(&block)}), 128);
    // The size is right, 2560 bytes, but the content isn't the library's own, which gives another
    // answer than a missing block.
    std::vector<char> foreign(2560, 'x');
    block = {foreign.size(), foreign.data()};
    EXPECT_EQ(Ask({.function = DPE_FUNC_READ_PARAMS, .argument = reinterpret_cast<INT_PTR>(&block)}), 1);
    // The size still says 2560, but nothing can be read at address 16. The library has to answer 8
    // and not crash.
    block.data = reinterpret_cast<void*>(16);
    EXPECT_EQ(Ask({.function = DPE_FUNC_READ_PARAMS, .argument = reinterpret_cast<INT_PTR>(&block)}), 8);
    // The device record goes away while the sheet is open. OK then has no place for the device
    // options, and the threshold of 90 isn't set either: the options are taken together or not at
    // all.
    ShowSetup([&](HWND sheet) {
        TypeOver(ShowPage(sheet, 1), BRIGHTNESS, "90");
        data_.device = nullptr;
        Begin();
        Click(sheet, IDOK);
    });
    data_.device = &device_;
    Begin();
    EXPECT_EQ(front_.threshold, 128) << "there was no place for the others";
    EXPECT_EQ(changes, 0);

    std::vector<std::string> lines;
    // The address of the list travels as the context, because the callback is a plain function
    // pointer.
    const OptionReport report{reinterpret_cast<INT_PTR>(&lines), 0,
                              [](INT_PTR context, LONG, const char* line) {
                                  reinterpret_cast<std::vector<std::string>*>(context)->push_back(line);
                              }};
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIAG_STAT, .argument = reinterpret_cast<INT_PTR>(&report)}), 0);
    EXPECT_THAT(lines, Contains(HasSubstr("F_Threshold  128")));
    // The constructor has deleted KVT.INI, so no cleaning is on record and this date stands in its
    // place.
    EXPECT_THAT(lines, Contains(HasSubstr("Last RollerCleaning   Saturday, 01/01/2000")));
}

TEST_F(Ferret, TakesWhatTheUserSets) {
    Begin();
    const LONG result = ShowSetup([&](HWND sheet) {
        EXPECT_EQ(WindowText(sheet), "Options of Velmor VS-20 (1.0) ");
        const HWND device = ShowPage(sheet, 0);
        // The scanner can tell places, so all five modes are listed and the line equals the mode,
        // here 4.
        Choose(device, DOUBLE_FEED, DoubleFeedInactive);
        Choose(device, FILL_SHORT, 1);
        Click(device, BY_HAND);
        const HWND front = ShowPage(sheet, 1);
        // The method is still VelmorFixed, which has no level to set.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(front, CONTRAST)));
        TypeOver(front, BRIGHTNESS, "90");
        Choose(front, METHOD, VelmorClarix);
        TypeOver(front, CONTRAST, "64");
        Choose(front, FILTER, 3);
        Click(front, TRACK_CONTRAST);
        EXPECT_EQ(front_.threshold, 128) << "not yet";
        Click(sheet, IDOK);
    });
    EXPECT_EQ(result, IDOK);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(device_.doubleFeedMode, DoubleFeedInactive);
    EXPECT_EQ(device_.feedsByHand, 1);
    EXPECT_EQ(front_.threshold, 90);
    EXPECT_EQ(front_.method, VelmorClarix);
    // Typed was 64: the stored level is one higher, since the levels of VelmorClarix begin at 1.
    EXPECT_EQ(front_.level, 65);
    // The filter's number and the tracking bit share a byte: 3 + 128 = 131.
    EXPECT_EQ(front_.clarix, 3 | TrackContrast);
    // The fill is chosen once, on the device page, and has to reach both sides.
    EXPECT_EQ(front_.fill, FillBelowShort);
    EXPECT_EQ(back_.fill, FillBelowShort);
    EXPECT_EQ(back_.threshold, 128) << "nobody has opened its page";
    EXPECT_EQ(Ask({.function = DPE_FUNC_W32_PAGESREMOVED}), 1) << "the index page";

    // What is typed before Cancel leaves the record at 90.
    EXPECT_EQ(ShowSetup([&](HWND sheet) {
                  TypeOver(ShowPage(sheet, 1), BRIGHTNESS, "20");
                  Click(sheet, IDCANCEL);
              }),
              IDCANCEL);
    EXPECT_EQ(front_.threshold, 90);
}

// Showing a page puts the level into a text and OK reads it again. Were the two steps not exact
// opposites, the level 1 would come back as 0 or 2.
TEST_F(Ferret, ChangesNothingWhenItsPagesAreOnlyLookedAt) {
    Begin();
    front_.method = VelmorAuto;
    front_.level = 1;
    user_.onDialog([&](HWND sheet) {
        for (const int page : {2, 1}) ShowPage(sheet, page);
        Click(sheet, IDOK);
    });
    // 1 is IDOK.
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 1);
    EXPECT_EQ(front_.level, 1);
}

// For each store: write, unload the library and clear the records, read, and compare with what was
// there before.
TEST_F(Ferret, BringsOptionsBackFromEveryStore) {
    Begin();
    OptionBlock block;
    const auto memory = reinterpret_cast<INT_PTR>(&block);
    const struct {
        OptionFunction write, read;
    } stores[] = {{DPE_FUNC_WRITEPROFILE, DPE_FUNC_READPROFILE},
                  {DPE_FUNC_WRITE_PARAMS, DPE_FUNC_READ_PARAMS},
                  {DPE_FUNC_WRITE_REGISTRY, DPE_FUNC_READ_REGISTRY}};
    for (const auto& store : stores) {
        // 0x49 is the filter 9, the last that the scanner has, with TrackBrightness: 9 + 64.
        // Below, 0x82 is the filter 2 with TrackContrast. Both sides have the same fill, because
        // the user sets it once for both.
        front_ = {
            .threshold = 77, .method = VelmorAuto, .level = 5, .fill = FillBesideSkewed, .clarix = 0x49};
        back_ = {
            .threshold = 99, .method = VelmorClarix, .level = 100, .fill = FillBesideSkewed, .clarix = 0x82};
        device_ = {.doubleFeedMode = DoubleFeedReduced, .skipsLengthControl = 1, .feedsByHand = 0};
        control_[3] = 0x80;
        const VelmorSide front = front_, back = back_;
        // For the registry the section is a key's path, beginning with its root.
        const char* place = store.write == DPE_FUNC_WRITE_REGISTRY ? "hkcu\\Software\\Host" : "Velmor";
        EXPECT_EQ(Ask({.function = store.write, .section = place, .argument = memory}), 0);
        // The block's memory comes from the library, which Forget unloads, so the bytes are copied
        // and the block is pointed at the copy. The other two stores leave block.data null.
        std::vector<char> copy(2560);
        if (block.data) {
            EXPECT_EQ(block.size, copy.size());
            copy.assign(static_cast<char*>(block.data), static_cast<char*>(block.data) + block.size);
            block.data = copy.data();
        }
        Forget();
        EXPECT_EQ(Ask({.function = store.read, .section = place, .argument = memory}), 0);
        // VelmorSide consists of bytes and has no padding, so memcmp is exact and covers the
        // reserved bytes too.
        EXPECT_EQ(std::memcmp(&front_, &front, sizeof(front)), 0) << store.read;
        EXPECT_EQ(std::memcmp(&back_, &back, sizeof(back)), 0) << store.read;
        EXPECT_EQ(device_.doubleFeedMode, DoubleFeedReduced);
        EXPECT_EQ(device_.skipsLengthControl, 1);
        EXPECT_EQ(control_[3], 0x80) << "marten's part";
        // The exchange also empties the news for the next store. One "i" and one "o" mean that
        // neither writing nor Begin tells the host anything.
        EXPECT_EQ(std::exchange(news, ""), "io") << "when the options are told, all of them are there";
        // The block still points into copy, which ends with this turn.
        block = {};
    }
}

// A host may use marten itself, before ferret or while it's there.
TEST_F(Ferret, TakesItsBlocksAlongWhenItGoes) {
    // Once ferret comes before marten, once marten is already at work with blocks of the host's.
    for (const bool isFirst : {true, false}) {
        if (isFirst) Begin();
        const HMODULE marten = LoadLibrary("marten");
        const auto switchTo = FindExport<ModeFunction>(marten, switchMode);
        IndexControlBlock own{};
        IndexParameterBlock ownParameters{};
        const MartenStart start;
        FindExport<InitmartenFunction>(marten, "Initmarten")(&start);
        // From here on marten has blocks of its own host, apart from those in ferret's records.
        FindExport<SetDataPointersFunction>(marten, "SetDataPointers")(&own, &ownParameters, nullptr);
        switchTo(2);
        if (!isFirst) Begin();
        EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
        // ferret goes while marten stays loaded, so marten must no longer touch the blocks that
        // came from ferret.
        FreeLibrary(std::exchange(module_, 0));
        // Also a mark: a write through an old pointer would change the 0x55 that is checked below.
        control_.fill(0x55);  // the host has other things there now
        own[3] = 0x80;
        EXPECT_EQ(switchTo(3), 3);
        // Mode 3 has no set-up yet, so its block is empty. That it is own which changes shows that
        // marten is back at the host's blocks.
        EXPECT_EQ(own[3], 0);
        EXPECT_EQ(control_[3], 0x55);
        EXPECT_EQ(switchTo(2), 2);
        EXPECT_EQ(own[3], 0x80) << "kept for the mode that it had";
        // The next turn has to find marten unloaded, or the order of loading would be no
        // different.
        FreeLibrary(marten);
    }
}

TEST_F(Ferret, SaysWhenTheIndexDoesNotFit) {
    Begin();
    control_.fill(0x90);  // each event switches the endorser off, which is the last of its actions
    parameters_.fill(0x41);
    OptionBlock block;
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_PARAMS, .argument = reinterpret_cast<INT_PTR>(&block)}), 8);
    // After a failure the block stays empty, with no half-written data in it.
    EXPECT_FALSE(block.data);
}

TEST_F(Ferret, HasAPlaceForEachScannerInTheRegistry) {
    // The name was "VS-20" followed by zeros. With a space in the sixth place it ends in one, and
    // the key below must keep it.
    inquiry_.product[5] = ' ';
    Begin();
    const ExtOptRequest write{.function = DPE_FUNC_WRITE_REGISTRY, .section = ""};
    EXPECT_EQ(Ask(write), 0);
    HKEY key = 0;
    ASSERT_EQ(RegOpenKeyEx(HKEY_LOCAL_MACHINE, "Software\\Ebrt\\Special_Opts\\VS-20 ", 0, KEY_READ, &key), 0);
    DWORD size = 0;
    // Without a buffer the call just tells the size, which is that of the block in memory, 2560.
    RegQueryValueEx(key, "OptValues", nullptr, nullptr, nullptr, &size);
    EXPECT_EQ(size, 2560U);
    RegCloseKey(key);
}

TEST_F(Ferret, MendsWhatAProfileHas) {
    Begin();
    // The file was deleted, so there is no section yet; that isn't a failure.
    EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    EXPECT_EQ(front_.threshold, 128) << "a new section changes nothing";

    const auto write = [](const char* key, const char* value) {
        WritePrivateProfileString("Velmor", key, value, file);
    };
    write("ferret ", "4150");
    // A method of 1 is VelmorAuto, and the 5 beside it becomes the level 6: the profile counts
    // levels from 0, the record from 1.
    write("opt_F_IP1", "1");
    write("opt_F_IP2", "5");
    // 64 is beyond the 9 filters, so no filter is set, and the byte holds TrackBrightness alone.
    write("opt_F_VelmorClarixmode", "64");
    write("opt_F_VelmorBTracker", "1");
    // There is no method 3. The back falls to VelmorFixed, and its level to 0 whatever the 5 says.
    write("opt_B_IP1", "3");
    write("opt_B_IP2", "5");
    // The highest double feed mode is 4; 9 becomes 0.
    write("opt_D_DFMode_B", "9");
    {
        // Refuses the question about the older version. The answer is 0 all the same, but nothing
        // is taken from the profile. The script ends with this block, so the next reading is
        // answered by user_ and goes through.
        ModalScript careful;
        careful.answer("made for an older version", IDCANCEL);
        EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    }
    EXPECT_EQ(front_.level, 0);
    EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    EXPECT_EQ(front_.level, 6);
    EXPECT_EQ(front_.clarix, TrackBrightness);
    EXPECT_EQ(back_.method, VelmorFixed);
    EXPECT_EQ(back_.level, 0);
    EXPECT_EQ(device_.doubleFeedMode, 0);
}

TEST_F(Ferret, LivesInTheHostsSheet) {
    Begin();
    // Static, since the callback is a plain function and can't capture a local. It outlives the
    // test, so it is emptied first.
    static std::vector<PROPSHEETPAGE> pages;
    pages.clear();
    Ask({.function = DPE_FUNC_W32_ADDPAGES, .addPage = [](const PROPSHEETPAGE* page, INT_PTR) -> BOOL {
             pages.push_back(*page);
             return TRUE;
         }});
    // Device, front, back and index.
    ASSERT_EQ(pages.size(), 4U);
    PROPSHEETHEADER sheet;
    // Makes the sheet read ppsp as an array of page descriptions and not as handles.
    sheet.dwFlags = PSH_PROPSHEETPAGE;
    sheet.nPages = 4;
    sheet.ppsp = pages.data();
    user_.onDialog([&](HWND window) {
        TypeOver(ShowPage(window, 1), BRIGHTNESS, "50");
        OptionBlock block;
        const auto memory = reinterpret_cast<INT_PTR>(&block);
        // Takes what stands in the pages, though the 50 hasn't been applied. This block is used
        // again below to bring the 50 back.
        EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_DIALOG, .argument = memory}), 0);
        EXPECT_EQ(block.size, 8192U);
        TypeOver(ShowPage(window, 1), BRIGHTNESS, "60");
        SendMessage(window, PSM_APPLY, 0, 0);
        EXPECT_EQ(front_.threshold, 60);
        EXPECT_EQ(changes, 1);
        // Changes on two pages; one Apply has to tell the host once and not for each page.
        Choose(ShowPage(window, 0), DOUBLE_FEED, DoubleFeedReduced);
        TypeOver(ShowPage(window, 1), BRIGHTNESS, "61");
        SendMessage(window, PSM_APPLY, 0, 0);
        EXPECT_EQ(changes, 2) << "once for all pages";
        EXPECT_EQ(front_.threshold, 61);
        // Puts the 50 into the open page. The record still has 61 until SETPARAMS takes over what
        // the pages show.
        EXPECT_EQ(Ask({.function = DPE_FUNC_READ_DIALOG, .argument = memory}), 0);
        EXPECT_EQ(TextOf(ShowPage(window, 1), BRIGHTNESS), "50");
        EXPECT_EQ(Ask({.function = DPE_FUNC_SETPARAMS}), 0);
        EXPECT_EQ(front_.threshold, 50);
        EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
        // Differs from the 50 just stored, so the check shows that reading a profile also renews
        // an open page.
        TypeOver(ShowPage(window, 1), BRIGHTNESS, "70");
        EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
        EXPECT_EQ(TextOf(ShowPage(window, 1), BRIGHTNESS), "50");
        // The pages have to go on working after new records have come, as the 40 below shows.
        EXPECT_EQ(Begin(), 1) << "another scanner, perhaps";
        TypeOver(ShowPage(window, 1), BRIGHTNESS, "40");
        SendMessage(window, PSM_APPLY, 0, 0);
        EXPECT_EQ(front_.threshold, 40);
        // Four pages have been given up. The back page hasn't been shown before this, so it opens
        // with nothing to fill it.
        EXPECT_EQ(Ask({.function = DPE_FUNC_W32_PAGESREMOVED}), 4);
        EXPECT_EQ(TextOf(ShowPage(window, 2), BRIGHTNESS), "") << "a page that comes too late is empty";
        Click(window, IDCANCEL);
    });
    PropertySheet(&sheet);

    // The same descriptions once more, after the pages were given up. The tab still has its title.
    user_.onDialog([&](HWND window) {  // all of them do
        char title[20] = "";
        TCITEM tab;
        tab.mask = TCIF_TEXT;
        tab.pszText = title;
        tab.cchTextMax = sizeof(title);
        SendMessage(GetDlgItem(window, IDC_SHEET_TABS), TCM_GETITEM, 1, reinterpret_cast<LPARAM>(&tab));
        EXPECT_STREQ(title, "Front");
        Click(window, IDCANCEL);
    });
    PropertySheet(&sheet);
}

TEST_F(Ferret, ShowsAndSetsTheIndex) {
    Begin();
    // Each script for an inner dialog is set just before the click that opens it, and the click
    // returns when that dialog has closed.
    ShowSetup([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 3);
        EXPECT_THAT(TextOf(page, LAST_INDEX), HasSubstr("Press Refresh"));
        Click(page, REFRESH);
        // Each zero of the record ends a line.
        EXPECT_EQ(TextOf(page, LAST_INDEX), "Front\r\n17\r\n88\r\n");
        Choose(page, VIEW, 2);
        // The same record as bytes: 46 72 6F 6E 74 is "Front", then a zero, 31 37 for "17" and a
        // zero.
        EXPECT_THAT(TextOf(page, LAST_INDEX), HasSubstr("46 72 6F 6E 74 00 31 37 00"));
        Choose(page, VIEW, 3);
        // The third way names the texts by their place in the record; 17 is the second.
        EXPECT_THAT(TextOf(page, LAST_INDEX), HasSubstr("SequentialID    17"));
        EXPECT_THAT(LookAt(sheet, "ferret-index"), IsEmpty());
        ShowPage(sheet, 3);
        Choose(page, CONFIRM, 1);
        user_.onDialog([&](HWND index) {
            Click(ShowPage(index, 0), 14033);      // looks for patch codes on the front
            Choose(ShowPage(index, 1), 14101, 3);  // three digits for the pages
            Click(index, IDOK);
        });
        Click(page, CONFIGURE);
        Click(sheet, IDOK);
    });
    EXPECT_EQ(ReadParameters(parameters_).counters[0].digits, 3);
    ShowSetup([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 3);
        Choose(page, MODE, 4);  // nobody has set it up
        user_.onDialog([&](HWND index) {
            EXPECT_THAT(WindowText(index), HasSubstr("Mode 5"));
            EXPECT_FALSE(IsDlgButtonChecked(ShowPage(index, 0), 14033));
            Click(index, IDCANCEL);
        });
        Click(page, CONFIGURE);
        Ask({.function = DPE_FUNC_WRITEPROFILE});  // the host's mode is still the first
        // Going to another mode and back must not lose the three digits set up for the first.
        Choose(page, MODE, 7);
        Choose(page, MODE, 0);
        user_.onDialog([&](HWND index) {
            EXPECT_EQ(TextOf(ShowPage(index, 1), 14101), "3 digits");
            Click(index, IDCANCEL);
        });
        Click(page, CONFIGURE);
        Click(sheet, IDCANCEL);
    });
    EXPECT_EQ(ReadParameters(parameters_).counters[0].digits, 3);

    IndexParameters job = ReadParameters(parameters_);  // the host has brought others for its mode
    job.counters[0].digits = 5;
    WriteParameters(parameters_, job);
    // Leaves the host's mode and comes back, which must show the 5 digits from the host's block
    // and not the 3 that are stored. Then it picks a mode, closes the sheet and answers how many
    // digits the block has now.
    const auto look = [&](LONG mode, int end) {
        ShowSetup([&](HWND sheet) {
            const HWND page = ShowPage(sheet, 3);
            Choose(page, MODE, 4);
            Choose(page, MODE, 0);
            user_.onDialog([&](HWND index) {
                EXPECT_EQ(TextOf(ShowPage(index, 1), 14101), "5 digits");
                Click(index, IDCANCEL);
            });
            Click(page, CONFIGURE);
            Choose(page, MODE, mode);
            Click(sheet, end);
        });
        return ReadParameters(parameters_).counters[0].digits;
    };
    EXPECT_EQ(look(4, IDCANCEL), 5);
    EXPECT_EQ(look(4, IDOK), 0) << "nobody has set it up";
    ShowSetup([&](HWND sheet) {
        Choose(ShowPage(sheet, 3), MODE, 0);
        Click(sheet, IDOK);
    });
    EXPECT_EQ(ReadParameters(parameters_).counters[0].digits, 3) << "what is stored for a mode is its user's";
    user_.onDialog([&](HWND counters) {
        EXPECT_EQ(TextOf(counters, DIGITS_A), "3 digits");
        // Digits were set up for the first counter alone.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(counters, COUNTER_B)));
        TypeOver(counters, COUNTER_A, "42");
        Choose(counters, LEVEL, 2);
        Click(counters, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_PRESCAN_CONFIG}), 0);
    EXPECT_EQ(values_[7], 42);
    EXPECT_EQ(ReadValues(values_).level, 2);
    // Confirmed counters wait for the end of the sheet around them. Cancel comes first, while the
    // 42 is still there to compare with: it stays, and OK then makes it 57.
    for (const int answer : {IDCANCEL, IDOK}) {
        ShowSetup([&](HWND sheet) {
            user_.onDialog([](HWND counters) {
                TypeOver(counters, COUNTER_A, "57");
                Click(counters, IDOK);
            });
            Click(ShowPage(sheet, 3), COUNTERS);
            Click(sheet, answer);
        });
        EXPECT_EQ(values_[7], answer == IDOK ? 57 : 42);
    }
}

TEST_F(Ferret, CaresForTheScanner) {
    SYSTEMTIME noon{.wYear = 2026, .wMonth = 3, .wDay = 2, .wHour = 12};
    testclock::SetLocalTime(noon);
    Begin();
    // Moving the clock isn't enough: the dialogs act on it when their waiting messages are run.
    const auto pass = [](DWORD seconds) {
        testclock::Advance(seconds * 1000);
        RunWaitingMessages();
    };
    // With -1 the request is answered without a dialog; 1 opens it.
    EXPECT_EQ(Ask({.function = DPE_FUNC_WHITE_CALIBR, .argument = -1}), 0);
    for (const LONG end : {CalibrationFailed, CalibrationDone}) {
        user_.onDialog([&](HWND dialog) {
            calibration = CalibrationRuns;
            Click(dialog, CALIBRATION_START);
            // 3725 seconds are 3600 + 120 + 5, shown as 01:02:05.
            pass(3725);
            EXPECT_THAT(TextOf(dialog, CALIBRATION_TIME), HasSubstr("01:02:05"));
            // While the calibration runs the dialog refuses to close and says so, which gives the
            // first message of each turn.
            SendMessage(dialog, WM_CLOSE, 0, 0);
            EXPECT_TRUE(IsWindow(dialog));
            // The dialog learns of the end when it next asks the host, one second later.
            calibration = end;
            pass(1);
        });
        EXPECT_EQ(Ask({.function = DPE_FUNC_WHITE_CALIBR, .argument = 1}), 0);
    }
    std::vector<std::string> texts;
    for (const ShownMessage& message : user_.messages()) texts.push_back(message.text);
    EXPECT_THAT(texts, ElementsAre(HasSubstr("cannot be closed"), HasSubstr("failed"),
                                   HasSubstr("cannot be closed"), HasSubstr("completed")));
    // 3725 seconds and the one after make 1 hour, 2 minutes and 6 seconds.
    EXPECT_EQ(ReadIniText("ferret", "m_tspLastWC", "", "C:\\Kvt\\KVT.INI"), "00,01,02,06");

    user_.onDialog([&](HWND dialog) {
        cleaning = CleaningRuns;
        Click(dialog, CLEANING_START);
        EXPECT_THAT(TextOf(dialog, CLEANING_NOTE), HasSubstr("Started at "));
        pass(60);
        // Stopping is a request: the cleaning counts as over when the host answers CleaningEnded.
        // That second belongs to it, so 60 + 1 seconds give 00:01:01.
        Click(dialog, CLEANING_START);  // stops
        cleaning = CleaningEnded;
        pass(1);
        Click(dialog, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_CLEAN_ROLLER, .argument = 1}), 0);
    // With the library loaded anew, the dates and the duration can't come from its memory.
    Forget();
    ShowSetup([&](HWND sheet) {
        EXPECT_THAT(TextOf(ShowPage(sheet, 0), LAST_CALIBRATION), HasSubstr("Monday, 03/02/2026"));
        EXPECT_THAT(TextOf(ShowPage(sheet, 0), LAST_CLEANING), HasSubstr("Last duration was 00:01:01"));
        Click(sheet, IDCANCEL);
    });
    testclock::Restore();
}

TEST_F(Ferret, FollowsTheHostsSettingsFile) {
    // Written before Begin, after the constructor has deleted the file.
    WritePrivateProfileString("ferret", "m_bForceFixedRanges", "1", "C:\\Kvt\\KVT.INI");
    WritePrivateProfileString("ferret", "m_iForceTMax", "6", "C:\\Kvt\\KVT.INI");
    Begin();
    ShowSetup([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 1);
        Choose(page, METHOD, VelmorAuto);
        // The scanner itself would allow 9 for VelmorAuto. The file lowers the limit to 6, for the
        // typed number and for the range beside it.
        TypeOver(page, CONTRAST, "9");
        EXPECT_EQ(TextOf(page, CONTRAST), "6");
        EXPECT_EQ(TextOf(page, CONTRAST_RANGE), "1 to 6");
        Click(sheet, IDCANCEL);
    });
}

TEST_F(Ferret, ShowsOnlyWhatTheScannerHas) {
    ranges_.lastMethod = VelmorAuto;
    // Replaces the whole record, so each ability not named here is 0.
    abilities_ = {.sides = 1};
    Begin();
    ShowSetup([&](HWND sheet) {
        EXPECT_THAT(LookAt(sheet, "ferret-small"), IsEmpty());
        // One side and no index leave two pages, device and front, so there is no page 2.
        EXPECT_FALSE(ShowPage(sheet, 2));
        for (const int control : {DOUBLE_FEED, NO_LENGTH_CONTROL, CALIBRATE, CLEAN})
            EXPECT_FALSE(IsWindowVisible(GetDlgItem(ShowPage(sheet, 0), control))) << control;
        // The filters belong to VelmorClarix, which lies above the last method here.
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(ShowPage(sheet, 1), FILTER)));
        Click(sheet, IDCANCEL);
    });
}

TEST_F(Ferret, LooksWellInBothLanguages) {
    for (const char* number : {"m_nAllRC", "m_nAllWC"})
        WritePrivateProfileString("ferret", number, "1", "C:\\Kvt\\KVT.INI");
    Begin();
    // 7 is German and 9 English, as in the language numbers of Windows.
    for (const LONG language : {7, 9}) {
        const std::string name = "ferret-" + std::to_string(language);
        user_.onDialog([&](HWND sheet) {
            Click(ShowPage(sheet, 3), REFRESH);
            Choose(ShowPage(sheet, 3), VIEW, 3);
            EXPECT_THAT(LookAt(sheet, name), IsEmpty());
            const std::tuple<int, int, const char*> buttons[] = {
                {0, CALIBRATE, "-calibration"}, {0, CLEAN, "-cleaning"}, {3, COUNTERS, "-counters"}};
            for (const auto& [page, button, dialogName] : buttons) {
                // The name is made when the script is set and kept in it as a copy.
                user_.onDialog([&, end = name + dialogName](HWND dialog) {
                    // Just one of the three dialogs has this button. It is looked at while the
                    // cleaning runs, so its Cancel brings the message counted at the end, once for
                    // each language.
                    if (GetDlgItem(dialog, CLEANING_START)) Click(dialog, CLEANING_START);
                    EXPECT_THAT(LookAt(dialog, end), IsEmpty());
                    SendMessage(dialog, WM_COMMAND, IDCANCEL, 0);
                });
                Click(ShowPage(sheet, page), button);
            }
            Click(sheet, IDCANCEL);
        });
        EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW, .language = language}), IDCANCEL);
    }
    EXPECT_EQ(user_.messages().size(), 2U) << "only that the cleaning still runs";
}

}  // namespace
