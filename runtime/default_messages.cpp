// What the runtime does with messages that a module leaves to it: it keeps the module's settings, finds its
// texts, and passes pages on to the module's output.
#include <algorithm>
#include <cstring>

#include "platform/system/resources.h"
#include "platform/system/text.h"
#include "runtime/errors.h"
#include "runtime/lw1.h"
#include "runtime/module.h"
#include "runtime/settings.h"

namespace {

// T decides how many bytes are written to the caller's variable, so a call that names or casts T
// fixes part of the protocol: GetType writes a WORD, GetCount a LONG. A null `out` is accepted and
// still gives 0.
template <typename T>
ResultWord Answer(LPARAM out, T value) {
    if (out) *reinterpret_cast<T*>(out) = value;
    return 0;
}

ResultWord AnswerText(LPARAM out, std::string_view text, int size) {
    if (out) CopyText(text, reinterpret_cast<char*>(out), size);
    return 0;
}

// The fraction is dropped: 7/2 gives 3. A denominator of zero yields the numerator instead of a
// division by zero.
LONG AsLong(Rational value) {
    return value.denominator == 0 ? value.numerator : value.numerator / value.denominator;
}

// An element past the end reads as a default Rational, so asking for too much is no error.
Rational At(const TagValue& value, int element) {
    return element < static_cast<int>(value.numbers.size()) ? value.numbers[element] : Rational{};
}

// A text counts its closing zero, so "abc" gives 4 and an empty text 1. A caller can use the
// answer as the buffer size for GetText.
LONG CountOf(const Tag& tag) {
    return tag.type == TypeAscii ? static_cast<LONG>(tag.value.text.size()) + 1
                                 : static_cast<LONG>(tag.value.numbers.size());
}

// Reads `count` values of the type Value from the caller's memory, so the message must match the
// array that was passed. Each value is stored over a denominator of 1.
template <typename Value>
std::vector<Rational> Numbers(LPARAM values, int count) {
    const auto* first = reinterpret_cast<const Value*>(values);
    std::vector<Rational> numbers;
    numbers.reserve(count);
    std::transform(first, first + count, std::back_inserter(numbers), [](Value value) {
        return Rational{value, 1};
    });
    return numbers;
}

// Settings that describe a page or its file travel with the page, declared or not.
bool TravelsWithPage(int tag) {
    return (tag >= 254 && tag <= tag::JpegTables) || tag == tag::PageFile || tag == tag::WriterPages ||
           tag == tag::WriterFormat;
}

}  // namespace

// Messages with a case of their own are answered first, then the ranges of tag and choice messages
// go to their handlers. Whatever remains gives 0, as if it had succeeded.
ResultWord Module::HandleByDefault(UINT message, WPARAM param1, LPARAM param2) {
    switch (message) {
        case message::SetOutput:
            // The record is copied, so the caller needn't keep its own. A null param1 detaches the
            // output, after which PassOn answers 0.
            block_->output = param1 ? *reinterpret_cast<const ModuleRecord*>(param1) : ModuleRecord{};
            return 0;
        case message::GetOutput: return Answer(param2, block_->output);
        case message::SetModuleId: block_->moduleId = LOWORD(param1); return 0;
        case message::GetErrorText: return CopyErrorText(static_cast<ResultWord>(param1), param2);
        case message::GetInstance: return Answer(param2, library_);
        case message::WriteSettings:
            // Only a path is given here; SaveSettings and LoadSettings below take a callback in
            // param1 as well.
            return SaveAllSettings(*block_, {.path = reinterpret_cast<const char*>(param2)});
        case message::ReadSettings:
            return LoadAllSettings(*block_, {.path = reinterpret_cast<const char*>(param2)});
        case message::SaveSettings:
            return SaveAllSettings(*block_, {.saver = reinterpret_cast<SettingsSaver>(param1),
                                             .path = reinterpret_cast<const char*>(param2)});
        case message::LoadSettings:
            return LoadAllSettings(*block_, {.reader = reinterpret_cast<SettingsReader>(param1),
                                             .path = reinterpret_cast<const char*>(param2)});
        case message::BeginDocument:
        case message::BeginPage:
        case message::BeginWindow: {
            // The type is named because the block is more than a ModuleRecord; a deduced type
            // would write the whole block over the caller's record.
            Answer<ModuleRecord>(param2, *block_);
            // The output writes its own record here, so that the caller keeps the one of this
            // module.
            ModuleRecord next;
            return PassOn(message, param1, reinterpret_cast<LPARAM>(&next));
        }
        case message::BeginData: {
            // A module that leaves BeginData to the runtime adds no data of its own, so the end
            // follows at once with the same parameters. If the output refuses the beginning, it
            // gets no end, and its error is returned.
            const ResultWord begun = PassOn(message, param1, param2);
            return begun < 0 ? begun : PassOn(message::EndData, param1, param2);
        }
        case message::EndData:
        case message::EndDocument:
        case message::EndPage:
        case message::EndWindow:
        case message::PageMark:
        case message::ReadData:
        case message::WaitPageData:
        case message::BarDataReady: return PassOn(message, param1, param2);
    }
    // Both range checks rest on the order of the message numbers: a new message placed between the
    // bounds is routed here too.
    if (message >= message::DeclareTag && message <= message::SetBytes)
        return HandleTagMessage(message, param1, param2);
    if (message >= message::CreateChoice && message <= message::SetChoiceElement) {
        return HandleChoiceMessage(message, param1, param2);
    }
    return 0;
}

