// What all option libraries are built from.
#include <gmock/gmock.h>

#include "options/shared/ext_opt.h"
#include "options/shared/host_controls.h"
#include "options/shared/library_files.h"
#include "options/shared/memory_section.h"
#include "options/shared/number_box.h"
#include "options/shared/profile.h"
#include "options/shared/stored_block.h"
#include "platform/controls/controls.h"
#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Each text makes the trip twice, once stored as it stands and once escaped. The samples are ones
// a settings file could spoil: a lone blank, quotes that reading might strip, an equals sign.
// "%41" must not come back as "A"; escaped, its percent sign becomes "%25", so "%2541" is stored.
TEST(Profile, GivesBackWhatWasWritten) {
    constexpr char file[] = "C:\\Kvt\\modes.ini";
    for (const bool escapes : {false, true}) {
        const std::string key = "ndx_PatchI\xB7\xB7\xB7";
        CProfile profile(file, "Mode 1");
        profile.escapesOnWrite = profile.unescapesOnRead = escapes;
        for (const char* text : {" ", "A = B", "\"A", "'A' \"", "50%", "Größe; 7", "%41"}) {
            profile.Write(key, text);
            EXPECT_EQ(profile.ReadText(key), text) << "not in the file yet";
            profile.Flush();
            EXPECT_EQ(profile.ReadText(key), text);
        }
        profile.Write("Width", 3.25);
        EXPECT_EQ(profile.Read("Width", 0.0), 3.25);
    }
    // Width is written after the last Flush of a round, so it gets into the file only through the
    // destructor. Two keys after two rounds mean that the escaped round replaced the entries of
    // the plain one instead of adding its own.
    EXPECT_EQ(CProfile(file, "Mode 1").Keys().size(), 2U);
}

TEST(Profile, ReadsWhatPeopleHaveTyped) {
    // Key10 and the indented remark stand before the real key, so neither a longer key nor a
    // remark may match. Section and key are asked for in another case than the file has. The
    // literal is split after \xDF because the "e" would otherwise count as one more hex digit.
    WriteWholeFile("C:\\Kvt\\typed.ini",
                   "[a]\r\nKey10=1\r\n ; key1=2\r\n  KEY1 =  \"three\" ; a "
                   "remark\r\nText='four\r\nEmpty=\r\nOld=Gr\xFC\xDF"
                   "e\r\n[b]\r\nOther=5");
    const CProfile profile("C:\\Kvt\\typed.ini", "A");
    EXPECT_EQ(profile.ReadText("Key1"), "three");
    EXPECT_EQ(profile.ReadText("Text"), "four");
    EXPECT_EQ(profile.ReadText("Old"), "Grüße");
    CProfile escaped("C:\\Kvt\\typed.ini", "b");
    // With escapesOnWrite off the text waits just as it is given; the letters appear only through
    // unescapesOnRead, which works on waiting values as well.
    escaped.Write("Older", "Gr%FC%DFe");
    escaped.unescapesOnRead = true;
    EXPECT_EQ(escaped.ReadText("Older"), "Grüße");
    // Empty has no value and Other stands in section b, so both give the fallback.
    EXPECT_EQ(profile.Read("Empty", 7), 7);
    EXPECT_EQ(profile.Read("Other", 8), 8);
}

TEST(MemorySection, KeepsOneValueForEachKey) {
    std::string block(60, 'x');
    // Each call parses the block afresh, so what one section has stored must be found by the next.
    const auto open = [&] { return MemorySection(block, "Start {", "} End"); };
    EXPECT_FALSE(open().IsThere());
    for (const int mode : {3, 12, 4}) {
        MemorySection section = open();
        section.Write("Mode", mode);
        section.Write("Fix", std::string("Ä=B"));
        EXPECT_TRUE(section.Store());
    }
    // The length is given because the text has zeros inside: 8 bytes for the opening mark, 7 for
    // Mode, 8 for Fix and 6 for the closing mark make 29. Mode is there once, with the last of its
    // three values, and the umlaut takes one byte.
    EXPECT_THAT(block, StartsWith(std::string("Start {\0Mode=4\0Fix=\xC4=B\0} End\0", 29)));
    int mode = 0, missing = 5;
    std::string text;
    EXPECT_TRUE(open().Read("mode", mode) && open().Read("Fix", text));
    EXPECT_FALSE(open().Read("Other", missing));
    EXPECT_EQ(mode, 4);
    EXPECT_EQ(text, "Ä=B");
    EXPECT_EQ(missing, 5);

    // Long would need 46 bytes with its key, equals sign and zero. Together with the 29 in use
    // that is 75, more than the block's 60, so Store must refuse and leave the old content whole.
    const std::string before = block;
    MemorySection full = open();
    full.Write("Long", std::string(40, 'a'));
    EXPECT_FALSE(full.Store());
    EXPECT_EQ(block, before);
}

