#include "scanengine/lynx/pages.h"

#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <random>

#include "platform/com/objects.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/languages.h"
#include "platform/system/locale.h"
#include "platform/system/paths.h"
#include "scanengine/lynx/debug_output.h"
#include "scanengine/lynx/exception.h"

// Begins the names of all pages that this program scans.
static const std::string& OwnStart() {
    static const std::string start = []() -> std::string {
        const unsigned run = std::random_device{}();
        char text[12];
        std::snprintf(text, sizeof(text), "qpg%04x%04x", run & 0x7FFF, run >> 16 & 0x7FFF);
        return text;
    }();
    return start;
}

std::string OutputFolder(const std::string& named) {
    constexpr char blanks[] = " \t\r\n";
    const std::size_t first = named.find_first_not_of(blanks);
    if (first == named.npos) return LinuxPath(TempFolder());
    std::error_code unreachable;
    const bool isExact = std::filesystem::is_directory(LinuxPath(named), unreachable);
    const std::size_t end = named.find_last_not_of(blanks) + 1;
    return std::filesystem::absolute(LinuxPath(isExact ? named : named.substr(first, end - first)));
}

// Rights alone don't tell: disks are full or can only be read, servers have rules of their own.
std::optional<FileTime> TryToWriteInto(const std::string& folder) {
    std::string name;
    Stream file = OpenNewStream(name, [&] { return MakeUniqueFileName(folder) + ".part"; });
    if (!file) return {};
    const std::string block(4096, '\0');
    const bool isWritten = std::fwrite(block.data(), block.size(), 1, file.get()) == 1;
    const bool isClosed = std::fclose(file.release()) == 0;
    std::error_code ignored;
    const FileTime now = std::filesystem::last_write_time(LinuxPath(name), ignored);
    DeleteFile(name.c_str());
    return isWritten && isClosed ? std::optional(now) : std::nullopt;
}

// A page that was being written when its program was killed: qpg0a1b2c3d00000007.tif.4711-7.part has the program's number,
// which in a container is this one's, too. Another computer's program may be writing into the folder, too, by another clock
// than this computer's.
void ClearLeftovers(const std::string& folder, FileTime now) {
    constexpr auto lately = std::chrono::minutes(1);
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(LinuxPath(folder), ignored)) {
        const std::string name = entry.path().filename();
        unsigned program = 0;
        char end[6] = "";
        if (std::sscanf(name.c_str(), "qpg%*16[0-9a-f].tif.%u-%*u%5s", &program, end) != 2) continue;
        if (std::string_view(end) != ".part" || program == 0) continue;
        const auto number = static_cast<pid_t>(program);
        const bool isRunning =
            number == getpid() ? name.starts_with(OwnStart()) : kill(number, 0) == 0 || errno != ESRCH;
        if (isRunning) continue;
        const FileTime written = entry.last_write_time(ignored);
        if (!ignored && now - written > lately) std::filesystem::remove(entry.path(), ignored);
    }
}

std::string MakeUniqueFileName(const std::string& folder) {
    static std::atomic<unsigned> counter = 0;
    const std::string start = LinuxPath(folder) + "/" + OwnStart();
    std::string name;
    std::error_code unreachable;  // told by who makes the file
    do {
        char number[9];
        std::snprintf(number, sizeof(number), "%08x", ++counter);
        name = start + number + ".tif";
    } while (std::filesystem::exists(name, unreachable));
    WriteDebugOutput("Unique file name:" + name);
    return name;
}

ComPtr<IWkPage> PageClass::Make(const ScannedPage& scanned) {
    ComPtr<IWkPage> page;
    CLSID id;
    HRESULT result = class_ ? S_OK : CLSIDFromProgID(BStr("WkFiles.WkPage"), &id);
    if (!class_ && SUCCEEDED(result))
        result = CoGetClassObject(id, CLSCTX_ALL, nullptr, IClassFactory::iid,
                                  reinterpret_cast<void**>(class_.Out()));
    if (SUCCEEDED(result))
        result = class_->CreateInstance(nullptr, IWkPage::iid, reinterpret_cast<void**>(page.Out()));
    if (SUCCEEDED(result)) result = page->Load(BStr(SystemPath(scanned.fileName)));
    if (FAILED(result)) {
        DeleteFile(scanned.fileName.c_str());
        throw CWkException(TEXT_PAGE_FAILED, HexText(result));
    }
    if (scanned.micr.text.empty()) return page;
    for (const MicrToken& token : SplitMicrLine(scanned.micr))
        for (const std::string& name : {EngineText(token.name), EnglishText(token.name)})
            page->put_Token(BStr(name), BStr(token.value));
    return page;
}

void LastPage::Remember(const ComPtr<IWkPage>& object, const ScannedPage& page) {
    const std::lock_guard guard(lock_);
    object_ = object;
    page_ = page;
}

// The application may have given the file another name, which pages of our own class know.
std::string LastPage::Name() const {
    CLSID id;
    BStr name(SystemPath(page_.fileName));
    if (SUCCEEDED(CLSIDFromProgID(BStr("WkFiles.WkPage"), &id)) && id == pageClass)
        object_->get_FileName(name.Out());
    return FileNameOf(name.Text());
}

// Drivers speak English and German. A last line for helpers stays the last one.
CWkException LastPage::WithAdvice(const CWkException& failure, LONG sheet) {
    const std::lock_guard guard(lock_);
    const bool isWhole = page_.endsSheet || page_.sheet != sheet;
    const TextId advices = !object_ ? TEXT_SCAN_ALL_AGAIN : isWhole ? TEXT_SCAN_AGAIN : TEXT_SCAN_SHEET_AGAIN;
    const bool isGerman = PRIMARYLANGID(GetUserDefaultLangID()) == LANG_GERMAN;
    std::string advice = isGerman ? EngineText(advices) : EnglishText(advices);
    if (object_) advice = FillIn(advice, Name());
    if (!isWhole) object_.Reset();  // he throws it away
    std::string text = failure.Message();
    text.insert(text.ends_with(']') ? text.rfind('\n') : text.size(), "\n" + advice);
    return {failure.Code(), text};
}
