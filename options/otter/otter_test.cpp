// A Parvex scanner's options, as its driver asks for them.
#include "options/otter.h"

#include <gmock/gmock.h>

#include <cstring>
#include <map>

#include "options/host/parvex_values.h"
#include "options/otter/gamma.h"
#include "options/otter/resource.h"
#include "options/shared/testing/dialog_hands.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"

namespace {

using testing::Contains;
using testing::HasSubstr;

// Ask puts this profile into each request. It's a real file that outlasts a test, so the fixture
// deletes it before the next one starts.
constexpr char file[] = "C:\\Kvt\\Host.INI";

// The exchange function is a plain function pointer without a context of its own, so it finds the
// values of the running test through this pointer. Begin sets it.
ParvexValues* values = nullptr;

// Loads the library as a host would, hands it the records of a driver and a scanner, and sends it
// requests through its exports. The scanner's side is values_, which a test fills with Set and
// looks at afterwards, while user_ plays the user in modal dialogs. Begin comes before Set,
// because it resets values_; a test that wants another board or scanner changes those records
// before Begin.
class Otter : public testing::Test {
  protected:
    // Files survive from one test to the next, so the profile and the settings are removed here.
    // The folder's name ends with a backslash because MakeSureDirectoryPathExists takes whatever
    // follows the last one for a file name and doesn't create it.
    Otter() {
        MakeSureDirectoryPathExists("C:\\Kvt\\FIL\\");
        DeleteFile(file);
        DeleteFile("C:\\Kvt\\KVT.INI");
        WritePrivateProfileString("ebv-kvt", "KvtDrvs", "C:\\Kvt", "WIN.INI");
    }
    ~Otter() override {
        if (module_) FreeLibrary(module_);
    }
    // Unloading comes first: loading a library that is still loaded would only raise its count and
    // keep its static state. As values_ is reset as well, whatever a test finds after a second
    // Begin must have come out of a store.
    void Begin() {  // or the host starts anew
        if (module_) FreeLibrary(module_);
        module_ = LoadLibrary("otter");
        values_ = {};
        values = &values_;
        Start();
    }
    // Can be called again without unloading, as when the host starts anew while the library stays.
    // The two records are locals and gone after the call, so the library can't go on using their
    // addresses. With `hasFunction` false it's left without any way to reach the scanner.
    void Start(bool hasFunction = true) {
        ParvexInfo info{.driver = &driver_, .board = &board_, .scanner = &scanner_};
        // Flipped before the function is chosen, so each start hands over the other instance of
        // Exchange. After a change from false to true, that is Exchange<true>, and a call through
        // the former Exchange<false> no longer matches.
        host = !host;
        ParvexFunctions functions{.exchange = !hasFunction ? nullptr
                                              : host       ? Exchange<true>
                                                           : Exchange<false>};
        FindExport<InitOptDllFunction>(module_, "InitOptDll")(&info, nullptr, &functions);
    }
    // Each start is another module's of the host.
    template <bool caller>
    static LONG Exchange(LONG value, LONG side, LONG operation, void* data) {
        // Fails when the library has kept the function of an earlier start and calls it after a
        // new one.
        EXPECT_EQ(caller, host) << "its module has gone";
        // Each byte of the largest deskew options is set, so no parameter looks as if the scanner
        // lacked it. The 0 behind the comma is the result, which means success.
        if (value == SD_DESKEW_OPTION && operation == GET_MAX)
            return std::memset(data, 0xFF, sizeof(DeskewOptions)), 0;
        return values->Exchange(value, side, operation, data);
    }
    static inline bool host = false;
    // The request is a copy, so its defaults can be filled in here. Section and language are
    // replaced only when they are null or zero; a test that names its own, such as 7 for the
    // German texts, keeps them.
    LONG Ask(ExtOptRequest request) {
        request.profile = file;
        if (!request.section) request.section = "Parvex";
        if (!request.language) request.language = 9;
        return FindExport<ExtOptFunction>(module_, "ExtOpt")(SCN_EXT_OPTIONS, &request);
    }
    // Goes to the scanner's values directly and not through the library, as if the scanner had
    // been set up that way. The type is deduced from the argument and its address is passed on
    // untyped, which is why callers write LONG{...} around enumerators.
    template <typename Data>
    void Set(ParvexValue value, LONG side, Data data) {
        EXPECT_EQ(values_.Exchange(value, side, SET_VAL, &data), 0);
    }

    ParvexDriver driver_;
    ParvexBoard board_{.level = 'D'};
    ParvexScanner scanner_{.name = "Parvex TQ", .hasBack = 1};
    ParvexValues values_;
    HMODULE module_ = 0;
    ModalScript user_;
};

// For each store, unusual values are set, written, forgotten by a new Begin and read again. A
// value that isn't carried by the store shows up as the scanner's default.
TEST_F(Otter, BringsOptionsBackFromEveryStore) {
    Begin();
    OptionBlock block;
    const auto memory = reinterpret_cast<INT_PTR>(&block);
    const struct {
        OptionFunction write, read;
        const char* place;
    } stores[] = {{DPE_FUNC_WRITEPROFILE, DPE_FUNC_READPROFILE, "Parvex"},
                  {DPE_FUNC_WRITE_PARAMS, DPE_FUNC_READ_PARAMS, ""},
                  {DPE_FUNC_WRITE_REGISTRY, DPE_FUNC_READ_REGISTRY, "hkcu\\Software\\Host\\"}};
    for (const auto& store : stores) {
        Begin();
        Set(SD_INPUTMODE, 0, LONG{InputManual});
        Set(SD_FEEDERADJUST, 0, LONG{17});
        Set(SD_FRAME, 1, ParvexFrame{.crop = 1});
        Set(SD_COLORMODE, 0, DWORD{FrontGrey | BackBlackAndWhite});
        // 60000 is beyond a signed 16-bit number and 0xF0000001 beyond a signed 32-bit one, so a
        // store that goes through too small or signed a type brings back something else.
        Set(SD_DESKEW_OPTION, 1, DeskewOptions{.doDeskew = 1, .fillColor = 0xF0000001, .maxRatio = 60000});
        Set(SD_THRESHOLD_OPTION, 2, ThresholdOptions{.staticThreshold = 200, .destFrame = 3});
        Set(SD_USE_GAMMATABLE_COLOR, 2, LONG{1});
        std::array<BYTE, 768> tones{};
        // One entry in the first 256 and one in the last (700 = 512 + 188), so that a table cut
        // short or put together in the wrong order is noticed.
        tones[3] = 9, tones[700] = 7;
        Set(SD_GAMMATABLE_COLOR, 2, tones);
        EXPECT_EQ(Ask({.function = store.write, .section = store.place, .argument = memory}), 0);
        std::vector<char> copy(16384);
        // The block's memory comes from the library, which the next Begin unloads. Its content is
        // therefore copied and the block pointed at the copy before it's read again.
        if (store.write == DPE_FUNC_WRITE_PARAMS) {
            ASSERT_EQ(block.size, copy.size());
            copy.assign(static_cast<char*>(block.data), static_cast<char*>(block.data) + block.size);
            block.data = copy.data();
        }
        // From here the library and the scanner know nothing of the values above; what follows
        // comes from the store.
        Begin();
        EXPECT_EQ(Ask({.function = store.read, .section = store.place, .argument = memory}), 0);
        EXPECT_EQ(values_.Get(SD_INPUTMODE), InputManual) << store.read;
        EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 17);
        EXPECT_EQ(values_.Get<ParvexFrame>(SD_FRAME, 1).crop, 1);
        EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), FrontGrey | BackBlackAndWhite);
        const auto deskew = values_.Get<DeskewOptions>(SD_DESKEW_OPTION, 1);
        EXPECT_EQ(deskew.doDeskew, 1);
        EXPECT_EQ(deskew.fillColor, 0xF0000001);
        EXPECT_EQ(deskew.maxRatio, 60000);
        EXPECT_EQ(values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, 2).staticThreshold, 200);
        EXPECT_EQ(values_.Table(SD_GAMMATABLE_COLOR, 2)[3], 9);
        EXPECT_EQ(values_.Table(SD_GAMMATABLE_COLOR, 2)[700], 7);
        EXPECT_EQ(values_.Complaints(), 0);
    }
}

