#include "scanengine/lynx/exception.h"

#include <cstdio>

#include "platform/system/module.h"
#include "platform/system/resources.h"

std::string EngineText(TextId id) {
    static const HMODULE module = ModuleFromAddress(reinterpret_cast<const void*>(&CaughtException));
    return FindString(module, id).value_or("");
}

std::string EngineText(TextId id, const std::string& value) {
    std::string text = EngineText(id);
    const std::size_t place = text.find('%');
    return place == text.npos ? text : text.replace(place, 2, value);
}

std::string HexText(HRESULT code) {
    char text[9];
    std::snprintf(text, sizeof(text), "%x", static_cast<unsigned>(code));
    return text;
}

CWkException CaughtException() {
    try {
        throw;
    } catch (const CWkException& error) {
        return error;
    } catch (const ComError& error) {
        return CWkException(error);
    } catch (const std::exception& error) {
        return CWkException(ComError(E_FAIL, error.what()));
    }
}
