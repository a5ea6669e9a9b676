// The control that capture applications create by the name "lynx.WkEngine".
#pragma once

#include <optional>

#include "platform/com/control.h"
#include "scanengine/interfaces.h"
#include "scanengine/lynx/property_bag.h"
#include "scanengine/lynx/worker.h"

inline constexpr GUID engineInterfaces{"86895173-F8FB-11D3-930B-00500467683D"};  // its class in WkInterfaces
// Given to the class below and, through ControlRows, to the registration in engine.cpp; both need
// the same number.
inline constexpr DWORD engineStatus = 132497;

// One object answers for the automation interface, the interfaces of a control and the source of
// the events. The methods are private, since callers reach them through the interfaces.
class CWkEngine final
    : public Object<Automation<IWkEngine>, ControlView, ControlPlace, ControlFrame, ControlKeys,
                    ControlObject<engineClass, engineStatus>, IPersistStreamInit, TellsErrors<IWkEngine>,
                    TellsClass<engineInterfaces, engineEvents>, EventSource<engineEvents>> {
  public:
    CWkEngine();

  private:
    HRESULT Scan(BSTR fileName, IDispatch** page) override;
    HRESULT Stop() override;
    HRESULT ShowSetup(LONG kind) override;
    HRESULT AlwaysTrue(VARIANT, VARIANT_BOOL* answer) override {
        return AnswerInto(answer, [] { return VARIANT_TRUE; });
    }

    HRESULT LoadSettings(BSTR fileName) override;
    HRESULT SaveSettings(BSTR fileName) override;
    HRESULT GetConfigurations(VARIANT* names) override;
    HRESULT GetProperty(BSTR name, VARIANT* value) override;
    HRESULT SetProperty(BSTR name, VARIANT value) override;
    HRESULT get_OutputDirectory(BSTR* folder) override;
    HRESULT put_OutputDirectory(BSTR folder) override;
    HRESULT get_SinglePage(VARIANT_BOOL* isSingle) override;
    HRESULT put_SinglePage(VARIANT_BOOL isSingle) override;

    // Kept inside a document, as containers do with their controls
    HRESULT GetClassID(CLSID* classId) override { return *classId = engineClass, S_OK; }
    // S_OK means changed: a container that asks is told to save each time.
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, BOOL clearDirty) override;
    HRESULT GetSizeMax(ULONGLONG*) override { return E_NOTIMPL; }
    // The constructor has already put in the first settings.
    HRESULT InitNew() override { return S_OK; }

    template <typename Action>
    HRESULT Answer(const Action& action);
    template <typename Result, typename Question>
    HRESULT AnswerInto(Result* result, const Question& question);
    CScanWorker& Worker();
    Paper WantedPaper() const;
    void WantPaper(const Paper& paper);
    ScanOrder MakeOrder() const;
    void ScanSinglePage(const std::string& fileName, IDispatch** result);

    CPropertyBag properties_;
    // It isn't in the bag, so settings files neither keep nor change it.
    bool stopsAtDoubleFeeds_ = false;
    // It is given the engine when it is made. As the last member it is destroyed first, while the
    // bag and the event source are still there.
    std::optional<CScanWorker> worker_;  // from the first use of the scanner on
};
