#include "installer/setup/media/downloads.h"

#include <unistd.h>

#include <cstdio>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/setup/media/media.h"
#include "installer/setup/media/progress_text.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/net.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

namespace {

constexpr std::int64_t overlap = 2048;  // fetched again: the end of a broken download isn't trusted
constexpr int firstSuccess = 200;
constexpr int partialContent = 206;
constexpr int firstError = 400, notFound = 404, gone = 410;

class Fetcher {
  public:
    Fetcher(const Download& job, const Messages& messages) : job_(job), messages_(messages) {}

    bool Run() {
        // Some stores answer the question for the size with a refusal, and hand the file out all the same.
        if (const int status = AskForSize(); status == notFound || status == gone)
            return Fail({.status = status});
        const std::int64_t present = job_.resumes ? GetFileSize64(job_.file) : 0;
        const bool fits = total_ == 0 || present <= total_;  // else it is another file by now
        if (fits && present > overlap) start_ = present - overlap;

        HttpRequest request = Request();
        request.from = static_cast<std::uint64_t>(start_);
        request.data = [this](int status, std::span<const std::byte> data) { return Receive(status, data); };
        const HttpAnswer answer = FetchHttp(request);
        if (file_ && std::fflush(file_.get()) != 0) writeError_ = ErrorFromErrno(errno);
        file_.reset();
        if (answer.status >= firstError || !answer.complete || writeError_) return Fail(answer);
        if (total_ == 0 && received_ == 0) return WriteWholeFile(job_.file, "");  // there was nothing in it
        return total_ == 0 || received_ == total_ || Fail({.status = firstSuccess});
    }

  private:
    // An answer without an end, or none at all: what came of it last.
    bool Fail(const HttpAnswer& answer) const {
        if (job_.stop.stop_requested()) return Tell("cancelled by the user", "");
        const std::string number = std::to_string(answer.status);
        const Failure failure = writeError_ ? Failure(Message::CannotWrite, job_.file, writeError_)
                                : answer.status >= firstError ? Failure(Message::ServerRefuses, number)
                                : answer.status > 0           ? Failure(Message::ConnectionBroke)
                                                              : Failure(Message::ServerUnreachable, Host());
        const std::string detail = writeError_ || answer.error.empty() ? "" : " " + answer.error;
        return Tell(failure.what() + detail, messages_.TextOf(failure));
    }
    bool Tell(const std::string& logged, const std::string& shown) const {
        if (job_.failed) job_.failed("\"" + PublicAddress() + "\": " + logged, shown);
        return false;
    }

    // A user and password in the address are nobody else's business.
    std::string PublicAddress() const {
        std::string address = job_.address;
        const std::size_t host = address.find("://") + 3, user = address.find('@');
        if (user < address.find('/', host)) address.erase(host, user + 1 - host);
        return address;
    }
    std::string Host() const {
        const std::string address = PublicAddress();
        const std::size_t start = address.find("://") + 3;
        return address.substr(start, address.find('/', start) - start);
    }
    // Blanks and letters like "ä" in the file's name, as servers know them.
    std::string EncodedAddress() const {
        std::string encoded;
        const std::size_t path = job_.address.find('/', job_.address.find("://") + 3);
        for (std::size_t i = 0; i < job_.address.size(); ++i) {
            const auto letter = static_cast<unsigned char>(job_.address[i]);
            const bool isPlain = letter > ' ' && letter < 0x7F;
            char code[4];
            std::snprintf(code, sizeof code, "%%%02X", letter);
            encoded += i < path || isPlain ? std::string(1, job_.address[i]) : code;
        }
        return encoded;
    }

    HttpRequest Request() const {
        HttpRequest request{.url = EncodedAddress()};
        request.agent = "Mozilla/3.0 (compatible)";  // many refuse who doesn't say a name
        request.accept = "image/gif, image/x-xbitmap, image/jpeg, image/pjpeg, */*";
        request.proxy = job_.proxy.server;
        if (!job_.proxy.port.empty()) request.proxyPort = job_.proxy.port;
        request.proxyUser = job_.proxy.user;
        request.proxyPassword = job_.proxy.password;
        request.goesOn = [this] { return !job_.stop.stop_requested(); };
        return request;
    }

