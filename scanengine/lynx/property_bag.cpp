/*
 * Keeps named values and turns them into a versioned stream and back. Insert makes keys, while Put
 * only changes the values of existing ones. The order in which keys were made is kept beside the
 * map, because the texts of version 0x300 come without keys. The file methods put a class
 * identifier in front and pass everything through a stream in memory.
 */
#include "scanengine/lynx/property_bag.h"

#include <algorithm>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "scanengine/lynx/property_stream.h"

namespace {

constexpr DWORD currentVersion = 0x700;
constexpr DWORD textsOnlyVersion = 0x300;

constexpr VARTYPE refusedTypes[] = {VT_VOID, VT_HRESULT, VT_CARRAY, VT_LPSTR, VT_LPWSTR, VT_FILETIME};

ComPtr<IStream> NewStream() {
    ComPtr<IStream> stream;
    Check(CreateStreamOnHGlobal(0, TRUE, stream.Out()));
    return stream;
}

void Rewind(IStream* stream) {
    Check(stream->Seek(0, STREAM_SEEK_SET, nullptr));
}

}  // namespace

void CPropertyBag::Insert(const std::string& key, Variant value) {
    // insert_or_assign reports true only for a new key, so a replaced value keeps its key's place
    // in the order.
    if (entries_.insert_or_assign(key, std::move(value)).second) keyOrder_.push_back(key);
}

Variant CPropertyBag::Get(const std::string& key) const {
    const auto entry = entries_.find(key);
    if (entry == entries_.end()) throw CWkException(TEXT_NO_PROPERTY, key);
    return entry->second;
}

void CPropertyBag::Put(const std::string& key, const VARIANT& given) {
    Variant value;
    // The mask takes away VT_ARRAY and VT_BYREF, so an array of a refused type is refused as well.
    // VariantCopyInd follows a reference: the bag gets the value itself, not a pointer into the
    // caller's memory.
    const bool isRefused = std::ranges::count(refusedTypes, given.vt & VT_TYPEMASK) > 0;
    if (isRefused || !Has(key) || FAILED(VariantCopyInd(value.Out(), &given)))
        throw CWkException(TEXT_PROPERTY_REFUSED, key);
    entries_[key] = value.vt == VT_DECIMAL ? value.As(VT_R8) : std::move(value);
}

bool CPropertyBag::IsSet(const std::string& key) const {
    const Variant value = Get(key);
    Variant converted;
    const auto converts = [&](VARTYPE type) {
        return SUCCEEDED(VariantChangeType(&converted, &value, 0, type));
    };
    // VARIANT_TRUE is -1 and would fail the test for numbers above 0, so truth values and texts
    // are converted to VT_BOOL instead. Other types are rounded to a whole number first: 0.4
    // becomes 0 and isn't set, 0.6 becomes 1 and is.
    if (value.vt == VT_BOOL || value.vt == VT_BSTR)
        return converts(VT_BOOL) && converted.boolVal != VARIANT_FALSE;
    return converts(VT_I4) && converted.lVal > 0;
}

void CPropertyBag::Save(IStream* stream) const {
    PropertyWriter writer(stream);
    writer.Put(currentVersion);
    writer.Put(static_cast<DWORD>(entries_.size()));
    for (const auto& [key, value] : entries_) {
        writer.PutText(BStr(key));
        writer.PutValue(value);
    }
}

void CPropertyBag::Load(IStream* stream) {
    PropertyReader reader(stream);
    const auto version = reader.Take<DWORD>();
    if (version > currentVersion) throw ComError(E_FAIL);
    reader.hasArrayBounds = version == currentVersion;

    // Reading fills a copy that replaces the bag only at the end. An exception on the way changes
    // nothing, and keys that the stream doesn't have keep their values.
    CPropertyBag loaded = *this;
    if (version == textsOnlyVersion) {
        for (const std::string& key : keyOrder_) {
            if (reader.IsAtEnd()) break;
            Variant& value = loaded.entries_[key];
            const Variant text = reader.TakeText();
            Variant converted;
            // The present value decides the type: where a VT_I4 stands, the text "12" becomes the
            // number 12, while "abc" can't be converted and stays a text.
            value = SUCCEEDED(VariantChangeType(&converted, &text, 0, value.vt)) ? converted : text;
        }
    } else {
        for (DWORD left = reader.Take<DWORD>(); left > 0; --left) {
            const std::string key = reader.TakeText().Text();
            loaded.Insert(key, reader.TakeValue());
        }
    }
    *this = std::move(loaded);
}

void CPropertyBag::SaveToFile(const std::string& fileName, REFCLSID classId) const {
    const ComPtr<IStream> stream = NewStream();
    Check(WriteClassStm(stream.Get(), classId));
    Save(stream.Get());
    STATSTG state;
    Check(stream->Stat(&state, 0));
    std::string content(state.cbSize, '\0');
    // Writing has left the position at the end, where Read would find nothing.
    Rewind(stream.Get());
    Check(stream->Read(content.data(), static_cast<DWORD>(content.size()), nullptr));
    if (!WriteWholeFile(fileName, content)) throw ComError(HRESULT_FROM_WIN32(GetLastError()));
}

void CPropertyBag::LoadFromFile(const std::string& fileName) {
    // For a missing file GetFileAttributes returns a value with all bits set, so isFile is false
    // then too.
    const bool isFile =
        !(GetFileAttributes(fileName.c_str()) & (FILE_ATTRIBUTE_DEVICE | FILE_ATTRIBUTE_DIRECTORY));
    const auto content = isFile ? ReadWholeFile(fileName) : std::nullopt;  // a pipe would be read for ever
    if (!content) throw ComError(HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
    const ComPtr<IStream> stream = NewStream();
    Check(stream->Write(content->data(), static_cast<DWORD>(content->size()), nullptr));
    Rewind(stream.Get());
    try {
        CLSID ignored;
        Check(ReadClassStm(stream.Get(), &ignored));
        Load(stream.Get());
    } catch (const ComError& error) {  // of another program, a newer version, or cut short
        throw ComError(error.Code(), EngineText(TEXT_NO_SETTINGS, ShownPath(fileName)));
    }
}
