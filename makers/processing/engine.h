// The base of all engines: a name, parameters, and what happens to a page.
//
//     class Crop final : public Engine<Crop> {
//       public:
//         static constexpr CLSID id = filter::Crop;
//         static constexpr char name[] = "Crop";
//         void Process(Page& page) override { ... }
//     };
//
// Parameters are kept in a text ("direction=2 fill=0") and shown in dialogs by what stands in their rows.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "imaging/quarter_turns.h"
#include "imaging/sheet/sheet.h"
#include "makers/processing/engines.h"
#include "makers/processing/pixels.h"
#include "platform/com/server.h"

struct Code {
    LONG typeMask = 0;  // 0: a patch code
    std::string text;
    RECT place{};
};

// A page on its way through a chain.
struct Page {
    Pixels pixels;
    QuarterTurn turn = QuarterTurn::None;  // that makes it upright
    std::vector<Code> codes{};

    // Where the paper lies on the pixels (geometry_filters.h). It is looked for once, on the page as it came: what filters
    // leave around it may look like paper.
    Pixels scanned = pixels;
    std::optional<PaperPlace> paper{};
    bool isPaperSought = false;
};

struct Choice {
    const char* text;
    LONG value;
};

struct Parameter {
    const char* name;
    LONG value = 0;
    const char* label = nullptr;  // none: users don't see it
    std::vector<Choice> choices = {};
    bool isMask = false;  // any number of the choices, which are bits
};

// How engines of this module know each other.
struct IEngine : Interface<"0D4E3C8B-1C5F-4E0B-9B0F-6B1C0A5D2E31"> {
    virtual void Process(Page& page) = 0;
    virtual std::vector<Parameter>& Parameters() = 0;
    virtual REFCLSID ClassId() const = 0;
};

std::string WriteSettings(const std::vector<Parameter>& parameters);
void ReadSettings(std::string_view text, std::vector<Parameter>& parameters);

// Nobody calls these interfaces by name.
template <typename I>
class ByPlace : public I {
  public:
    HRESULT GetTypeInfoCount(UINT* count) override {
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(REFIID, WCHAR**, UINT, LCID, DISPID*) override { return DISP_E_UNKNOWNNAME; }
    HRESULT Invoke(DISPID, REFIID, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
        return DISP_E_MEMBERNOTFOUND;
    }
};

inline HRESULT AnswerText(std::string_view text, BSTR* result) {
    *result = BStr(text).Detach();
    return S_OK;
}

template <typename Class, typename... Interfaces>
class Engine : public Object<ByPlace<IFilter>, ByPlace<Interfaces>..., IEngine> {
  public:
    explicit Engine(std::vector<Parameter> parameters = {}) : parameters_(std::move(parameters)) {}

    HRESULT get_Name(BSTR* name) override { return AnswerText(Class::name, name); }
    HRESULT Clone(IFilter** copy) override {
        const auto clone = MakeObject<Class>();
        clone->parameters_ = parameters_;
        *copy = ComPtr<IFilter>(clone).Detach();
        return S_OK;
    }
    HRESULT get_Settings(BSTR* settings) override { return AnswerText(WriteSettings(parameters_), settings); }

    std::vector<Parameter>& Parameters() override { return parameters_; }
    REFCLSID ClassId() const override { return Class::id; }

  protected:
    HRESULT Restore(BSTR settings) {
        ReadSettings(Utf8(settings), parameters_);
        return S_OK;
    }
    LONG Get(std::size_t row) const { return parameters_[row].value; }
    HRESULT Set(std::size_t row, LONG value) {
        parameters_[row].value = value;
        return S_OK;
    }
    template <typename T>
    HRESULT Answer(std::size_t row, T* value) const {
        *value = static_cast<T>(Get(row));
        return S_OK;
    }

  private:
    std::vector<Parameter> parameters_;
};

template <typename Class>
ServerClass EngineClass(REFCLSID id = Class::id, const char* description = Class::name) {
    return {.id = id, .description = description, .threadingModel = "Both", .create = CreateInstance<Class>};
}
