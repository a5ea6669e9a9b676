/*
 * Runs the unpacking, placing, downloading and copying of setup data against real files, and the
 * two retry forms against dialogs answered by a script. Archives come from ArchiveWriter, or from
 * tar and 7-Zip run through the shell where a test needs entries such as links, names in an old
 * encoding or hidden names. Downloads talk to a WebServer that is handed its answers in the order
 * they will be needed, usually one for the size question and one for the data. The WebMedia
 * fixture holds the product, progress and job that SetupMedia works on. Tests share folders such
 * as C:\web and C:\linked, so several of them remove what an earlier round or test may have left.
 */
#include "installer/setup/media/media.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "installer/builder/archive_writer.h"
#include "installer/run/run.h"
#include "installer/script/files.h"
#include "installer/setup/media/downloads.h"
#include "installer/setup/media/retry_controls.h"
#include "installer/setup/media/retry_forms.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/testing/web_server.h"
#include "platform/window/testing.h"

using namespace installer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

const Messages messages;

// A missing file gives "(none)" and an empty one "", so a comparison with "" also proves that the
// file was made.
std::string Content(const std::string& file) {
    return ReadWholeFile(file).value_or("(none)");
}

using Files = std::vector<std::pair<std::string, std::string>>;

// Entries go in as they are listed. The test with an illegal path relies on this: a good entry has
// to stand before the bad one.
void WriteArchive(const std::string& file, const Files& files, const std::string& password = "") {
    ForceFolder(FolderOf(file));
    ArchiveWriter archive(file, password);
    for (const auto& [name, content] : files) archive.Add(name, content);
    archive.Close();
}

// --- Archives ---

TEST(Extraction, UnpacksWithAndWithoutPaths) {
    // One entry has a folder and a name outside ASCII, the other has no content at all. Both go
    // through the same encryption.
    WriteArchive("C:\\a.zip", {{"pages/Übersicht.txt", "pages"}, {"empty.txt", ""}}, "secret");
    // Stands there before the second extraction, which may not overwrite and so has to leave
    // "mine" alone.
    WriteWholeFile("C:\\flat\\empty.txt", "mine");

    std::vector<int> percents;
    EXPECT_EQ(ExtractSetupArchive({.archive = "C:\\a.zip",
                                   .folder = "C:\\whole",
                                   .password = "secret",
                                   .progress =
                                       [&](const std::string&, int percent) {
                                           // Returning true lets the extraction go on; false would
                                           // end it.
                                           percents.push_back(percent);
                                           return true;
                                       }}),
              "");
    EXPECT_EQ(Content("C:\\whole\\pages\\Übersicht.txt"), "pages");
    EXPECT_EQ(Content("C:\\whole\\empty.txt"), "");
    // Progress starts at 1 rather than 0, and the last report is 100.
    EXPECT_EQ(percents.front(), 1);
    EXPECT_EQ(percents.back(), 100);

    // The same archive without paths: pages/Übersicht.txt loses its folder and lands beside
    // empty.txt. A file that is kept because overwriting is off isn't an error, so the answer is
    // still empty.
    EXPECT_EQ(ExtractSetupArchive({.archive = "C:\\a.zip",
                                   .folder = "C:\\flat",
                                   .password = "secret",
                                   .keepPaths = false,
                                   .overwrites = false}),
              "");
    EXPECT_EQ(Content("C:\\flat\\Übersicht.txt"), "pages");
    EXPECT_EQ(Content("C:\\flat\\empty.txt"), "mine");
}

