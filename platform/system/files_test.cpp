/*
 * Runs the path, file, lock, device and command line calls against real files below the root
 * folder and compares what they answer with what then lies on the disk. Most tests put down files
 * with WriteWholeFile, change rights, owners or links with plain Linux calls, and look at the
 * result through either kind of path. They run in one process and share its current folder,
 * environment, umask, effective user and limits, so a test that changes one of these has to put it
 * back for those behind it. Two functions of the C library are replaced for the whole program, and
 * a flag decides whether they behave as on a network disk. Changes of owner need root: some tests
 * are skipped without it, others end early.
 */
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/system/descriptor.h"
#include "platform/system/devices.h"
#include "platform/system/environment.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/security.h"
#include "platform/system/sync.h"
#include "platform/system/writable.h"

namespace fs = std::filesystem;

// As network disks answer: they lock only what is open for writing, and rename without conditions.
static bool isOnNetworkDisk = false;
// A definition in the program comes before the C library's, so calls by this name land here,
// whoever makes them. It has to go on by syscall(), since calling flock would lead back to itself.
extern "C" int flock(int file, int operation) noexcept {
    // The access mode is a field of values and not a set of flags: O_RDONLY is 0, so it can be
    // recognised only after masking with O_ACCMODE.
    const bool isReader = (fcntl(file, F_GETFL) & O_ACCMODE) == O_RDONLY;
    if (isOnNetworkDisk && isReader) return errno = EBADF, -1;
    return static_cast<int>(syscall(SYS_flock, file, operation));
}
// Any flag, such as the one that refuses an existing target, fails with EINVAL while the switch is
// on; a plain rename still goes through. Callers then have to find another way to keep an existing
// target.
extern "C" int renameat2(int folder, const char* from, int newFolder, const char* to,
                         unsigned flags) noexcept {
    if (isOnNetworkDisk && flags != 0) return errno = EINVAL, -1;
    return static_cast<int>(syscall(SYS_renameat2, folder, from, newFolder, to, flags));
}