// A folder with the file's name makes every attempt to write the file fail. Once it's gone the
// same request succeeds, so the failure mustn't be remembered.
TEST_F(Otter, TellsThatAProfileCannotBeWritten) {
    constexpr LONG notStored = 8;
    Begin();
    // Works only while no file has this name; the fixture has deleted it. Without the folder the
    // next check would mean nothing, hence ASSERT.
    ASSERT_TRUE(CreateDirectory(file, nullptr));  // in its place
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), notStored);
    EXPECT_TRUE(RemoveDirectory(file));
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);

    constexpr char tables[] = "C:\\Kvt\\GTC\\OPT760S.GTC";  // a file of their own
    // With 0 the gamma tables go to a file of their own instead of the profile. It's written
    // before Begin, so that the newly loaded library finds it.
    WritePrivateProfileString("otter", "m_bHandleGammaOSKA", "0", "C:\\Kvt\\KVT.INI");
    Begin();
    Set(SD_USE_GAMMATABLE_COLOR, 1, LONG{1});
    Set(SD_GAMMATABLE_COLOR, 1, std::array<BYTE, 768>{});
    // The fixture doesn't remove this file, so one from an earlier test or from the requests above
    // may be there and would stop CreateDirectory.
    DeleteFile(tables);
    ASSERT_TRUE(CreateDirectory(tables, nullptr));
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), notStored);
    EXPECT_TRUE(RemoveDirectory(tables));
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
}

// Missing and damaged values are the scanner's own; what the panel decides isn't sent.
TEST_F(Otter, ReadsWhatOthersHaveLeft) {
    Begin();
    // Writes a complete profile first, so that only the keys below are odd and all else in it is
    // valid.
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
    const std::pair<const char*, const char*> lines[] = {
        {"opt_P_SD_INPUTMODE", "2"},   {"opt_D_SD_INPUTMODE", "1"},      {"opt_D_SD_FEEDERADJUST", ""},
        {"opt_F_CameraMode", "1"},     {"opt_D_SD_COLORMODE", "5"},      {"opt_F_DP_MinimumBorders", "5"},
        {"opt_F_UseFilterGray", "1"},  {"opt_F_FileFilterGray", "Red"},  {"opt_B_GammaConfig", "{{{StartGC|"},
        {"opt_B_UseFilterColor", "1"}, {"opt_B_FileFilterColor", "Red"},
    };
    for (const auto& [key, value] : lines) WritePrivateProfileString("Parvex", key, value, file);
    // The 65536 entries of the table all hold 0x40, and the check of entry 0xFFFF below looks at
    // the very last of them.
    std::string filter(54 + 65536 + 2, '\x40');  // all is dark grey
    filter.replace(0, 2, "DD"), filter[10] = 1;
    WriteWholeFile("C:\\Kvt\\FIL\\Red.DD", filter);
    // Tells a default from a value left alone: the profile's empty entry must give 10, while 17
    // would mean that nothing was sent.
    Set(SD_FEEDERADJUST, 0, LONG{17});

    EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    // The profile holds a 1 for this value, but it also leaves the mode to the panel. So the
    // scanner keeps its own mode and is told only who decides.
    EXPECT_EQ(values_.Get(SD_INPUTMODE), InputStacker);
    EXPECT_EQ(values_.PanelMode(SD_INPUTMODE), PanelDecides);
    EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 10);
    EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), FrontBlackAndWhite) << "its camera is grey";
    // The 5 in the profile isn't passed on as it stands.
    EXPECT_EQ(values_.Get<DeskewOptions>(SD_DESKEW_OPTION, 1).minimumBorders, 2);
    EXPECT_EQ(values_.Table(SD_GRAYFILTER, 1)[0xFFFF], 0x40);
    // If the grey filter had been taken for a colour filter, its 0x40 would stand here.
    EXPECT_EQ(values_.Table(SD_COLORFILTER, 2)[2], 1) << "that was a grey filter";
    EXPECT_EQ(values_.Complaints(), 0);
}

// The scanner isn't told of tables that are switched off, and still they are there when they are switched on again.
TEST_F(Otter, KeepsWhatIsSwitchedOff) {
    // Both places for gamma tables go through the same steps. The K factors are in the profile
    // either way and show that a plain value survives as well as a table.
    for (const char* isInProfile : {"1", "0"}) {  // else gamma tables have a file of their own
        WritePrivateProfileString("otter", "m_bHandleGammaOSKA", isInProfile, "C:\\Kvt\\KVT.INI");
        Begin();
        Set(SD_USE_KFACTOR, 1, LONG{1});
        Set(SD_KFACTOR, 1, KFactors{.red = 9});
        Set(SD_USE_GAMMATABLE_COLOR, 1, LONG{1});
        std::array<BYTE, 768> tones{};
        tones[700] = 7;
        Set(SD_GAMMATABLE_COLOR, 1, tones);
        EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
        // Changes the two switches in the profile behind the library's back and leaves the stored
        // factors and tables as they are.
        const auto use = [](const char* number) {
            for (const char* key : {"opt_F_UseKFactors", "opt_F_UseGammaColor"})
                WritePrivateProfileString("Parvex", key, number, file);
        };
        use("0");
        // Twice, each time with a fresh library and scanner: what the first round keeps while
        // switched off must itself be read and kept by the second. The scanner can't help, as
        // Begin has reset it.
        for (int start = 0; start < 2; ++start) {
            Begin();
            EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
            EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
        }
        // Only the switches are turned back. The 9 and the 7 have to come from what the writing
        // above has kept.
        use("1");
        Begin();
        EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
        EXPECT_EQ(values_.Get<KFactors>(SD_KFACTOR, 1).red, 9);
        EXPECT_EQ(values_.Table(SD_GAMMATABLE_COLOR, 1)[700], 7) << isInProfile;
        // The second round must not find the tables that the first one has put into the profile.
        DeleteFile(file);
    }
    EXPECT_TRUE(ReadWholeFile("C:\\Kvt\\GTC\\OPT760S.GTC"));
}

