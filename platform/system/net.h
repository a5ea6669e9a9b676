// Shared folders of this machine and downloads.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "platform/types.h"

inline constexpr DWORD NERR_Success = 0;
inline constexpr DWORD NERR_DuplicateShare = 2118;
inline constexpr DWORD NERR_NetNameNotFound = 2310;

inline constexpr DWORD STYPE_DISKTREE = 0;
inline constexpr DWORD ACCESS_READ = 1;
inline constexpr DWORD SHI_USES_UNLIMITED = 0xFFFFFFFF;

struct SHARE_INFO_2 {
    const char* shi2_netname;
    DWORD shi2_type;
    const char* shi2_remark;
    DWORD shi2_permissions;
    DWORD shi2_max_uses;
    DWORD shi2_current_uses;
    const char* shi2_path;
    const char* shi2_passwd;
};

// Shares are only written down, in the registry below
// "SYSTEM\CurrentControlSet\Services\LanmanServer\Shares": nothing of this machine is opened to the network.
// A name that is taken is refused. Only level 2 is known.
DWORD NetShareAdd(const char* server, DWORD level, const void* share, DWORD* wrongParameter);
DWORD NetShareDel(const char* server, const char* name, DWORD reserved);

// --- Downloads ---

struct HttpRequest {
    std::string url;  // http, https or ftp; a user and password may stand in it
    bool headerOnly = false;
    std::uint64_t from = 0;  // asks for the content from that byte on
    std::string agent{};     // what the program calls itself; empty: not told
    std::string accept{};    // the kinds of content that it takes; empty: not told
    std::string proxy{};     // host name; empty: as the machine is set up
    std::string proxyPort = "80";
    std::string proxyUser{};
    std::string proxyPassword{};
    std::function<void(const std::string& line)> headerLine{};  // of the last answer, redirects left out
    std::function<bool(int status, std::span<const std::byte>)> data{};  // false stops; not called for errors
    std::function<bool()>
        goesOn{};  // asked about once a second, also while the server is silent; false stops
};

struct HttpAnswer {
    int status = 0;         // 0: there was no answer
    bool complete = false;  // all that the server announced has come
    std::string error{};    // for a person, when it isn't
};

// Follows redirects and checks the certificates of https servers. Gives up on a server that stays silent for
// a minute.
HttpAnswer FetchHttp(const HttpRequest& request);