// As tar and older computers write them.
TEST(Extraction, TakesWhatArchivesOfThisSystemAndOthersHold) {
    const std::string folder = LinuxPath("C:\\odd");
    ForceFolder(folder);
    // b is a hard link to a file whose name has colons, and same is a hard link to the symbolic
    // link itself, because ln -P doesn't follow it. The octal bytes 366 and 337 are ö and ß in
    // Latin-1, so that name isn't valid UTF-8. The second archive has names that differ only in
    // case: a file beside a folder, and two folders.
    const std::string command =
        "cd '" + folder +
        "' && mkdir man license && echo a > man/File::Spec.3pm && ln man/File::Spec.3pm b && "
        "ln -s b link && ln -P link same && "
        "echo c > $(printf 'Gr\\366\\337e.txt') && echo d > LICENSE && echo e > license/e && "
        "mkdir Data data && echo f > Data/f && echo g > data/g && "
        "tar cf ../odd.tar man b link same *.txt && tar cf ../twins.tar LICENSE license Data data";
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(ExtractSetupArchive({.archive = "C:\\odd.tar", .folder = "C:\\even"}), "");
    // All four names must lead to content, whether they were stored as a file, a hard link or a
    // link to a link. The Latin-1 name is expected back in UTF-8.
    const std::string even = LinuxPath("C:\\even");
    for (const auto& [name, content] :
         {std::pair{"/man/File::Spec.3pm", "a\n"}, {"/b", "a\n"}, {"/same", "a\n"}, {"/Größe.txt", "c\n"}})
        EXPECT_EQ(Content(even + name), content) << name;

    // A folder of the host system instead of one on a drive, where LICENSE and license can stand
    // side by side. The process number keeps test runs at the same time apart.
    const std::filesystem::path outside =
        std::filesystem::temp_directory_path() / ("twins=" + std::to_string(getpid()));
    EXPECT_EQ(ExtractSetupArchive({.archive = "C:\\twins.tar", .folder = outside}), "");
    EXPECT_EQ(Content(outside / "LICENSE") + Content(outside / "license/e"), "d\ne\n");
    // Data/f and data/g are both found under Data: folders that differ only in case are merged
    // even here, while the file LICENSE and the folder license stay two things.
    EXPECT_EQ(Content(outside / "Data/f") + Content(outside / "Data/g"), "f\ng\n") << "one folder";
    std::filesystem::remove_all(outside);
    // On a drive the file LICENSE takes the name that the folder license needs, so the extraction
    // fails and names it.
    EXPECT_THAT(ExtractSetupArchive({.archive = "C:\\twins.tar", .folder = "C:\\twins"}),
                HasSubstr("license"))
        << "drives of the old system have one name for both";
}