namespace {

TEST(Paths, MeetTheFileSystemInOnePlace) {
    const std::string root = RootFolder();
    // The file has to be there before the table is tried: known names take their letter case from
    // the disk, as "setscan.INI" becomes "SetScan.ini", while "New.txt", which doesn't exist,
    // stays as it was typed.
    WriteWholeFile("C:\\Orrinlt\\SetScan.ini", "x");
    const struct {
        std::string path, linuxPath, back;
    } cases[] = {
        {"c:\\ORRINLT/setscan.INI", root + "/c/Orrinlt/SetScan.ini", "C:\\Orrinlt\\SetScan.ini"},
        {"\\orrinlt\\.\\New.txt", root + "/c/Orrinlt/New.txt", "C:\\Orrinlt\\New.txt"},
        {"C:\\..\\..\\..\\etc\\passwd", root + "/c/etc/passwd", "C:\\etc\\passwd"},
        {"d:\\", root + "/d", "D:\\"},
        {"\\\\server\\share\\a.ini", root + "/unc/server/share/a.ini", "\\\\server\\share\\a.ini"},
        {"Z:\\USR\\bin\\..\\lib", "/usr/lib", "Z:\\usr\\lib"},
        {"/usr/Lib", "/usr/Lib", "Z:\\usr\\Lib"},
        {root + "/c/ORRINLT", root + "/c/Orrinlt", "C:\\Orrinlt"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(LinuxPath(row.path), row.linuxPath) << row.path;
        EXPECT_EQ(SystemPath(row.linuxPath), row.back) << row.path;
    }
    // The root folder itself and a "7" in it have no drive letter that could name them, yet the
    // way there and back has to end at the same place.
    for (const std::string name : {"/.", "/7"})  // no drives
        EXPECT_EQ(LinuxPath(SystemPath(root + name)), name == "/." ? root : root + name);
    // Relative names start here from now on. Three steps up from C:\Orrinlt are more than there
    // are, so "..\..\..\Temp" ends at C:\Temp.
    ASSERT_TRUE(SetCurrentDirectory("c:\\orrinlt"));
    EXPECT_EQ(LinuxPath("SETSCAN.INI"), root + "/c/Orrinlt/SetScan.ini");
    EXPECT_EQ(LinuxPath("..\\..\\..\\Temp"), root + "/c/Temp");
    EXPECT_EQ(LinuxPath(SystemPath("pages")), root + "/c/Orrinlt/pages");
    EXPECT_EQ(LinuxPath(""), "");
    char buffer[MAX_PATH], *name = nullptr;
    // The length without the closing zero: 3 for "C:\" and 7 for "Orrinlt".
    EXPECT_EQ(GetCurrentDirectory(sizeof(buffer), buffer), 10u);
    EXPECT_STREQ(buffer, "C:\\Orrinlt");
    EXPECT_GT(SearchPath(nullptr, "setscan", ".INI", sizeof(buffer), buffer, &name), 0u);
    EXPECT_STREQ(name, "SetScan.ini");
    // The same search has just succeeded. With the folder open to everybody it goes on succeeding
    // for ordinary users, but root must no longer find the file.
    chmod(LinuxPath("C:\\Orrinlt").c_str(), 0777);
    const bool isFound = SearchPath(nullptr, "setscan", ".INI", sizeof(buffer), buffer, &name);
    EXPECT_EQ(isFound, geteuid() != 0) << "anybody could have put it there for root";
    EXPECT_EQ(SearchPath(nullptr, std::string(300, 'x').c_str(), nullptr, sizeof(buffer), buffer, &name), 0u);
    // With room for 2 characters the answer is 9, more than the buffer holds. A caller has to
    // compare the result with the size before he uses the text.
    EXPECT_EQ(GetTempPath(2, buffer), 9u);
    // The current folder belongs to the whole process, so relative names in later tests would
    // otherwise start in C:\Orrinlt.
    SetCurrentDirectory("Z:\\");
}

TEST(Paths, CanBeTrustedWhenNobodyElseCanChangeThem) {
    const std::string folder = LinuxPath("C:\\trusted"), file = folder + "/deep/tool",
                      link = RootFolder() + "/link";
    WriteWholeFile(file, "#!");
    std::filesystem::create_directory_symlink(folder + "/deep", link);
    const auto rights = [&](const std::string& path, mode_t mode) { chmod(path.c_str(), mode); };
    EXPECT_TRUE(NobodyElseCanWrite(file));
    EXPECT_TRUE(NobodyElseCanWrite(link + "/tool"));
    EXPECT_FALSE(NobodyElseCanWrite(file + "s")) << "there is none";
    EXPECT_FALSE(NobodyElseCanWrite("/tmp")) << "where anybody can put something";
    // One link of the chain is opened at a time and closed again before the next, so each refusal
    // has a single cause. An open folder further up is enough: whoever can write in "trusted" can
    // rename "deep" and put another in its place. The way through the link has to come to the same
    // answer.
    for (const std::string& open : {file, folder + "/deep", folder}) {
        rights(open, 0777);
        EXPECT_FALSE(NobodyElseCanWrite(file)) << open;
        EXPECT_FALSE(NobodyElseCanWrite(link + "/tool")) << open;
        rights(open, 0755);
    }
}

// In an open folder somebody else puts a link to root's own files in the place of what root has just looked at.
TEST(Paths, AreHeldWhereOthersCouldLeadRootElsewhere) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    const std::string own = LinuxPath("C:\\own"), open = LinuxPath("C:\\open"), inbox = open + "/inbox";
    WriteWholeFile(own + "/letter", "own");
    WriteWholeFile(inbox + "/letter", "theirs");
    chmod(open.c_str(), 0777);
    fs::create_directory_symlink(open, own + "/link");
    {
        // All three must be made before the rename below, for they hold the folder as it is now.
        // The first goes through a link, the second names a file that doesn't exist yet, and the
        // third is for the name itself, which is to be deleted.
        const HeldPath letter(own + "/link/inbox/letter"), answer(inbox + "/answer"),
            name(inbox + "/letter", HeldPath::ItsName);
        // From here on the written path inbox/letter leads to root's own letter. What was held
        // must still lead into the folder that is now called "inbox.moved".
        fs::rename(inbox, inbox + ".moved");
        fs::create_directory_symlink(own, inbox);
        EXPECT_EQ(ReadWholeFile(letter.Place()), "theirs");
        EXPECT_TRUE(OpenStream(answer.Place(), "wbx"));
        EXPECT_TRUE(DeleteFile(name.Place().c_str()));
    }
    // The new file and the deletion have both landed in the moved folder, and root's letter, to
    // which the old path now leads, is unchanged.
    EXPECT_TRUE(FileExists(inbox + ".moved/answer"));
    EXPECT_FALSE(FileExists(inbox + ".moved/letter"));
    EXPECT_EQ(ReadWholeFile(own + "/letter"), "own");

    // The link at `inbox` lies in a folder that others can write, so it is reported although root
    // made it. The second row passes two links, and the one named is again `inbox`: own/link lies
    // where nobody else can write. A file that is merely missing reports no link.
    const struct {
        std::string path, foreignLink;
    } cases[] = {{inbox + "/letter", inbox},  // root's own, but others can move it
                 {own + "/link/inbox/letter", inbox},
                 {own + "/letter", ""},
                 {open + "/none/letter", ""}};
    for (const auto& row : cases) {
        const HeldPath held(row.path);
        EXPECT_EQ(held.ForeignLink(), row.foreignLink) << row.path;
        // A path with a foreign link gives a place where no file is found, so a caller who
        // overlooks ForeignLink() still doesn't reach the target.
        EXPECT_EQ(FileExists(held.Place()), row.path == own + "/letter") << row.path;
    }
    EXPECT_EQ(HeldPath(own + "/letter").Place(), own + "/letter") << "nobody else can write there";
}

TEST(Paths, FollowNoLinkOfAThirdPerson) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    char folder[] = "/tmp/common-XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    const std::string link = std::string(folder) + "/link";
    // mkdtemp makes the folder for its owner alone, so it has to be opened first. Both calls
    // answer 0 or -1, and the sum is 0 only when both went well.
    ASSERT_EQ(chmod(folder, 0777) + symlink("/usr/bin", link.c_str()), 0);
    constexpr uid_t user = 1, other = 2;
    for (const uid_t owner : {other, user, uid_t{0}}) {
        ASSERT_EQ(lchown(link.c_str(), owner, 0), 0);
        // Only the effective user changes. The real one stays root, which is what allows the way
        // back at the end of the round, and the next lchown needs that.
        ASSERT_EQ(seteuid(user), 0);
        const HeldPath held(link + "/env");
        EXPECT_EQ(held.ForeignLink(), owner == other ? link : "");
        // access() asks for the real user, still root here, so the answer depends on whether the
        // held path reaches /usr/bin/env and not on the rights of user 1.
        EXPECT_EQ(access(held.Place().c_str(), X_OK) == 0, owner != other);
        ASSERT_EQ(seteuid(0), 0);
    }
    ASSERT_EQ(lchown(link.c_str(), other, 0), 0);
    // The link now belongs to user 2 throughout, and user 1 follows it nevertheless, because of
    // the folder: it is his own, or it belongs to the owner of the link, or not everybody can
    // write in it.
    const struct {
        uid_t owner;
        mode_t rights;
        const char* what;
    } cases[] = {{user, 0755, "a home that came from another computer"},
                 {other, 0777, "whose folder it is has made it"},
                 {0, 02775, "a folder of the group"}};
    for (const auto& [owner, rights, what] : cases) {
        ASSERT_EQ(chown(folder, owner, 0) + chmod(folder, rights) + seteuid(user), 0);
        EXPECT_EQ(HeldPath(link + "/env").ForeignLink(), "") << what;
        ASSERT_EQ(seteuid(0), 0);
    }
    fs::remove_all(folder);
}

