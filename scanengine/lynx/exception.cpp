/*
 * Looks up the engine's texts and turns the exception being handled into one CWkException. The
 * texts come from the module that holds CaughtException, found by that function's address. A text
 * that isn't found becomes an empty string, so that building a message doesn't fail for want of
 * one.
 */
#include "scanengine/lynx/exception.h"

#include <cstdio>
#include <new>

#include "platform/system/languages.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/system/text.h"

namespace {

HMODULE EngineModule() {
    static const HMODULE module = ModuleFromAddress(reinterpret_cast<const void*>(&CaughtException));
    return module;
}

}  // namespace

std::string EngineText(TextId id) {
    return FindString(EngineModule(), id).value_or("");
}

std::string EnglishText(TextId id) {
    const auto text = FindResourceData(EngineModule(), RT_STRING, MAKEINTRESOURCE(id), LANG_ENGLISH);
    return text ? std::string(reinterpret_cast<const char*>(text->data()), text->size()) : "";
}

bool IsEngineText(TextId id, const std::string& text) {
    constexpr WORD lastLanguage = 0x7F;
    for (WORD language = LANG_NEUTRAL; language <= lastLanguage; ++language) {
        const auto known = FindResourceData(EngineModule(), RT_STRING, MAKEINTRESOURCE(id), language);
        if (known && EqualNoCase({reinterpret_cast<const char*>(known->data()), known->size()}, text))
            return true;
    }
    return false;
}

std::string FillIn(std::string text, const std::string& value) {
    const std::size_t place = text.find('%');
    // Two characters give way, the first '%' and the letter after it; a text without '%' stays as
    // it is.
    return place == text.npos ? text : text.replace(place, 2, value);
}

std::string EngineText(TextId id, const std::string& value) {
    return FillIn(EngineText(id), value);
}

std::string HexText(HRESULT code) {
    char text[9];
    std::snprintf(text, sizeof(text), "%x", static_cast<unsigned>(code));
    return text;
}

CWkException CaughtException() {
    try {
        // Needs a current exception: called when none is being handled, this ends the program.
        throw;
    } catch (const CWkException& error) {
        // Stands before ComError, its base class, where the code would be replaced by that of
        // TEXT_COM_ERROR.
        return error;
    } catch (const ComError& error) {
        return CWkException(error);
    } catch (const std::bad_alloc&) {
        return CWkException(ComError(E_OUTOFMEMORY));
    } catch (const std::exception& error) {
        return CWkException(ComError(E_FAIL, error.what()));
    }
}