// Cuts the text of a configuration into pieces of 200 characters under keys that count backwards,
// with the rest under a key of its own. For 1050 characters there are 5 pieces: the first is
// GC004, the last whole one GC000, and GCLast has the remaining 50. Read in the wrong order, they
// wouldn't make a configuration.
TEST_F(Otter, ReadsGammaTablesInPieces) {
    constexpr std::size_t length = 200;
    GammaConfiguration gamma;
    gamma.sides[0].tables[GammaConfiguration::Red].SetInverted();
    const std::string text = gamma.ToText();
    const std::size_t pieces = text.size() / length;
    IniValues lines = {{"opt_F_UseGammaColor", "1"},
                       {"opt_G_CCLines", std::to_string(pieces)},
                       {"opt_G_GCLast", text.substr(pieces * length)}};
    for (std::size_t i = 0; i < pieces; ++i)
        lines.emplace_back(FillIn("opt_G_GC%03ld", {pieces - 1 - i}),
                           "\xAB" + text.substr(i * length, length) + "\xBB");
    WriteIniValues("Parvex", lines, file);
    Begin();
    EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    // Red starts at entry 512 of the 768, and inverting turns its first entry from 0 into 255.
    EXPECT_EQ(values_.Table(SD_GAMMATABLE_COLOR, 1)[512], 255);
}

TEST_F(Otter, TellsWhatIsMissing) {
    // Loaded without Begin, so InitOptDll hasn't been called and the library has neither a driver
    // nor a function to reach the scanner.
    module_ = LoadLibrary("otter");
    EXPECT_EQ(Ask({.function = DPE_FUNC_QUERYSUPPORT}), -1);
    for (const OptionFunction function :
         {DPE_FUNC_READPROFILE, DPE_FUNC_WRITE_PARAMS, DPE_FUNC_READ_REGISTRY})
        EXPECT_EQ(Ask({.function = function}), 2);
    Begin();
    // Now the driver is there, and each remaining failure has its own number: 64 for a missing
    // block, 16 for a registry key that can't be found.
    EXPECT_EQ(Ask({.function = DPE_FUNC_QUERYSUPPORT}), 0);
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_PARAMS}), 64);
    EXPECT_EQ(Ask({.function = DPE_FUNC_READ_REGISTRY, .section = "HKCU\\Nowhere"}), 16);

    // Static, because the callback is a plain function pointer: a lambda that becomes one can't
    // capture, but it can use a static variable.
    static std::vector<std::string> lines;
    OptionReport report{.line = [](INT_PTR, LONG level, const char* text) {
        // The level becomes as many spaces, so a line of level 4 begins with the four that are
        // expected below.
        lines.push_back(std::string(static_cast<std::size_t>(level), ' ') + text);
    }};
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIAG_STAT, .argument = reinterpret_cast<INT_PTR>(&report)}), 0);
    EXPECT_THAT(lines, Contains("    Level                 'D'"));
    EXPECT_THAT(lines, Contains("    Can Color Images      1 1"));
}

// The block is refused, or nothing in it is for otter; the scanner hears of none.
TEST_F(Otter, LeavesTheScannerAloneWithForeignBlocks) {
    Begin();
    OptionBlock good;
    // Takes a pointer to any record, so that the same call serves blocks, damaged blocks and null.
    const auto ask = [&](OptionFunction function, const void* record) {
        return Ask({.function = function, .argument = reinterpret_cast<INT_PTR>(record)});
    };
    // Written while the feeder adjustment is still 10. Setting it to 17 afterwards makes it a
    // marker: as long as it stays 17, no block has been taken over.
    EXPECT_EQ(ask(DPE_FUNC_WRITE_PARAMS, &good), 0);
    const std::string whole(static_cast<char*>(good.data), good.size);
    Set(SD_FEEDERADJUST, 0, LONG{17});
    // The null character is added as a string of one character, since a literal would end there.
    // The older block differs in one digit, replaced by a text of the same length, so that
    // everything else in it stays where it was.
    std::string cut = whole.substr(0, 300),
                foreign = "ferret Begin {" + std::string(1, '\0') + "F_Threshold=1", old = whole;
    old.replace(old.find("Opt760=6"), 8, "Opt760=5");
    // A constant array, and its size counts the closing null. A reader that changed the block in
    // place would be writing to memory that mustn't be changed.
    static const char constant[] = "Options Begin {";
    // Two blocks are refused with 64: the empty one, and one whose address can't be read and which
    // mustn't bring the library down. The cut, the foreign and the constant one give 0, and yet
    // nothing of them may reach the scanner.
    const struct {
        OptionBlock block;
        LONG result;
    } cases[] = {{{}, 64},
                 {{100, reinterpret_cast<void*>(16)}, 64},
                 {{cut.size(), cut.data()}, 0},
                 {{foreign.size(), foreign.data()}, 0},
                 {{sizeof(constant), const_cast<char*>(constant)}, 0}};
    for (const auto& [block, result] : cases)
        EXPECT_EQ(ask(DPE_FUNC_READ_PARAMS, &block), result) << block.size;
    EXPECT_EQ(ask(DPE_FUNC_READ_PARAMS, nullptr), 64);
    EXPECT_EQ(ask(DPE_FUNC_READ_DIALOG, &good), 128) << "there are no pages";
    EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 17);
    // The counterpart to the cases above: this block is accepted and brings back the 10, which
    // proves that the marker would have shown it if one of the others had been read.
    const OptionBlock older{old.size(), old.data()};
    EXPECT_EQ(ask(DPE_FUNC_READ_PARAMS, &older), 0);
    EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 10) << "all is read";
}

TEST_F(Otter, OffersWhatTheScannerHas) {
    // Changed before Begin, which hands over the addresses of these records. The camera follows
    // Begin, since that resets the scanner's values.
    scanner_.hasBack = 0;
    board_.level = 'C';
    Begin();
    Set(SD_CAMERA_MODE, 1, LONG{GreyCamera});
    user_.onDialog([&](HWND sheet) {
        EXPECT_FALSE(ShowPage(sheet, 2)) << "no gamma tables";
        const HWND page = ShowPage(sheet, 1), tree = GetDlgItem(page, IMAGE_TREE);
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(page, IMAGE_VIEW))) << "there is one side";
        // The root of the tree has no next sibling, so there is one side and not two.
        EXPECT_EQ(
            SendMessage(tree, TVM_GETNEXTITEM, TVGN_NEXT, SendMessage(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0)),
            0);
        EXPECT_THAT(LookAt(sheet, "grey"), testing::IsEmpty());
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    EXPECT_EQ(values_.Complaints(), 0);
}

TEST_F(Otter, TakesWhatTheUserSets) {
    Begin();
    // The script is given first, because the request shows a modal sheet and comes back only when
    // it's closed.
    const auto showSetup = [&](const std::function<void(HWND)>& act) {
        user_.onDialog(act);
        EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    };
    OptionBlock block;
    showSetup([&](HWND sheet) {
        EXPECT_EQ(WindowText(sheet), "Parvex TQ");
        EXPECT_THAT(LookAt(sheet, "otter"), testing::IsEmpty());
        const HWND device = ShowPage(sheet, 0);
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(device, TEST))) << "the scanner has none";
        Choose(device, INPUT_MODE, InputManual);
        // This field has a button that sends its number at once. The input mode chosen just before
        // waits for OK, which the two checks below tell apart.
        TypeOver(device, THICKNESS, "12");
        Click(device, THICKNESS_SET);
        EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 12) << "at once";
        EXPECT_EQ(values_.Get(SD_INPUTMODE), InputStacker) << "not yet";
        Click(device, DOUBLE_FEED_PANEL);  // a grey mark
        Click(device, SET_INDEX_MODE);
        Choose(device, INDEX_MODE, 3);
        Click(device, CROP_SHORT);
        // Stores what the open pages show, not what the scanner has. The mode is then changed to
        // InputSeparation and the block read again, so the InputManual that OK sends has come back
        // through the block.
        EXPECT_EQ(Ask({.function = DPE_FUNC_WRITE_DIALOG, .argument = reinterpret_cast<INT_PTR>(&block)}), 0);
        Choose(device, INPUT_MODE, InputSeparation);
        EXPECT_EQ(Ask({.function = DPE_FUNC_READ_DIALOG, .argument = reinterpret_cast<INT_PTR>(&block)}), 0);
        Click(sheet, IDOK);
    });
    EXPECT_EQ(values_.Get(SD_INPUTMODE), InputManual);
    EXPECT_EQ(values_.PanelMode(SD_ULTRASONIC), PanelShows);
    EXPECT_EQ(values_.Get(SD_IA_RECALL_MODE), 3);
    EXPECT_EQ(values_.PanelMode(SD_ENDORSER_ONOFF), PanelDecides);
    EXPECT_EQ(values_.Get<ParvexFrame>(SD_FRAME, 1).crop, 1);
    EXPECT_EQ(values_.Complaints(), 0);
    // The second time the sheet is cancelled, and the mode must remain what the first one has set.
    showSetup([&](HWND sheet) {
        Choose(ShowPage(sheet, 0), INPUT_MODE, InputStacker);
        Click(sheet, IDCANCEL);
    });
    EXPECT_EQ(values_.Get(SD_INPUTMODE), InputManual);
}