TEST(Paths, AreShownAsThisMachineWritesThemAndTypedInEitherForm) {
    const std::string root = RootFolder();
    EXPECT_EQ(ShownPath("C:\\Program Files\\Scans\\"), root + "/c/Program Files/Scans");
    EXPECT_EQ(ShownPath("Z:\\usr\\bin"), "/usr/bin");
    EXPECT_EQ(ShownPath("/usr/"), "/usr");
    // Copied into a string, since the text that getenv returns may change or go away with the next
    // setenv.
    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    setenv("HOME", "/home/anna", 1);
    // Blanks around the path go, those inside stay. "~" means the home only when it stands alone
    // or before a slash, so "~x" is a file below /srv. "..\x" goes one step up from /srv, and
    // nothing but blanks gives an empty path, not /srv itself.
    const struct {
        const char *typed, *meant;
    } cases[] = {{" ~/scans/ ", "/home/anna/scans"},
                 {"~", "/home/anna"},
                 {"Z:\\srv\\a.tif", "/srv/a.tif"},
                 {"/srv/../opt", "/opt"},
                 {"a b.tif", "/srv/a b.tif"},
                 {"..\\x", "/x"},
                 {"~x", "/srv/~x"},
                 {"  ", ""},
                 {"/", "/"}};
    for (const auto& row : cases) EXPECT_EQ(TypedPath(row.typed, "/srv"), row.meant) << row.typed;
    // The second folder doesn't exist, but anybody could make it in /tmp, so for root it counts
    // like /tmp itself.
    for (const char* shared : {"/tmp", "/tmp/nobody/has/made/it"}) {
        setenv("HOME", shared, 1);
        EXPECT_EQ(HomeFolder() == shared, geteuid() != 0) << "root trusts no folder of all";
    }
    setenv("HOME", home.c_str(), 1);
}

// He would obey what lies there, and its owner couldn't change what he leaves.
TEST(Paths, RootWorksInNobodyElsesRootFolder) {
    if (geteuid() != 0) GTEST_SKIP() << "only root";
    // In this style the child starts the program anew and runs this test up to its own case, so
    // RootFolder() is asked for the first time there and not in a copy of a process that already
    // knows an answer.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    constexpr uid_t user = 1, fromOutside = 54321, ofUnknown = 65534;
    const std::string around = std::getenv("SCANNING_ROOT") + std::string("/roots");
    // User 1 stands for somebody on this machine. It is enough that he owns the folder "c" inside,
    // as the last row shows, while owners 54321 and 65534 don't prevent root from working there.
    const struct {
        uid_t owner, ownerOfContent;
        bool isTaken;
    } cases[] = {{0, 0, true},
                 {fromOutside, fromOutside, true},
                 {ofUnknown, ofUnknown, true},
                 {user, user, false},
                 {0, user, false}};
    for (const auto& [owner, ownerOfContent, isTaken] : cases) {
        const std::string folder =
            around + "/" + std::to_string(owner) + "-" + std::to_string(ownerOfContent);
        fs::create_directories(folder + "/c");
        ASSERT_EQ(chown(folder.c_str(), owner, 0) + chown((folder + "/c").c_str(), ownerOfContent, 0), 0);
        // Runs in the child only, so the parent keeps its HOME and SCANNING_ROOT. Code 2 means
        // that another folder was chosen; it fits neither expectation, as a refusal ends with 1
        // and its message.
        const auto look = [&] {
            setenv("HOME", around.c_str(), 1);
            setenv("SCANNING_ROOT", folder.c_str(), 1);
            std::exit(HasOwnRoot() && RootFolder() == folder ? 0 : 2);
        };
        EXPECT_EXIT(look(), testing::ExitedWithCode(isTaken ? 0 : 1),
                    isTaken ? "" : "start this as that user")
            << folder;
    }
}

TEST(Paths, HaveVariablesInThem) {
    // A variable that isn't set stays with its percent signs, and so does a single "%" that opens
    // no name.
    EXPECT_EQ(ExpandEnvironment("%windir%\\%nothing%\\100%"), "C:\\Windows\\%nothing%\\100%");
}

HANDLE Open(const char* path, DWORD access, DWORD share, DWORD disposition, DWORD flags = 0) {
    return CreateFile(path, access, share, nullptr, disposition, flags, 0);
}

