/*
 * Feeds short message sequences through a PageQueue and compares what comes out as one line of
 * text, so that order, added tags and swallowed messages all show. The page tests run in a single
 * thread, with everything put in before the first read. The last test takes the plain queue and a
 * second thread to check that producers wait.
 */
#include "kit/scan/page_repair.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

SDKMsgPtr Start() {
    return std::make_unique<SDKMsgWindowStartC>(1);
}
SDKMsgPtr Done() {
    return std::make_unique<SDKMsgWindowDoneC>();
}
SDKMsgPtr ScanDone() {
    return std::make_unique<SDKMsgScanDoneC>();
}
SDKMsgPtr Tag(int tag, LONG value) {
    return std::make_unique<SDKMsgTagLongC>(tag, value);
}
SDKMsgPtr Error(int code) {
    return std::make_unique<SDKMsgErrorC>(code);
}
SDKMsgPtr Data(std::vector<int> bytes, int channel = 0) {
    auto data = std::make_unique<SDKMsgDataC>(bytes.size());
    std::ranges::copy(bytes, data->Data().begin());
    data->channel = channel;
    return data;
}

// What the application sees of a page: "start 258=4 [12 34] done". Neighbouring data is joined.
template <typename... Messages>
std::string Repaired(Messages... messages) {
    PageQueue queue;
    // Putting and reading share one thread, so the limit must be high enough that Put never waits.
    queue.SetReadAhead(100);
    (queue.Put(std::move(messages)), ...);
    std::string seen;
    // Zero doesn't wait: null tells that the queue is empty and the steps have nothing more to
    // give.
    while (const SDKMsgPtr message = queue.Get(0)) {
        char text[64] = "";
        switch (message->GetType()) {
            case SDK_MSG_WINDOW_START: seen += "start "; break;
            case SDK_MSG_WINDOW_DONE: seen += "done "; break;
            case SDK_MSG_PAGELEFTOUT: seen += "left out "; break;
            case SDK_MSG_SCAN_DONE: seen += "end "; break;
            case SDK_MSG_ERROR: seen += std::to_string(To<SDKMsgErrorC>(*message).code) + " "; break;
            case SDK_MSG_TAG_LONG: {
                const auto& tag = To<SDKMsgTagLongC>(*message);
                std::snprintf(text, sizeof text, "%d=%d ", tag.tag, tag.value);
                seen += text;
                break;
            }
            case SDK_MSG_DATA:
                // Takes the closing "] " back, so "[01] " and a byte 2 become "[01 02] ".
                if (seen.ends_with("] "))
                    seen.erase(seen.size() - 2);
                else
                    seen += "[";
                for (const int byte : To<SDKMsgDataC>(*message).Data()) {
                    std::snprintf(text, sizeof text, seen.ends_with("[") ? "%02x" : " %02x", byte);
                    seen += text;
                }
                seen += "] ";
                break;
            default: seen += "? ";
        }
    }
    return seen;
}

TEST(PageRepair, TurnsWhateverAScannerDeliversIntoPlainRows) {
    // 0x0F inverted is 0xF0. The second 262 comes from FixPhotometric, ahead of the data.
    EXPECT_EQ(Repaired(Start(), Tag(262, 1), Data({0x0F}), Done()), "start 262=1 262=0 [f0] done ")
        << "black is 0";
    // 12 pixels take 2 bytes, so each 4-byte line ends in two fill bytes, the nines. The first
    // line is spread over both messages, and 41055 is swallowed.
    EXPECT_EQ(Repaired(Start(), Tag(256, 12), Tag(41055, 4), Data({1, 2, 9}), Data({9, 3, 4, 9, 9}), Done()),
              "start 256=12 [01 02 03 04] done ")
        << "lines padded to 4 bytes, cut anywhere";
    // Two pixels wide: red 1 2, green 3 4, blue 5 6 become the pixels 1 3 5 and 2 4 6. The planar
    // configuration is then announced as 1.
    EXPECT_EQ(Repaired(Start(), Tag(256, 2), Tag(258, 8), Tag(277, 3), Tag(262, 2), Tag(284, 5000),
                       Data({1, 2, 3, 4, 5, 6}), Done()),
              "start 256=2 258=8 277=3 262=2 284=5000 262=2 284=1 [01 03 05 02 04 06] done ")
        << "a line of each colour";
    EXPECT_EQ(Repaired(Start(), Tag(256, 12), Tag(30783, 1), Data({0x80, 0x10}), Done()),
              "start 256=12 [08 01] done ")
        << "mirrored";
    // The new width must be announced before the data; the tag that asked for it doesn't come out.
    EXPECT_EQ(
        Repaired(Start(), Tag(256, 8), Tag(258, 8), Tag(30784, 3), Data({1, 2, 3, 4, 5, 6, 7, 8}), Done()),
        "start 256=8 258=8 256=3 [01 02 03] done ")
        << "narrower than scanned";
    // One line in two messages; the third pixel, 0x56, leaves as 0x50 with an empty lower half.
    EXPECT_EQ(
        Repaired(Start(), Tag(256, 3), Tag(258, 8), Tag(30779, 1), Data({0x12, 0x34}), Data({0x56}), Done()),
        "start 256=3 258=8 258=4 [13 50] done ")
        << "4-bit grey";
    // Three bytes a pixel become one: black is entry 0 and white the last, 215 or 0xd7.
    EXPECT_EQ(Repaired(Start(), Tag(256, 2), Tag(258, 8), Tag(277, 3), Tag(262, 2), Tag(4159, 2),
                       Data({0, 0, 0, 255, 255, 255}), Done()),
              "start 256=2 258=8 277=3 262=2 262=2 277=1 258=8 262=3 320=0 [00 d7] done ")
        << "palette of 216 colours; black is 0";
    // Only the tag changes; the compressed byte passes as it is.
    EXPECT_EQ(Repaired(Start(), Tag(258, 8), Tag(277, 3), Tag(262, 1), Tag(259, 6), Data({1}), Done()),
              "start 258=8 277=3 262=1 259=6 262=6 [01] done ")
        << "JPEG tells of YCbCr";
}

