// Two computers, each a root folder of its own. A script stands where ssh is otherwise.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/driver_host.h"
#include "platform/com/objects.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/scsi/scanner_link.h"
#include "platform/scsi/shared_scanners.h"
#include "runtime/resource.h"
#include "scanengine/interfaces.h"

namespace {

using testing::ElementsAre, testing::Field, testing::HasSubstr;
namespace fs = std::filesystem;

// These strings are built from top to bottom as the program starts, so `root` has to stand before
// whatever uses it.
const std::string root = std::getenv("SCANNING_ROOT"), reception = root + "/reception",
                  office = root + "/office";

const std::string programs = [] {
    const std::string folders = std::getenv("SCANNING_MODULES");
    // Only the first of the folders parted by colons. Without a colon, find gives npos and substr
    // keeps the whole text.
    return folders.substr(0, folders.find(':'));
}();

// Runs a command as if at that computer: the exports hold for each command in a list parted by
// semicolons, but 2>&1 covers only the last of them. The exit code is dropped, so tests judge by
// the text.
std::string At(const std::string& computer, const std::string& command) {
    const std::string line = "export PATH=" + root + ":" + programs + ":$PATH SCANNING_SSH=" + root +
                             "/ssh SCANNING_ROOT=" + computer + "; " + command + " 2>&1";
    std::FILE* const output = popen(line.c_str(), "r");
    std::string text;
    for (char piece[4096]; const std::size_t count = std::fread(piece, 1, sizeof piece, output);)
        text.append(piece, count);
    pclose(output);
    return text;
}

// Each call replaces the script of the one before. The permissions make it a program that can be
// started.
void LetSsh(const std::string& commands) {
    std::ofstream(root + "/ssh") << "#!/bin/sh\n" << commands << "\n";
    fs::permissions(root + "/ssh", fs::perms::owner_all);
}

// The script inherits the root of the computer that calls, so it must switch to the reception's,
// or the caller would be served its own scanners. With exec the server takes the shell's place and
// is itself the end of the link.
const std::string serve = "export SCANNING_ROOT=" + reception + "; exec " + programs + "/serve_scanner";

TEST(SharedScanner, GivesTheSamePagesToOtherComputers) {
    // The address must come last and behind "--", where ssh can't take it for an option. Anything
    // else fails with 255, as ssh does for its own errors.
    LetSsh("case \"$*\" in *' -- scan@reception '*) ;; *) exit 255 ;; esac\n" + serve);
    At(reception, "sample_scanner colour kestrel");
    const std::string scan = "capture --source 'Feeder(Duplex)' --folder ";
    ASSERT_THAT(At(reception, scan + reception + "/pages"), HasSubstr("\n10 pages scanned"));
    for (int time = 0; time < 2; ++time)  // again, once what was missing is there
        EXPECT_THAT(At(reception, "capture --share Desk"), HasSubstr("by this name: "));

    At(office, "sample_scanner colour kestrel");
    EXPECT_THAT(
        At(office, "capture --choose scan@reception --source 'Feeder(Duplex)' --folder " + office + "/pages"),
        HasSubstr("\n10 pages scanned"));
    // diff is silent only when both folders hold the same files with the same bytes.
    EXPECT_EQ(At(root, "diff -r " + reception + "/pages " + office + "/pages"), "");
    // A name nobody has makes capture list what there is. The scanner at reception is among it
    // because the earlier --choose was remembered.
    EXPECT_EQ(At(office, "capture --choose nobody 2>&1 | grep connected"),
              "  Ruvudaz TK-38 (connected)\n  Ruvudaz TK-38, Desk at reception (connected)\n");

    // Small letters will do to end the sharing of "Desk". The office still has that scanner chosen
    // and learns of the change only when it scans.
    At(reception, "capture --stop-sharing desk");
    EXPECT_THAT(At(office, scan + office), HasSubstr("No scanner is shared there:\nscan@reception"));
}

struct Office : testing::Test, protected DialogUser {};

TEST_F(Office, ThatHasNoScannerChoosesAnotherComputersInADriversList) {
    constexpr int network = 1503, address = 1540, add = 1541;
    const std::string closed = "firstname.lastname@reception-of-the-second-floor.example";
    // Only the closed address is turned away, as by an ssh without a key. Others reach the server.
    LetSsh("case \"$*\" in *" + closed + "*) echo 'Permission denied' >&2; exit 255 ;; esac\n" + serve);
    // This time the driver runs in the test's own process, where what At exports for its shell
    // doesn't count.
    setenv("PATH", (root + ":" + std::getenv("PATH")).c_str(), 1);  // where ssh is looked for
    At(reception, "sample_scanner colour kestrel; capture --share Desk");
    // This must be in place before the DriverHost is made, since the dialog it answers comes up
    // there.
    user.onDialog([&](HWND dialog) {
        OpenInner(dialog, network, [&](HWND sheet) {
            const auto page = static_cast<HWND>(SendMessage(sheet, PSM_GETCURRENTPAGEHWND, 0, 0));
            Type(page, address, closed.c_str());
            Click(page, add);
            // Typed without a click on Add: closing the sheet has to be enough.
            Type(page, address, "scan@reception");
        });
        Click(dialog, IDOK);
    });
    const DriverHost host("kestrel");
    EXPECT_EQ(host.result, 0);
    // Exactly one message: the refused address brings advice on how to get a key accepted, and the
    // good one brings nothing.
    EXPECT_THAT(user.messages(), ElementsAre(Field(&ShownMessage::text, HasSubstr("ssh-copy-id " + closed))));

    const std::string pages = root + "/unc/scan@reception/pages";  // that the user keeps at that computer
    fs::create_directory(pages);
    // Forgetting a computer takes it off the list but must not touch the user's folder. The empty
    // list also shows that the refused address wasn't kept.
    ForgetComputer("scan@reception");
    EXPECT_THAT(AddedComputers(), testing::IsEmpty());
    EXPECT_TRUE(fs::exists(pages));
}

TEST_F(Office, UsesAnotherComputersScannerAndSharesItsOwn) {
    constexpr int address = 1540, add = 1541, name = 1531, share = 1533;
    LetSsh(serve);
    // Here the script is named outright, whereas the test before lets it be found through PATH.
    setenv("SCANNING_SSH", (root + "/ssh").c_str(), 1);
    At(reception, "sample_scanner colour kestrel; capture --share Desk");
    // The test's own process has `root` as its root folder, so this is the scanner of the computer
    // it plays itself.
    At(root, "sample_scanner colour kestrel");
    // Declared before the engine, so that it is destroyed after it: COM must stay available until
    // the last object is released.
    const ApartmentScope apartment;
    ComPtr<IWkEngine> engine;
    ASSERT_EQ(CreateObject("lynx.WkEngine", engine), S_OK);
    std::string marked;
    user.onDialog([&](HWND dialog) {
        const HWND list = GetDlgItem(dialog, SCANNER_LIST);
        // With -1 the search begins at the top, and only an entry with exactly this text will do.
        const LRESULT folder = SendMessage(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                                           reinterpret_cast<LPARAM>("Folder of images"));
        SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(folder),
                    0);  // whose driver knows no other computers
        OpenInner(dialog, NETWORK_SCANNERS, [](HWND sheet) {
            // Asked anew each time, because the handle changes once PSM_SETCURSEL has turned to
            // the other page.
            const auto page = [&] {
                return static_cast<HWND>(SendMessage(sheet, PSM_GETCURRENTPAGEHWND, 0, 0));
            };
            Type(page(), address, "scan@reception");
            Click(page(), add);
            SendMessage(sheet, PSM_SETCURSEL, 1, 0);
            Type(page(), name, "Window");
            Click(page(), share);
            Type(page(), name, "Door");  // OK shares it, too
        });
        char text[100] = "";
        // Read while the dialog is still open, for its list goes with it. The scanner just added
        // should be marked without a further click.
        SendMessage(list, LB_GETTEXT, static_cast<WPARAM>(SendMessage(list, LB_GETCURSEL, 0, 0)),
                    reinterpret_cast<LPARAM>(text));
        marked = text;
        Click(dialog, IDOK);
    });
    EXPECT_EQ(engine->ShowSetup(ChooseScanner), S_OK);
    EXPECT_EQ(marked, "Ruvudaz TK-38, Desk at reception (connected)");
    // Ending a share says nothing when it works, so the empty text proves that both names were
    // shared, one by the button and one by OK.
    for (const char* const shared : {"Window", "Door"})
        EXPECT_EQ(At(root, std::string("capture --stop-sharing ") + shared), "");
    EXPECT_THAT(user.messages(), testing::IsEmpty());
}

