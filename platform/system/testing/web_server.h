// A web server for tests.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <vector>

// Gives each caller the next of its answers and keeps what was asked.
class WebServer {
  public:
    explicit WebServer(std::vector<std::string> answers) : answers_(std::move(answers)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        // The port is left at 0, so the system picks a free one; getsockname then tells which, for
        // the URL.
        bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
        listen(socket_, 5);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
        url_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
        // Started last, when the socket listens and the URL is ready. Callers are served one after
        // another, one for each answer.
        thread_ = std::thread([this] {
            for (const std::string& answer : answers_) Answer(answer);
        });
    }
    ~WebServer() {
        // Wakes an accept that still waits for a caller; without it the join would hang when fewer
        // callers came than there are answers.
        shutdown(socket_, SHUT_RDWR);
        if (thread_.joinable()) thread_.join();
        close(socket_);
    }

    const std::string& Url() const { return url_; }
    // Once all answers are given.
    const std::string& Asked() {
        // The join makes sure that the thread no longer writes to asked_. Call this once only, as
        // a thread can't be joined twice.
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
        // Without MSG_NOSIGNAL a caller that has hung up could end the test program by SIGPIPE.
        send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
        close(caller);
    }

    const std::vector<std::string> answers_;
    const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::string url_;
    std::string asked_;
    std::thread thread_;
};
