/*
 * Declares the driver's settings with their types, first values and choices, and keeps the
 * geometry of the page consistent when one of them changes. RuntimeDefault passes a message to the
 * runtime first; ChangesBy then tells which axes it affects, and UpdateAxis renews their ranges
 * and, if need be, their values. CopyImageTags fills the same settings from the reader's page, in
 * an order that respects these side effects. Settings live in the runtime and are reached by
 * messages; the only state kept here is a flag for each thread that stops updates from setting off
 * others.
 */
#include "drivers/sparrow/capabilities.h"

#include <algorithm>
#include <vector>

#include "drivers/sparrow/tags.h"
#include "platform/system/module.h"
#include "runtime/lw1.h"

namespace {

constexpr LONG longestSide = 32000;

// A row with a text is set as text. Without one, the type decides whether the fallback is sent as
// a fraction over 1 or as a plain number.
struct Capability {
    int tag;
    int type;
    LONG fallback = 0;
    const char* text = nullptr;
};

constexpr Capability capabilities[] = {
    {tag::PlanarConfiguration, TypeShort, 1},
    {tag::SamplesPerPixel, TypeShort, 1},
    {tag::BitsPerSample, TypeShort, 1},
    {tag::PhotometricInterpretation, TypeShort, 0},
    {tag::Orientation, TypeShort, 1},
    {tag::Compression, TypeLong, 1},
    {tag::XResolution, TypeRational, 300},
    {tag::YResolution, TypeRational, 300},
    {tag::Feeder, TypeLong, 0x10003},  // feeder and flatbed, and it knows whether there is a page
    {tag::MoreSettings, TypeShort, 1},
    {tag::ScanType, TypeShort, 0},
    {sparrow::ImageFolder, TypeAscii, 0, ""},
    {sparrow::IncludeSubfolders, TypeShort, 0},
    {sparrow::MixedFormats, TypeShort, 0},
    {sparrow::ImageSource, TypeShort, sparrow::FromList},
    {sparrow::Loop, TypeShort, 0},
    {tag::Contrast, TypeShort, 0},
    {tag::Brightness, TypeShort, 0},
    {tag::ColorMap, TypeShort, 0},
    {tag::Dither, TypeAscii, 0, "None"},
};

// Choices are numbered in the order in which they are made.
enum ChoiceNumber { ScanTypes = 1, XPositions, YPositions, Lengths, Widths };

struct Extent {
    int tag;
    int type;
    ChoiceNumber range;
    LONG minimum;
    LONG fallback;  // 0: none is set
};

constexpr Extent extents[] = {
    {tag::XPosition, TypeShort, XPositions, 0, 0},
    {tag::YPosition, TypeShort, YPositions, 0, 0},
    {tag::ImageLength, TypeLong, Lengths, 1, 3296},
    {tag::ImageWidth, TypeLong, Widths, 1, 2544},
};

// What follows from a changed setting.
struct AxisChange {
    // Renews the range of the position and, unless values stay, puts it back to 0.
    bool position = false;
    // Renews the range of the extent and, unless values stay, makes it as long as the position
    // allows.
    bool extent = false;
    bool operator==(const AxisChange&) const = default;
};
struct Changes {
    AxisChange across = {}, down = {};
    bool operator==(const Changes&) const = default;
};
constexpr Changes everything{{true, true}, {true, true}};

// One direction of the page: where it begins, and how far it goes.
struct Axis {
    int position;
    ChoiceNumber positions;
    int extent;
    ChoiceNumber extents;
};
constexpr Axis across{tag::XPosition, XPositions, tag::ImageWidth, Widths};
constexpr Axis down{tag::YPosition, YPositions, tag::ImageLength, Lengths};

void CreateChoice(const SDKHandleBlock& pipe, int tag, ChoiceKind kind, int number) {
    // A range has step, maximum and minimum. A list gets room for two entries, which is what the
    // scan types need.
    const int elements = kind == ChoiceRange ? 3 : 2;
    pipe.Send(message::CreateChoice, kind, MAKELONG(TypeShort, elements));
    pipe.Send(message::AttachChoice, TagParameter(number, tag), number + 1);
}

void SetElement(const SDKHandleBlock& pipe, int choice, int element, LONG value) {
    pipe.Send(message::SetChoiceElement, TagParameter(choice, element), value);
}

void SetRange(const SDKHandleBlock& pipe, ChoiceNumber range, LONG minimum, LONG maximum) {
    SetElement(pipe, range, RangeStep, 1);
    SetElement(pipe, range, RangeMaximum, maximum);
    SetElement(pipe, range, RangeMinimum, minimum);
}

// A changed position limits the extent, and both start anew unless the values stay.
void UpdateAxis(const SDKHandleBlock& pipe, const Axis& axis, AxisChange change, bool valuesStay) {
    // The position goes first, since the extent below is measured from the value it has then. The
    // last allowed position is 31999, which leaves room for an extent of 1.
    if (change.position) SetRange(pipe, axis.positions, 0, longestSide - 1);
    if (change.position && !valuesStay) pipe.Send(message::SetLong, axis.position, 0);
    if (!change.extent) return;
    // Read back from the runtime: a position of 1000 leaves at most 31000.
    const LONG longest = longestSide - GetLong(pipe, axis.position);
    SetRange(pipe, axis.extents, 1, longest);
    if (!valuesStay) pipe.Send(message::SetLong, axis.extent, longest);
}

void UpdateGeometry(const SDKHandleBlock& pipe, const Changes& changes, bool valuesStay) {
    UpdateAxis(pipe, across, changes.across, valuesStay);
    UpdateAxis(pipe, down, changes.down, valuesStay);
}

// Tells which parts of the geometry a message makes out of date. Setting a width or a length
// changes nothing here, or the value just set would be replaced by the longest one.
Changes ChangesBy(UINT message, int tag) {
    if (message == message::RestoreTagValues) return everything;
    if (message == message::SetRational) {
        // RuntimeDefault copies the x resolution to the y resolution, so both axes are affected.
        if (tag == tag::XResolution) return everything;
        if (tag == tag::YResolution) return {.down = {true, true}};
        return {};
    }
    if (message != message::SetLong && message != message::ResetTags) return {};
    switch (tag) {
        case 0:
        case tag::BitsPerSample:
        case tag::SamplesPerPixel: return everything;
        // Only the extent is renewed. Renewing the position too would put the value just set back
        // to 0.
        case tag::XPosition: return {.across = {.extent = true}};
        case tag::YPosition: return {.down = {.extent = true}};
        default: return {};
    }
}

void CopyColorMap(const ModuleRecord& reader, const SDKHandleBlock& pipe) {
    LONG count = 0;
    reader.Send(message::GetCount, tag::ColorMap, &count);
    if (count <= 0) return;
    // Three colours for each value that the depth allows: 8 bits need 768 entries, 1 bit needs 6.
    // The depth is read from the pipe, so it has to be copied there before.
    std::vector<WORD> colors(std::size_t{3} << std::clamp<LONG>(GetLong(pipe, tag::BitsPerSample), 1, 8));
    pipe.Send(message::SetCount, tag::ColorMap, static_cast<LPARAM>(colors.size()));
    // A shorter palette of the reader leaves zeros at the end, a longer one is cut.
    for (std::size_t i = 0; i < std::min<std::size_t>(colors.size(), count); ++i) {
        LONG color = 0;
        reader.Send(message::GetLong, TagParameter(tag::ColorMap, static_cast<int>(i)), &color);
        colors[i] = static_cast<WORD>(color);
    }
    pipe.Send(message::SetWords, TagParameter(tag::ColorMap, static_cast<int>(colors.size())), colors.data());
}

}  // namespace