void Open(HWND page, const std::string& text) {
    OpenLine(page, IMAGE_TREE, text);
}

// CB_SETCURSEL doesn't notify the parent, so the message that a user's choice would cause is sent
// by hand, with the control in the low word and the notification in the high one. The shift binds
// more tightly than the `|`.
void ChooseInPopup(HWND popup, int line) {
    SendDlgItemMessage(popup, POPUP_LIST, CB_SETCURSEL, static_cast<WPARAM>(line), 0);
    SendMessage(popup, WM_COMMAND, POPUP_LIST | CBN_SELENDOK << 16, GetDlgItem(popup, POPUP_LIST));
}

TEST_F(Otter, TakesWhatIsSetInTheTree) {
    std::string filter(54 + 65536 + 2, '\x40');
    filter.replace(0, 2, "DD"), filter[10] = 1;
    WriteWholeFile("C:\\Kvt\\FIL\\Dark 1.5.DD", filter);
    Begin();
    user_.onDialog([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 1);
        // The popup's part is handed over before the line is opened, because the popup appears
        // while Open is still running.
        const auto choose = [&](const char* line, int choice) {
            user_.onDialog([=](HWND popup) {
                EXPECT_THAT(LookAt(popup, "choice"), testing::IsEmpty());
                ChooseInPopup(popup, choice);
            });
            Open(page, line);
        };
        // Only prepares the answer, so that the popup can also be opened by a key. The number is
        // captured by value, as this function has returned by the time the popup appears.
        const auto typeNext = [&](const char* number) {
            user_.onDialog([=](HWND popup) {
                EXPECT_THAT(LookAt(popup, "number"), testing::IsEmpty());
                TypeOver(popup, POPUP_SLIDER_FIELD, number);
                PressKey(GetDlgItem(popup, POPUP_SLIDER_FIELD), VK_RETURN);
            });
        };
        const auto type = [&](const char* line, const char* number) {
            typeNext(number);
            Open(page, line);
        };
        choose("Get Gray Images", 1);
        choose("Use filter for gray", 1);
        // Choice 1 is the filter written at the top. The view still shows each side by itself, so
        // only the front gets it: side 1 ends with 0x40 in its table and side 2 without a grey
        // filter.
        choose("Gray Filter", 1);
        // What is set from here on goes to both sides, which is why the loop at the end checks 1
        // and 2 alike.
        Choose(page, IMAGE_VIEW, 1);  // both sides
        type("Static Threshold", "110");
        // The threshold is set twice, to 110 and then to 120 by way of the Enter key, so that the
        // 120 at the end proves that the key has opened the selected line.
        typeNext("120");
        PressKey(GetDlgItem(page, IMAGE_TREE), VK_RETURN);  // opens the line, not the sheet's OK
        // No key ends this popup; it closes because another window becomes active. The 300 is
        // taken, but limited to 255.
        user_.onDialog([&](HWND popup) {
            TypeOver(popup, POPUP_FIELD, "300");
            SetActiveWindow(sheet);  // a click elsewhere takes it, too
        });
        Open(page, "Minimum Border Size");
        // Escape throws the 7 away, and the defect factor stays 0.
        user_.onDialog([](HWND popup) {
            TypeOver(popup, POPUP_FIELD, "7");
            PressKey(GetDlgItem(popup, POPUP_FIELD), VK_ESCAPE);
        });
        Open(page, "Defect Factor");
        {
            // While this second script exists, any dialog counts as a failure. The double click
            // lands far below the last line, and the inner block ends the watch before the next
            // popup is wanted.
            ModalScript nobody;
            nobody.onEveryDialog([](HWND) { ADD_FAILURE() << "there is no line"; });
            DoubleClick(GetDlgItem(page, IMAGE_TREE), 9, 3000);
        }
        choose("Use KFactors", 1);
        // The 50 typed here reaches the scanner as 128, not as 50.
        type("Factor for red", "50");
        user_.chooseColor(0x112233);
        Open(page, "Fill color for deskewed color");
        user_.onDialog([](HWND dialog) {
            EXPECT_THAT(LookAt(dialog, "ratio"), testing::IsEmpty());
            Click(dialog, RATIO_CHECK);
            Click(dialog, RATIO_LETTER);
            // The focus goes from one field to the other each time, so that the typed text is
            // judged. Neither the x nor the 12 may disturb the smallest ratio. The scanner gets
            // hundredths: 12 becomes 1200 and 1.16 becomes 116.
            for (const char* typed : {"x", "12"}) {
                SetFocus(GetDlgItem(dialog, RATIO_LARGEST));
                SetDlgItemText(dialog, RATIO_LARGEST, typed);
                SetFocus(GetDlgItem(dialog, RATIO_SMALLEST));
                EXPECT_EQ(WindowText(GetDlgItem(dialog, RATIO_SMALLEST)), "1.16");
            }
            Click(dialog, IDOK);
        });
        Open(page, "Maximum Ratio");
        LookAt(sheet, "tree");
        // Back to each side by itself, so that the camera below changes for the front alone.
        Choose(ShowPage(sheet, 1), IMAGE_VIEW, 0);
        choose("Camera Mode", 1);  // the front's: no more colours
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), FrontBlackAndWhite | FrontGrey);
    EXPECT_EQ(values_.Table(SD_GRAYFILTER, 1)[7], 0x40);
    EXPECT_EQ(values_.Get(SD_USE_GRAYFILTER, 2), 0);
    for (const LONG side : {1, 2}) {
        EXPECT_EQ(values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, side).staticThreshold, 120);
        EXPECT_EQ(values_.Get<KFactors>(SD_KFACTOR, side).red, 128);
        const auto deskew = values_.Get<DeskewOptions>(SD_DESKEW_OPTION, side);
        EXPECT_EQ(deskew.fillColor, 0x112233U);
        EXPECT_EQ(deskew.minBorderSize, 255);
        EXPECT_EQ(deskew.defectFactor, 0);
        EXPECT_EQ(deskew.maxRatio, 1200);
        EXPECT_EQ(deskew.minRatio, 116);
    }
    EXPECT_EQ(values_.Complaints(), 0);
}