TEST(SharedScanner, SaysWhatIsMissing) {
    const struct {
        const char* computer;
        // What happens in ssh's place: 255 is ssh's own failure, and 127 is a shell that doesn't
        // find the command. The scripts that sleep or pour out bytes without end show that capture
        // gives up by itself.
        std::string ssh;
        const char* words;
    } cases[] = {
        {"scan@reception", "exit 255", "can't be reached:\nscan@reception"},
        {"scan@reception", "echo 'scan: Permission denied (publickey).' >&2; exit 255",
         "ssh-copy-id scan@reception"},
        {"scan@reception", "exit 127", "is missing there, or is another version:\nscan@reception"},
        {"scan@reception", "echo Welcome; echo 'Document Scanning, link 0'; exec sleep 60",
         "another version"},
        {"scan@reception", "echo 'Document Scanning, link 1'; exec cat /dev/zero", "No scanner is shared"},
        {"scan@reception", "echo 'Document Scanning, link 1'; exec tr '\\0' '\\377' < /dev/zero",
         "can't be reached"},
        {"-oProxyCommand=reboot@reception", "touch " + root + "/started", "There is no scanner"},
        {"scan@-reception", "touch " + root + "/started", "There is no scanner"},
        {"scan@../reception", "touch " + root + "/started", "There is no scanner"},
    };
    At(office, "sample_scanner colour kestrel");
    for (const auto& [computer, ssh, words] : cases) {
        LetSsh(ssh);
        EXPECT_THAT(At(office, std::string("capture --choose ") + computer), HasSubstr(words)) << ssh;
    }
    // The last three scripts would leave this file behind. Its absence shows that an address with
    // a leading dash or with ".." in it is turned down before ssh is started.
    EXPECT_FALSE(fs::exists(root + "/started"));
}