TEST(PageRepair, SortsLinesOfColoursAndOfLaterPages) {
    // The lines come as third, first and second colour.
    EXPECT_EQ(Repaired(Start(), Data({3}, 3), Data({1}, 1), Data({2}, 2), Done()), "start [01 02 03] done ");
    // Channel 8 is complete data for the page after this one. The second page brings none of its
    // own and gets it at its end.
    EXPECT_EQ(Repaired(Start(), Data({1}), Data({7}, 8), Data({2}), Done(), Start(), Done()),
              "start [01 02] done start [07] done ");
}

TEST(PageRepair, ScanThatFailsBeforeAnyDataLeavesOnlyItsError) {
    // Start and width were still held when the error came, and neither is a sheet number.
    EXPECT_EQ(Repaired(Start(), Tag(256, 8), Error(error::NoPage)), "-4401 ");
    // The start was held and is thrown away, the data is swallowed. The next page message shows
    // nowhere, or there would be a "? ".
    EXPECT_EQ(Repaired(Start(), Tag(30781, 1), Data({1}), Done(), std::make_unique<SDKMsgNextPageC>(),
                       Start(), Data({2}), Done(), ScanDone()),
              "left out start [02] done end ")
        << "a page that the driver threw away";
}

TEST(PageRepair, JpegHeadersLearnTheSizeAtTheEnd) {
    // The length, 300, arrives after the data and still stands ahead of it in the output, since
    // the page is held until its end. The frame header gets 01 2c for 300 lines and 00 10 for 16
    // pixels. The inserted segment carries the default of 200 dots per inch, 00 c8, and the fill
    // byte before C0 is kept.
    EXPECT_EQ(
        Repaired(Start(), Tag(259, 6), Tag(30787, 1), Tag(256, 16),
                 Data({0xFF, 0xD8, 0xFF, 0xFF, 0xC0, 0, 11, 8, 0, 0, 0, 1, 1, 1, 0x11, 0, 0xFF, 0xDA, 0x55}),
                 Tag(257, 300), Done()),
        "start 259=6 30787=1 256=16 257=300 "
        "[ff d8 ff e0 00 10 4a 46 49 46 00 01 02 01 00 c8 00 c8 00 00 "
        "ff ff c0 00 0b 08 01 2c 00 10 01 01 11 00 ff da 55] done ");
    // The frame header breaks off before its length, so nothing is rewritten and no segment
    // inserted.
    EXPECT_EQ(Repaired(Start(), Tag(259, 6), Tag(30787, 1), Data({0xFF, 0xD8, 0xFF, 0xC0, 0xFF}), Done()),
              "start 259=6 30787=1 [ff d8 ff c0 ff] done ")
        << "a torn header stays as it is";
}

TEST(Queue, HoldsProducersBackAtItsLimits) {
    SDKScanQueueC queue;
    queue.SetMaxBytes(3);
    queue.SetReadAhead(1);
    std::atomic<int> put = 0;
    std::thread producer([&] {
        // One message above the limit of 3 bytes must still get through, or the reader would wait
        // forever.
        queue.Put(Data({1, 2, 3, 4}));
        put = 1;
        queue.Put(Done());
        put = 2;
    });
    EXPECT_EQ(queue.Get()->GetType(), SDK_MSG_DATA);
    EXPECT_EQ(queue.Get()->GetType(), SDK_MSG_WINDOW_DONE);
    // The producer sets 1 before it puts the page end, so the value is certain here. It can't be 2
    // yet, as that Put returns only after ReleaseWindow.
    EXPECT_EQ(put, 1) << "the page hasn't been read yet";
    // Must come before the join, which would otherwise wait for a producer that is held back.
    queue.ReleaseWindow();
    producer.join();
    EXPECT_EQ(put, 2);
    EXPECT_EQ(queue.Get(10), nullptr);
}

}  // namespace