TEST_F(Otter, LeavesCamerasAndImagesAsTheyWereUnlessTheUserWantsOthers) {
    Begin();
    constexpr DWORD greys = FrontGrey | BackGrey;
    Set(SD_COLORMODE, 0, greys);
    // Another start with the same library. It mustn't replace the images that the scanner already
    // has.
    Start();
    EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), greys);

    // Kept for comparison, since each round below tries out another camera and has to end with
    // this one.
    const LONG camera = values_.Get<LONG>(SD_CAMERA_MODE, 1);
    // In the second round the host starts anew while the sheet is open. Cancelling must then
    // restore the camera through the new function; the former one would fail the check in
    // Exchange.
    for (const bool startsAgain : {false, true}) {
        user_.onDialog([&](HWND sheet) {
            const HWND page = ShowPage(sheet, 1);
            user_.onDialog([&](HWND popup) { ChooseInPopup(popup, camera == GreyCamera ? 0 : 1); });
            Open(page, "Camera Mode");
            EXPECT_NE(values_.Get<LONG>(SD_CAMERA_MODE, 1), camera) << "tried out at once";
            if (startsAgain) Start();
            // Writing a profile while a camera is being tried out must not make the trial
            // permanent: Cancel still brings back the first camera and both grey images.
            EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0) << "reads the scanner's values";
            Click(sheet, IDCANCEL);
        });
        Ask({.function = DPE_FUNC_DIALOGSHOW});
        EXPECT_EQ(values_.Get<LONG>(SD_CAMERA_MODE, 1), camera);
        EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), greys);
    }
    // Other images are tried on the driver's own page, then this one's defaults.
    user_.onDialog([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 1);
        // The host asks to try black and white alone, and the page's defaults follow on top.
        // Cancelling has to go back past both to the grey images.
        ParvexColourVector tried{.images = FrontBlackAndWhite, .task = ParvexColourVector::TestThese};
        Ask({.function = DPE_FUNC_CHK_COLVECTOR, .argument = reinterpret_cast<INT_PTR>(&tried)});
        Click(page, IMAGE_DEFAULT);
        Click(sheet, IDCANCEL);
    });
    Ask({.function = DPE_FUNC_DIALOGSHOW});
    EXPECT_EQ(values_.Get<DWORD>(SD_COLORMODE), greys);
    user_.onDialog([&](HWND sheet) {
        ShowPage(sheet, 1);
        // Takes the function away while the sheet is open. Cancel has to manage without it, and
        // the next request is refused with 2.
        Start(false);
        Click(sheet, IDCANCEL);
    });
    Ask({.function = DPE_FUNC_DIALOGSHOW});
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 2) << "there is no driver";
}

// Exports a red table, gives it a name in the file, inverts all tables and imports the red one
// again. In the last export the imported table still has its given name, while another, changed in
// the editor, has one that tells of the inversion.
TEST_F(Otter, GivesNewNamesToChangedTablesOnly) {
    Begin();
    MakeSureDirectoryPathExists("C:\\Kvt\\GTC\\");
    constexpr char red[] = "C:\\Kvt\\GTC\\Forms.GTC", all[] = "C:\\Kvt\\GTC\\All.GTC";
    user_.onDialog([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 2);
        Click(page, USE_ON_FRONT);
        user_.onDialog([&](HWND editor) {
            user_.chooseFile(red, 7);
            Click(editor, GAMMA_EXPORT);
            // Done between export and import: the name is then one that the editor could have
            // learnt only from the file.
            WritePrivateProfileString("GTNo01", "GTName", "Forms, red", red);
            Choose(ShowPage(editor, 0), GAMMA_MODE, 1);  // all of them inverted
            user_.chooseFile(red);
            Click(editor, GAMMA_IMPORT);
            Click(editor, GAMMA_APPLY);
            user_.chooseFile(all, 1);
            Click(editor, GAMMA_EXPORT);
            Click(editor, IDOK);
        });
        Click(page, GAMMA_EDIT);
        Click(sheet, IDCANCEL);
    });
    Ask({.function = DPE_FUNC_DIALOGSHOW});
    EXPECT_EQ(ReadIniText("GTNo01", "GTName", "", all), "Forms, red");
    EXPECT_THAT(ReadIniText("GTNo02", "GTName", "", all), HasSubstr("Inverted"));
}

TEST_F(Otter, ShowsWhatIsLoadedWhileItsPagesAreOpen) {
    Begin();
    // The profile gets the scanner's first values, among them the 10 that the field must show
    // again later.
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
    user_.onDialog([&](HWND sheet) {
        const HWND device = ShowPage(sheet, 0), images = ShowPage(sheet, 1);
        TypeOver(device, THICKNESS, "17");
        user_.onDialog([](HWND popup) { ChooseInPopup(popup, GreyCamera); });
        Open(images, "Camera Mode");
        // Loaded while the sheet is open, with 17 typed but not sent and a grey camera on trial.
        // The pages must take over what is loaded; otherwise OK would send the old entries
        // afterwards.
        EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
        EXPECT_EQ(TextOf(device, THICKNESS), "10");
        Open(images, "Get Color Images");  // there are colours again
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    EXPECT_EQ(values_.Get(SD_FEEDERADJUST), 10);
    EXPECT_EQ(values_.Get(SD_CAMERA_MODE, 1), ColourCamera);
}

// While it's open, the scanner doesn't turn the images; else it has its options as they were.
TEST_F(Otter, PreviewsWithoutATrace) {
    Begin();
    // One dot of 24 bits takes three bytes, and a bitmap's row is filled up to a multiple of four.
    struct {
        BITMAPINFOHEADER header{.biWidth = 1, .biHeight = 1, .biBitCount = 24};
        BYTE dot[4] = {};
    } const image;
    LONG threshold = 0, usesFactors = 1;
    // Plays the scanner's part in a preview: opening gives the scanned images, any other operation
    // the processed ones. It notes the threshold and the K factors at that very moment, the one
    // place where options set just for the preview can be seen.
    values_.OfferPreview(2, [&](ParvexOperation operation, LONG, ParvexPreview& preview) {
        const ParvexPreview::Images images{&image, &image, &image};
        (operation == PREVIEW_OPEN ? preview.sides[0].scanned : preview.sides[0].processed) = images;
        threshold = values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, 1).staticThreshold;
        usesFactors = values_.Get(SD_USE_KFACTOR, 1);
    });
    // These are the options that the preview has to give back: a table with an entry of its own, a
    // rotation and the K factors.
    Set(SD_USE_GAMMATABLE_COLOR, 1, LONG{1});
    std::array<BYTE, 768> tones{};
    tones[700] = 7;
    Set(SD_GAMMATABLE_COLOR, 1, tones);
    Set(SD_ROTATION, 1, LONG{3});
    Set(SD_USE_KFACTOR, 1, LONG{1});
    user_.onDialog([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 1);
        Open(page, "Threshold: ...");
        // The preview and its parameters aren't modal, so Open has returned and the windows are
        // found by their titles while the sheet stays usable.
        const HWND preview = FindWindow(nullptr, "Preview"), parameters = FindWindow(nullptr, "MDIT");
        ASSERT_TRUE(preview && parameters);
        EXPECT_EQ(SendDlgItemMessage(preview, PREVIEW_IMAGE, CB_GETCOUNT, 0, 0), 4);
        EXPECT_EQ(values_.Get(SD_ROTATION, 1), 0);
        // Typing alone doesn't reach the scanner, so the last processing still had 128. Apply
        // processes again with 50.
        TypeOver(parameters, FUNCTION_RED, "50");
        EXPECT_EQ(threshold, 128);
        EXPECT_EQ(usesFactors, 0) << "one function alone";
        Click(parameters, FUNCTION_APPLY);
        EXPECT_EQ(threshold, 50);
        // The 50 was there only for the processing. The scanner has its 128 back until the sheet's
        // OK sends the new number.
        EXPECT_EQ(values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, 1).staticThreshold, 128) << "not yet";
        SendMessage(preview, WM_CLOSE, 0, 0);
        // Closing goes on in messages that are still waiting; they have to run before the other
        // window can be expected to be gone.
        RunWaitingMessages();
        EXPECT_FALSE(IsWindow(parameters));
        EXPECT_EQ(values_.Get(SD_ROTATION, 1), 3);
        Open(page, "Deskew Images: ...");  // this scanner has all of its parameters
        EXPECT_THAT(LookAt(FindWindow(nullptr, "Deskew"), "deskew"), testing::IsEmpty());
        Open(page, "Gamma Color: ...");
        EXPECT_THAT(LookAt(FindWindow(nullptr, "Gamma Color"), "gamma-values"), testing::IsEmpty());
        // Applying without a change must keep the table as it is. One computed anew from the
        // sliders would lose the 7 at entry 700.
        Click(FindWindow(nullptr, "Gamma Color"), FUNCTION_APPLY);  // with no slider moved
        Open(page, "KFactors: ...");
        // OK while a function is still open: this way of closing, too, must give back the rotation
        // and the K factors, as checked below.
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    EXPECT_EQ(values_.Get(SD_ROTATION, 1), 3);
    EXPECT_EQ(values_.Get(SD_USE_KFACTOR, 1), 1);
    EXPECT_EQ(values_.Table(SD_GAMMATABLE_COLOR, 1)[700], 7);
    EXPECT_EQ(values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, 1).staticThreshold, 50);
    EXPECT_EQ(values_.Complaints(), 0);
}