LONG GetLong(const ModuleRecord& module, int tag, LONG fallback) {
    LONG value = fallback;
    // A refused message gives the fallback, even if something was written to value.
    return module.Send(message::GetLong, tag, &value) < 0 ? fallback : value;
}

std::string GetText(const ModuleRecord& module, int tag) {
    LONG length = 0;
    // The length counts the closing zero, so 1 is an empty text as well.
    if (module.Send(message::GetCount, tag, &length) < 0 || length <= 1) return "";
    // The size travels in the upper word of the parameter, hence the limit.
    std::string text(std::min<LONG>(length, 0x7FFF), '\0');
    module.Send(message::GetText, TagParameter(tag, static_cast<int>(text.size())), text.data());
    // Cuts at the first zero. Without one, find returns npos, and min keeps the whole text.
    text.resize(std::min(text.find('\0'), text.size()));
    return text;
}

void DeclareCapabilities(const SDKHandleBlock& pipe) {
    const auto declare = [&](int tag, int type) { pipe.Send(message::DeclareTag, 0, MAKELONG(tag, type)); };
    for (const Capability& row : capabilities) {
        declare(row.tag, row.type);
        const Rational value{row.fallback, 1};
        if (row.text) {
            pipe.Send(message::SetText, row.tag, row.text);
        } else if (row.type == TypeRational) {
            pipe.Send(message::SetRational, row.tag, &value);
        } else {
            pipe.Send(message::SetLong, row.tag, row.fallback);
        }
        // The scan type is the only row with a choice: a list of the values 0 and 3.
        if (row.tag != tag::ScanType) continue;
        CreateChoice(pipe, row.tag, ChoiceList, ScanTypes);
        SetElement(pipe, ScanTypes, 0, 0);
        SetElement(pipe, ScanTypes, 1, 3);
    }
    for (const Extent& row : extents) {
        declare(row.tag, row.type);
        CreateChoice(pipe, row.tag, ChoiceRange, row.range);
        // The upper limit is provisional: UpdateAxis later narrows it for the extents by the
        // position.
        SetRange(pipe, row.range, row.minimum, longestSide);
        if (row.fallback) pipe.Send(message::SetLong, row.tag, row.fallback);
    }
    Rational resolution;
    pipe.Send(message::GetRational, tag::XResolution, &resolution);
    // Written back unchanged for the sake of what follows from it: in RuntimeDefault this message
    // also sets the y resolution and renews both axes, whose choices exist only now.
    pipe.Send(message::SetRational, tag::XResolution, &resolution);
}

