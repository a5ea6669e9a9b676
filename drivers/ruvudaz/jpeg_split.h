// Both sides of a sheet in one JPEG stream.
//
// The scanner sends them as one picture, twice as wide as a side. What stands between two restart markers
// belongs to the front and to the back in turn. Out of that come two pictures, each with the headers, markers
// counted from 0 again and an end of its own. The stream may be cut anywhere into chunks, except within its
// headers.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "kit/scan/messages.h"

class DuplexJpegSplitter {
  public:
    struct Sides {
        std::unique_ptr<SDKMsgDataC> front;  // null: the chunk has nothing for it
        std::unique_ptr<SDKMsgDataC> back;
    };
    Sides Split(std::span<std::uint8_t> chunk);  // renumbers markers in place

  private:
    struct Output;
    std::size_t TakeHeaders(std::span<std::uint8_t> chunk, Output& output);
    bool TakeMarker(std::uint8_t& marker);

    int side_ = 0;               // the one whose data comes: 0 front, 1 back
    int restarts_ = 0;           // markers that each side has had, modulo 8
    bool endsInMarker_ = false;  // the last chunk ended with the first half of one
};

// Writes the number of lines into the headers, if there are any.
void SetJpegLength(std::span<std::uint8_t> jpeg, int lines);