// An enlarged corner is the same one in every bitmap: with its first row at the top or at the bottom, and with as many
// colours as it needs.
TEST_F(Otter, PreviewsBitmapsOfAllKinds) {
    Begin();
    constexpr LONG size = 64;
    // A packed bitmap: header, colours and dots follow each other directly. With 8 bits a dot, the
    // rows of 64 bytes need no filling, and the three colours are fewer than the 256 that 8 bits
    // allow. Whoever skips 256 colours starts 253 * 4 = 1012 bytes too late.
    struct Picture {
        BITMAPINFOHEADER header{.biWidth = size, .biHeight = size, .biBitCount = 8};
        DWORD colours[3] = {0x0000FF, 0x00FF00, 0xFF0000};
        BYTE dots[size * size] = {};
    } picture;
    values_.OfferPreview(1, [&](ParvexOperation, LONG, ParvexPreview& preview) {
        const ParvexPreview::Images images{&picture, &picture, &picture};
        preview.sides[0].scanned = preview.sides[0].processed = images;
    });
    picture.header.biClrUsed = 3;
    for (const LONG height : {size, -size}) {
        picture.header.biHeight = height;
        std::fill_n(picture.dots, sizeof(picture.dots), BYTE{2});
        // Gives the upper half of the picture colour 1, which is green. With a positive height the
        // rows start at the bottom, so the upper half is the second one in memory; with a negative
        // height it's the first.
        std::fill_n(picture.dots + (height > 0 ? sizeof(picture.dots) / 2 : 0), sizeof(picture.dots) / 2,
                    BYTE{1});
        user_.onDialog([&](HWND sheet) {
            Open(ShowPage(sheet, 1), "Threshold: ...");
            const HWND view = GetDlgItem(FindWindow(nullptr, "Preview"), PREVIEW_AFTER);
            RECT area;
            GetClientRect(view, &area);
            // Each click doubles the size around its place. In a view of 64 x 64 pixels that shows
            // the whole picture, the first click at height 16 moves the centre to row 16 and the
            // second to 16 - 16 * 0.5 = 8. Rows 0 to 16 are then visible, all of them green.
            for (int click = 0; click < 2; ++click) ClickAt(view, area.right / 2, area.bottom / 4);
            RunWaitingMessages();
            const HDC dc = GetDC(view);
            EXPECT_EQ(GetPixel(dc, area.right / 2, area.bottom / 4), RGB(0, 255, 0)) << height;
            ReleaseDC(view, dc);
            Click(sheet, IDCANCEL);
        });
        EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    }
}

