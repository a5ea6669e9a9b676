/*
 * Takes a page's messages, lets a derived converter change format and data, and passes the outcome
 * on. Format tags gather in `page` and are held back until the first data, or the end of a page
 * without any; then BeginOnce sends the changed format ahead of the output.
 */
#include "runtime/pipe/converter.h"

#include "runtime/lw1.h"

ResultWord Converter::Take(UINT message, WPARAM param1, LPARAM param2) {
    switch (message) {
        case message::SetText:
        case message::SetLong:
        case message::SetRational:
        case message::SetCount:
        case message::SetWords:
        case message::SetBytes:
            if (!page.Take(message, param1, param2)) return PassOn(message, param1, param2);
            // Once the format has gone out, only a new length still matters to the next module. It
            // also counts as final for OutputRows.
            if (!begun_ || LOWORD(param1) != tag::ImageLength) return 0;
            lengthIsFinal_ = true;
            return PassOn(message, param1, param2);
        case message::BeginDocument: begun_ = false; break;
        case message::ReadData:
            BeginOnce();
            Convert({reinterpret_cast<BYTE*>(param2), LOWORD(param1)});
            return 0;
        case message::BeginData: return PassOn(message, param1, param2);  // EndData comes from the same side
        case message::EndData:
            BeginOnce();
            Finish();
            break;
        case message::EndDocument:
            begun_ = false;
            Discard();
            break;
    }
    return LW1_SendMessage(block, message, param1, param2);
}

void Converter::BeginOnce() {
    if (begun_) return;
    begun_ = true;
    lengthIsFinal_ = false;
    // Begin changes a copy, since Convert still needs `page` to describe what comes in.
    PageFormat next = page;
    Begin(next);
    if (block->output.procedure) next.SendTo(block->output);
}

ResultWord Converter::PassOn(UINT message, WPARAM param1, LPARAM param2) {
    return block->output.procedure ? block->output.Send(message, param1, param2) : 0;
}

void Converter::OutputRows(LONG rows) {
    // With 3300 rows announced and 3200 put out, 3200 is sent. A final length of 3190 would win
    // over both.
    const LONG length = lengthIsFinal_ ? std::min(page.length, rows) : rows;
    if (length != page.length) PassOn(message::SetLong, tag::ImageLength, length);
}

void Converter::Output(std::span<const BYTE> data) {
    while (!data.empty()) {
        // ReadData carries its size in 16 bits, where 0x10000 would read as 0. 100000 bytes go out
        // as three parts of 32768 and one of 1696.
        const auto part = data.first(std::min<std::size_t>(data.size(), 0x8000));
        const ResultWord result =
            PassOn(message::ReadData, part.size(), reinterpret_cast<LPARAM>(part.data()));
        if (result < 0) throw result;
        data = data.subspan(part.size());
    }
}
