// The stage alone: messages in, messages out.
#include "kit/processing/filter_pipe.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kit/preview/preview_update.h"
#include "kit/processing/filter_driver.h"
#include "kit/processing/page_buffer.h"
#include "kit/processing/queue_sink.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

// A driver with an empty capability table, which hands out one page as its preview and remembers
// the one it is given. Whoever reads `shown` has to release it.
class BareDriverC : public SDKDriverBaseC {
  public:
    CapabilityTable GetCapabilityTable() const override { return {}; }
    std::string GetFilterPipe() override { return "QELROT"; }
    HANDLE GetPreviewPage() override { return preview; }
    void ShowProcessedPreview(HANDLE page) override { shown = page; }

    HANDLE preview = 0;
    HANDLE shown = 0;
};

void PutTags(SDKQueueC& queue, std::initializer_list<std::pair<int, LONG>> tags) {
    for (const auto& [tag, value] : tags) queue.Put(std::make_unique<SDKMsgTagLongC>(tag, value));
}

void PutData(SDKQueueC& queue, std::initializer_list<BYTE> bytes) {
    auto data = std::make_unique<SDKMsgDataC>(bytes.size());
    std::ranges::copy(bytes, data->Data().begin());
    queue.Put(std::move(data));
}

// A grey page, three dots wide.
void PutPageHead(SDKQueueC& queue, LONG orientation = 1) {
    queue.Put(std::make_unique<SDKMsgWindowStartC>(1));
    PutTags(queue, {{tag::ImageWidth, 3},
                    {tag::ImageLength, 2},
                    {tag::SamplesPerPixel, 1},
                    {tag::BitsPerSample, 8},
                    {tag::Compression, 1},
                    {tag::Orientation, orientation}});
}

// What is waiting, but for attributes that every page has.
std::string Read(SDKQueueC& queue) {
    constexpr int usual[] = {
        tag::SamplesPerPixel,           tag::BitsPerSample, tag::Compression, tag::FillOrder,
        tag::PhotometricInterpretation, tag::Group3Options, tag::ColorOrder};
    std::string text;
    // Empties the queue. A tag becomes "number=value", and the bytes of one data message run
    // together, so 1, 2 and 3 read "123"; tests therefore use bytes of one digit to stay legible.
    while (const SDKMsgPtr message = queue.Get(0)) {
        switch (message->GetType()) {
            case SDK_MSG_WINDOW_START: text += "start "; break;
            case SDK_MSG_WINDOW_DONE: text += "done "; break;
            case SDK_MSG_NEXTPAGE: text += "next "; break;
            case SDK_MSG_SCAN_DONE: text += "end"; break;
            case SDK_MSG_ERROR: text += std::to_string(To<SDKMsgErrorC>(*message).code) + " "; break;
            case SDK_MSG_TAG_ASCII: text += To<SDKMsgTagAsciiC>(*message).text + " "; break;
            case SDK_MSG_DATA:
                for (const BYTE byte : To<SDKMsgDataC>(*message).Data()) text += std::to_string(byte);
                text += " ";
                break;
            case SDK_MSG_TAG_LONG: {
                const auto& tag = To<SDKMsgTagLongC>(*message);
                if (std::ranges::find(usual, tag.tag) == std::end(usual))
                    text += std::to_string(tag.tag) + "=" + std::to_string(tag.value) + " ";
                break;
            }
            default: break;
        }
    }
    return text;
}

TEST(FilterPipe, PagesGoOnWithTheirOtherTagsBehindThem) {
    BareDriverC driver;
    SDKQueueC input, output;
    PutPageHead(input);
    // The page takes the position, which comes out as 286=7 before the data. It doesn't take the
    // window tag, so 1690=-1 has to wait behind them.
    PutTags(input, {{tag::XPosition, 7}, {tag::Window, -1}});
    PutData(input, {1, 2, 3, 4});
    // A length after raw data is ignored: six bytes in rows of three are two rows, and 257=2
    // stays.
    PutTags(input, {{tag::ImageLength, 99}});
    input.Put(std::make_unique<SDKMsgTagAsciiC>(1735, "MICR"));
    PutData(input, {5, 6});
    input.Put(std::make_unique<SDKMsgWindowDoneC>());
    // The page is finished by now, so this tag is not held and appears behind "done".
    PutTags(input, {{tag::Window, 0}});
    input.Put(std::make_unique<SDKMsgNextPageC>());
    input.Put(std::make_unique<SDKMsgScanDoneC>());
    FilterPipe(driver, "QELIP").Run(input, output);
    EXPECT_EQ(Read(output), "start 256=3 257=2 274=1 286=7 123456 1690=-1 MICR done 1690=0 next end");
}

TEST(FilterPipe, TurnsPagesUpright) {
    BareDriverC driver;
    SDKQueueC input, output;
    // The rows 1 2 3 and 4 5 6 are turned to the right and become 4 1, 5 2 and 6 3. Hence the data
    // "415263", the exchanged sizes 2 and 3, and orientation 1, since nothing is left to turn.
    constexpr LONG lieOnTheLeftSide = 6;
    PutPageHead(input, lieOnTheLeftSide);
    PutData(input, {1, 2, 3, 4, 5, 6});
    input.Put(std::make_unique<SDKMsgWindowDoneC>());
    input.Put(std::make_unique<SDKMsgScanDoneC>());
    FilterPipe(driver, "QELROT,1|QELIP").Run(input, output);
    const std::string seen = Read(output);
    EXPECT_TRUE(seen.ends_with("256=2 257=3 274=1 415263 done end")) << seen;
}