TEST(Files, AreSharedAsTheirOpenersAllow) {
    const char* const path = "C:\\spool.spl";
    const HANDLE first = Open(path, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    ASSERT_NE(first, INVALID_HANDLE_VALUE);
    struct stat status = {};
    stat(LinuxPath(path).c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    DWORD done = 0;
    EXPECT_TRUE(WriteFile(first, "0123456789", 10, &done, nullptr));
    // The first opener does share reading, but this one doesn't share the writing that is already
    // going on.
    EXPECT_EQ(Open(path, GENERIC_READ, 0, OPEN_EXISTING), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    // CREATE_ALWAYS would empty the file and the flag would delete it at the end. Both may take
    // effect only after the check for sharing, which the size of 10 below confirms.
    EXPECT_EQ(Open(path, GENERIC_WRITE, 0, CREATE_ALWAYS, FILE_FLAG_DELETE_ON_CLOSE), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetFileSize(first, nullptr), 10u);  // the refused opener has neither emptied nor deleted it
    const HANDLE reader = Open(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    char text[8] = "";
    // Four bytes before the end of ten is position 6. The read then asks for 8 bytes and succeeds
    // with the 4 that are left: meeting the end is no error.
    EXPECT_EQ(SetFilePointer(reader, -4, nullptr, FILE_END), 6u);
    EXPECT_TRUE(ReadFile(reader, text, 8, &done, nullptr));
    EXPECT_EQ(std::string(text, done), "6789");
    EXPECT_EQ(SetFilePointer(reader, -1, nullptr, FILE_BEGIN), INVALID_SET_FILE_POINTER);
    CloseHandle(reader);
    CloseHandle(first);
    // OPEN_ALWAYS succeeds here and still sets ERROR_ALREADY_EXISTS, the caller's way to tell an
    // old file from a new one. It has to be read before another call changes it.
    const HANDLE alone = Open(path, GENERIC_READ, 0, OPEN_ALWAYS, FILE_FLAG_DELETE_ON_CLOSE);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    CloseHandle(alone);
    EXPECT_EQ(GetFileAttributes(path), INVALID_FILE_ATTRIBUTES);
    EXPECT_EQ(Open(path, GENERIC_READ, 0, OPEN_EXISTING), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

// What belongs to the system is private; what the user gets is his to share, as any program's files are.
TEST(Files, AreReadableByThoseWhomTheirFolderIsFor) {
    char outside[] = "/tmp/shared-XXXXXX";
    ASSERT_TRUE(mkdtemp(outside));
    // Makes the expected rights computable: 0666 without 0027 is 0640, and 0777 without it is
    // 0750. Below the root folder the mask doesn't matter, and 0600 and 0700 are expected.
    const mode_t mask = umask(0027);
    WriteWholeFile("C:\\tool", "#!");
    chmod(LinuxPath("C:\\tool").c_str(), 0700);
    const std::string folder = outside;
    const auto rights = [](const std::string& path) {
        struct stat status = {};
        return stat(LinuxPath(path).c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
    };
    // `program` serves for folders as well as for the copied tool, as both start from 0777. The
    // same steps run below the root folder and in /tmp, and only the place may make the
    // difference.
    for (const auto& [place, file, program] :
         {std::tuple("C:\\Own", 0600u, 0700u), {outside, 0640u, 0750u}}) {
        const std::string inner = std::string(place) + "\\new\\";
        WriteWholeFile(inner + "whole", "1");
        EXPECT_EQ(rights(inner), program);
        CloseHandle(Open((inner + "handle").c_str(), GENERIC_WRITE, 0, CREATE_NEW));
        OpenStream(inner + "stream", "w");
        int lastPage = 0;
        // The numbered file is private at first, even outside. Only the writing gives it the
        // rights that its folder asks for.
        WriteWholeFile(MakeNumberedFile(inner, "png", lastPage).value(), "1");
        for (const char* name : {"whole", "handle", "stream", "page-001.png"})
            EXPECT_EQ(rights(inner + name), file) << name;
        // The source is 0700, yet outside the copy gets 0750: from the source comes that it can be
        // run, from the place who may do so.
        EXPECT_TRUE(CopyFile("C:\\tool", (inner + "tool").c_str(), TRUE));
        EXPECT_EQ(rights(inner + "tool"), program);
        chmod(LinuxPath(inner + "whole").c_str(), 0664);
        WriteWholeFile(inner + "whole", "2");
        EXPECT_EQ(rights(inner + "whole"), 0664u);  // whoever has opened it to others meant it
    }
    umask(mask);
    fs::remove_all(outside);
}

TEST(Files, AreNotWrittenAgainByAForkedChild) {
    Stream file = OpenStream("C:\\forked", "w");
    std::fputs("one ", file.get());
    // What waits in the buffer of stdout would otherwise be printed by the child, too.
    std::fflush(stdout);
    const pid_t child = fork();
    // exit() writes out the streams that the child has inherited, and "one " is still in the
    // buffer. If it were written here, the parent would add its own copy and the file would hold
    // "one one two".
    if (child == 0) std::exit(0);
    waitpid(child, nullptr, 0);
    std::fputs("two", file.get());
    file.reset();
    EXPECT_EQ(ReadWholeFile("C:\\forked"), "one two");
}

// Gaps stay, other kinds of files count, and so do names as this function makes them only.
TEST(Files, NumberedPagesStandBehindThoseThatAreThere) {
    // `last` is a copy, so the number that MakeNumberedFile stores is forgotten and each call
    // starts from what lies in the folder, unless it is given a number.
    const auto next = [](int last = 0) { return MakeNumberedFile("C:\\stack", "tif", last).value_or(""); };
    const std::string start = LinuxPath("C:\\stack") + "/page-";
    WriteWholeFile("C:\\stack\\page-20270101.tif", "");
    // From 1000 on a letter stands before the number, and it moves on with each further digit.
    // Sorting by name so keeps the order: "page-999" comes before "page-a1000", and "page-a9999"
    // before "page-b10000". Without the letters "page-1000" would stand before "page-999".
    for (const auto& [last, expected] : std::vector<std::pair<std::string, std::string>>{
             {"002.png", "003.tif"}, {"999.tif", "a1000.tif"}, {"a9999.tif", "b10000.tif"}}) {
        WriteWholeFile(start + last, "");
        EXPECT_EQ(next(), start + expected);
        EXPECT_LT("page-" + last, "page-" + expected);
    }
    // Given a last number, it simply goes on behind it: "page-002.tif" is free, although
    // "page-002.png" and higher pages are there.
    EXPECT_EQ(next(1), start + "002.tif");
}

TEST(Files, TellLinksFromFolders) {
    WriteWholeFile("C:\\linked\\page.tif", "");
    fs::create_directory_symlink(".", LinuxPath("C:\\linked\\latest"));
    constexpr DWORD link = FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT;
    EXPECT_EQ(GetFileAttributes("C:\\linked\\latest"), link);
    WIN32_FIND_DATA found;
    FindClose(FindFirstFile("C:\\linked\\l*", &found));
    EXPECT_EQ(found.dwFileAttributes, link);
}

TEST(Files, RefuseWhatAnOpenerDoesNotShare) {
    constexpr DWORD R = GENERIC_READ, W = GENERIC_WRITE, shareR = FILE_SHARE_READ, shareW = FILE_SHARE_WRITE;
    // Both sides have to agree: the first must share what the second wants to do, and the second
    // what the first is doing. In the second row the first opener writes and shares reading, but
    // the newcomer shares only reading, so he is refused. With shareW added, as in the first row,
    // he gets in.
    const struct {
        DWORD firstAccess, firstShare, access, share;
        bool opens;
    } cases[] = {{W, shareR, R, shareR | shareW, true},  {W, shareR, R, shareR, false},
                 {W, shareR, W, shareR | shareW, false}, {W, shareR | shareW, W, shareR | shareW, true},
                 {R, shareR, R, shareR, true},           {R, shareR, W, shareR | shareW, false},
                 {R, shareW, W, shareR, true},           {R, shareW, R, shareR | shareW, false}};
    for (const auto& row : cases) {
        const HANDLE first = Open("C:\\shared.log", row.firstAccess, row.firstShare, OPEN_ALWAYS);
        const HANDLE second = Open("C:\\shared.log", row.access, row.share, OPEN_EXISTING);
        // The message is the index of the row in the table.
        EXPECT_EQ(second != INVALID_HANDLE_VALUE, row.opens) << &row - cases;
        CloseHandle(second);
        CloseHandle(first);
    }
}

TEST(Files, MoveCopyAndDeleteWithoutHarm) {
    WriteWholeFile("C:\\logs\\a.log", "a");
    WriteWholeFile("C:\\logs\\b.log", "b");
    // The target is spelled in other letters than the file on the disk and still has to count as
    // existing.
    EXPECT_FALSE(MoveFile("c:\\LOGS\\a.log", "C:\\logs\\B.LOG"));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_FALSE(CopyFile("C:\\logs\\a.log", "C:\\logs\\b.log", TRUE));
    EXPECT_EQ(ReadWholeFile("C:\\logs\\b.log"), "b");
    // Set back by a day, so that a copy that merely got the present time couldn't pass for one
    // that keeps the time of its source.
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    fs::last_write_time(LinuxPath("C:\\logs\\a.log"), yesterday);
    EXPECT_TRUE(CopyFile("C:\\logs\\a.log", "C:\\logs\\b.log", FALSE));
    EXPECT_EQ(ReadWholeFile("C:\\logs\\b.log"), "a");
    EXPECT_EQ(fs::last_write_time(LinuxPath("C:\\logs\\b.log")), yesterday);
    EXPECT_TRUE(SetFileAttributes("C:\\logs\\b.log", FILE_ATTRIBUTE_READONLY));
    EXPECT_FALSE(DeleteFile("C:\\logs\\b.log"));
    EXPECT_FALSE(DeleteFile("C:\\logs"));
    EXPECT_FALSE(RemoveDirectory("C:\\logs"));
    EXPECT_EQ(GetLastError(), ERROR_DIR_NOT_EMPTY);
    // The link leads to a folder that isn't empty. Removing it must take away the link alone, and
    // a.log is still there afterwards.
    fs::create_directory_symlink(LinuxPath("C:\\logs"), RootFolder() + "/c/link");
    EXPECT_TRUE(RemoveDirectory("C:\\link"));
    EXPECT_EQ(ReadWholeFile("C:\\logs\\a.log"), "a");

    char name[MAX_PATH];
    // 43981 is ABCD in hexadecimal, and of the prefix three letters are used: "LOC" and "ABCD"
    // give "LOCABCD.TMP". As the number isn't 0, no file is made.
    EXPECT_EQ(GetTempFileName("C:\\logs", "LOCAL", 43981, name), 43981u);
    EXPECT_STREQ(name, "C:\\logs\\LOCABCD.TMP");
    EXPECT_EQ(GetFileAttributes(name), INVALID_FILE_ATTRIBUTES);
    EXPECT_NE(GetTempFileName("C:\\logs\\", "kze", 0, name), 0u);
    EXPECT_EQ(GetFileAttributes(name), FILE_ATTRIBUTE_NORMAL);
    // The child ends with 1 for the accepted call plus 1 for the file that is still there, so 2
    // says that nothing was deleted at once. The deletion comes while the child exits, and the
    // parent finds the file gone.
    EXPECT_EXIT(std::exit(MoveFileEx(name, nullptr, MOVEFILE_DELAY_UNTIL_REBOOT) +
                          (GetFileAttributes(name) == FILE_ATTRIBUTE_NORMAL)),
                testing::ExitedWithCode(2), "");
    EXPECT_EQ(GetFileAttributes(name), INVALID_FILE_ATTRIBUTES);
}

TEST(Files, AreLockedAndMovedOnNetworkDisks) {
    isOnNetworkDisk = true;
    const std::string from = LinuxPath("C:\\home\\new"), to = LinuxPath("C:\\home\\page");
    {
        const FileLock lock(to);
        // Opened for writing, too, because the flock above refuses readers on such a disk.
        // Otherwise the -1 below would come from that refusal and prove nothing about the lock.
        const Descriptor others(open((to + ".lock").c_str(), O_RDWR | O_CLOEXEC));
        EXPECT_EQ(flock(others, LOCK_EX | LOCK_NB), -1);
        EXPECT_TRUE(lock.Write("first"));
    }
    WriteWholeFile(from, "second");
    // Here the conditional rename fails with EINVAL, and the existing target has to be noticed all
    // the same.
    EXPECT_FALSE(MoveFile(from.c_str(), to.c_str()));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_TRUE(DeleteFile(to.c_str()) && MoveFile(from.c_str(), to.c_str()));
    EXPECT_EQ(ReadWholeFile(to), "second");
    isOnNetworkDisk = false;
}

TEST(Files, WithNumbersAreWholeOrNotThere) {
    int last = 0;
    rlimit room = {};
    getrlimit(RLIMIT_FSIZE, &room);
    // The soft limit of 0 makes the first byte written to a file fail. The hard limit is kept,
    // since without privileges it couldn't be raised again.
    const rlimit none{0, room.rlim_max};  // as on a full disk
    // Going beyond the limit sends this signal, which ends the process by default. Ignored, it
    // leaves the write to fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &none);
    EXPECT_FALSE(WriteNumberedFile("C:\\", "png", last, "page"));
    setrlimit(RLIMIT_FSIZE, &room);
    // The number is taken by making an empty file first, so a failed write has to remove it again.
    EXPECT_FALSE(FileExists("C:\\page-001.png"));
    EXPECT_EQ(ReadWholeFile(WriteNumberedFile("C:\\", "png", last, "page").value()), "page");
}

TEST(Files, NeverTakeThePlaceOfPipesAndDevices) {
    const std::string pipe = LinuxPath("C:\\pipe"), lockedPipe = LinuxPath("C:\\locked");
    // Nobody has the other end of these pipes open. A plain open for reading or writing would wait
    // for one, so the test would hang if a call didn't look at the kind of file first.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    ASSERT_EQ(mkfifo(lockedPipe.c_str(), 0600), 0);
    WriteWholeFile("C:\\content", "x");
    EXPECT_FALSE(WriteWholeFile(pipe, "x"));
    EXPECT_FALSE(CopyFile("C:\\content", pipe.c_str(), FALSE));
    EXPECT_FALSE(MoveFileEx("C:\\content", pipe.c_str(), MOVEFILE_REPLACE_EXISTING));
    EXPECT_FALSE(FileLock(lockedPipe).Write("x"));
    EXPECT_FALSE(CopyFile(pipe.c_str(), "C:\\copy", FALSE));  // and nobody waits for them
    EXPECT_FALSE(ReadWholeFile(pipe));
    std::ofstream(LinuxPath("C:\\endless")) << "";
    // 2 to the power of 42 bytes, 4 TiB, all of it a gap. Reading it whole has to give nothing
    // instead of asking for that much memory.
    fs::resize_file(LinuxPath("C:\\endless"), std::uintmax_t{1} << 42);  // takes no room on the disk
    EXPECT_FALSE(ReadWholeFile("C:\\endless"));
    for (const std::string& path : {pipe, lockedPipe}) EXPECT_TRUE(std::filesystem::is_fifo(path));
}

// Others may lock what they may read, and put things beside a file that all may write.
TEST(Files, AreNotHeldUpByOthers) {
    const char* settings = "C:\\shared.ini";
    WriteWholeFile(settings, "");
    const std::string path = LinuxPath(settings), lockFile = path + ".lock";
    std::filesystem::permissions(path, std::filesystem::perms(0666));
    {
        const FileLock lock(settings);
        EXPECT_EQ(std::filesystem::status(lockFile).permissions(), std::filesystem::perms(0666));
    }
    // Such a lock belongs to the opened file and not to the process, so one taken through this
    // descriptor also shuts out the calls of this very test.
    const Descriptor theirLock(open(lockFile.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0600));
    const Descriptor theirReading(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    // The mode given to open() counts only for a new file and is cut by the umask; fchmod sets the
    // rights exactly.
    ASSERT_EQ(fchmod(theirLock, 0666), 0);  // as it is where others may write the file, too
    ASSERT_EQ(flock(theirLock, LOCK_EX), 0);
    ASSERT_EQ(flock(theirReading, LOCK_EX), 0);
    const HANDLE file = CreateFile(settings, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, 0);
    EXPECT_NE(file, INVALID_HANDLE_VALUE);
    CloseHandle(file);
    // The lock file stays locked by the other descriptor throughout. The entry has to be written
    // nevertheless, after a wait at most.
    EXPECT_TRUE(WritePrivateProfileString("a", "key", "new", settings));
    EXPECT_EQ(ReadIniText("a", "key", "", settings), "new");

    const std::string pipe = LinuxPath("C:\\theirs.ini");
    constexpr uid_t other = 65534;
    // Giving a file away needs root, so for ordinary users the test ends here.
    if (mkfifo(pipe.c_str(), 0666) != 0 || chown(pipe.c_str(), other, other) != 0) return;  // only root can
    EXPECT_EQ(CreateFile(pipe.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, 0),
              INVALID_HANDLE_VALUE);
    EXPECT_EQ(ReadIniText("a", "key", "-", pipe.c_str()), "-");
    EXPECT_FALSE(WriteChosenFile(pipe, "page"));

    // Root writes a file of user 65534 that everybody may write. In a folder open to all it keeps
    // 0666; where the sticky bit is set, too, the right to write is left to the owner alone.
    // Rights and owner are set anew in each round, since the write may change them.
    for (const auto& [folderRights, rights] : {std::pair(0777u, 0666u), {01777u, 0644u}}) {
        const std::string open = LinuxPath("C:\\common\\open.tif");
        WriteWholeFile(open, "");
        chmod(LinuxPath("C:\\common").c_str(), folderRights);
        chmod(open.c_str(), 0666);
        ASSERT_EQ(chown(open.c_str(), other, other), 0);
        WriteWholeFile(open, "page");
        EXPECT_EQ(std::filesystem::status(open).permissions(), std::filesystem::perms(rights));
    }

    const std::string link = LinuxPath("C:\\link.ini"), precious = LinuxPath("C:\\letter.txt");
    WriteWholeFile(precious, "Dear Ann");
    // The foreign link comes first, while the letter is still untouched; the round with root's own
    // link changes it.
    for (const bool isOurs : {false, true}) {
        std::filesystem::remove(link);
        std::filesystem::create_symlink(precious, link);
        ASSERT_EQ(lchown(link.c_str(), isOurs ? 0 : other, 0), 0);
        EXPECT_EQ(OpenStream(link, "r+") != nullptr, isOurs);
        const HANDLE handle = Open(link.c_str(), GENERIC_WRITE, 0, OPEN_ALWAYS);
        EXPECT_EQ(handle != INVALID_HANDLE_VALUE, isOurs);
        CloseHandle(handle);
        // Writing succeeds both times but in different places. Root's own link is followed and the
        // letter gets the entry. The foreign one is replaced by a file, so it is no link any more
        // and the letter stays as it was.
        EXPECT_TRUE(WritePrivateProfileString("a", "key", "new", link.c_str()));
        EXPECT_EQ(std::filesystem::is_symlink(link), isOurs);
        EXPECT_EQ(ReadWholeFile(precious) == "Dear Ann", !isOurs);
    }
}

TEST(Files, AreForAllWhoMayOnlyReadThem) {
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "installed.bin";
    WriteWholeFile(path.string(), "data");
    std::filesystem::permissions(path, std::filesystem::perms(0644));
    // Neither opener shares anything, so the second gets in only if the first has left no mark
    // that he can see. The second handle is closed only when there is one.
    const auto openTwice = [&] {
        const auto open = [&] {
            return CreateFile(path.c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, 0);
        };
        const HANDLE first = open(), second = open();
        CloseHandle(first);
        return second != INVALID_HANDLE_VALUE && CloseHandle(second);
    };
    EXPECT_FALSE(openTwice());
    constexpr uid_t other = 65534;
    // The file belongs to root with 0644, so this user may read but not write it. For him the two
    // openings don't exclude each other, while for the owner above they do.
    if (seteuid(other) == 0) {  // only root can
        EXPECT_TRUE(openTwice());
        EXPECT_EQ(seteuid(0), 0);
    }
    std::filesystem::remove(path);
}

TEST(Files, AreFoundByPatternsInOrder) {
    for (const char* name : {"b.tvrlut", "A.TVRLUT", "c.TvrLut.old", "plain"})
        WriteWholeFile(std::string("C:\\tables\\") + name, "");
    // This machine allows such names, which would lead elsewhere.
    std::ofstream(LinuxPath("C:\\tables") + "/..\\plain") << "";
    // "*.TVRLUT" has to fit the end of the name, which leaves out "c.TvrLut.old". A dot at the end
    // of a pattern stands for no extension, so "plain." finds "plain". The name with a backslash
    // in it is missing even from "*.*".
    const struct {
        const char *pattern, *names;
    } cases[] = {{"C:\\Tables\\*.TVRLUT", "A.TVRLUT b.tvrlut "},
                 {"C:\\Tables\\*.*", ". .. A.TVRLUT b.tvrlut c.TvrLut.old plain "},
                 {"C:\\Tables\\?l*n", "plain "},
                 {"C:\\Tables\\pl*.*", "plain "},
                 {"C:\\Tables\\plain.", "plain "},
                 {"C:\\Tables\\B.TVRLUT", "b.tvrlut "},
                 {"C:\\Tables\\*.x", ""}};
    for (const auto& row : cases) {
        std::string names;
        WIN32_FIND_DATA data;
        const HANDLE search = FindFirstFile(row.pattern, &data);
        // The whole do loop belongs to the if: FindFirstFile has already filled `data`, so the
        // first name is added before the next is asked for, and without a find nothing is read.
        if (search != INVALID_HANDLE_VALUE) do
                names.append(data.cFileName).append(" ");
            while (FindNextFile(search, &data));
        EXPECT_EQ(names, row.names) << row.pattern;
        // Closing a search that found nothing is allowed and answers FALSE.
        EXPECT_EQ(FindClose(search), search != INVALID_HANDLE_VALUE);
    }
}

TEST(CommandLine, KeepsArgumentsWhole) {
    // Each of these breaks a careless joining: blanks, an empty argument, quotes, and a backslash
    // at the end. The last one needs quotes for its blank, and its final backslash then stands
    // before the closing quote, which it must not turn into a part of the text.
    const std::vector<std::string> arguments = {"/opt/my tool", "a b",       "",
                                                "say \"hi\"",   "C:\\dir\\", "C:\\a b\\"};
    EXPECT_EQ(SplitCommandLine(JoinCommandLine(arguments)), arguments);
    // Quotes may open in the middle of an argument and are dropped: /a:"b c" becomes "/a:b c". Two
    // blanks in a row separate only once and make no empty argument.
    EXPECT_EQ(SplitCommandLine("\"C:\\p q\\x.exe\"  /a:\"b c\" d"),
              (std::vector<std::string>{"C:\\p q\\x.exe", "/a:b c", "d"}));
}

// Answers a read only when it's cancelled.
class SlowDevice final : public Device {
  public:
    Result Write(std::span<const std::byte> data) override {
        return {.count = static_cast<DWORD>(data.size())};
    }
    // Blocks the thread that calls it without limit, so a transfer that nobody cancels would never
    // end.
    Result Read(std::span<std::byte>) override {
        WaitForSingleObject(cancelled_, INFINITE);
        return {.error = ERROR_OPERATION_ABORTED};
    }
    void Cancel() override { SetEvent(cancelled_); }

  private:
    // Resets itself when a wait ends, so one Cancel() ends one read. A Cancel() that comes before
    // the read waits isn't lost, as the event stays set until then.
    const HANDLE cancelled_ = CreateEvent(nullptr, FALSE, FALSE, nullptr);
};

TEST(Devices, AreOpenedByNameAndTransferInTheBackground) {
    EXPECT_EQ(Open("\\\\.\\Usbscan0", GENERIC_READ, 0, OPEN_EXISTING), INVALID_HANDLE_VALUE);
    RegisterDevice("Usbscan0", [] { return std::make_shared<SlowDevice>(); });
    const HANDLE device =
        Open("\\\\.\\USBSCAN0", GENERIC_READ | GENERIC_WRITE, 0, OPEN_EXISTING, FILE_FLAG_OVERLAPPED);
    ASSERT_NE(device, INVALID_HANDLE_VALUE);
    // The first handle shares nothing, and for devices that counts as it does for files.
    EXPECT_EQ(Open("\\\\.\\Usbscan0", GENERIC_READ, 0, OPEN_EXISTING), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);

    OVERLAPPED transfer = {.hEvent = CreateEvent(nullptr, FALSE, FALSE, nullptr)};
    DWORD done = 0;
    // FALSE with ERROR_IO_PENDING is the good answer here: the transfer has started, and its
    // result comes through the event and InternalHigh.
    EXPECT_FALSE(WriteFile(device, "abc", 3, &done, &transfer));
    EXPECT_EQ(GetLastError(), ERROR_IO_PENDING);
    EXPECT_EQ(WaitForSingleObject(transfer.hEvent, 10000), WAIT_OBJECT_0);
    EXPECT_EQ(transfer.InternalHigh, 3u);
    char byte = 0;
    // `transfer` is used again, which is allowed because the write has ended and the wait above
    // has reset its event. It and `byte` must stay in place until this read has ended, too.
    EXPECT_FALSE(ReadFile(device, &byte, 1, &done, &transfer));
    EXPECT_EQ(WaitForSingleObject(transfer.hEvent, 20), WAIT_TIMEOUT);
    EXPECT_TRUE(CancelIo(device));
    // Doesn't need to wait: CancelIo returns only after the read counts as ended.
    EXPECT_FALSE(GetOverlappedResult(device, &transfer, &done, FALSE));
    EXPECT_EQ(GetLastError(), ERROR_OPERATION_ABORTED);
    CloseHandle(device);

    const HANDLE plain = Open("\\\\.\\Usbscan0", GENERIC_WRITE, 0, OPEN_EXISTING);
    // The end of the cancelled read has set the event and nobody has waited for it since. Without
    // the reset the check below would succeed whatever the write does.
    ResetEvent(transfer.hEvent);
    // Opened without FILE_FLAG_OVERLAPPED, the handle finishes the transfer before the call
    // returns TRUE. The event has to be set even so, and a wait of 0 is enough to see it.
    EXPECT_TRUE(WriteFile(plain, "ab", 2, &done, &transfer));
    EXPECT_EQ(WaitForSingleObject(transfer.hEvent, 0), WAIT_OBJECT_0);
    CloseHandle(plain);
    CloseHandle(transfer.hEvent);
}

}  // namespace
