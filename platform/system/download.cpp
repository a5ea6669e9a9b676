/*
 * Fetches one address with libcurl, blocking until the transfer ends. FetchHttp sets up a fresh
 * curl handle from the request and hands its callbacks a Transfer on its own stack. While
 * curl_easy_perform runs, curl calls ReceiveHeader for header lines, ReceiveData for content and
 * AskToGoOn for permission to continue. Their return values decide whether the transfer goes on,
 * and the outcome comes back as an HttpAnswer.
 */
#include <curl/curl.h>

#include <memory>
#include <mutex>

#include "platform/system/net.h"

namespace {

// Owns nothing: both the request and the curl handle must outlive the transfer.
struct Transfer {
    const HttpRequest& request;
    CURL* curl;

    // 0 until a server has answered. Curl writes a long here, so an int would be too small.
    int Status() const {
        long status = 0;
        curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
        return static_cast<int>(status);
    }
};

// Curl's first size is always 1, so the second is the byte count. Returning anything else would
// abort the transfer.
std::size_t ReceiveHeader(const char* text, std::size_t, std::size_t size, void* context) {
    const auto& transfer = *static_cast<Transfer*>(context);
    // Curl's text has no closing null.
    std::string line(text, size);
    while (line.ends_with('\n') || line.ends_with('\r')) line.pop_back();
    const int status = transfer.Status();
    const bool redirect = status >= 300 && status < 400;
    if (transfer.request.headerLine && !redirect && !line.empty()) transfer.request.headerLine(line);
    return size;
}

std::size_t ReceiveData(const char* data, std::size_t, std::size_t size, void* context) {
    const auto& transfer = *static_cast<Transfer*>(context);
    const int status = transfer.Status();
    // The body of an error page is swallowed yet reported as taken, so the transfer can still
    // complete.
    if (status >= 400 || !transfer.request.data) return size;
    const bool goOn = transfer.request.data(status, std::as_bytes(std::span(data, size)));
    // Taking 0 bytes of a chunk makes curl stop with a write error, so the answer isn't complete.
    return goOn ? size : 0;
}

int AskToGoOn(void* context, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<Transfer*>(context)->request.goesOn() ? 0 : 1;
}

void SetProxy(CURL* curl, const HttpRequest& request) {
    if (request.proxy.empty()) return;
    curl_easy_setopt(curl, CURLOPT_PROXY, (request.proxy + ":" + request.proxyPort).c_str());
    if (request.proxyUser.empty()) return;
    curl_easy_setopt(curl, CURLOPT_PROXYUSERNAME, request.proxyUser.c_str());
    curl_easy_setopt(curl, CURLOPT_PROXYPASSWORD, request.proxyPassword.c_str());
}

}  // namespace

HttpAnswer FetchHttp(const HttpRequest& request) {
    static std::once_flag started;
    // Global setup must happen once, before the first handle, even when several threads start
    // downloads together.
    std::call_once(started, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), &curl_easy_cleanup);
    if (!curl) return {.error = "Downloads don't work on this machine."};

    Transfer transfer{request, curl.get()};
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https,ftp");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_CONNECTTIMEOUT, 60L);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, 60L);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_NOBODY, request.headerOnly ? 1L : 0L);
    set(CURLOPT_HEADERFUNCTION, &ReceiveHeader);
    set(CURLOPT_HEADERDATA, &transfer);
    set(CURLOPT_WRITEFUNCTION, &ReceiveData);
    set(CURLOPT_WRITEDATA, &transfer);
    if (request.goesOn) {
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, &AskToGoOn);
        set(CURLOPT_XFERINFODATA, &transfer);
    }
    // With from = 6 this asks for "6-", everything after the first six bytes; 0 asks for the whole
    // file.
    if (request.from > 0) set(CURLOPT_RANGE, (std::to_string(request.from) + "-").c_str());
    SetProxy(curl.get(), request);
    if (!request.agent.empty()) set(CURLOPT_USERAGENT, request.agent.c_str());
    const std::string accept = "Accept: " + request.accept;
    // Curl keeps only a pointer to this list, unlike the texts above, so it must live until the
    // transfer is over.
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(
        request.accept.empty() ? nullptr : curl_slist_append(nullptr, accept.c_str()), &curl_slist_free_all);
    if (headers) set(CURLOPT_HTTPHEADER, headers.get());

    const CURLcode result = curl_easy_perform(curl.get());
    // complete speaks of the transfer alone: a 404 whose page arrived whole is complete too.
    HttpAnswer answer{.status = transfer.Status(), .complete = result == CURLE_OK};
    if (result != CURLE_OK) answer.error = curl_easy_strerror(result);
    return answer;
}