TEST(MemorySection, FindsKeysInTwoWays) {
    std::string block("{\0Fix_Local=1\0Fix=2\0}\0", 22);
    int value = 0;
    // The default search is content with Fix_Local, which merely begins with the key and comes
    // first. WholeKeys passes over it to the second entry.
    MemorySection(block, "{", "}").Read("Fix", value);
    EXPECT_EQ(value, 1);
    MemorySection(block, "{", "}", MemorySection::Search::WholeKeys).Read("Fix", value);
    EXPECT_EQ(value, 2);
}

TEST(RegistryBlock, IsWholeOrNotThere) {
    const RegistryBlock::Form form{.values = {"Opt00", "Opt01"}, .valueBytes = 4};
    // The leading blank and the small letters must lead to the same key as the plain spelling used
    // for reading below.
    RegistryBlock written(" hkcu\\Software\\Host", "Scanner", form);
    EXPECT_FALSE(written.Open());
    ASSERT_TRUE(written.OpenOrCreate());
    // The key exists by now but has no values, which counts as no block. Writing then puts "abcd"
    // into Opt00 and "efgh" into Opt01.
    EXPECT_FALSE(written.Read());
    EXPECT_TRUE(written.Write(std::string("abcdefgh")));
    RegistryBlock read("HKCU\\Software\\Host", "Scanner", form);
    ASSERT_TRUE(read.Open());
    EXPECT_THAT(read.Read().value(), ElementsAre('a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'));
}

TEST(Log, BeginsAnewWhenItIsFull) {
    // WIN.INI names the folder in which the log finds KVT.INI; its settings there are in a section
    // called after the library. Both must be written before Open.
    WritePrivateProfileString("ebv-kvt", "KvtDrvs", "C:\\Kvt\\", "WIN.INI");
    const std::string section = LibraryName();
    WriteIniValues(
        section.c_str(),
        {{"LogEnabled", "1"}, {"LogFileMaxKB", "1"}, {"LogFileName", "C:\\Kvt\\x.LOG"}, {"LogListMode", "2"}},
        "C:\\Kvt\\KVT.INI");
    ebvLog log;
    log.Open();
    log.TellStart();
    EXPECT_EQ(log.Write(4, "Nobody reads %ld", {1}), 0);
    // Two of these lines are already more than the 1 KB allowed, so the three force a change of
    // files. The backup must still have the starting line: a second change would have replaced it
    // with a file that begins as a continuation.
    for (int i = 0; i < 3; ++i) log.Write(2, "%s", {std::string(600, '.')});
    const std::string backup = ReadWholeFile("C:\\Kvt\\x.LO$").value_or("");
    EXPECT_THAT(backup, HasSubstr("Logging started at "));
    EXPECT_THAT(backup, EndsWith("Will be continued with C:\\Kvt\\x.LOG\r\n"));
    EXPECT_THAT(ReadWholeFile("C:\\Kvt\\x.LOG").value_or(""),
                StartsWith("Continuation of C:\\Kvt\\x.LO$\r\n"));

    // No such folder has been made, so all three writes fail, but the user hears of it once.
    log.file = "C:\\Kvt\\none\\x.LOG";
    const ModalScript user;
    for (int i = 0; i < 3; ++i) log.Write("A line");
    EXPECT_EQ(user.messages().size(), 1U);
}

