#include "platform/com/members.h"

#include <algorithm>
#include <cstring>

#include "platform/com/elements.h"
#include "platform/com/server.h"
#include "platform/system/text.h"

namespace {

constexpr HRESULT DISP_E_PARAMNOTOPTIONAL = Result(0x8002000F);

using MemberNames = std::vector<std::pair<DISPID, std::string>>;

HRESULT FindIn(const MemberNames& members, WCHAR** names, UINT count, DISPID* ids) {
    if (!count || !names || !ids) return E_INVALIDARG;
    std::fill_n(ids, count, DISPID_UNKNOWN);
    const std::string name = Narrow(names[0]);
    const auto found =
        std::ranges::find_if(members, [&](const auto& row) { return EqualNoCase(row.second, name); });
    if (found == members.end()) return DISP_E_UNKNOWNNAME;
    ids[0] = found->first;
    return count == 1 ? S_OK : DISP_E_UNKNOWNNAME;  // arguments have no names
}

MemberNames NamesOf(const MemberTable& table) {
    MemberNames names;
    for (const Member& member : table.Rows()) names.emplace_back(member.id, member.name);
    return names;
}

class TypeInfo final : public Object<ITypeInfo, IAgileObject> {
  public:
    TypeInfo(REFGUID id, TYPEKIND kind, MemberNames members)
        : attributes_{id, kind, static_cast<WORD>(members.size())}, members_(std::move(members)) {}

    HRESULT GetTypeAttr(TYPEATTR** attributes) override {
        *attributes = &attributes_;
        return S_OK;
    }
    void ReleaseTypeAttr(TYPEATTR*) override {}
    HRESULT GetIDsOfNames(WCHAR** names, UINT count, DISPID* ids) override {
        return FindIn(members_, names, count, ids);
    }
    HRESULT GetDocumentation(DISPID member, BSTR* name, BSTR*, DWORD*, BSTR*) override {
        const auto found = std::ranges::find(members_, member, &MemberNames::value_type::first);
        if (found == members_.end()) return TYPE_E_ELEMENTNOTFOUND;
        if (name) *name = BStr(found->second).Detach();
        return S_OK;
    }

  private:
    TYPEATTR attributes_;
    const MemberNames members_;
};

void FillException(EXCEPINFO& exception, HRESULT code) {
    exception = {.scode = code};
    ComPtr<IErrorInfo> info;
    if (GetErrorInfo(0, info.Out()) != S_OK) return;
    info->GetSource(&exception.bstrSource);
    info->GetDescription(&exception.bstrDescription);
    info->GetHelpFile(&exception.bstrHelpFile);
    info->GetHelpContext(&exception.dwHelpContext);
}

// Into the caller's variable, whose old content goes.
HRESULT Store(const VARIANT& variable, const Variant& value) {
    const VARTYPE type = variable.vt & ~VT_BYREF;
    if (type == VT_VARIANT) return VariantCopy(variable.pvarVal, &value);
    Variant converted;
    const HRESULT result = VariantChangeType(&converted, &value, VARIANT_ALPHABOOL, type);
    if (FAILED(result)) return result;
    const UINT size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : ElementSize(type);
    Variant old;
    old.vt = type;
    std::memcpy(&old.decVal, variable.byref, size);
    const VARIANT stored = converted.Detach();
    std::memcpy(variable.byref, &stored.decVal, size);
    return S_OK;
}

}  // namespace

ComPtr<ITypeInfo> DescribeType(REFGUID id, TYPEKIND kind, const MemberTable* members) {
    return MakeObject<TypeInfo>(id, kind, members ? NamesOf(*members) : MemberNames());
}

// --- Arguments ---

VARIANT* CallArguments::Find(UINT position) const {
    return position < given_.cArgs ? &given_.rgvarg[given_.cArgs - 1 - position] : nullptr;
}

void CallArguments::Refuse(UINT position, HRESULT problem) {
    if (FAILED(problem_)) return;
    problem_ = problem;
    wrongArgument_ = position < given_.cArgs ? given_.cArgs - 1 - position : 0;
}

Variant CallArguments::In(UINT position, VARTYPE type) {
    const VARIANT* const given = Find(position);
    const bool isLeftOut = !given || (given->vt == VT_ERROR && given->scode == DISP_E_PARAMNOTFOUND);
    Variant value;
    if (isLeftOut) {
        if (type != VT_VARIANT) Refuse(position, given ? DISP_E_PARAMNOTOPTIONAL : DISP_E_BADPARAMCOUNT);
        value.vt = VT_ERROR;
        value.scode = DISP_E_PARAMNOTFOUND;
        return value;
    }
    const HRESULT result = type == VT_VARIANT ? VariantCopyInd(&value, given)
                                              : VariantChangeType(&value, given, VARIANT_ALPHABOOL, type);
    if (FAILED(result)) Refuse(position, result == DISP_E_OVERFLOW ? result : DISP_E_TYPEMISMATCH);
    return value;
}

void CallArguments::Out(UINT position, Variant value) {
    const VARIANT* const given = Find(position);
    if (given && (given->vt & VT_BYREF) && given->byref) {
        const HRESULT stored = Store(*given, value);
        if (FAILED(stored)) Refuse(position, stored);
    } else if (result_ && position + 1 == expected_) {
        *result_ = value.Detach();
    }
}

// --- Members ---

HRESULT MemberTable::FindNames(WCHAR** names, UINT count, DISPID* ids) const {
    return FindIn(NamesOf(*this), names, count, ids);
}

HRESULT MemberTable::Invoke(IDispatch& object, DISPID id, WORD flags, const DISPPARAMS* arguments,
                            VARIANT* result, EXCEPINFO* exception, UINT* wrongArgument) const {
    if (!arguments) return E_INVALIDARG;
    const auto member = std::ranges::find(members_, id, &Member::id);
    if (member == members_.end()) return DISP_E_MEMBERNOTFOUND;
    if (flags & DISPATCH_PROPERTYPUTREF) flags |= DISPATCH_PROPERTYPUT;
    const auto kind =
        std::ranges::find_if(member->kinds, [&](const Member::Kind& each) { return each.flag & flags; });
    if (kind == member->kinds.end()) return DISP_E_MEMBERNOTFOUND;

    const bool namesValue = kind->flag == DISPATCH_PROPERTYPUT && arguments->cNamedArgs == 1 &&
                            arguments->rgdispidNamedArgs[0] == DISPID_PROPERTYPUT;
    if (arguments->cNamedArgs && !namesValue) return DISP_E_NONAMEDARGS;
    if (arguments->cArgs > kind->parameters) return DISP_E_BADPARAMCOUNT;

    SetErrorInfo(0, nullptr);
    CallArguments call(*arguments, kind->parameters, result);
    const HRESULT answer = kind->call(object, call);
    if (FAILED(call.Problem())) {
        if (wrongArgument) *wrongArgument = call.WrongArgument();
        return call.Problem();
    }
    if (SUCCEEDED(answer)) return answer;
    if (exception) FillException(*exception, answer);
    return DISP_E_EXCEPTION;
}