// The last module in a chain has no output, and passing on then counts as success.
ResultWord Module::PassOn(UINT message, WPARAM param1, LPARAM param2) {
    return block_->output.procedure ? block_->output.Send(message, param1, param2) : 0;
}

// A setting goes on to the output if this module stored it or if it describes the page. The caller
// gets the output's result, even when the value was stored here.
ResultWord Module::PassTagOn(UINT message, WPARAM param1, LPARAM param2, bool stored) {
    if (stored || TravelsWithPage(LOWORD(param1))) return PassOn(message, param1, param2);
    return procedure_ && !library_ ? 0 : Failure(error::NoTag);  // a lent procedure keeps its settings itself
}

// A driver's texts lie in its own resources under the number without its sign.
ResultWord Module::CopyErrorText(ResultWord code, LPARAM buffer) const {
    // Error numbers are negative: -4726 is looked up as string 4726 in the module's library, and
    // with its sign in the runtime's table if the library has no such text.
    const int number = ErrorNumber(code);
    std::string text = library_ ? FindString(library_, static_cast<UINT>(-number)).value_or("") : "";
    if (text.empty()) text = RuntimeErrorText(number);
    if (text.empty()) return Failure(error::NothingThere);
    // Without a buffer the call only tells whether there is a text. With one, it must hold
    // maximumErrorText bytes.
    return buffer ? CopyText(text, reinterpret_cast<char*>(buffer), maximumErrorText) : 0;
}

// The low word of param1 is the tag. The high word is an element for single values, a count for
// SetWords and SetBytes, and the buffer size for texts. DeclareTag alone takes its two numbers
// from param2.
ResultWord Module::HandleTagMessage(UINT message, WPARAM param1, LPARAM param2) {
    const int number = LOWORD(param1), element = HIWORD(param1);
    if (message == message::DeclareTag) {
        tags_.Declare(LOWORD(param2), HIWORD(param2));
        return 0;
    }
    if (message == message::ResetTags) return tags_.Reset(number), 0;
    if (message == message::SaveTagValues) return tags_.Save(number), 0;
    if (message == message::DropSavedTagValues) return tags_.DropSaved(number), 0;
    if (message == message::RestoreTagValues) return tags_.Restore(number), 0;
    // Tag number 0 stands for the list itself. GetCount tells how many tags there are, and GetLong
    // with elements 0, 1, 2 and so on gives their numbers, until NothingThere marks the end.
    if (number == 0 && message == message::GetCount) return Answer<LONG>(param2, tags_.Count());
    if (number == 0 && message == message::GetLong) {
        if (tags_.At(element) == 0) return Failure(error::NothingThere);
        return Answer<LONG>(param2, tags_.At(element));
    }

    // Null for a tag that wasn't declared. The setting messages below go on without it and let
    // PassTagOn decide; the asking ones need it and end in NoTag.
    Tag* tag = tags_.Find(number);
    switch (message) {
        case message::SetText:
            if (tag) tags_.SetText(*tag, param2 ? reinterpret_cast<const char*>(param2) : "");
            return PassTagOn(message, param1, param2, tag);
        case message::SetLong:
            if (tag) tags_.Set(*tag, element, {static_cast<LONG>(param2), 1});
            return PassTagOn(message, param1, param2, tag);
        case message::SetRational:
            if (tag) tags_.Set(*tag, element, *reinterpret_cast<const Rational*>(param2));
            return PassTagOn(message, param1, param2, tag);
        case message::SetCount:
            // Limited before it becomes a size: -1 gives 0 rather than a huge number, and 70000
            // gives 65536. Shrinking drops the last numbers.
            if (tag) tag->value.numbers.resize(std::clamp<LPARAM>(param2, 0, 0x10000));
            return PassTagOn(message, param1, param2, tag);
        case message::SetWords:
            if (tag) tags_.SetAll(*tag, Numbers<WORD>(param2, element));
            return PassTagOn(message, param1, param2, tag);
        case message::SetBytes:
            if (tag) tags_.SetAll(*tag, Numbers<BYTE>(param2, element));
            return PassTagOn(message, param1, param2, tag);
    }
    if (!tag) return Failure(error::NoTag);
    switch (message) {
        case message::GetLong: return Answer(param2, AsLong(At(tag->value, element)));
        case message::GetRational: return Answer(param2, At(tag->value, element));
        case message::GetText:
        case message::GetDisplayText: return AnswerText(param2, tag->value.text, element);
        case message::GetCount:
        case message::GetDisplayCount: return Answer(param2, CountOf(*tag));
        case message::GetType: return Answer(param2, static_cast<WORD>(tag->type));
        case message::GetDefaultLong: return Answer(param2, AsLong(At(tag->fallback, element)));
        case message::GetDefaultRational: return Answer(param2, At(tag->fallback, element));
    }
    return 0;
}

