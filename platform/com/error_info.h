// What went wrong, in words: each thread keeps the last error that an object has told about.
//
// Inside a server or client a failure is thrown as a ComError; at the interface it becomes a result again:
//
//     HRESULT Engine::Load(BSTR name) {
//         return AnswerErrors(IEngine::iid, [&] { settings_.Load(Utf8(name)); });
//     }
#pragma once

#include <exception>

#include "platform/com/automation.h"

struct IErrorInfo : Interface<"1CF2B120-547D-101B-8E65-08002B2BD119"> {
    virtual HRESULT GetGUID(GUID* interfaceId) = 0;
    virtual HRESULT GetSource(BSTR* source) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetHelpFile(BSTR* helpFile) = 0;
    virtual HRESULT GetHelpContext(DWORD* helpContext) = 0;
};

struct ICreateErrorInfo : Interface<"22F03340-547D-101B-8E65-08002B2BD119"> {
    virtual HRESULT SetGUID(REFGUID interfaceId) = 0;
    virtual HRESULT SetSource(const WCHAR* source) = 0;
    virtual HRESULT SetDescription(const WCHAR* description) = 0;
    virtual HRESULT SetHelpFile(const WCHAR* helpFile) = 0;
    virtual HRESULT SetHelpContext(DWORD helpContext) = 0;
};

struct ISupportErrorInfo : Interface<"DF0B3D60-548F-101B-8E65-08002B2BD119"> {
    virtual HRESULT InterfaceSupportsErrorInfo(REFIID id) = 0;  // S_FALSE: no
};

HRESULT SetErrorInfo(DWORD reserved, IErrorInfo* info);  // null: forget the last one
HRESULT GetErrorInfo(DWORD reserved,
                     IErrorInfo** info);  // takes it from the thread; S_FALSE when there is none

class ComError : public std::exception {
  public:
    explicit ComError(HRESULT code, std::string description = {}, REFIID interfaceId = GUID_NULL);

    HRESULT Code() const { return code_; }
    REFIID InterfaceId() const { return interfaceId_; }
    // What the object has said; without it, or for a code that isn't the interface's own, the system's text.
    const std::string& Message() const { return message_; }
    const char* what() const noexcept override { return message_.c_str(); }

  private:
    HRESULT code_;
    IID interfaceId_;
    std::string message_;
};

// Throws a failure as a ComError with what the object has said about it.
void Check(HRESULT result, REFIID interfaceId = GUID_NULL);

// Leaves a description for the caller and answers the code: `return TellError(code, text, IEngine::iid);`
HRESULT TellError(HRESULT code, std::string_view description, REFIID interfaceId);

// The exception being handled, told to the caller: the last resort of every entry.
HRESULT TellCaughtError(REFIID interfaceId);

template <typename Action>
HRESULT AnswerErrors(REFIID interfaceId, const Action& action) {
    try {
        action();
        return S_OK;
    } catch (...) {
        return TellCaughtError(interfaceId);
    }
}