// Whoever has a key may send anything.
TEST(SharedScanner, IsAllThatIsHandedOut) {
    using namespace scannerlink;
    // Speaks to the server without the usual client. The input is a file with one question, so the
    // link ends right after it. What comes back is whatever followed the greeting.
    const auto answerTo = [](Question question, const std::string& data) {
        // A length that is already set stays, even if it doesn't fit the data. Otherwise it is
        // counted: 4 for "Desk".
        question.dataLength =
            question.dataLength ? question.dataLength : static_cast<std::uint32_t>(data.size());
        std::ofstream file(root + "/question", std::ios::binary);
        const QuestionBytes bytes = Pack(question);
        file.write(reinterpret_cast<const char*>(bytes.data()), bytes.size()) << data;
        // Closing writes out what is still buffered. The server would otherwise find a question
        // cut short.
        file.close();
        const std::string answer = At(reception, "serve_scanner < " + root + "/question");
        EXPECT_EQ(answer.substr(0, greeting.size()), greeting);
        return answer.substr(greeting.size());
    };
    At(reception, "sample_scanner colour kestrel; capture --share Desk");
    const Question open{.ask = Ask::Open};
    // The verdict is an answer's first byte. If there is no answer, at(0) throws and the test
    // fails.
    EXPECT_EQ(answerTo(open, "Desk").at(0), static_cast<char>(Verdict::Good));
    // A name is compared with those that are shared before any path is made from it, so
    // "../shared/Desk" doesn't lead to Desk.
    for (const char* const name : {"", "Hall", "../shared/Desk", "SCSI 2"})
        EXPECT_EQ(answerTo(open, name).at(0), static_cast<char>(Verdict::NotShared)) << name;
    // Each call is a new link, so the Desk opened above doesn't count here, and a command without
    // an Open finds no scanner.
    EXPECT_EQ(answerTo({.ask = Ask::Command, .commandLength = 6}, "").at(0),
              static_cast<char>(Verdict::NotShared));
    // A command that is too long, a length one above the most, an unknown kind of question: Unpack
    // refuses these, and the link ends without an answer.
    EXPECT_EQ(answerTo({.ask = Ask::Command, .commandLength = 21}, ""), "");
    EXPECT_EQ(answerTo({.ask = Ask::Read, .dataLength = mostData + 1}, ""), "");
    EXPECT_EQ(answerTo({.ask = static_cast<Ask>(99)}, ""), "");
}

}  // namespace