// The words of param1 change their meaning: the messages that build a choice name the choice,
// while those that ask about one name a tag in the low word.
ResultWord Module::HandleChoiceMessage(UINT message, WPARAM param1, LPARAM param2) {
    const int low = LOWORD(param1), high = HIWORD(param1);
    switch (message) {
        case message::CreateChoice: return tags_.CreateChoice(static_cast<int>(param1)), 0;
        case message::AttachChoice: return tags_.AttachChoice(high, low), 0;
        case message::SetChoiceElement:
            return tags_.SetChoiceElement(low, high, static_cast<LONG>(param2)), 0;
    }
    const Tag* tag = tags_.Find(low);
    const Choice* choice = tag ? tags_.FindChoice(*tag) : nullptr;
    // Tells an undeclared tag from one that has no choice attached.
    if (!choice) return Failure(tag ? error::NothingThere : error::NoTag);

    // The high word is an index into the items, where one past the end gives 0, or one of three
    // marks for the bounds and the step, which win over an item.
    LONG value = high < static_cast<int>(choice->items.size()) ? choice->items[high] : 0;
    if (high == RangeMinimum) value = choice->minimum;
    if (high == RangeMaximum) value = choice->maximum;
    // At least 1, so that a caller who counts from minimum to maximum by it gets ahead.
    if (high == RangeStep) value = std::max(choice->step, 1);
    switch (message) {
        case message::GetChoiceCount: return Answer(param2, static_cast<WORD>(choice->items.size()));
        case message::GetChoiceLong: return Answer(param2, value);
        case message::GetChoiceRational: return Answer(param2, Rational{value, 1});
        // Both words of param1 are taken, so the buffer size can't be passed and is fixed by the
        // protocol.
        case message::GetChoiceText: return AnswerText(param2, std::to_string(value), 132);
        case message::GetChoiceTextLength:
            return Answer(param2, static_cast<WORD>(std::to_string(value).size() + 1));
        case message::GetChoiceKind: return Answer<LONG>(param2, choice->kind);
    }
    return 0;
}

// Asks the module first, through its own procedure, and uses the runtime's table if there is no
// module or it has no text. The caller's buffer is emptied before that, and a longer text is cut
// to `size`.
LONG LW1_GetErrorText(int, const ModuleRecord* record, ResultWord code, char* buffer, UINT size) {
    if (!buffer || size == 0) return error::BadParameter;
    buffer[0] = '\0';
    std::string text(maximumErrorText, '\0');
    const auto module = record ? Module::Of(record->context) : nullptr;
    if (module && module->Deliver(message::GetErrorText, static_cast<DWORD>(code),
                                  reinterpret_cast<LPARAM>(text.data())) < 0) {
        // Drops whatever a failing module may have written, so that the table is asked.
        text[0] = '\0';
    }
    // Until here the string has its full length, zeros included, and would never count as empty.
    text.resize(std::strlen(text.c_str()));
    if (text.empty()) text = RuntimeErrorText(ErrorNumber(code));
    return CopyText(text, buffer, static_cast<int>(size));
}
