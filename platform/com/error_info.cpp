/*
 * Keeps the last error of each thread and carries failures between result codes and exceptions.
 * TellError puts a description into an error object and leaves it in the thread's slot; Check on
 * the calling side takes it out and throws a ComError with its words. The slot owns one reference,
 * and reading empties it, so a description is found once at most.
 */
#include "platform/com/error_info.h"

#include "platform/com/server.h"
#include "platform/system/errors.h"

namespace {

// Written by the one who makes it, read by everybody after that.
class ErrorInfo final : public Object<ICreateErrorInfo, IErrorInfo, IAgileObject> {
    HRESULT SetGUID(REFGUID interfaceId) override { return interfaceId_ = interfaceId, S_OK; }
    HRESULT SetSource(const WCHAR* source) override { return Set(source_, source); }
    HRESULT SetDescription(const WCHAR* description) override { return Set(description_, description); }
    HRESULT SetHelpFile(const WCHAR* helpFile) override { return Set(helpFile_, helpFile); }
    HRESULT SetHelpContext(DWORD helpContext) override { return helpContext_ = helpContext, S_OK; }

    HRESULT GetGUID(GUID* interfaceId) override { return *interfaceId = interfaceId_, S_OK; }
    HRESULT GetSource(BSTR* source) override { return Get(source_, source); }
    HRESULT GetDescription(BSTR* description) override { return Get(description_, description); }
    HRESULT GetHelpFile(BSTR* helpFile) override { return Get(helpFile_, helpFile); }
    HRESULT GetHelpContext(DWORD* helpContext) override { return *helpContext = helpContext_, S_OK; }

    // Null empties the field; a string view must not be made from it.
    static HRESULT Set(BStr& field, const WCHAR* text) {
        field = text ? BStr(std::u16string_view(text)) : BStr();
        return S_OK;
    }
    // The caller gets a string of its own and has to free it.
    static HRESULT Get(const BStr& field, BSTR* text) {
        *text = SysAllocString(field);
        return S_OK;
    }

    IID interfaceId_;
    BStr source_;
    BStr description_;
    BStr helpFile_;
    DWORD helpContext_ = 0;
};

thread_local IErrorInfo* lastError = nullptr;  // outlasts the thread's objects, whose ends may fail, too

}  // namespace

HRESULT SetErrorInfo(DWORD, IErrorInfo* info) {
    // Made by the first call in each thread, it releases the remaining error when the thread ends.
    // lastError is a bare pointer without a destructor, so it can still be used then.
    [[maybe_unused]] thread_local const struct AtEnd {
        ~AtEnd() { SetErrorInfo(0, nullptr); }
    } atEnd;
    // Added before the old one is released, so setting the same object again can't destroy it.
    if (info) info->AddRef();
    // The slot already holds the new state when Release runs, in case the end of the old object
    // sets an error itself.
    if (IErrorInfo* const before = std::exchange(lastError, info)) before->Release();
    return S_OK;
}

// The slot's reference passes to the caller, so there is no AddRef.
HRESULT GetErrorInfo(DWORD, IErrorInfo** info) {
    *info = std::exchange(lastError, nullptr);
    return *info ? S_OK : S_FALSE;
}

ComError::ComError(HRESULT code, std::string description, REFIID interfaceId)
    : code_(code), interfaceId_(interfaceId), message_(std::move(description)) {
    if (message_.empty()) message_ = ErrorText(static_cast<DWORD>(code));
}

void Check(HRESULT result, REFIID interfaceId) {
    if (SUCCEEDED(result)) return;
    // From here on the thread's error is taken out whatever the code is, so that it can't be
    // mistaken for the explanation of a later failure.
    ComPtr<IErrorInfo> info;
    BStr description;
    // Only the interface's own codes are explained by the object; for others its words may belong to an older
    // error.
    if (GetErrorInfo(0, info.Out()) == S_OK && HRESULT_FACILITY(result) == FACILITY_ITF)
        info->GetDescription(description.Out());
    throw ComError(result, description.Text(), interfaceId);
}

HRESULT TellError(HRESULT code, std::string_view description, REFIID interfaceId) {
    const auto info = MakeObject<ErrorInfo>();
    // The setters are private in ErrorInfo and are reached through the interface.
    static_cast<ICreateErrorInfo&>(*info).SetGUID(interfaceId);
    static_cast<ICreateErrorInfo&>(*info).SetDescription(BStr(description));
    SetErrorInfo(0, info.Get());
    return code;
}

// Call it only while an exception is being handled: a bare throw without one ends the program.
// ComError has to be caught before std::exception, its base, or its code would become E_FAIL.
HRESULT TellCaughtError(REFIID interfaceId) {
    try {
        throw;
    } catch (const ComError& error) {
        return TellError(error.Code(), error.Message(), interfaceId);
    } catch (const std::bad_alloc&) {
        // No description here, since making one would need memory again.
        return E_OUTOFMEMORY;
    } catch (const std::exception& error) {
        return TellError(E_FAIL, error.what(), interfaceId);
    } catch (...) {
        return E_UNEXPECTED;
    }
}