    int AskForSize() {
        HttpRequest request = Request();
        request.headerOnly = true;
        request.headerLine = [this](const std::string& line) {
            constexpr std::string_view name = "content-length:";
            if (ToLower(line).starts_with(name))
                total_ = ParseNumber(std::string_view(line).substr(name.size())).value_or(0);
        };
        const int status = FetchHttp(request).status;
        if (status >= firstError) total_ = 0;  // that of the refusal
        return status;
    }

    bool Receive(int status, std::span<const std::byte> data) {
        const bool isFtp = status < firstSuccess;  // sends parts, and doesn't say so; but not through a proxy
        const bool isOpen = file_ || Open(status == partialContent || isFtp);
        if (!isOpen || std::fwrite(data.data(), 1, data.size(), file_.get()) != data.size()) {
            writeError_ = ErrorFromErrno(errno);
            return false;
        }
        received_ += static_cast<std::int64_t>(data.size());
        if (job_.progress) Report();
        return !job_.stop.stop_requested();
    }

    // A server that knows no parts sends the file from its beginning.
    bool Open(bool goesOn) {
        if (!goesOn) start_ = 0;
        received_ = start_;
        ForceFolder(FolderOf(job_.file));
        file_ = OpenStream(job_.file, start_ > 0 ? "rb+" : "wb");
        return file_ && std::fseek(file_.get(), start_, SEEK_SET) == 0 &&
               ftruncate(fileno(file_.get()), start_) == 0;
    }

    void Report() {
        const std::string text = GroupDigits(messages_, received_) + " " + messages_[Message::BytesReceived];
        if (total_ > 0) {
            const int percent = PercentOf(received_, total_);
            return job_.progress(ProgressText(messages_, text, percent), percent);
        }
        step_ = step_ % 100 + 1;
        job_.progress(text, step_);
    }

    const Download& job_;
    const Messages& messages_;
    Stream file_;
    std::int64_t total_ = 0;  // 0: the server doesn't tell
    std::int64_t start_ = 0;
    std::int64_t received_ = 0;  // with what was there
    int step_ = 0;
    DWORD writeError_ = ERROR_SUCCESS;
};

}  // namespace

bool DownloadUrlToFile(const Download& download, const Messages& messages) {
    return Fetcher(download, messages).Run();
}

// Until it is complete, it waits in the user's temporary folder for this run or the next: the setup's own
// folder goes, and half an archive there would pass for a whole one.
std::string SetupMedia::WaitingFile(const WebMediaJob& job) const {
    return AddBackslash(TempFolder()) + product_.revision + FileNameOf(job.archive) + ".part";
}

void SetupMedia::KeepDownload(const WebMediaJob& job) {
    MoveFileEx(job.archive.c_str(), WaitingFile(job).c_str(),
               MOVEFILE_REPLACE_EXISTING | MOVEFILE_COPY_ALLOWED);
}

bool SetupMedia::DownloadWebMedia(const WebMediaJob& job, std::stop_token stop) {
    const std::string part = WaitingFile(job);
    Download download{.address = {}, .file = part, .proxy = job.proxy, .resumes = job.resume, .stop = stop};
    download.progress = [&](const std::string& text, int percent) {
        progress_.SetProgressValues(job.title + "\r" + text, percent);
    };
    download.failed = job.failed;
    for (const std::string& address : job.addresses) {
        download.address = address;
        if (DownloadUrlToFile(download, messages_)) {
            ForceFolder(FolderOf(job.archive));
            DeleteFile(job.archive.c_str());
            return MoveFile(part.c_str(), job.archive.c_str());
        }
        if (stop.stop_requested()) return false;
    }
    return false;
}

}  // namespace installer