ResultWord RuntimeDefault(void* handle, UINT message, WPARAM param1, LPARAM param2) {
    if (message == message::GetInstance) {
        *reinterpret_cast<HINSTANCE*>(param2) =
            ModuleFromAddress(reinterpret_cast<const void*>(&RuntimeDefault));
        return 0;
    }
    // The settings that follow from others come back here through the runtime.
    thread_local bool running = false;
    // A nested message goes straight to the runtime. Otherwise each position or extent set by
    // UpdateAxis would start another update inside the first.
    if (running) return LW1_SendMessage(handle, message, param1, param2);
    running = true;

    const int tag = LOWORD(param1);
    const Changes changes = ChangesBy(message, tag);
    // The runtime has to store the new value first, because UpdateAxis reads the position back
    // from it.
    ResultWord result = LW1_SendMessage(handle, message, param1, param2);
    if (message == message::SetRational && tag == tag::XResolution) {
        // The same fraction goes to the y resolution, and the result of this second call is the
        // one that counts.
        result = LW1_SendMessage(handle, message, TagParameter(tag::YResolution, HIWORD(param1)), param2);
    }
    // A refused value leaves the geometry alone. Restored settings keep their values and get only
    // their ranges renewed.
    if (result >= 0 && handle && changes != Changes()) {
        UpdateGeometry(*static_cast<SDKHandleBlock*>(handle), changes, message == message::RestoreTagValues);
        result = 0;
    }
    running = false;
    return result;
}

// Later steps depend on earlier ones: depth and resolution reset the geometry, and the palette
// needs the depth. A tag that the reader doesn't answer keeps its value in the pipe.
void CopyImageTags(const ModuleRecord& reader, const SDKHandleBlock& pipe) {
    const auto copy = [&](std::initializer_list<int> tags) {
        for (const int tag : tags) {
            LONG value = 0;
            if (reader.Send(message::GetLong, tag, &value) >= 0) pipe.Send(message::SetLong, tag, value);
        }
    };
    copy({tag::SamplesPerPixel, tag::BitsPerSample, tag::PhotometricInterpretation, tag::Compression,
          tag::Group3Options});
    for (const int tag : {tag::XResolution, tag::YResolution}) {
        Rational resolution;
        if (reader.Send(message::GetRational, tag, &resolution) < 0) continue;
        // Zeros are replaced one by one, so that no division by zero can follow: 300/0 becomes
        // 300/1, and 0/0 becomes 1/1.
        if (resolution.numerator == 0) resolution.numerator = 1;
        if (resolution.denominator == 0) resolution.denominator = 1;
        pipe.Send(message::SetRational, tag, &resolution);
    }
    // Has to follow the resolutions, which put positions to 0 and extents to their longest. Within
    // the list positions go before width and length, because setting a position resets the extent
    // on its axis.
    copy({tag::XPosition, tag::YPosition, tag::ImageWidth, tag::ImageLength, tag::Contrast, tag::Brightness});
    // Photometric interpretation 3 is a palette image in TIFF.
    if (GetLong(pipe, tag::PhotometricInterpretation) == 3) {
        CopyColorMap(reader, pipe);
    } else {
        // Drops the palette that an earlier page may have left.
        pipe.Send(message::SetCount, tag::ColorMap, 0);
    }
    copy({tag::Orientation, tag::PlanarConfiguration, 1673, tag::RowsPerStrip});
}
