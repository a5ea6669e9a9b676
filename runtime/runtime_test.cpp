// Settings, texts and the choice of a scanner.
#include "runtime/lw1.h"

#include <gmock/gmock.h>
#include <linux/capability.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>

#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/window/testing.h"
#include "runtime/resource.h"
#include "runtime/testing/scan_host.h"
#include "runtime/translations.h"

namespace {

using testing::HasSubstr;

// The call's own result is ignored, so it has to leave a terminated text even for a code that
// nobody knows.
std::string ErrorTextOf(const ModuleRecord* module, ResultWord code) {
    char text[128];
    LW1_GetErrorText(0, module, code, text, sizeof(text));
    return text;
}

// Id 0 means that nothing was found, and the English text comes back unchanged. Otherwise the
// length from the lookup sizes the buffer for the copy.
std::string LookedUp(const char* english) {
    UINT length = 0;
    const UINT id = LW1_LookupString(english, &length);
    std::string text(length, '\0');
    return id ? LW1_CopyString(text.data(), id, length) : english;
}

TEST(Runtime, SaysErrorsInWords) {
    ScanHost host("TINY");
    ASSERT_GE(host.result, 0);
    // The code is 0xEEB60007: -4426 above, module 7 below. The driver has its own words for this
    // one, while those for OutOfMemory are also there without a driver.
    EXPECT_EQ(ErrorTextOf(&host.driver, MakeResult(error::PaperJam, 7)), "The tiny scanner is jammed.");
    EXPECT_EQ(ErrorTextOf(&host.driver, MakeResult(-128, 7)), "TINY Version 2.0");
    EXPECT_THAT(ErrorTextOf(&host.driver, MakeResult(error::OutOfMemory, 7)), HasSubstr("not enough memory"));
    EXPECT_THAT(ErrorTextOf(nullptr, error::OutOfMemory), HasSubstr("not enough memory"));
    // The number that the driver answered with its version means nothing without it.
    EXPECT_EQ(ErrorTextOf(nullptr, -128), "");

    ModuleRecord missing;
    // ErrorOf looks at the upper word alone, so the test doesn't depend on which module number the
    // failure carries.
    EXPECT_EQ(ErrorOf(LW1_OpenModule(0, "NOSUCH", &missing)), error::NoModule);
    EXPECT_EQ(missing.procedure, nullptr);
}

// For the thread sanitizer above all.
TEST(Runtime, OpensDriversOnSeveralThreads) {
    // Each round opens a driver of its own and reads back what it set there. A store shared
    // between the instances could show another thread's number.
    const auto use = [] {
        for (int i = 0; i < 50; ++i) {
            ScanHost host("TINY");
            host.Set(tag::ImageWidth, i);
            EXPECT_EQ(host.Get(tag::ImageWidth), i);
        }
    };
    std::thread first(use), second(use);
    // This thread joins in as the third, which makes 150 openings.
    use();
    first.join();
    second.join();
}

// Services often run so. Nothing is kept then, and the program goes on.
TEST(Runtime, ServesUsersWithoutAHome) {
    // In this style the child starts the test program afresh instead of going on from a fork,
    // which matters once other tests have started threads. It runs this test from the top, so the
    // directory may already be there.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const std::string closed = std::getenv("SCANNING_ROOT") + std::string("/closed");
    mkdir(closed.c_str(), 0);
    for (const std::string& home : {std::string("/proc"), closed}) {
        const auto open = [&] {
            // Without capabilities root too is held to the directory's mode of 0. Version 3 of the
            // call takes two of these records.
            const __user_cap_data_struct none[2]{};  // root may enter it
            __user_cap_header_struct version{_LINUX_CAPABILITY_VERSION_3, 0};
            syscall(SYS_capset, &version, none);
            // Neither place lets the folder be made: /proc takes no new directories, and the
            // closed one can't be entered. Environment and capabilities change in the child alone.
            setenv("SCANNING_ROOT", (home + "/none").c_str(), 1);
            ModuleRecord driver;
            // An opening that succeeds makes the comparison false, hence exit code 0.
            std::exit(LW1_OpenModule(0, "TINY", &driver) < 0);
        };
        EXPECT_EXIT(open(), testing::ExitedWithCode(0), "") << home;
    }
}

TEST(Runtime, KeepsSettingsInFiles) {
    constexpr char file[] = "C:\\settings.ini";
    // Deliberately not in lowest terms: Rational compares both fields, so a store that turned it
    // into 150/1 would fail below.
    const Rational resolution{300, 2};
    {
        ScanHost host("TINY");
        host.Set(tag::ImageWidth, 1234);
        // The value has an equals sign of its own, so a reader may split the line only at the
        // first.
        host.Set(tag::PageSize, "Letter = large");
        host.driver.Send(message::SetRational, tag::XResolution, &resolution);
        EXPECT_EQ(host.driver.Send(message::WriteSettings, 0, file), 0);
    }
    EXPECT_THAT(ReadWholeFile(file).value_or(""), HasSubstr("XResolution=300/2"));
    ScanHost host("TINY");
    EXPECT_EQ(host.driver.Send(message::ReadSettings, 0, file), 0);
    EXPECT_EQ(host.Get(tag::ImageWidth), 1234);
    Rational loaded;
    host.driver.Send(message::GetRational, tag::XResolution, &loaded);
    EXPECT_EQ(loaded, resolution);
    char text[40] = "";
    host.driver.Send(message::GetText, TagParameter(tag::PageSize, sizeof(text)), text);
    EXPECT_STREQ(text, "Letter = large");
    // A file that isn't there counts as one without settings, not as a failure.
    EXPECT_EQ(host.driver.Send(message::ReadSettings, 0, "C:\\none.ini"), 0);

    // Static, because a lambda that captures nothing is what turns into a plain function pointer,
    // and it can still reach this.
    static std::string saved;
    const SettingsSaver save = [](const char* section, const char* key, const char* value, const char* path) {
        saved += std::string(section) + "|" + key + "|" + value + "|" + path + "\n";
        return 0;
    };
    EXPECT_EQ(host.driver.Send(message::SaveSettings, reinterpret_cast<WPARAM>(save), file), 0);
    EXPECT_THAT(saved, HasSubstr("TINY|ImageWidth|1234|C:\\settings.ini\n"));

    // With no names given, the value lands in the driver's section under the tag's name.
    EXPECT_EQ(QelTransferTag(&host.driver, nullptr, nullptr, tag::ImageWidth, TRUE, nullptr), 0);
    EXPECT_EQ(ReadIniText("TINY", "ImageWidth", "", "setscan.ini"), "1234") << "the usual file";
}

TEST(Runtime, TranslatesByTheDriverWhoseTurnItIs) {
    // Languages come first, then one block for each text. The doubled backslash puts a backslash
    // and an n into the file, which the lookup below expects as a real line break.
    WriteWholeFile("C:\\owl.loc",
                   "1033=English\n1031=German\n\nEnglish=None\nGerman=Keine\n\n"
                   "English=Jam.\\nOpen it.\nGerman=Stau.\\nÖffnen.\n");
    // The same format as UTF-16 with a byte order mark and Windows line ends. The size counts
    // 16-bit units, hence twice as many bytes.
    const std::u16string wide = u"\uFEFF1031=German\r\n\r\nEnglish=None\r\nGerman=Oß\r\n";
    WriteWholeFile("C:\\crow.loc", {reinterpret_cast<const char*>(wide.data()), wide.size() * 2});
    LW1_LoadLocalization("C:\\owl.loc");
    LW1_LoadLocalization("C:\\crow.loc");
    LW1_SetLanguageId(1031);
    const std::size_t count = TranslationsOf("OWL").size();
    LW1_LoadLocalization("C:\\owl.loc");  // drivers do so at each opening
    // Loading a file again may not add its texts a second time.
    EXPECT_EQ(TranslationsOf("OWL").size(), count);
    LW1_SetActiveModule("OWL");
    EXPECT_EQ(LookedUp("None"), "Keine");
    EXPECT_EQ(LookedUp("Jam.\nOpen it."), "Stau.\nÖffnen.");
    LW1_SetActiveModule("CROW");
    // Both files translate this text, so only the active module decides between them.
    EXPECT_EQ(LookedUp("None"), "Oß");
    // The part from the tilde on is not shown. LookedUp would return the whole text for id 0, so
    // this also proves that an untranslated one gets an id.
    EXPECT_EQ(LookedUp("Some~Filter"), "Some");
    EXPECT_EQ(LookedUp("Some"), "Some");
    LW1_SetLanguageId(1033);
    EXPECT_EQ(LookedUp("None"), "None");
    // The active module outlasts a test, so it is put back for the next.
    LW1_SetActiveModule(nullptr);
}

// Programs that know nothing but its names and numbers.
TEST(Runtime, ServesCallersByNumber) {
    using Open = ResultWord(HWND, const char*, ModuleRecord*, int);
    for (const char* name : {"LW1", "QELDFLTN"}) {
        SCOPED_TRACE(name);
        const HMODULE library = LoadLibrary(name);
        const auto open = FindExport<Open>(library, MAKEINTRESOURCE(29));
        const auto close = FindExport<decltype(LW1_CloseModule)>(library, MAKEINTRESOURCE(30));
        // Stops here rather than call through a null pointer.
        ASSERT_TRUE(open && close);
        ModuleRecord driver;
        EXPECT_EQ(open(0, "TINY", &driver, 0), 0);
        // A record opened by number also works with the functions linked in directly.
        EXPECT_EQ(ErrorTextOf(&driver, MakeResult(error::PaperJam, 7)), "The tiny scanner is jammed.");
        EXPECT_EQ(close(&driver), 0);
    }
    const auto language =
        FindExport<decltype(LW1_GetLanguageId)>(LoadLibrary("QELLOCN"), MAKEINTRESOURCE(61));
    ASSERT_TRUE(language);
    // 61 is this function's number in QELLOCN's table.
    EXPECT_EQ(language(), LW1_GetLanguageId());
}

TEST(Runtime, LetsTheUserChooseAScanner) {
    char name[MAX_PATH];
    EXPECT_EQ(ErrorOf(QelDrvGetScanName(0, name)), error::NoConfiguration);
    ModalScript user;
    // The script has to be set beforehand, since the call that opens the dialog returns only after
    // it has closed.
    user.onDialog([](HWND dialog) {
        const HWND list = GetDlgItem(dialog, SCANNER_LIST);
        // -1 starts the search at the top of the list.
        const LRESULT index = SendMessage(list, LB_FINDSTRING, static_cast<WPARAM>(-1),
                                          reinterpret_cast<LPARAM>("Tiny Scanner (connected)"));
        EXPECT_EQ(index, 0);  // before those that aren't there
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(index), 0);
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(QelDrvSelectScanner(0), 0);
    EXPECT_EQ(QelDrvGetScanName(0, name), 0);
    EXPECT_STREQ(name, "TINY");
    const LANGID language = LW1_GetLanguageId();
    // 0x0407 is 1031, German.
    LW1_SetLanguageId(0x0407);
    std::string title(MAX_PATH, '\0');
    user.onDialog([&](HWND dialog) {
        // Cuts the buffer from MAX_PATH to the length that was copied, or the comparison would see
        // the zeros behind it.
        title.resize(GetWindowText(dialog, title.data(), MAX_PATH));
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_EQ(ErrorOf(QelDrvSelectScanner(0)), error::Cancelled);
    EXPECT_EQ(title, "Scanner wählen");
    LW1_SetLanguageId(language);
    // Cancelling leaves the earlier choice in place.
    EXPECT_EQ(QelDrvGetScanName(0, name), 0);
}

}  // namespace