// Made by the program that reads them; with hidden names and without.
TEST(Extraction, UnpacksEncrypted7zArchives) {
    const std::string folder = LinuxPath("C:\\packed");
    WriteWholeFile("C:\\packed\\pages\\Übersicht.txt", "pages");
    WriteWholeFile("C:\\packed\\empty.txt", "");
    // Long enough that a wrong password could leave a part of it behind; the "end" shows that the
    // last bytes arrive as well.
    WriteWholeFile("C:\\packed\\long.txt", std::string(200'000, 'x') + "end");
    for (const std::string hides : {"off", "on"}) {
        const std::string archive = folder + hides + ".7z", target = "C:\\unpacked-" + hides;
        // With -mhe=off the names can be read without the password and only the content is locked;
        // with on the list of names is encrypted too. So a wrong password is met at different
        // stages. -mx0 stores without compressing. The archive is written beside the packed
        // folder, not in it, so that * doesn't take it in.
        const std::string command = "cd '" + folder +
                                    "' && $(command -v 7zz || echo 7z) a -psecret -mx0 -mhe=" + hides + " '" +
                                    archive + "' * > /dev/null";
        ASSERT_EQ(std::system(command.c_str()), 0) << "needs the package 7zip";
        EXPECT_NE(ExtractSetupArchive({.archive = archive, .folder = target, .password = "wrong"}), "");
        EXPECT_FALSE(FileExists(target + "\\long.txt"));
        EXPECT_EQ(ExtractSetupArchive({.archive = archive, .folder = target, .password = "secret"}), "");
        EXPECT_EQ(Content(target + "\\pages\\Übersicht.txt"), "pages");
        EXPECT_EQ(Content(target + "\\empty.txt"), "");
        EXPECT_EQ(Content(target + "\\long.txt"), std::string(200'000, 'x') + "end");
    }
}

// Libraries of this system come with some.
TEST(Extraction, LinksStayInTheirFolder) {
    const std::string folder = LinuxPath("C:\\linked");
    // The link lies in lib, so one ".." reaches the root of the archive and two lead out.
    // "../lib/libx.so.1" ends inside. "a/../../../x" goes down once and up three times, which is
    // one level above the root, although it doesn't start with "..".
    for (const auto& [link, isTaken] : {std::pair{"../lib/libx.so.1", true},
                                        {"../../x", false},
                                        {"/etc/passwd", false},
                                        {"a/../../../x", false}}) {
        // Both trees are cleared in each round, since a link or file left by the accepted case
        // would make a refused one look taken.
        RemoveFolderTree("C:\\linked");
        WriteWholeFile("C:\\linked\\lib\\libx.so.1", "x");
        const std::string command =
            "cd '" + folder + "' && ln -s '" + link + "' lib/libx.so && tar czf ../linked.tgz lib";
        ASSERT_EQ(std::system(command.c_str()), 0);
        const std::string answer =
            ExtractSetupArchive({.archive = "C:\\linked.tgz", .folder = "C:\\unlinked"});
        EXPECT_EQ(answer.empty(), isTaken) << link;
        EXPECT_EQ(Content("C:\\unlinked\\lib\\libx.so") == "x", isTaken) << link;
        EXPECT_EQ(answer.find("\"lib/libx.so\"") == answer.npos, isTaken) << "named where it is refused";
        RemoveFolderTree("C:\\unlinked");
    }
}

// The archive holds deep/er/link, which points to near, and then an entry out below that link.
// Judged by its name, out stands three folders deep and ../../../far stays inside. Made through
// the link it would stand in near, one folder deep, and the same target would end two levels above
// the root.
TEST(Extraction, NoLinkIsMadeBehindAnother) {
    WriteWholeFile("C:\\linked\\near\\file", "x");
    // The name link is first packed as a link and then replaced by a folder, so that tar can
    // append an entry below it. Appending with r needs an archive that isn't compressed.
    const std::string command =
        "cd '" + LinuxPath("C:\\linked") +
        "' && mkdir -p deep/er && ln -s ../../near deep/er/link && tar cf ../linked.tar near deep/er/link && "
        "rm deep/er/link && mkdir deep/er/link && ln -s ../../../far deep/er/link/out && "
        "tar rf ../linked.tar deep/er/link/out";
    ASSERT_EQ(std::system(command.c_str()), 0);
    // The archive as a whole is accepted; what counts is that nothing named out appears in near.
    EXPECT_EQ(ExtractSetupArchive({.archive = "C:\\linked.tar", .folder = "C:\\unlinked"}), "");
    EXPECT_EQ(Content("C:\\unlinked\\near\\file"), "x");
    EXPECT_FALSE(std::filesystem::is_symlink(LinuxPath("C:\\unlinked\\near") + "/out"));
    RemoveFolderTree("C:\\linked");
    RemoveFolderTree("C:\\unlinked");
}

// The names stay inside, and so do the links of each archive alone.
TEST(Extraction, NoLinkLeadsOutThroughAnother) {
    const std::string folder = LinuxPath("C:\\linked") + "/";
    const auto extract = [&](const std::string& commands) {
        RemoveFolderTree("C:\\linked");
        ForceFolder("C:\\linked");
        const std::string command = "cd '" + folder + "' && " + commands;
        EXPECT_EQ(std::system(command.c_str()), 0);
        return ExtractSetupArchive({.archive = "C:\\linked.tar", .folder = "C:\\out\\unlinked"});
    };
    // Alone this is harmless: k points to the folder it stands in.
    EXPECT_EQ(extract("ln -s . k && tar cf ../linked.tar ./k"), "");
    // By its name k/k/up is two folders deep, so ../.. would just reach the root. But k already
    // leads to the root itself, so up would be made right there and point two levels above it. The
    // check has to look at the folders on disk, not only at names.
    EXPECT_THAT(extract("mkdir -p k/k && ln -s ../.. k/k/up && tar cf ../linked.tar ./k/k/up"),
                HasSubstr("would lead out"));
    EXPECT_FALSE(std::filesystem::is_symlink(LinuxPath("C:\\out\\unlinked") + "/up"));
    RemoveFolderTree("C:\\linked");
    RemoveFolderTree("C:\\out");
}

// The link open\dir belongs to another user and leads to a folder with a file of the same name as
// the entry. Following it as root would overwrite that file. Only root can give a link away, hence
// the skip.
TEST(Extraction, RootFollowsNoLinkOfOthers) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    WriteArchive("C:\\a.zip", {{"dir/a.txt", "new"}});
    WriteWholeFile("C:\\own\\a.txt", "own");
    ForceFolder("C:\\open");
    const std::string link = LinuxPath("C:\\open") + "/dir";
    std::filesystem::create_directory_symlink(LinuxPath("C:\\own"), link);
    ASSERT_EQ(lchown(link.c_str(), 65534, 65534), 0);
    EXPECT_THAT(ExtractSetupArchive({.archive = "C:\\a.zip", .folder = "C:\\open"}), HasSubstr("open\\dir"));
    EXPECT_EQ(Content("C:\\own\\a.txt"), "own");
}

// Each failure has its own text, except that a file that is no archive, a missing password and a
// wrong one share archiveNotReadable. All calls use one target, which must hold no file at the
// end, though the illegal archive begins with a good entry.
TEST(Extraction, SaysWhatIsWrongAndLeavesNoHalfFiles) {
    WriteArchive("C:\\locked.zip", {{"a.txt", "a"}}, "secret");
    WriteArchive("C:\\evil.zip", {{"a.txt", "a"}, {"../../c/windows/b.txt", "b"}});
    WriteArchive("C:\\damaged.zip", {{"a.txt", "What stands in here is damaged."}});
    std::string bytes = Content("C:\\damaged.zip");
    // A zip entry has a fixed header of 30 bytes with the length of the name at 26 and that of the
    // extra fields at 28. For a.txt that is 30 + 5 plus the extra fields. Reading one byte of each
    // length is enough because both are short.
    const int content = 30 + bytes[26] + bytes[28];  // behind the entry's header, name and extra fields
    // Flips one bit in the fifth byte of the content. The header and the checksum stay as they
    // were, so the archive still opens and the damage shows only while unpacking.
    bytes[content + 4] ^= 0x10;
    WriteWholeFile("C:\\damaged.zip", bytes);
    WriteWholeFile("C:\\text.zip", "no archive");

    const auto extract = [](const std::string& archive, const std::string& password = "") {
        return ExtractSetupArchive({.archive = archive, .folder = "C:\\target", .password = password});
    };
    EXPECT_EQ(extract("C:\\none.zip"), "The archive file was not found");
    EXPECT_EQ(extract("C:\\text.zip"), archiveNotReadable);
    EXPECT_EQ(extract("C:\\locked.zip"), archiveNotReadable);
    EXPECT_EQ(extract("C:\\locked.zip", "wrong"), archiveNotReadable);
    EXPECT_EQ(extract("C:\\evil.zip"), "Illegal path used in a wildcard expression");
    EXPECT_EQ(extract("C:\\damaged.zip"), "#1004");
    EXPECT_THAT(FindAllFiles("C:\\target\\*.*", true, false), ElementsAre());
}

// SetupMedia keeps references to product and progress, so the placements filled in by the
// constructor body are seen, and each test can read the progress text afterwards. Placements come
// in threes: block, file and folder. Two rows send logo.bmp of Extras to A and B; the row for
// help.txt belongs to another block.
struct WebMedia : testing::Test {
    WebMedia() {
        product.placements = {"Extras", "logo.bmp", "A\\",  //
                              "Extras", "logo.bmp", "B\\",  //
                              "Other",  "help.txt", "C\\"};
        job.folder = "C:\\cache\\";
        job.archive = "C:\\web\\Extras.7zip";
        job.title = "Extracting Web Media: Extras";
    }
    Product product;
    Progress progress;
    SetupMedia media{messages, product, progress};
    WebMediaJob job;
    std::stop_source user;
};

// logo.bmp goes to both its folders and not to Extras itself. help.txt has a placement only under
// Other, so it keeps its path within Extras. The entry kze1/setup.msi has the path of a package in
// the temporary folder, which must not be overwritten, and it doesn't reach the cache either. That
// makes three files: two logos and the help.
TEST_F(WebMedia, GoToTheirBlockAndToOtherBlocksThatNeedThem) {
    const std::string running = TempFolder() + "\\kze1\\setup.msi";
    WriteWholeFile(running, "the package");
    WriteArchive(
        job.archive,
        {{"kze1/setup.msi", "another"}, {"Extras/logo.bmp", "logo"}, {"Extras/docs/help.txt", "help"}});
    job.keepFolder = "C:\\keep";
    ForceFolder(job.keepFolder);
    EXPECT_EQ(media.ExtractWebMedia(job, user.get_token()), ExtractResult::Done);
    EXPECT_EQ(Content("C:\\cache\\A\\logo.bmp"), "logo");
    EXPECT_EQ(Content("C:\\cache\\B\\logo.bmp"), "logo");
    EXPECT_EQ(Content("C:\\cache\\Extras\\docs\\help.txt"), "help");
    EXPECT_FALSE(FileExists("C:\\cache\\Extras\\logo.bmp"));
    EXPECT_EQ(Content(running), "the package");
    EXPECT_THAT(FindAllFiles("C:\\cache\\*.*", true, false).size(), 3u) << "only what belongs to the block";
    EXPECT_FALSE(FileExists(job.archive)) << "a download isn't needed any more";
    EXPECT_TRUE(FileExists("C:\\keep\\Extras.7zip"));
    EXPECT_EQ(progress.Get().text, "Extracting Web Media: Extras\rhelp.txt, 100% complete");
}

// Three ways to fail, one after the other on the same archive: no password, a file in place of the
// target folder, and a cancelled job. The stop comes last because a stop_source can't be reset.
// The archive has to outlast them all so that another try is possible.
TEST_F(WebMedia, FailuresKeepTheArchive) {
    WriteArchive(job.archive, {{"Extras/logo.bmp", "logo"}}, "secret");
    EXPECT_EQ(media.ExtractWebMedia(job, user.get_token()), ExtractResult::WrongPassword);
    job.password = "secret";
    WriteWholeFile("C:\\blocked", "a file where the folder should be");
    job.folder = "C:\\blocked\\";
    EXPECT_EQ(media.ExtractWebMedia(job, user.get_token()), ExtractResult::Failed);
    user.request_stop();
    EXPECT_EQ(media.ExtractWebMedia(job, user.get_token()), ExtractResult::Failed);
    EXPECT_TRUE(FileExists(job.archive));
}

// The source is the data folder, but the files lie in its neighbours. offline keeps its own name
// below the cache, while the content of mergemod goes straight into it.
TEST_F(WebMedia, OfflineDataAreCopiedFromBesideTheProgram) {
    WriteWholeFile("C:\\media\\offline\\deep\\a.txt", "a");
    WriteWholeFile("C:\\media\\mergemod\\b.txt", "b");
    ForceFolder("C:\\media\\data");
    EXPECT_TRUE(media.CopyMedia("C:\\media\\data\\", "C:\\cache\\", user.get_token()));
    EXPECT_EQ(Content("C:\\cache\\offline\\deep\\a.txt"), "a");
    EXPECT_EQ(Content("C:\\cache\\b.txt"), "b");
    EXPECT_EQ(Content("C:\\media\\offline\\deep\\a.txt"), "a") << "the media stay whole";
}

// --- Downloads ---

std::string Answer(const std::string& status, int length, const std::string& content) {
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(length) + "\r\n\r\n" + content;
}

// Each number is its own position: 0 2 4 6 8 10 13 and so on. A piece put back at the wrong offset
// therefore never passes for the right one.
const std::string file = [] {
    std::string bytes;
    while (bytes.size() < 10'000) bytes += std::to_string(bytes.size()) + " ";
    return bytes.substr(0, 10'000);
}();

// The first answer of each pair is for the size and has no body. The data then announce 10,000
// bytes and stop after 6,000. The next call goes back 2,048 bytes and asks from 6,000 - 2,048 =
// 3,952, so the server sends the remaining 6,048, overlapping what is there.
TEST(Download, GoesOnAfterABreak) {
    WebServer server({Answer("200 OK", 10'000, ""), Answer("200 OK", 10'000, file.substr(0, 6'000)),  //
                      Answer("200 OK", 10'000, ""),
                      Answer("206 Partial Content", 10'000 - 3'952, file.substr(3'952))});
    Download download{.address = server.Url(), .file = "C:\\web\\a.7zip", .resumes = true};
    std::string shown;
    download.progress = [&](const std::string& text, int) { shown = text; };
    EXPECT_FALSE(DownloadUrlToFile(download, messages)) << "the connection broke";
    EXPECT_EQ(GetFileSize64(download.file), 6'000);
    EXPECT_EQ(shown, "6,000 bytes received, 61% complete");

    EXPECT_TRUE(DownloadUrlToFile(download, messages));
    EXPECT_THAT(server.Asked(), HasSubstr("Range: bytes=3952-"));
    EXPECT_EQ(Content(download.file), file);
}

TEST(Download, StartsOverWhenTheServerDoesOrTheFileIsAnother) {
    const Download download{.address = "", .file = "C:\\web\\a.7zip", .resumes = true};
    // With 2,048 bytes present, going back by 2,048 leaves nothing to resume, so no range is asked
    // for. 12,000 is more than the 10,000 announced, so it must be another file. Only 5,000 leads
    // to a range, but the server answers 200 with the whole file, which has to replace the part
    // and not follow it.
    for (const int present : {2'048, 5'000, 12'000}) {
        // The number sign doesn't occur in the served file, so a single old byte left over would
        // fail the comparison.
        WriteWholeFile(download.file, std::string(present, '#'));
        WebServer server({Answer("200 OK", 10'000, ""), Answer("200 OK", 10'000, file)});
        Download again = download;
        again.address = server.Url();
        EXPECT_TRUE(DownloadUrlToFile(again, messages));
        EXPECT_EQ(server.Asked().find("Range:") != std::string::npos, present == 5'000) << present;
        EXPECT_EQ(Content(download.file), file);
    }
}

// The 404 uses up the first address with one request. At the second the size question gets a 403,
// yet the data are asked for all the same and arrive. As the size wasn't told beforehand, the
// progress text has bytes but no percentage.
TEST_F(WebMedia, AreTakenFromTheFirstAddressThatWorks) {
    WebServer server(
        {Answer("404 Not Found", 4, "none"), Answer("403 Forbidden", 3, ""), Answer("200 OK", 10'000, file)});
    job.addresses = {server.Url() + "old", server.Url() + "new"};
    job.title = "Downloading Web Media: Extras";
    EXPECT_TRUE(media.DownloadWebMedia(job, user.get_token()));
    EXPECT_EQ(Content(job.archive), file) << "a store may refuse the question for the size alone";
    EXPECT_EQ(progress.Get().text, "Downloading Web Media: Extras\r10,000 bytes received");
    EXPECT_THAT(server.Asked(), HasSubstr("User-Agent: Mozilla/3.0 (compatible)\r\n"));
}

// The broken part must not lie under the archive's own name, but the second run has to find it, as
// the range from 3,952 proves.
TEST_F(WebMedia, ABrokenDownloadGoesOnInTheNextRun) {
    WebServer server({Answer("200 OK", 10'000, ""), Answer("200 OK", 10'000, file.substr(0, 6'000)),
                      Answer("200 OK", 10'000, ""),
                      Answer("206 Partial Content", 10'000 - 3'952, file.substr(3'952))});
    job.addresses = {server.Url()};
    job.resume = true;
    // An archive left by an earlier test would spoil the check that a broken download leaves none.
    DeleteFile(job.archive.c_str());
    EXPECT_FALSE(media.DownloadWebMedia(job, user.get_token()));
    EXPECT_FALSE(FileExists(job.archive)) << "it would pass for a whole one";
    EXPECT_TRUE(media.DownloadWebMedia(job, user.get_token()));
    EXPECT_THAT(server.Asked(), HasSubstr("Range: bytes=3952-"));
    EXPECT_EQ(Content(job.archive), file);
}

// Who gives up when an archive can't be unpacked doesn't lose it.
TEST_F(WebMedia, AKeptDownloadIsThereForTheNextRun) {
    WebServer server({Answer("200 OK", 10'000, ""), Answer("200 OK", 10'000, file),  //
                      Answer("200 OK", 10'000, ""),
                      Answer("206 Partial Content", 2'048, file.substr(7'952))});
    job.addresses = {server.Url()};
    job.resume = true;
    ASSERT_TRUE(media.DownloadWebMedia(job, user.get_token()));
    // Moves the whole download away from the archive's name to where a resumed one is looked for.
    // The next run treats it like any part and fetches only the last 2,048 bytes again, from
    // 10,000 - 2,048 = 7,952.
    media.KeepDownload(job);
    EXPECT_FALSE(FileExists(job.archive));
    EXPECT_TRUE(media.DownloadWebMedia(job, user.get_token()));
    EXPECT_THAT(server.Asked(), HasSubstr("Range: bytes=7952-"));
    EXPECT_EQ(Content(job.archive), file);
}

// The socket listens but nobody accepts or answers. The system still completes the connection, so
// the download hangs waiting for a reply, and only the stop token can end it. No port is set, so
// the system picks a free one, which getsockname reads back.
TEST_F(WebMedia, ADownloadEndsWhenTheUserCancelsEvenWithASilentServer) {
    const int server = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(server, reinterpret_cast<sockaddr*>(&address), size) | listen(server, 5), 0);
    getsockname(server, reinterpret_cast<sockaddr*>(&address), &size);
    job.addresses = {"http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/"};

    const DWORD start = GetTickCount();
    // Cancels from a second thread because the download blocks this one. The jthread joins by
    // itself at the end of the test.
    std::jthread person([&] {
        Sleep(100);
        user.request_stop();
    });
    EXPECT_FALSE(media.DownloadWebMedia(job, user.get_token()));
    // A wide limit: it only has to tell a prompt cancel from waiting for a network timeout.
    EXPECT_LT(GetTickCount() - start, 10'000u);
    close(server);
}

// --- The retry forms ---

TEST(RetryForms, TakeAProxyAndTheCloseBoxTriesAgain) {
    ModalScript script;
    ProxySettings proxy{.server = "old", .port = "80", .user = {}, .password = {}};
    script.onDialog([](HWND dialog) {
        SetDlgItemText(dialog, PROXY_SERVER, "gate");
        ClickControl(GetDlgItem(dialog, IDYES));
    });
    EXPECT_EQ(AskDownloadAgain(0, messages, proxy, "The connection broke."), Wizard::Retry::Resume);
    EXPECT_EQ(proxy.server, "gate");
    EXPECT_EQ(proxy.port, "80");

    // The close box counts as Yes, not as No; only the No button gives up.
    script.onDialog([](HWND dialog) { PostMessage(dialog, WM_CLOSE, 0, 0); });
    EXPECT_EQ(AskDownloadAgain(0, messages, proxy, "The connection broke."), Wizard::Retry::Resume);
    script.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDNO)); });
    EXPECT_EQ(AskDownloadAgain(0, messages, proxy, "The connection broke."), Wizard::Retry::No);
}

// OK alone means downloading afresh, which is Again; with the other choice marked it means
// unpacking the same archive once more, which is Resume.
TEST(RetryForms, ExtractAgainOrDownloadAfresh) {
    ModalScript script;
    const auto answer = [&](std::function<void(HWND)> act) {
        script.onDialog(std::move(act));
        return AskExtractAgain(0, messages, "The package is damaged.");
    };
    EXPECT_EQ(answer([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); }), Wizard::Retry::Again);
    EXPECT_EQ(answer([](HWND dialog) {
                  ClickControl(GetDlgItem(dialog, RETRY_EXTRACT_AGAIN));
                  ClickControl(GetDlgItem(dialog, IDOK));
              }),
              Wizard::Retry::Resume);
    // The timer message is posted by hand so that the test needn't wait. When time runs out the
    // answer is Again even though the other choice was marked.
    EXPECT_EQ(answer([](HWND dialog) {
                  ClickControl(GetDlgItem(dialog, RETRY_EXTRACT_AGAIN));
                  PostMessage(dialog, WM_TIMER, 1, 0);
              }),
              Wizard::Retry::Again)
        << "nobody answered";
    EXPECT_EQ(answer([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDCANCEL)); }), Wizard::Retry::No);
}

}  // namespace