TEST(FilterPipe, ASeparatorSheetIsAPageWithoutData) {
    BareDriverC driver;
    SDKQueueC input, output;
    PutPageHead(input);
    // Both are held, as the page takes neither. When the sheet is dropped the size tags vanish
    // with the page, 1690=-1 is passed on, and 1448=1 is written anew at the end, so it shows
    // once.
    PutTags(input, {{tag::Window, -1}, {tag::JobSeparatorDetected, 1}});
    input.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
    input.Put(std::make_unique<SDKMsgNextPageC>());
    PutPageHead(input);
    PutData(input, {1, 2, 3});
    // This page has data but no end. The jam discards all of it, even its start, and just the
    // error's own number comes out.
    input.Put(std::make_unique<SDKMsgErrorC>(error::PaperJam));
    FilterPipe(driver, "QELIP").Run(input, output);
    EXPECT_EQ(Read(output), "start 30785=0 1690=-1 1448=1 -4464 next -4426 ") << "a page that jammed is none";
}

TEST(FilterPipe, ShowsThePreviewAsTheSettingsWouldMakeIt) {
    BareDriverC driver;
    PageBuffer page;
    // No length is given: six bytes at a width of 3 make two rows. Orientation 6 lays them on
    // their side, so the preview must be 2 wide.
    for (const auto& [tag, value] : {std::pair(tag::ImageWidth, 3), std::pair(tag::SamplesPerPixel, 1),
                                     std::pair(tag::BitsPerSample, 8), std::pair(tag::Orientation, 6)})
        page.Take(SDKMsgTagLongC(tag, value));
    page.Add(std::vector<BYTE>{1, 2, 3, 4, 5, 6});
    page.End();
    // The handle still belongs to `page`, which has to outlive the update. The page shown is
    // another one, and the test releases it.
    driver.preview = page.Handle();
    EXPECT_EQ(SDKUpdatePreviewFunc(&driver, 0), 0);
    LONG width = 0;
    EXPECT_EQ(LW1_GetPageTag(driver.shown, tag::ImageWidth, &width), 0);
    EXPECT_EQ(width, 2);
    LW1_ReleasePage(driver.shown);
    EXPECT_EQ(driver.previewChange, 1);
}

TEST(QueueSink, EachHasItsOwnQueue) {
    SDKQueueC first, second;
    const QueueSink sink(first), other(second);
    const std::vector<BYTE> data(10000);
    // 10000 bytes arrive in pieces of at most 4096: two full ones and the remaining 1808. With two
    // sinks alive, a queue shared between them would show in the second one.
    sink.Module().Send(message::ReadData, data.size(), data.data());
    for (const std::size_t size : {4096u, 4096u, 1808u})
        EXPECT_EQ(To<SDKMsgDataC>(*first.Get(0)).Count(), size);
    EXPECT_TRUE(first.IsEmpty() && second.IsEmpty());

    // A sink module that was never linked to a queue must take messages quietly and answer 0.
    ModuleRecord unlinked;
    ASSERT_EQ(LW1_OpenModule(0, SDKQueueSink, &unlinked), 0);
    EXPECT_EQ(unlinked.Send(message::SetLong, tag::Window, 1), 0);
    LW1_CloseModule(&unlinked);
}

TEST(FilterDriver, WorksWhileSomebodyNeedsIt) {
    { const FilterDriverUse nobody; }  // there is none
    // The stub is loaded just to learn its path; copies of it then play both libraries in the
    // runtime's folder.
    const HMODULE stub = LoadLibrary("filter_driver_stub");
    char path[1024];
    ASSERT_TRUE(GetModuleFileName(stub, path, sizeof path));
    CreateDirectory((WindowsFolder() + "\\ORRINLT").c_str(), nullptr);
    for (const char* name : {"QELIP.QXN", "QelIP2.QXN"})
        ASSERT_TRUE(CopyFile(path, (WindowsFolder() + "\\ORRINLT\\" + name).c_str(), FALSE));
    FreeLibrary(stub);
    const auto use = [] {
        // The inner use finds a count of 1 and tells nothing, and neither does its end. One call
        // of this function therefore adds a single begin and a single end to the list.
        const FilterDriverUse scan;
        const FilterDriverUse dialog;
    };
    use();
    // 768 is 0x300, the usual begin value, and 0 is the end.
    EXPECT_EQ(ReadIniText("Filter driver", "Told", "", "qelip.ini"), "768;0;");
    ChooseNewerFilterDriver();
    use();
    // No use is alive at the switch, so the next one loads the other library and tells it
    // 0x700F00, which is 7343872. The stub adds to its list, so the former entries stay in front.
    EXPECT_EQ(ReadIniText("Filter driver", "Told", "", "qelip.ini"), "768;0;7343872;0;");
}

}  // namespace
