// TINY: a driver that leaves its settings to the runtime and delivers one test page a scan, cut into odd
// blocks.
//
// The page's left half is black and its top row white. With tag `Broken` set, it jams in the middle; with
// `LateLength`, it announces more rows than it delivers and corrects itself at the end.
#include "runtime/testing/tiny_driver.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/system/module.h"
#include "runtime/lw1.h"

namespace {

// The page being delivered and how far it has gone. They belong to the module, not to a handle, so
// one scan at a time can run.
std::vector<BYTE> page;
std::size_t position = 0;

LONG Get(const SDKHandleBlock& block, int tag) {
    LONG value = 0;
    block.Send(message::GetLong, tag, &value);
    return value;
}

// Settings are read here, once a scan: what changes afterwards doesn't alter the bytes of the
// page.
void DrawPage(const SDKHandleBlock& block) {
    const LONG width = Get(block, tag::ImageWidth), length = Get(block, tag::ImageLength);
    const LONG bits = Get(block, tag::BitsPerSample) * Get(block, tag::SamplesPerPixel);
    // With photometric 0 white is zero, so black is all ones; otherwise it is the other way round.
    const BYTE black = Get(block, tag::PhotometricInterpretation) == 0 ? 0xFF : 0;
    // Rows are rounded up to whole bytes: 100 pixels of 1 bit take (100 + 7) / 8 = 13.
    const std::size_t rowBytes = static_cast<std::size_t>((width * bits + 7) / 8);
    page.assign(rowBytes * length, static_cast<BYTE>(~black));
    // Starts at 1 to leave the top row white. Half is counted in whole bytes, so 6 of 13 are
    // black.
    for (LONG y = 1; y < length; ++y) std::fill_n(&page[rowBytes * y], rowBytes / 2, black);
    position = 0;
}

void SendResolution(const SDKHandleBlock& block) {
    Rational resolution;
    block.Send(message::GetRational, tag::XResolution, &resolution);
    block.Send(message::SetRational, tag::XResolution, &resolution);
}

// Cuts the next block off the page, passes it on through LW1_SendMessage and answers its size. A
// page of 2000 bytes goes out as 777, 777 and 446; the call after that answers EndOfData.
ResultWord ReadData(SDKHandleBlock& block, std::size_t size, BYTE* buffer) {
    // Checked before each block, so the first one still arrives: of 1000 bytes 777 are delivered,
    // and the next call jams, since 777 is more than 500.
    if (Get(block, tiny::Broken) && position > page.size() / 2)
        return MakeResult(error::PaperJam, block.moduleId);
    size = std::min({size, page.size() - position, std::size_t{777}});
    if (size == 0) {
        // The true length has to be set before the end is reported, while the receiver can still
        // correct its page.
        if (const LONG length = Get(block, tiny::LateLength))
            block.Send(message::SetLong, tag::ImageLength, length);
        return MakeResult(error::EndOfData, block.moduleId);
    }
    std::copy_n(&page[position], size, buffer);
    // Moves on even if passing the block fails; the page isn't rewound before the next StartScan.
    position += size;
    const ResultWord passed =
        LW1_SendMessage(&block, message::ReadData, size, reinterpret_cast<LPARAM>(buffer));
    // A failure further on takes the place of the size, so that the caller stops.
    return passed < 0 ? passed : static_cast<ResultWord>(size);
}

// Answers what is special to this driver and leaves all other messages to the runtime, among them
// those that read and write the tags declared at Start.
ResultWord QelMain(void* handle, UINT message, WPARAM param1, LPARAM param2) {
    if (!handle) return 0;
    auto& block = *static_cast<SDKHandleBlock*>(handle);
    switch (message) {
        case message::Start:
            for (const int tag :
                 {tag::ImageWidth, tag::ImageLength, tag::BitsPerSample, tag::SamplesPerPixel,
                  tag::PhotometricInterpretation, tag::Orientation, tiny::Broken, tiny::LateLength}) {
                // MAKELONG puts the tag into the lower word and its type into the upper one.
                block.Send(message::DeclareTag, 0, MAKELONG(tag, TypeLong));
                block.Send(message::SetLong, tag, 1);
            }
            block.Send(message::SetLong, tiny::Broken, 0);
            block.Send(message::SetLong, tiny::LateLength, 0);
            // These two get no value here, so they have no default until somebody sets them.
            block.Send(message::DeclareTag, 0, MAKELONG(tag::XResolution, TypeRational));
            block.Send(message::DeclareTag, 0, MAKELONG(tag::PageSize, TypeAscii));
            return 0;
        case message::StartScan: DrawPage(block); return 0;
        case message::WaitPageData:
            for (const int tag : {tag::ImageWidth, tag::ImageLength, tag::BitsPerSample, tag::SamplesPerPixel,
                                  tag::PhotometricInterpretation, tag::Orientation}) {
                // Each value is read and set again unchanged: the page's format is announced this
                // way, not altered.
                block.Send(message::SetLong, tag, Get(block, tag));
            }
            SendResolution(block);
            return 0;
        case message::GetChoiceCount:
            // For other tags the question goes on to the runtime below.
            if (param1 != tag::Configuration) break;
            *reinterpret_cast<WORD*>(param2) = 1;
            return 0;
        case message::GetChoiceText:
            if (param1 != tag::Configuration) break;
            std::strcpy(reinterpret_cast<char*>(param2), "Tiny Scanner on SCSI 5");
            return 0;
        case message::ReadData: return ReadData(block, param1, reinterpret_cast<BYTE*>(param2));
    }
    return LW1_SendMessage(handle, message, param1, param2);
}

}  // namespace

// QelMain has internal linkage, so other files reach it through this table.
ExportTable ModuleExports() {
    return {{"QelMain", QelMain, 1}};
}
