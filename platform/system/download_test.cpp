/*
 * Runs FetchHttp against a local WebServer that plays back prepared answers, one for each request,
 * and checks what reaches the callbacks, the result and the request text that the server saw. One
 * test covers resuming through a redirect, the other broken, refused and disallowed downloads.
 */
#include <gmock/gmock.h>

#include "platform/system/net.h"
#include "platform/system/testing/web_server.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

TEST(Download, GoesOnWhereItStoppedAndFollowsRedirects) {
    WebServer server({"HTTP/1.1 302 Found\r\nLocation: /new\r\nContent-Length: 0\r\n\r\n",
                      "HTTP/1.1 206 Partial Content\r\nContent-Length: 5\r\n\r\nworld"});
    // Six bytes are already there, so the request must start at byte 6.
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
    // Location belongs to the 302, whose header lines are held back.
    EXPECT_THAT(headers, Not(Contains(HasSubstr("Location"))));
    EXPECT_THAT(server.Asked(), HasSubstr("Range: bytes=6-\r\n"));
}

TEST(Download, TellsWhenSomethingIsMissing) {
    // The first answer promises 100 bytes and sends 4 before it ends.
    const WebServer server(
        {"HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf", "HTTP/1.1 404 Not Found\r\n\r\nsorry"});
    const HttpAnswer cut = FetchHttp({.url = server.Url()});
    EXPECT_FALSE(cut.complete);
    EXPECT_NE(cut.error, "");
    const auto refuse = [](int, std::span<const std::byte>) {
        return ADD_FAILURE() << "an error's page", false;
    };
    EXPECT_EQ(FetchHttp({.url = server.Url(), .data = refuse}).status, 404);
    // The file scheme isn't among the allowed protocols, so no server answers and the status stays
    // 0.
    EXPECT_EQ(FetchHttp({.url = "file:///etc/passwd"}).status, 0);
}

}  // namespace