// Answers with values that show what reached it: DialogShow adds up the language and the display
// size of the request, and DiagStat gives 4 when the report has no line.
class Provider final : public OptionProvider {
  public:
    explicit Provider(ebvLog& log)
        : OptionProvider(log, {.tellsTime = true, .unknownFunction = "unknown %ld", .unknown = {14}}) {}
    void SetLanguage(LONG language) override { language_ = language; }
    LONG DialogShow() override {
        testclock::Advance(250);
        return language_ + displaySize_;
    }
    LONG DiagStat(const OptionReport& report) override { return report.line ? 0 : 4; }

  private:
    LONG language_ = 0;
};

TEST(ExtOpt, TellsAndHandsOnWhatIsAsked) {
    ebvLog log;
    log.goesToDebugger = true;
    Provider provider(log);
    const DebugCapture trace;
    ExtOptRequest request{.function = DPE_FUNC_DIALOGSHOW, .language = 9, .displaySize = 10};
    // With the clock almost standing still, the 250 that DialogShow advances it by are the whole
    // duration in the trace. The result is 9 + 10 = 19.
    testclock::SetSpeed(1e-6);  // only the dialog takes time
    EXPECT_EQ(provider.Handle(SCN_EXT_OPTIONS, &request), 19);
    testclock::Restore();
    EXPECT_THAT(trace.Text(),
                StartsWith("DPE_FUNC_DIALOGSHOW 0, 9, 10\r\nDPE_FUNC_DIALOGSHOW returns 19 < 250>\r\n"));
    request.function = DPE_FUNC_DIAG_STAT;
    EXPECT_EQ(provider.Handle(SCN_EXT_OPTIONS, &request), 4) << "no report";
    // 14 is in the provider's own list of unknown functions, 19 and -2 are not; all three get the
    // same refusal and the same line.
    for (const LONG function : {14L, 19L, -2L}) {
        request.function = static_cast<LONG>(function);
        EXPECT_EQ(provider.Handle(SCN_EXT_OPTIONS, &request), -1);
        EXPECT_THAT(trace.Text(), EndsWith("unknown " + std::to_string(function) + "\r\n"));
    }
    // A null request is refused with the line meant for a wrong message, although the message is
    // the right one.
    EXPECT_EQ(provider.Handle(SCN_EXT_OPTIONS, nullptr), -1);
    EXPECT_THAT(trace.Text(), EndsWith("called with 1280 (NOT SCN_EXT_OPTIONS)\r\n"));
    request.size = 36;
    // The trace keeps growing, so an unchanged text proves that a request of this size is refused
    // without a word.
    const std::string before = trace.Text();
    EXPECT_EQ(provider.Handle(SCN_EXT_OPTIONS, &request), -1);
    EXPECT_EQ(trace.Text(), before);
}

// A window with a scroll bar and a field.
class NumberPage {
  public:
    // The window is made in the body because its messages reach Receive, and through it the box,
    // during creation; by then the members are constructed.
    explicit NumberPage(NumberBox::Range range) {
        DialogTemplate page;
        AddControl(page, "SCROLLBAR", "", 0, 1, 0, 0, 90, 10);
        AddControl(page, "EDIT", "", 0, 2, 0, 20, 90, 12);
        window_ = CreateDialogIndirectParam(0, page, 0, &Receive, reinterpret_cast<LPARAM>(this));
        box.Attach(window_, 1, 2, range);
    }
    ~NumberPage() { DestroyWindow(window_); }

    // The low word of the request is the scroll code, the high word the position of a dragged
    // thumb.
    LONG Scroll(WPARAM request, int times = 1) const {
        while (times--) SendMessage(window_, WM_HSCROLL, request, GetDlgItem(window_, 1));
        return box.Get();
    }
    // Setting the text makes the field report a change, so what is read back is the text after the
    // box has had its chance to correct it.
    std::string Type(const char* text) const {
        SetDlgItemText(window_, 2, text);
        return WindowText(GetDlgItem(window_, 2));
    }
    HWND Window() const { return window_; }
    int Place() const { return GetScrollPos(GetDlgItem(window_, 1), SB_CTL); }

    NumberBox box;

  private:
    static INT_PTR Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        // The pointer to the page comes with WM_INITDIALOG. Messages before that find none and are
        // left to the dialog's default handling.
        if (message == WM_INITDIALOG) SetWindowLongPtr(window, DWLP_USER, lParam);
        auto* page = reinterpret_cast<NumberPage*>(GetWindowLongPtr(window, DWLP_USER));
        return page && page->box.Receive(message, wParam, lParam);
    }
    HWND window_ = 0;
};

