// Sparrow: a scanner driver without a scanner. It delivers image files as pages, which the runtime reads. It isn't built on the
// kit: there is no device to open, calibrate or wait for, and what the kit would keep of settings the runtime keeps.
#include <algorithm>
#include <memory>
#include <utility>

#include "drivers/sparrow/capabilities.h"
#include "drivers/sparrow/page_sequence.h"
#include "drivers/sparrow/setup_dialog.h"
#include "platform/system/fill_in.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "runtime/errors.h"

namespace {

// What one application has opened. Its handle block keeps it.
struct Sparrow {
    PageSequence pages;
    // Zero means not counted yet. CountTags fills it on the first count, and GetTagNumber needs it
    // to tell the two kinds of settings apart.
    LONG baseTagCount = 0;  // the settings that the runtime keeps, without the image list
};

// The texts 150 to 200 name models: there is one.
constexpr int modelText = 150;
constexpr int lastModelText = 200;

// A text may name the files that it is about, as many as there is room for, and count the others.
std::string WithFileNames(std::string text, const std::set<std::string>& files) {
    const std::size_t place = text.find("%s");
    if (place == text.npos) return text;
    const std::string others = Translated("%s and %d more");
    std::string names;
    std::size_t named = 0;
    for (const std::string& file : files) {
        const std::string name = FileNameOf(file);
        // The first name goes in whatever its length. Each further one has to leave room for the
        // words that count the rest, as it isn't known yet whether they will be needed.
        if (named > 0 && text.size() + names.size() + name.size() + others.size() > maximumErrorText) break;
        names += (names.empty() ? "" : ", ") + name;
        ++named;
    }
    // With five files and room for two, the names become "a.tif, b.tif and 3 more" in the user's
    // language.
    if (named < files.size()) names = FillIn(others, {names, files.size() - named});
    return text.replace(place, 2, names);
}

ResultWord GetDriverText(const Sparrow& state, SDKHandleBlock* pipe, WPARAM code, LPARAM param2) {
    // Errors are negative numbers, texts are counted upwards.
    const int number = -ErrorNumber(static_cast<ResultWord>(code));
    auto* buffer = reinterpret_cast<char*>(param2);
    if (number == modelText) return CopyText(Translated("Demo Driver"), buffer, maximumErrorText);
    // No text for the other model numbers, as only the first one names a model.
    if (number > modelText && number <= lastModelText) return 0;
    // The runtime writes its text to the caller's buffer. That text is translated, completed with
    // file names and copied back over it, so the buffer has to hold maximumErrorText.
    const ResultWord result = RuntimeDefault(pipe, message::GetErrorText, code, param2);
    if (result < 0) return result;
    return CopyText(WithFileNames(Translated(buffer), state.pages.UnreadFiles()), buffer, maximumErrorText);
}

// Entries of the image list are settings as well. The list counts with the empty entry that ends it.
ResultWord HandleListEntry(PageSequence& pages, SDKHandleBlock* pipe, UINT message, WPARAM param1,
                           LPARAM param2) {
    // Can't fall below zero, as Handle sends only private tags here.
    const std::size_t index = LOWORD(param1) - firstPrivateTag;
    const std::string& name = pages.images.At(index);
    switch (message) {
        case message::GetText: CopyText(name, reinterpret_cast<char*>(param2), HIWORD(param1)); return 0;
        // The count includes the closing zero, but an empty entry has none at all. GetText in the
        // capabilities takes both 0 and 1 for empty.
        case message::GetCount:
            *reinterpret_cast<LONG*>(param2) = name.empty() ? 0 : static_cast<LONG>(name.size()) + 1;
            return 0;
        case message::SetText:
            pages.SetListEntry(*pipe, index, reinterpret_cast<const char*>(param2));
            return 0;
        case message::GetType: *reinterpret_cast<WORD*>(param2) = TypeAscii; return 0;
    }
    return 0;
}

bool IsAboutListEntry(UINT message, int tag) {
    // Other messages about these tags take the usual way through Handle.
    return IsPrivateTag(tag) && (message == message::GetText || message == message::GetCount ||
                                 message == message::SetText || message == message::GetType);
}

// How many colours a palette has follows from the depth.
void UpdateColorMapCount(const SDKHandleBlock& pipe, int tag, LONG value) {
    // Runs before the runtime has stored the new number, so the tag being set is taken from value
    // and only the other one is asked for. A palette with 4 bits gets 48 entries, and other images
    // get none.
    const LONG photometric =
        tag == tag::PhotometricInterpretation ? value : GetLong(pipe, tag::PhotometricInterpretation);
    const LONG bits = tag == tag::BitsPerSample ? value : GetLong(pipe, tag::BitsPerSample, 1);
    pipe.Send(message::SetCount, tag::ColorMap, photometric == 3 ? 3 << std::clamp(bits, 1, 8) : 0);
}

// Does what a new number brings with it before the runtime stores it, while the old value can
// still be read for comparison.
ResultWord SetNumber(Sparrow& state, SDKHandleBlock* pipe, WPARAM param1, LPARAM param2) {
    const int tag = LOWORD(param1);
    if (tag == tag::BitsPerSample || tag == tag::PhotometricInterpretation) {
        UpdateColorMapCount(*pipe, tag, static_cast<LONG>(param2));
    } else if ((tag == sparrow::ImageSource || tag == sparrow::IncludeSubfolders) &&
               GetLong(*pipe, tag) != static_cast<LONG>(param2)) {
        state.pages.ChooseOtherFiles(*pipe, tag);
    } else if (tag != sparrow::Restart) {
        state.pages.ValidateTag(*pipe, tag);
    } else if (param2 == 1) {
        // A restart is a command rather than a setting: with 1 it is carried out and not stored.
        // Other values are passed on.
        state.pages.RestartAtFirstFile();
        return 0;
    }
    return RuntimeDefault(pipe, message::SetLong, param1, param2);
}

// Lists the settings by index. Up to the base count the runtime answers; behind it come the image
// entries, so with 30 settings index 32 is the third entry. Before the first count all goes to the
// runtime.
ResultWord GetTagNumber(Sparrow& state, SDKHandleBlock* pipe, WPARAM param1, LPARAM param2) {
    const int index = HIWORD(param1);
    if (index < state.baseTagCount || state.baseTagCount == 0) {
        return RuntimeDefault(pipe, message::GetLong, param1, param2);
    }
    *reinterpret_cast<LONG*>(param2) = firstPrivateTag + index - state.baseTagCount;
    return 0;
}

ResultWord CountTags(Sparrow& state, SDKHandleBlock* pipe, WPARAM param1, LPARAM param2) {
    const ResultWord result = RuntimeDefault(pipe, message::GetCount, param1, param2);
    auto& count = *reinterpret_cast<LONG*>(param2);
    if (state.baseTagCount == 0) state.baseTagCount = count;
    const LONG entries = static_cast<LONG>(state.pages.images.Count());
    // Two images add three, since the empty entry at the end counts as well. During a transfer of
    // settings the list is left out.
    if (!state.pages.settingsBusy && entries > 0) count += entries + 1;
    return result;
}

ResultWord TransferSettings(Sparrow& state, SDKHandleBlock* pipe, UINT message, WPARAM param1,
                            LPARAM param2) {
    // The flag has to surround the call: CountTags looks at it when the runtime asks for the
    // number of settings in the meantime.
    state.pages.settingsBusy = true;
    const ResultWord result = RuntimeDefault(pipe, message, param1, param2);
    state.pages.settingsBusy = false;
    // SetNumber answers this by going back to the first file, as the settings may now name other
    // images.
    pipe->Send(message::SetLong, sparrow::Restart, 1);
    return result;
}

ResultWord ReadData(Sparrow& state, SDKHandleBlock* pipe, WPARAM size, LPARAM buffer) {
    const ResultWord count = state.pages.ReadData(reinterpret_cast<void*>(buffer), static_cast<UINT>(size));
    // The page sequence returns bare error numbers. The caller needs them together with the module
    // they come from.
    if (count < 0) return MakeResult(count, pipe->moduleId);
    if (!pipe->output.context) return count;
    // Passes on the bytes that were read, which may be fewer than the buffer holds.
    const ResultWord passed = pipe->output.Send(message::ReadData, static_cast<WPARAM>(count), buffer);
    // Success is reported as the number of bytes read here, whatever the output answered.
    return passed < 0 ? passed : count;
}

ResultWord Handle(Sparrow& state, SDKHandleBlock* pipe, UINT message, WPARAM param1, LPARAM param2) {
    PageSequence& pages = state.pages;
    const int tag = LOWORD(param1);
    const auto byDefault = [&] { return RuntimeDefault(pipe, message, param1, param2); };
    const auto word = [&](int error) { return MakeResult(error, pipe->moduleId); };
    // Comes before the switch because the entries live in the page sequence, and the runtime would
    // not find them.
    if (IsAboutListEntry(message, tag)) return HandleListEntry(pages, pipe, message, param1, param2);

    switch (message) {
        case message::ShowSetupDialog:
        case message::ShowConfigureDialog:
        case message::ShowMoreDialog: {
            const int result = ShowSetupDialog(pages, *pipe, static_cast<HWND>(param1),
                                               message == message::ShowConfigureDialog);
            return result < 0 ? word(result) : 0;
        }
        case message::GetErrorText: return GetDriverText(state, pipe, param1, param2);
        case message::GetLong: return tag == 0 ? GetTagNumber(state, pipe, param1, param2) : byDefault();
        case message::GetCount: return tag == 0 ? CountTags(state, pipe, param1, param2) : byDefault();
        case message::SetText:
            if (tag == tag::PageFile && param2) pages.NotePageFile(reinterpret_cast<const char*>(param2));
            // Compared before byDefault stores the new folder, so the same folder set again
            // doesn't count as another choice.
            if (tag == sparrow::ImageFolder && param2 &&
                GetText(*pipe, tag) != reinterpret_cast<const char*>(param2))
                pages.ChooseOtherFiles(*pipe, tag);
            return byDefault();
        case message::SetLong: return SetNumber(state, pipe, param1, param2);
        case message::ReadSettings:
        case message::LoadSettings: return TransferSettings(state, pipe, message, param1, param2);
        case message::GetChoiceLong: {
            // Validated before the choice is read, and a fault is returned instead of it.
            const int fault = pages.ValidateTag(*pipe, tag);
            return fault < 0 ? word(fault) : byDefault();
        }
        case message::Start:
            DeclareCapabilities(*pipe);
            // The settings have just been declared anew, so the next count sets the base again.
            state.baseTagCount = 0;
            pages.OpenReader();
            return 0;
        case message::StartScan: {
            const int fault = pages.StartPage(*pipe, tag);
            if (fault < 0) return word(fault);
            // Without an open file the runtime handles the start, and WaitPageData below follows
            // the same rule.
            return pages.IsFileOpen() ? 0 : byDefault();
        }
        case message::ReadData: return ReadData(state, pipe, param1, param2);
        case message::WaitPageData:
            if (!pages.IsFileOpen()) return byDefault();
            // The settings take the format of the page here, so that they describe the data that
            // is read next.
            CopyImageTags(pages.Reader(), *pipe);
            return 0;
        case message::NextPage: {
            const int answer = pages.NextPage(*pipe);
            if (answer < 0) return word(answer);
            // The answer is optional for the caller; errors come back as the result in any case.
            if (param2) *reinterpret_cast<LONG*>(param2) = answer;
            return 0;
        }
        case message::EndDocument: pages.EndPages(); return byDefault();
    }
    return byDefault();
}

ResultWord QelMain(void* handle, UINT message, WPARAM param1, LPARAM param2) {
    // Only the lower word names the message.
    message = LOWORD(message);
    if (message == message::Load) return LW1_LoadLocalization("sparrow.loc");
    // Without a handle the first parameter carries the block, and it may be null as well.
    auto* pipe = static_cast<SDKHandleBlock*>(handle ? handle : reinterpret_cast<void*>(param1));
    // From here the block owns the state as a bare pointer, until Close takes it back.
    if (message == message::Open && pipe) pipe->driver = std::make_unique<Sparrow>().release();
    // The runtime answers alone while a block has no state, which is the case before Open and
    // after Close.
    if (message == message::Open || !pipe || !pipe->driver)
        return RuntimeDefault(handle, message, param1, param2);
    if (message != message::Close)
        return Handle(*static_cast<Sparrow*>(pipe->driver), pipe, message, param1, param2);
    // The pointer is cleared before the runtime closes, so messages that arrive during closing go
    // to the runtime and don't meet a state that is about to go. The state itself is deleted after
    // the call below has returned.
    const std::unique_ptr<Sparrow> closed(static_cast<Sparrow*>(std::exchange(pipe->driver, nullptr)));
    return RuntimeDefault(handle, message, param1, param2);
}

}  // namespace

ExportTable ModuleExports() {
    return {{"QelMain", QelMain, 1}};
}
