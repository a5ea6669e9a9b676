/*
 * Gives type library files an identity and keeps their registration below "TypeLib" in the
 * registry. LoadTypeLib takes identifier, name and help text from a resource of the module or,
 * failing that, makes them up from the file's content and name. RegisterTypeLib reads them back
 * through ITypeLib and leaves the writing to RegisterLibrary. UnRegisterTypeLib finds the entry by
 * identifier and version alone, so a made-up identifier has to come out the same each time.
 */
#include "platform/com/type_library.h"

#include <sstream>

#include "platform/system/files.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"
#include "platform/system/version_record.h"

namespace {

// Nothing in it changes after the constructor, which fits IAgileObject: it may be called from any
// apartment without a proxy.
class FileLibrary final : public Object<ITypeLib, IAgileObject> {
  public:
    FileLibrary(REFGUID id, std::string name, std::string help = "")
        : attributes_{.guid = id}, name_(std::move(name)), help_(std::move(help)) {}

    // The pointer leads into the object itself, so it holds only as long as the library does, and
    // ReleaseTLibAttr has nothing to free.
    HRESULT GetLibAttr(TLIBATTR** attributes) override {
        *attributes = &attributes_;
        return S_OK;
    }
    void ReleaseTLibAttr(TLIBATTR*) override {}
    HRESULT GetDocumentation(INT index, BSTR* name, BSTR* help, DWORD*, BSTR*) override {
        if (index != -1) return TYPE_E_ELEMENTNOTFOUND;  // only the library itself is known
        if (name) *name = BStr(name_).Detach();
        if (help) *help = BStr(help_).Detach();
        return S_OK;
    }

  private:
    TLIBATTR attributes_;
    const std::string name_, help_;
};

// Modules have a resource of this type: identifier, name and help text, a line each.
ComPtr<ITypeLib> LibraryOfModule(const std::string& content) {
    std::istringstream file(content);
    const Bytes resource = ReadModuleResource(file, "TYPELIB");
    std::istringstream lines(std::string(reinterpret_cast<const char*>(resource.data()), resource.size()));
    std::string id, name, help;
    std::getline(lines, id), std::getline(lines, name), std::getline(lines, help);
    const auto known = GuidFromText(id);
    // Without a readable identifier in the first line the result is null, and LoadTypeLib falls
    // back on the content.
    if (!known) return {};
    return MakeObject<FileLibrary>(*known, name, help);
}

// The same content gives the same identifier, so that it can be unregistered again.
GUID IdentifierOf(std::string_view content) {
    GUID id;
    ULONGLONG hash = 0xCBF29CE484222325;  // FNV-1a
    const auto next = [&](std::string_view bytes) {
        for (const char byte : bytes) hash = (hash ^ static_cast<BYTE>(byte)) * 0x100000001B3;
        return hash;
    };
    const ULONGLONG first = next(content);
    // hash runs on from the first call, so second depends on the content too and not just on this
    // word.
    const ULONGLONG second = next("library");
    id.Data1 = static_cast<DWORD>(first);
    id.Data2 = static_cast<WORD>(first >> 32);
    id.Data3 =
        static_cast<WORD>((first >> 48 & 0x0FFF) | 0x8000);  // the mark of an identifier of one's own making
    for (int i = 0; i < 8; ++i) id.Data4[i] = static_cast<BYTE>(second >> 8 * i);
    // Has to follow the loop, which fills this byte. The top two bits become 10, the usual variant
    // of a GUID: 0xFF turns into 0xBF.
    id.Data4[0] = static_cast<BYTE>((id.Data4[0] & 0x3F) | 0x80);
    return id;
}

std::string LibraryKey(REFGUID id) {
    return "TypeLib\\" + GuidText(id);
}

std::string VersionKey(REFGUID id, WORD major, WORD minor) {
    char version[16];
    // Both numbers are hexadecimal, as the registry has them for type libraries: version 1.10 is
    // "\1.a".
    std::snprintf(version, sizeof(version), "\\%x.%x", major, minor);
    return LibraryKey(id) + version;
}

std::string LocaleKey(LCID locale) {
    char text[16];
    // Hexadecimal without leading zeros: 1033 gives "\409".
    std::snprintf(text, sizeof(text), "\\%x", locale);
    return text;
}

}  // namespace

HRESULT RegisterLibrary(const TypeLibrary& library, const std::string& fileName,
                        const std::string& helpFolder) {
    const std::string key = VersionKey(library.id, library.major, library.minor);
    const auto write = [&](const std::string& below, const std::string& value) {
        return WriteRegistryText(HKEY_CLASSES_ROOT, (key + below).c_str(), "", value);
    };
    // Stops at the first value that can't be written. Those written before it stay in the
    // registry.
    const bool written = write("", library.help) && write(LocaleKey(library.locale) + "\\win32", fileName) &&
                         write("\\FLAGS", "0") && write("\\HELPDIR", helpFolder);
    return written ? S_OK : SELFREG_E_CLASS;
}

HRESULT LoadTypeLib(const WCHAR* fileName, ITypeLib** library) {
    if (!fileName || !library) return E_INVALIDARG;
    *library = nullptr;
    const std::string path = Narrow(fileName);
    const auto content = ReadWholeFile(path);
    if (!content || content->empty()) return TYPE_E_CANTLOADLIBRARY;
    if (auto described = LibraryOfModule(*content)) {
        *library = described.Detach();
        return S_OK;
    }
    const auto folder = path.find_last_of("\\/");
    // "C:\Scans\page.tlb" gives "page". A path without folders is taken from its start, and a name
    // without a dot is kept whole.
    const std::string name = path.substr(folder == path.npos ? 0 : folder + 1);
    *library =
        MakeObject<FileLibrary>(IdentifierOf(*content), name.substr(0, name.find_last_of('.'))).Detach();
    return S_OK;
}

HRESULT RegisterTypeLib(ITypeLib* library, const WCHAR* fileName, const WCHAR* helpFolder) {
    if (!library || !fileName) return E_INVALIDARG;
    TLIBATTR* attributes = nullptr;
    const HRESULT result = library->GetLibAttr(&attributes);
    if (FAILED(result)) return result;
    BStr name, text;
    library->GetDocumentation(-1, name.Out(), text.Out(), nullptr, nullptr);
    // A library without a help text is registered under its name.
    const std::string help = text.Text().empty() ? name.Text() : text.Text();
    const TypeLibrary row{attributes->guid, help.c_str(), attributes->wMajorVerNum, attributes->wMinorVerNum,
                          attributes->lcid};
    // Comes after the last use of attributes, which the caller may not touch once they are
    // released.
    library->ReleaseTLibAttr(attributes);
    return RegisterLibrary(row, Narrow(fileName), helpFolder ? Narrow(helpFolder) : "");
}

HRESULT UnRegisterTypeLib(REFGUID library, WORD major, WORD minor, LCID, SYSKIND) {
    // Takes the version with everything below it, so all its locales go at once and the one passed
    // in isn't needed.
    if (RegDeleteTree(HKEY_CLASSES_ROOT, VersionKey(library, major, minor).c_str()) != 0)
        return TYPE_E_ELEMENTNOTFOUND;
    RegDeleteKey(HKEY_CLASSES_ROOT, LibraryKey(library).c_str());  // stays while it has other versions
    return S_OK;
}