// As support people look for it, each place in its own form.
TEST_F(Otter, WritesDownWhatIsExchanged) {
    constexpr char settings[] = "C:\\Kvt\\KVT.INI", log[] = "C:\\Kvt\\otter.log";
    // An old log could contain the expected lines already, and the settings have to be there
    // before Begin loads the library.
    DeleteFile(log);
    WritePrivateProfileString("otter", "FileOut", "1", settings);
    WritePrivateProfileString("otter", "Flags", "-1", settings);
    WritePrivateProfileString("otter", "LogFileName", log, settings);
    Begin();
    // The function does nothing, but a preview can be opened and closed, which the two lines about
    // SD_RSOD need.
    values_.OfferPreview(1, [](ParvexOperation, LONG, ParvexPreview&) {});
    Set(SD_INPUTMODE, 0, LONG{InputManual});
    EXPECT_EQ(Ask({.function = DPE_FUNC_WRITEPROFILE}), 0);
    EXPECT_EQ(Ask({.function = DPE_FUNC_READPROFILE}), 0);
    user_.onDialog([&](HWND sheet) {
        Open(ShowPage(sheet, 1), "Threshold: ...");
        SendMessage(FindWindow(nullptr, "Preview"), WM_CLOSE, 0, 0);
        RunWaitingMessages();
        ShowPage(sheet, 2);
        const HWND page = ShowPage(sheet, 0);
        Click(page, INPUT_SET);
        SendDlgItemMessage(page, WARN_LONG, BM_CLICK, 0, 0);
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    // Without a log the text is empty and each line is reported as missing. The lines may stand
    // anywhere in it, in any order, but their spaces count.
    const std::string text = ReadWholeFile(log).value_or("");
    for (const char* line :
         {"---------- Device Properties", "SD_INPUTMODE(PM)", "SD_INPUTMODE(V)",
          "(F) Saving GammConfiguration", "SET_PMD SD_INPUTMODE", "SD_RSOD_INFO (GET)",
          "SD_RSOD_PROCESS (OPEN)", "SD_COLORMODE (GET)                   0x", "SET_PMD  SD_INPUTMODE 0, <0>",
          "SD_INPUTMODE (PMD)", "SD_FRAME_CROP (VAL)", "PPG_Gamma initialized with Helpfile"})
        EXPECT_THAT(text, testing::HasSubstr(line));
}

TEST_F(Otter, ChangesGammaTables) {
    Begin();
    MakeSureDirectoryPathExists("C:\\Kvt\\GTC\\");
    user_.onDialog([&](HWND sheet) {
        const HWND page = ShowPage(sheet, 2);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, GAMMA_EDIT)));
        Click(page, USE_ON_FRONT);
        // Does `act` in the editor and then accepts it. The script is handed over before the
        // click, because the editor is modal.
        const auto edit = [&](const std::function<void(HWND editor)>& act) {
            user_.onDialog([=](HWND editor) {
                act(editor);
                Click(editor, IDOK);
            });
            Click(page, GAMMA_EDIT);
        };
        edit([&](HWND editor) {
            const HWND front = ShowPage(editor, 0);
            Choose(front, GAMMA_MODE, 2);
            // A click toggles the box, so it's clicked only when it isn't set yet.
            if (!SendDlgItemMessage(front, SPLIT_COLOURS, BM_GETCHECK, 0, 0)) Click(front, SPLIT_COLOURS);
            TypeOver(front, RED, "2.20");
            TypeOver(front, BLUE, "0.50");
            EXPECT_THAT(LookAt(editor, "editor"), testing::IsEmpty());
            user_.chooseFile("C:\\Kvt\\GTC\\Red.GTC", 7);
            Click(editor, GAMMA_EXPORT);
            // Inverts every table after red has been exported. The import then brings back red
            // alone, so in the end red has 185 at entry 127 from the file and blue has 255 - 127 =
            // 128.
            Choose(ShowPage(editor, 0), GAMMA_MODE, 1);
            user_.chooseFile("C:\\Kvt\\GTC\\Red.GTC");
            Click(editor, GAMMA_IMPORT);
            user_.chooseFile("C:\\Kvt\\KVT.INI");
            // The fixture has deleted the settings, so a line is written to have a file that
            // exists but holds no gamma tables. Its import causes the single message counted at
            // the end.
            WritePrivateProfileString("otter", "x", "1", "C:\\Kvt\\KVT.INI");
            Click(editor, GAMMA_IMPORT);  // that's told
        });
        EXPECT_THAT(LookAt(sheet, "gamma"), testing::IsEmpty());
        const HWND images = ShowPage(sheet, 1);
        user_.onDialog([](HWND popup) { ChooseInPopup(popup, 1); });
        Open(images, "Use gamma table for gray");
        user_.onDialog([](HWND editor) {  // there is one table for grey images, and no mode
            const HWND front = ShowPage(editor, 0);
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(front, GAMMA_MODE)));
            EXPECT_FALSE(IsWindowVisible(GetDlgItem(front, GREEN)));
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(editor, GAMMA_APPLY)));
            // A 12 is out of range. It's judged when the focus leaves the field, which then shows
            // 1.00 again.
            TypeOver(front, RED, "12");
            SetFocus(GetDlgItem(front, BLACK_LEVEL));
            EXPECT_EQ(TextOf(front, RED), "1.00");
            TypeOver(front, RED, "3.00");
            EXPECT_THAT(LookAt(editor, "grey-editor"), testing::IsEmpty());
            // Apply takes the 3.00 over and has nothing more to do until the next change. Cancel
            // afterwards doesn't undo it: entry 127 ends as 255 * (127 / 255)^(1 / 3) = 202.1, cut
            // to 202.
            Click(editor, GAMMA_APPLY);
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(editor, GAMMA_APPLY)));
            Click(editor, IDCANCEL);
        });
        Open(images, "Gamma Gray");
        Click(sheet, IDOK);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW}), 0);
    EXPECT_EQ(user_.messages().size(), 1U);
    EXPECT_EQ(values_.Get(SD_USE_GAMMATABLE_COLOR, 1), 1);
    EXPECT_EQ(values_.Get(SD_USE_GAMMATABLE_COLOR, 2), 0);
    EXPECT_EQ(values_.Table(SD_GAMMATABLE_GRAY, 1)[127], 202);
    const std::vector<BYTE>& tones = values_.Table(SD_GAMMATABLE_COLOR, 1);
    EXPECT_EQ(tones[512 + 127], 185) << "red, from the file";
    EXPECT_EQ(tones[127], 128) << "blue, inverted";
    EXPECT_EQ(values_.Complaints(), 0);
}

TEST_F(Otter, SpeaksGerman) {
    Begin();
    // Makes a handler that compares a dialog with its stored picture and cancels it. The name is
    // captured by value, as the handler runs after this function has returned.
    const auto lookAt = [](const char* name) {
        return [name](HWND dialog) {
            EXPECT_THAT(LookAt(dialog, name), testing::IsEmpty());
            Click(dialog, IDCANCEL);
        };
    };
    values_.OfferPreview(1, [](ParvexOperation, LONG, ParvexPreview&) {});
    user_.onDialog([&](HWND sheet) {
        Open(ShowPage(sheet, 1), "Bilder gerade richten: ...");
        EXPECT_THAT(LookAt(FindWindow(nullptr, "Gerade richten"), "german-deskew"), testing::IsEmpty());
        Choose(ShowPage(sheet, 1), IMAGE_VIEW, 0);
        const HWND gamma = ShowPage(sheet, 2);
        Click(gamma, USE_ON_FRONT);
        user_.onDialog(lookAt("german-editor"));
        Click(gamma, GAMMA_EDIT);
        user_.onDialog(lookAt("german-ratio"));
        Open(ShowPage(sheet, 1), "Größtes Seitenverhältnis");
        // The sheet itself is compared last, and the same handler closes it.
        lookAt("german")(sheet);
    });
    EXPECT_EQ(Ask({.function = DPE_FUNC_DIALOGSHOW, .language = 7}), 0);
}

