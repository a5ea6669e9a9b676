#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "platform/system/files.h"
#include "platform/system/net.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

// Gives each caller the next of its answers and keeps what was asked.
class Server {
  public:
    explicit Server(std::vector<std::string> answers) : answers_(std::move(answers)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
        listen(socket_, 5);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
        url_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
        thread_ = std::thread([this] {
            for (const std::string& answer : answers_) Answer(answer);
        });
    }
    ~Server() {
        shutdown(socket_, SHUT_RDWR);
        if (thread_.joinable()) thread_.join();
        close(socket_);
    }

    const std::string& Url() const { return url_; }
    // Once all answers are given.
    const std::string& Asked() {
        thread_.join();
        return asked_;
    }

  private:
    void Answer(const std::string& answer) {
        const int caller = accept(socket_, nullptr, nullptr);
        if (caller < 0) return;
        char buffer[4096];
        const ssize_t size = recv(caller, buffer, sizeof(buffer), 0);
        if (size > 0) asked_.append(buffer, static_cast<std::size_t>(size));
        send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
        close(caller);
    }

    const std::vector<std::string> answers_;
    const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::string url_;
    std::string asked_;
    std::thread thread_;
};

TEST(Download, GoesOnWhereItStoppedAndFollowsRedirects) {
    Server server({"HTTP/1.1 302 Found\r\nLocation: /new\r\nContent-Length: 0\r\n\r\n",
                   "HTTP/1.1 206 Partial Content\r\nContent-Length: 5\r\n\r\nworld"});
    std::string content = "hello ";
    std::vector<std::string> headers;
    const HttpAnswer answer =
        FetchHttp({.url = server.Url(),
                   .from = content.size(),
                   .headerLine = [&](const std::string& line) { headers.push_back(line); },
                   .data =
                       [&](int status, std::span<const std::byte> data) {
                           EXPECT_EQ(status, 206);
                           content.append(reinterpret_cast<const char*>(data.data()), data.size());
                           return true;
                       }});
    EXPECT_EQ(answer.status, 206);
    EXPECT_TRUE(answer.complete) << answer.error;
    EXPECT_EQ(content, "hello world");
    EXPECT_THAT(headers, Contains("Content-Length: 5"));
    EXPECT_THAT(headers, Not(Contains(HasSubstr("Location"))));
    EXPECT_THAT(server.Asked(), HasSubstr("Range: bytes=6-\r\n"));
}

TEST(Download, TellsWhenSomethingIsMissing) {
    const Server server({"HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf",
                         "HTTP/1.1 404 Not Found\r\n\r\nsorry",
                         "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nwhole"});
    EXPECT_LT(URLDownloadToFile(server.Url().c_str(), "C:\\file.zip"), 0);
    EXPECT_LT(URLDownloadToFile(server.Url().c_str(), "C:\\file.zip"), 0);
    EXPECT_FALSE(ReadWholeFile("C:\\file.zip"));
    EXPECT_EQ(URLDownloadToFile(server.Url().c_str(), "C:\\file.zip"), 0);
    EXPECT_EQ(ReadWholeFile("C:\\file.zip"), "whole");
    EXPECT_EQ(FetchHttp({.url = "file:///etc/passwd"}).status, 0);
}

}  // namespace
