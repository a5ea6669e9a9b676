// What goes wrong inside the engine, and how the application hears of it.
#pragma once

#include "platform/com/error_info.h"
#include "scanengine/lynx/resource.h"

// A text of the string table in the user's language, with `value` in place of its "%s" or "%x".
std::string EngineText(TextId id);
std::string EngineText(TextId id, const std::string& value);
std::string FillIn(std::string text, const std::string& value);
std::string HexText(HRESULT code);
std::string EnglishText(TextId id);  // by which programs know a thing, whatever the user's language is
bool IsEngineText(TextId id,
                  const std::string& text);  // in any of the languages, whatever the case of its letters

// Codes are made of the text's number, so that the code alone finds its message. Scanner faults have numbers
// of their own (session.h) and bring their text.
constexpr HRESULT EngineCode(int number) {
    return Result(0x80040000u | static_cast<DWORD>(number));
}

class CWkException : public ComError {
  public:
    explicit CWkException(TextId text) : CWkException(EngineCode(text), EngineText(text)) {}
    CWkException(TextId text, const std::string& value)
        : CWkException(EngineCode(text), EngineText(text, value)) {}
    // Without a text, the code finds one.
    CWkException(HRESULT code, std::string text)
        : ComError(code, text.empty() ? EngineText(static_cast<TextId>(LOWORD(code))) : std::move(text)) {}
    explicit CWkException(const ComError& error)
        : CWkException(EngineCode(TEXT_COM_ERROR), error.Message()) {}

    HRESULT SetErrorInfo(REFIID interfaceId) const { return TellError(Code(), Message(), interfaceId); }
};

// The exception being handled, whatever it is.
CWkException CaughtException();

// Runs an interface method's work; its failure becomes the method's result with a description.
template <typename Action>
HRESULT AnswerException(REFIID interfaceId, const Action& action) {
    try {
        action();
        return S_OK;
    } catch (...) {
        return CaughtException().SetErrorInfo(interfaceId);
    }
}