// In the host's sheet the pages find its own controls.
TEST_F(Otter, KeepsTheHostsPagesInStep) {
    Begin();
    std::vector<PROPSHEETPAGE> pages;
    // Plays the host that collects the pages. It can't capture, since the host's function is a
    // plain pointer, so the vector comes in through the context. Each page is copied, because only
    // a pointer to it is passed.
    const auto add = [](const PROPSHEETPAGE* page, INT_PTR context) -> BOOL {
        reinterpret_cast<std::vector<PROPSHEETPAGE>*>(context)->push_back(*page);
        return TRUE;
    };
    EXPECT_EQ(Ask({.function = DPE_FUNC_W32_ADDPAGES,
                   .addPage = add,
                   .argument = reinterpret_cast<INT_PTR>(&pages)}),
              0);
    ASSERT_EQ(pages.size(), 3U);
    PROPSHEETHEADER sheet;
    // With this flag the header's array holds the page descriptions themselves and not handles of
    // pages already created.
    sheet.dwFlags = PSH_PROPSHEETPAGE;
    sheet.nPages = static_cast<UINT>(pages.size());
    sheet.ppsp = pages.data();
    user_.onDialog([&](HWND window) {
        // Makes one of the host's controls, an invisible child of the sheet. It has no number of
        // its own and is marked by a window property; the value 1 merely isn't null, which is what
        // a missing property would give.
        const auto make = [&](const char* property, DWORD style) {
            const HWND control =
                CreateWindowEx(0, "BUTTON", "", WS_CHILD | style, 0, 0, 10, 10, window, 0, 0, nullptr);
            SetProp(control, property, 1);
            return control;
        };
        const HWND disableAll = make("ENDORSER_DISABLE_ALL", BS_AUTOCHECKBOX);
        const HWND notice = make("ENDORSER_NOTIFY_EDIT", 0);
        make("ENDORSER_NOTIFY_FRAME", 0), make("ENDORSER_NOTIFY_ICON", 0);
        const HWND device = ShowPage(window, 0);
        // Set by hand before anything has to do with index mode. The click on another option must
        // not take it back.
        SendMessage(disableAll, BM_SETCHECK, BST_CHECKED, 0);
        Click(device, CROP_SHORT);
        EXPECT_EQ(SendMessage(disableAll, BM_GETCHECK, 0, 0), BST_CHECKED) << "the user's own choice";
        // The box follows index mode each time it's switched: on, off and on again. The first time
        // it was already set and must stay so.
        for (const WPARAM isIndexed : {BST_CHECKED, BST_UNCHECKED, BST_CHECKED}) {
            Click(device, SET_INDEX_MODE);
            EXPECT_EQ(SendMessage(disableAll, BM_GETCHECK, 0, 0), isIndexed);
        }
        EXPECT_EQ(WindowText(notice), "Endorser disabled by Index Mode.");

        for (const std::string start : {"BRIGHT_NUM_", "CONTRA_NUM_"})
            for (const char* end :
                 {"FRAME", "PANEL", "REVERSE", "F_TITLE", "F_SLID", "F", "B_TITLE", "B_SLID", "B"})
                make((start + end).c_str(), 0);
        make("SIDE_RADIO_SIMPLEX", 0), make("SIDE_RADIO_DUPLEX", 0);
        // The order matters for the indices below: 0 is black and white on the front, 2 is colour
        // on the front and 5 colour on the back.
        std::vector<HWND> cameras;
        for (const char* name : {"CAMERA_FRONT_BW", "CAMERA_FRONT_GRAY", "CAMERA_FRONT_COL", "CAMERA_BACK_BW",
                                 "CAMERA_BACK_GRAY", "CAMERA_BACK_COL"})
            cameras.push_back(make(name, BS_AUTOCHECKBOX));
        // The front's colours are chosen, and then its camera becomes a grey one. The host's box
        // for them must be disabled and black and white checked in its place, while the back keeps
        // its colours.
        SendMessage(cameras[2], BM_SETCHECK, BST_CHECKED, 0);
        user_.onDialog([](HWND popup) { ChooseInPopup(popup, GreyCamera); });
        Open(ShowPage(window, 1), "Camera Mode");
        EXPECT_FALSE(IsWindowEnabled(cameras[2]));
        EXPECT_EQ(SendMessage(cameras[0], BM_GETCHECK, 0, 0), BST_CHECKED);
        EXPECT_TRUE(IsWindowEnabled(cameras[5]));
        Click(window, IDOK);
    });
    // Runs the sheet and the script above until OK. Only then may the library be told that its
    // pages are gone.
    PropertySheet(&sheet);
    EXPECT_EQ(values_.Get(SD_CAMERA_MODE, 1), GreyCamera);
    EXPECT_EQ(Ask({.function = DPE_FUNC_W32_PAGESREMOVED}), 0);
    EXPECT_EQ(values_.Complaints(), 0);
}

TEST(Gamma, ComputesItsTables) {
    GammaTable table;
    // An entry is 255 * (i / 255)^(1 / 2.2), cut and not rounded: entry 1 gives 20.5 and so 20,
    // entry 2 gives 28.1 and so 28, and entry 127 gives 185.7 and so 185.
    EXPECT_TRUE(table.ComputeFunction(2.2, 0, 1));
    EXPECT_EQ(std::vector(table.entries.begin(), table.entries.begin() + 3), (std::vector<BYTE>{0, 20, 28}));
    EXPECT_EQ(table.entries[127], 185);
    EXPECT_EQ(table.entries[254], 254);
    // An exponent of 10 is refused, and the result says so.
    EXPECT_FALSE(table.ComputeFunction(10, 0, 1));
    // With an exponent of 1 the curve is straight, so the level alone shows: entry 99 is below 100
    // and becomes 0, entry 100 stays 100.
    EXPECT_TRUE(table.ComputeFunction(1, 100, 2));
    EXPECT_EQ(table.entries[99], 0);
    EXPECT_EQ(table.entries[100], 100);
    EXPECT_TRUE(table.ComputeFunction(1, 255, 4));
    EXPECT_EQ(table.entries[0], 255);
}

TEST(Gamma, ComesBackFromFilesAndTexts) {
    GammaConfiguration gamma;
    gamma.name = "Forms";
    // Has a comma and the `|` that the text form itself uses between its parts, so a description
    // that isn't protected there would be cut in two.
    gamma.description = "Gamma Configuration for TQ,|created today";
    gamma.sides[0].tables[GammaConfiguration::Red].SetInverted();
    gamma.sides[1].tables[GammaConfiguration::Blue].ComputeFunction(2.3, 10, 3);
    // A single entry changed by hand follows no formula, so it survives only if the entries
    // themselves are stored.
    gamma.sides[1].tables[GammaConfiguration::All].entries[5] = 200;
    MakeSureDirectoryPathExists("C:\\Kvt\\");
    gamma.path = "C:\\Kvt\\Forms.GTC";
    EXPECT_FALSE(gamma.Save()) << "nothing was changed";
    // Save writes only what is marked as changed. Setting the tables directly, as above, doesn't
    // mark it, so the test does.
    gamma.modified = true;
    ASSERT_TRUE(gamma.Save());

    GammaConfiguration loaded, read;
    loaded.path = gamma.path;
    EXPECT_TRUE(loaded.Load());
    EXPECT_EQ(loaded.ToText(), gamma.ToText());
    EXPECT_TRUE(read.FromText(gamma.ToText()));
    EXPECT_EQ(read.description, gamma.description);
    EXPECT_EQ(read.Checksum(), gamma.Checksum());
    std::string file = ReadWholeFile(gamma.path).value_or("");
    for (const char* end : {"Description of Configuration\r\n\r\nGCName=", "GT00 to GT08\r\n\r\nGTType="})
        EXPECT_THAT(file, HasSubstr(end));
    // Somebody has left out the marks of the numbers
    for (std::size_t mark; (mark = file.find("0x")) != file.npos;) file.erase(mark, 2);
    WriteWholeFile(gamma.path, file);
    // Numbers without their marks must be read as hexadecimal all the same; read as decimal, they
    // would give other tables and another text.
    EXPECT_TRUE(loaded.Load());
    EXPECT_EQ(loaded.ToText(), gamma.ToText());
    // A text that breaks off is refused, and nothing of it may have been taken over by then, which
    // the checksum proves.
    EXPECT_FALSE(read.FromText(gamma.ToText().substr(0, 5000)));
    EXPECT_EQ(read.Checksum(), gamma.Checksum()) << "as it was";

    // The umlauts check that characters beyond ASCII survive the options, too.
    gamma.name = "Prüfbögen";
    std::map<std::string, std::string> store;
    gamma.WriteOptions([&](const std::string& key, const std::string& text) { store[key] = text; });
    EXPECT_EQ(store["opt_G_CRC"], std::to_string(gamma.Checksum()));
    // The pieces are counted backwards, so the beginning of the text has the highest number: with
    // 5 pieces it's in GC004.
    EXPECT_EQ(store[FillIn("opt_G_GC%03ld", {std::atoi(store["opt_G_CCLines"].c_str()) - 1})].substr(0, 12),
              "\xAB{{{StartGC|");
    // Sets the text only when the key is there; the comma expression then gives true. For a
    // missing key the text stays untouched and the result is false.
    const auto fromStore = [&](const std::string& key, std::string& text) {
        return store.contains(key) && (text = store[key], true);
    };
    EXPECT_TRUE(read.ReadOptions(fromStore));
    EXPECT_EQ(read.ToText(), gamma.ToText());
}

}  // namespace