TEST(NumberBox, KeepsFieldAndBarTogether) {
    NumberPage page({0, 255});
    page.box.Set(100);
    // A page is 42 here; five more would lead to 352, so the box stops at 255.
    EXPECT_EQ(page.Scroll(SB_PAGERIGHT), 142);
    EXPECT_EQ(page.Scroll(SB_PAGERIGHT, 5), 255);
    EXPECT_EQ(page.Type("300"), "255");
    EXPECT_EQ(page.Type("12"), "12");
    EXPECT_EQ(page.Place(), 12);
    EXPECT_EQ(page.Scroll(SB_LINELEFT), 11);

    NumberPage below({-5, 5});
    // The high word holds 65533, which has to be taken as a signed 16-bit number to give -3.
    EXPECT_EQ(below.Scroll(SB_THUMBPOSITION | static_cast<WORD>(-3) << 16), -3);
    EXPECT_EQ(below.Type("-4"), "-4");
    EXPECT_EQ(below.box.Get(), -4);
}

TEST(NumberBox, LetsNumbersBeTypedDigitByDigit) {
    NumberPage page({50, 400});
    EXPECT_EQ(page.Type(""), "");
    // 1 is below the range but may be the start of 120, so the field keeps it while Get already
    // gives the lower limit. Only leaving the field replaces a number that is still too small, as
    // with the 7 below.
    EXPECT_EQ(page.Type("1"), "1");
    EXPECT_EQ(page.box.Get(), 50);
    EXPECT_EQ(page.Type("120"), "120");
    EXPECT_EQ(page.box.Get(), 120);
    page.Type("7");
    const HWND field = GetDlgItem(page.Window(), 2);
    SendMessage(page.Window(), WM_COMMAND, 2 | EN_KILLFOCUS << 16, field);
    EXPECT_EQ(WindowText(field), "50");
}

TEST(NumberBox, HasOneInTheMiddleOfItsHundredths) {
    NumberPage page({1, 999, 0, true, ','});
    // 1.00 is at 500 on the bar although it is only 100 of 999 hundredths. Below it each hundredth
    // takes five places: 50 is at 250 and 1 at 5. Comma and point are both understood.
    const std::pair<const char*, int> places[] = {{"1,00", 500}, {"0.5", 250}, {"9.99", 999}, {"0,01", 5}};
    for (const auto& [text, place] : places) {
        page.Type(text);
        EXPECT_EQ(page.Place(), place) << text;
    }
    // 12 means 1200 hundredths. The box then gives the lowest number of its range, not the
    // nearest.
    page.Type("12");
    EXPECT_EQ(page.box.Get(), 1) << "out of its range";
    // Pages are shorter below 1.00 than above: one leads from 100 to 200, but two back from 200
    // end at 90, not at 0.
    page.box.Set(95);
    EXPECT_EQ(page.Scroll(SB_PAGERIGHT), 100);
    EXPECT_EQ(page.Scroll(SB_PAGERIGHT), 200);
    EXPECT_EQ(page.Scroll(SB_PAGELEFT, 2), 90);
}

TEST(HostControls, AreAllThereOrNone) {
    ebvLog log;
    const HostControl table[] = {{"BRIGHT", "a"}, {"CONTRAST", "b"}, {"REVERSE", "c", false}};
    NumberPage sheet({0, 1});
    const HWND window = sheet.Window();
    // The two controls of the page play the host's, marked by a property with the name from the
    // table. CONTRAST is still missing and is required, so the first search gives nothing at all.
    SetProp(GetDlgItem(window, 1), "BRIGHT", 1);
    EXPECT_THAT(FindHostControls(window, table, log, 2), testing::IsEmpty());
    SetProp(GetDlgItem(window, 2), "CONTRAST", 1);
    // REVERSE may be missing; its place stays in the list as 0, so that the handles still match
    // the rows of the table.
    EXPECT_THAT(FindHostControls(window, table, log, 2),
                ElementsAre(GetDlgItem(window, 1), GetDlgItem(window, 2), 0));
}

}  // namespace
