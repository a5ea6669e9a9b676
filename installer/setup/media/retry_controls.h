// The retry forms' controls.
#pragma once

inline constexpr int RETRY_DOWNLOAD_DIALOG = 201;
inline constexpr int RETRY_EXTRACT_DIALOG = 202;

inline constexpr int RETRY_TEXT = 1000;  // + the number of the message that a control shows
inline constexpr int RETRY_FRESH_DOWNLOAD = RETRY_TEXT + 35;
inline constexpr int RETRY_EXTRACT_AGAIN = RETRY_TEXT + 36;

inline constexpr int RETRY_REASON = 1200;
inline constexpr int PROXY_SERVER = 1201;
inline constexpr int PROXY_PORT = 1202;
inline constexpr int PROXY_USER = 1203;
inline constexpr int PROXY_PASSWORD = 1204;
