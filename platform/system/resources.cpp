#include "platform/system/resources.h"

#include <cstring>

#include "platform/system/errors.h"
#include "platform/system/languages.h"
#include "platform/system/loaded_module.h"
#include "platform/system/locale.h"
#include "platform/system/text.h"

namespace {

// How well a resource's language serves a reader; 0: not at all.
int LanguageFit(WORD language, WORD wanted) {
    const bool anyWill = wanted == 0;
    if (anyWill) wanted = GetUserDefaultLangID();
    if (language == wanted) return 5;
    if (PRIMARYLANGID(language) == PRIMARYLANGID(wanted)) return 4;
    if (language == LANG_NEUTRAL) return 3;
    return !anyWill ? 0 : PRIMARYLANGID(language) == LANG_ENGLISH ? 2 : 1;
}

template <typename Value>
std::optional<Value> FindAndUnpack(HMODULE module, const char* type, const char* name,
                                   std::optional<Value> (*unpack)(ByteView)) {
    const auto data = FindResourceData(module, type, name);
    if (!data) return std::nullopt;
    auto value = unpack(*data);
    if (!value) SetLastError(ERROR_RESOURCE_DATA_NOT_FOUND);
    return value;
}

}  // namespace

std::optional<ByteView> FindResourceData(HMODULE handle, const char* type, const char* name, WORD language) {
    const auto module = FindModule(handle);
    if (!module) return std::nullopt;
    const std::string typeKey = ResourceKey(type);
    const std::string nameKey = ResourceKey(name);
    const ResourceRecord* best = nullptr;
    int bestFit = 0;
    for (const ResourceRecord& record : module->resources) {
        if (record.name != nameKey || record.type != typeKey) continue;
        const int fit = LanguageFit(record.language, language);
        if (fit <= bestFit) continue;
        best = &record;
        bestFit = fit;
    }
    if (best) return best->data;
    SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return std::nullopt;
}

std::optional<DialogTemplate> FindDialog(HMODULE module, const char* name) {
    return FindAndUnpack(module, RT_DIALOG, name, UnpackDialog);
}

std::vector<std::string> DialogNames(HMODULE module) {
    std::vector<std::string> names;
    const auto loaded = FindModule(module);
    if (!loaded) return names;
    for (const ResourceRecord& record : loaded->resources)
        if (record.type == ResourceKey(RT_DIALOG)) names.push_back(record.name);
    return names;
}

std::optional<Picture> FindPicture(HMODULE module, const char* type, const char* name) {
    return FindAndUnpack(module, type, name, UnpackPicture);
}

std::optional<std::string> FindString(HMODULE module, UINT id) {
    const auto data = id > 0xFFFF ? std::nullopt : FindResourceData(module, RT_STRING, MAKEINTRESOURCE(id));
    if (!data) return std::nullopt;
    return std::string(reinterpret_cast<const char*>(data->data()), data->size());
}

int LoadString(HMODULE module, UINT id, char* buffer, int size) {
    return CopyText(FindString(module, id).value_or(""), buffer, size);
}
