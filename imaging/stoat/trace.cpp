/*
 * Writes trace lines to a log file and to the debugger's output, with arguments and results put
 * into words. Level, object count and file are shared by all Trace objects: a new one sets the
 * level for all and opens the file if the level asks for it, and the last one to go closes it.
 * Lines are made by the level alone, so they reach the debugger even without a file.
 */
#include "imaging/stoat/trace.h"

#include <algorithm>
#include <span>

#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

DWORD logLevel = 0;
int objects = 0;
Stream file;

std::string Hexadecimal(LONG number) {
    std::ostringstream text;
    text << std::hex << number;
    return text.str();
}

// Numbers outside the list are still told, in hexadecimal: 9 gives "9" and -1 gives "ffffffff".
std::string NameIn(std::span<const char* const> names, LONG number) {
    return number >= 0 && number < std::ssize(names) ? names[static_cast<std::size_t>(number)]
                                                     : Hexadecimal(number);
}

}  // namespace

Trace::Trace(DWORD level, const void* object) : object_(object) {
    logLevel = level;
    ++objects;
    if (level && !file) file = OpenStream(TempFolder() + "\\iqsvr.log", "wb");
    TraceStep("CLumevanceImpl::FinalConstruct, this is ", object);
}

Trace::~Trace() {
    TraceStep("CLumevanceImpl::FinalRelease, this is ", object_);
    // Comes after the line above, which still needs the file. The next object to trace opens it
    // with "wb", which empties it.
    if (!--objects) file.reset();
}

bool IsTracing() {
    return logLevel;
}

void WriteTrace(const std::string& line) {
    if (file) {
        std::fputs(line.c_str(), file.get());
        // Flushed line by line, so that the log holds the last line written even if the program
        // breaks off.
        std::fflush(file.get());
    }
    OutputDebugString(line.c_str());
}

std::string NameOf(HRESULT result) {
    static constexpr struct {
        HRESULT result;
        const char* name;
    } names[] = {
        {S_OK, "S_OK"},
        {IQ_S_NODATA, "IQ_S_NODATA"},
        {IQ_E_MISSINGDATA, "IQ_E_MISSINGDATA"},
        {IQ_E_FILENOTOPEN, "IQ_E_FILENOTOPEN"},
        {IQ_E_INVALIDFILE, "IQ_E_INVALIDFILE"},
        {IQ_E_FILEREADERROR, "IQ_E_FILEREADERROR"},
        {IQ_E_FILESEEKERROR, "IQ_E_FILESEEKERROR"},
        {E_OUTOFMEMORY, "E_OUTOFMEMORY"},
        {E_POINTER, "E_POINTER"},
        {E_INVALIDARG, "E_INVALIDARG"},
        {E_FAIL, "E_FAIL"},
    };
    const auto* row = std::ranges::find(names, result, [](const auto& each) { return each.result; });
    return row != std::end(names) ? row->name : Hexadecimal(result);
}

std::string NameOf(tag_IQMode mode) {
    static constexpr const char* names[] = {"Normal", "Text", "Halftone", "Photo"};
    return NameIn(names, mode);
}

std::string NameOf(tag_IQAdjustment adjustment) {
    static constexpr const char* names[] = {"Soften", "Normal", "Sharpen"};
    return NameIn(names, adjustment);
}

std::string NameOf(tag_IQScreen screen) {
    static constexpr const char* names[] = {"Low", "Medium", "High"};
    return NameIn(names, screen);
}

std::string NameOf(const WCHAR* engine) {
    return engine ? Narrow(engine) : "";
}
