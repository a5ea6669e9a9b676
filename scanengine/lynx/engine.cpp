/*
 * Turns calls on the control into work for one CScanWorker and entries in a property bag. The
 * worker is made by the first call that needs it and is then kept. A scan takes its order from the
 * bag; it is posted, with its pages arriving as events, or, for a single page, runs while the
 * caller waits. Questions about the scanner are found in a table and put to the worker's session
 * together with the paper that this control wants; other names go to the bag. Answer turns what
 * these calls throw into result codes.
 */
#include "scanengine/lynx/engine.h"

#include <utility>

#include "platform/system/debug.h"
#include "platform/system/errors.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "scanengine/lynx/pages.h"

namespace {

constexpr char configurationsKey[] = "SOFTWARE\\Tallowmere\\lynx";

Variant Names(const std::vector<std::string>& names) {
    return std::vector<Variant>(names.begin(), names.end());
}

std::vector<std::string> MicrTokenNames(const CScanSession& session) {
    std::vector<std::string> names;
    if (!session.HasMicrReader()) return names;
    for (const MicrToken& token : SplitMicrLine({})) names.push_back(EngineText(token.name));
    return names;
}

// What the scanner itself answers.
struct ScannerProperty {
    const char* name;
    Variant (*get)(const CScanSession& session, const Paper& wanted);
    std::string Paper::*choice = nullptr;  // for those that can be set
};

// A row with a member of Paper at its end can be set, as PAPERSOURCE and PAPERSIZE. SetProperty
// passes the other names on to the bag, unless it has dealt with them before it looks here, as
// with SCANNER and SHARE.
const ScannerProperty scannerProperties[] = {
    {"PAPERSOURCE",
     [](auto& session, auto& wanted) { return Variant(session.GetPaperSource(wanted.source)); },
     &Paper::source},
    {"SCANNER", [](auto& session, auto&) { return Variant(session.ScannerModel()); }},
    {"PAPERSOURCES", [](auto& session, auto&) { return Names(session.GetPaperSources()); }},
    {"PAPERSIZE", [](auto& session, auto& wanted) { return Variant(session.GetPaperSize(wanted.size)); },
     &Paper::size},
    {"PAPERSIZES", [](auto& session, auto&) { return Names(session.GetPaperSizes()); }},
    {"SHARE", [](auto& session, auto&) { return Variant(session.WhatOthersNeed()); }},
    {"TOKENS", [](auto& session, auto&) { return Names(MicrTokenNames(session)); }},
    {"NEEDSDOUBLESIDED",
     [](auto& session, auto&) { return Variant((session.GetPaperSourceBits() & DoubleSided) != 0); }},
};

// Names must match exactly, capitals included. A null pointer tells the callers to turn to the
// bag.
const ScannerProperty* FindScannerProperty(const std::string& name) {
    for (const ScannerProperty& property : scannerProperties) {
        if (name == property.name) return &property;
    }
    return nullptr;
}

bool HasListener(IConnectionPointContainer& engine) {
    ComPtr<IConnectionPoint> point;
    ComPtr<IEnumConnections> connections;
    Check(engine.FindConnectionPoint(engineEvents, point.Out()));
    Check(point->EnumConnections(connections.Out()));
    CONNECTDATA first;
    connections->Next(1, &first, nullptr);
    return static_cast<bool>(ComPtr<IUnknown>::Own(first.pUnk));
}

}  // namespace

// With these values a new control posts its scans and wants the paper source 0. PAPERSIZE is left
// out, which is why WantedPaper asks whether it is there. The oldest settings files give their
// texts in this same order.
CWkEngine::CWkEngine() {
    properties_.Insert("SINGLEPAGE", false);
    properties_.Insert("MULTITHREADED", true);
    properties_.Insert("OUTPUTDIRECTORY", TempFolder() + "\\");
    properties_.Insert("PAPERSOURCE", std::int16_t{0});
    properties_.Insert("SILENT", false);
}

// Whoever hears an event or closes a window meanwhile may release the control: it lives until the method
// ends.
template <typename Action>
HRESULT CWkEngine::Answer(const Action& action) {
    const ComPtr<IUnknown> alive(Whole());
    return AnswerException(IWkEngine::iid, action);
}

template <typename Result, typename Question>
HRESULT CWkEngine::AnswerInto(Result* result, const Question& question) {
    // Without a place for the answer the question isn't asked at all, so nothing is set going at
    // the scanner.
    return result ? Answer([&] { *result = question(); }) : E_POINTER;
}

CScanWorker& CWkEngine::Worker() {
    if (worker_) return *worker_;
    // SILENT counts only here, when the worker is made. A later change stays in the bag and
    // doesn't reach this worker.
    const bool isSilent = properties_.IsSet("SILENT");
    if (!isSilent) {
        OutputDebugString(HasListener(*this) ? "Successfully connected connection points"
                                             : "enumConn->Next failed");
    }
    return worker_.emplace(*this, isSilent, stopsAtDoubleFeeds_);
}

// --- Scanning ---

Paper CWkEngine::WantedPaper() const {
    return {.source = properties_.Text("PAPERSOURCE"),
            .size = properties_.Has("PAPERSIZE") ? properties_.Text("PAPERSIZE") : ""};
}

void CWkEngine::WantPaper(const Paper& paper) {
    properties_.Insert("PAPERSOURCE", paper.source);
    properties_.Insert("PAPERSIZE", paper.size);
}

// The order holds the settings as they are now. What a listener changes while pages arrive counts
// for the next scan only.
ScanOrder CWkEngine::MakeOrder() const {
    return {.folder = OutputFolder(properties_.Text("OUTPUTDIRECTORY")),
            .paper = WantedPaper(),
            .isSinglePage = properties_.IsSet("SINGLEPAGE")};
}

HRESULT CWkEngine::Scan(BSTR fileName, IDispatch** page) {
    // Cleared before anything can fail, so the caller doesn't find an old pointer here. A posted
    // scan leaves it null too, as its pages come by PageReady.
    if (page) *page = nullptr;
    return Answer([&] {
        Worker();
        if (properties_.IsSet("MULTITHREADED")) return Worker().PostScan(MakeOrder());
        if (properties_.IsSet("SINGLEPAGE")) ScanSinglePage(Utf8(fileName), page);
    });
}

void CWkEngine::ScanSinglePage(const std::string& fileName, IDispatch** result) {
    // Its destructor fires ScanEnds also when ScanAndWait throws, so a listener that has heard
    // ScanBegins hears the end as well.
    struct EndEvent {
        ~EndEvent() { engine.Fire(ScanEnds); }
        CWkEngine& engine;
    };
    Fire(ScanBegins);
    const EndEvent end{*this};
    const ComPtr<IWkPage> page = Worker().ScanAndWait(MakeOrder(), fileName);
    // The caller gets a reference of its own before PageReady goes out, while page keeps the
    // object alive for the listeners.
    if (result) *result = ComPtr<IDispatch>(page).Detach();
    Fire(PageReady, {page});
}

HRESULT CWkEngine::Stop() {
    if (worker_) worker_->Stop();
    return S_OK;
}

HRESULT CWkEngine::ShowSetup(LONG kind) {
    bool isCancelled = false;
    const HRESULT result = Answer([&] {
        CScanWorker& worker = Worker();
        // Another number is let pass: the worker is made, no dialog opens and the answer is S_OK.
        if (kind != ChooseScanner && kind != ScannerSettings && kind != ChoosePaperSource) return;
        Paper paper = WantedPaper();
        isCancelled = !worker.RunSetup(GetForegroundWindow(), static_cast<SetupKind>(kind), paper);
        if (isCancelled) return;
        WantPaper(paper);
    });
    // An error goes before the cancellation, so S_FALSE means that nothing failed but the user
    // chose nothing.
    return result == S_OK && isCancelled ? S_FALSE : result;
}

// --- Settings ---

HRESULT CWkEngine::LoadSettings(BSTR fileName) {
    return Answer([&] { properties_.LoadFromFile(Utf8(fileName)); });
}

// The configuration's name is kept in a list. Without the right to write there the file alone must do.
HRESULT CWkEngine::SaveSettings(BSTR fileName) {
    return Answer([&] {
        const std::string name = Utf8(fileName);
        // The file comes first: if it can't be written, the exception keeps its name out of the
        // list. The file's name is the name of the registry value, so saving to it again adds no
        // second entry.
        properties_.SaveToFile(name, engineClass);
        WriteRegistryText(HKEY_LOCAL_MACHINE, configurationsKey, name.c_str(), "");
    });
}

HRESULT CWkEngine::GetConfigurations(VARIANT* names) {
    return AnswerInto(names, [] {
        HKEY key = 0;
        if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, configurationsKey, 0, KEY_READ, &key) != ERROR_SUCCESS)
            throw CWkException(TEXT_NO_CONFIGURATIONS);
        std::vector<std::string> found;
        constexpr DWORD longestName = 0x10000;
        std::string name(longestName, '\0');
        // RegEnumValue replaces size with the length of the name, so it is set back to the whole
        // buffer for each round. For "C:\invoices.set" it comes back as 15, and substr cuts the
        // name there.
        for (DWORD index = 0, size = longestName; RegEnumValue(key, index, name.data(), &size, nullptr,
                                                               nullptr, nullptr, nullptr) == ERROR_SUCCESS;
             ++index, size = longestName) {
            found.push_back(name.substr(0, size));
        }
        RegCloseKey(key);
        return Names(found).Detach();
    });
}

HRESULT CWkEngine::GetProperty(BSTR name, VARIANT* value) {
    return AnswerInto(value, [&] {
        const std::string key = Utf8(name);
        // This one and those in the bag are answered without making a worker, so they can be read
        // with no scanner there.
        if (key == "STOPATDOUBLEFEEDS") return Variant(stopsAtDoubleFeeds_).Detach();
        const ScannerProperty* property = FindScannerProperty(key);
        if (!property) return properties_.Get(key).Detach();
        // The wanted paper is read from the bag here and carried along, so the question itself
        // needn't touch the bag.
        const auto get = [&, wanted = WantedPaper()](CScanSession& session) {
            session.ReturnPaper(wanted);
            return property->get(session, wanted);
        };
        return Worker().Ask(get).Detach();
    });
}

HRESULT CWkEngine::SetProperty(BSTR name, VARIANT value) {
    return Answer([&] {
        const std::string key = Utf8(name);
        // SCANNER and SHARE are also rows of the table, but rows without a choice. They have to be
        // caught before the lookup, or they would go to the bag.
        if (key == "SCANNER") {
            Paper paper = WantedPaper();
            Worker().TakeScanner(Variant(value).Text(), paper);
            return WantPaper(paper);
        }
        if (key == "SHARE") {
            Worker().Ask([&](CScanSession& session) { return session.Share(Variant(value).Text()); });
            return;
        }
        if (key == "STOPSHARING") return Worker().StopSharing(Variant(value).Text());
        if (key == "STOPATDOUBLEFEEDS") {
            stopsAtDoubleFeeds_ = Variant(value).Truth();
            // A worker that is already there must be told; one that is made later gets the value
            // in Worker().
            if (worker_) worker_->StopAtDoubleFeeds(stopsAtDoubleFeeds_);
            return;
        }
        const ScannerProperty* property = FindScannerProperty(key);
        if (!property || !property->choice) return properties_.Put(key, value);
        Paper paper;
        // Just the one field is filled in, and what the scanner makes of it comes back in the same
        // field for the bag. A refused choice throws before Insert, so the old value stays.
        paper.*property->choice = Variant(value).Text();
        paper = Worker().Ask([&](CScanSession& session) { return session.ChoosePaper(paper); });
        properties_.Insert(key, paper.*property->choice);
    });
}

HRESULT CWkEngine::get_OutputDirectory(BSTR* folder) {
    return AnswerInto(folder, [&] { return BStr(properties_.Text("OUTPUTDIRECTORY")).Detach(); });
}

HRESULT CWkEngine::put_OutputDirectory(BSTR folder) {
    return Answer([&] { properties_.Put("OUTPUTDIRECTORY", Variant(View(folder))); });
}

HRESULT CWkEngine::get_SinglePage(VARIANT_BOOL* isSingle) {
    return AnswerInto(isSingle,
                      [&] { return properties_.IsSet("SINGLEPAGE") ? VARIANT_TRUE : VARIANT_FALSE; });
}

HRESULT CWkEngine::put_SinglePage(VARIANT_BOOL isSingle) {
    // VARIANT_TRUE is -1, and only that value sets the flag; a 1 clears it.
    return Answer([&] { properties_.Put("SINGLEPAGE", Variant(isSingle == VARIANT_TRUE)); });
}

HRESULT CWkEngine::Load(IStream* stream) {
    return Answer([&] { properties_.Load(stream); });
}

HRESULT CWkEngine::Save(IStream* stream, BOOL) {
    try {
        properties_.Save(stream);
        return S_OK;
    } catch (...) {
        return E_FAIL;
    }
}

// --- The module ---

namespace {

// Each method passes the member pointer of its own name to Call. The pairs must match, as
// LoadSettings in the place of SaveSettings would compile just as well.
struct EngineProxy final : DispatchProxy<IWkEngine> {
    using DispatchProxy::DispatchProxy;
    HRESULT Scan(BSTR fileName, IDispatch** page) override { return Call(&IWkEngine::Scan, fileName, page); }
    HRESULT LoadSettings(BSTR fileName) override { return Call(&IWkEngine::LoadSettings, fileName); }
    HRESULT SaveSettings(BSTR fileName) override { return Call(&IWkEngine::SaveSettings, fileName); }
    HRESULT GetConfigurations(VARIANT* names) override { return Call(&IWkEngine::GetConfigurations, names); }
    HRESULT ShowSetup(LONG kind) override { return Call(&IWkEngine::ShowSetup, kind); }
    HRESULT AlwaysTrue(VARIANT ignored, VARIANT_BOOL* answer) override {
        return Call(&IWkEngine::AlwaysTrue, ignored, answer);
    }
    HRESULT GetProperty(BSTR name, VARIANT* value) override {
        return Call(&IWkEngine::GetProperty, name, value);
    }
    HRESULT SetProperty(BSTR name, VARIANT value) override {
        return Call(&IWkEngine::SetProperty, name, value);
    }
    HRESULT Stop() override { return Call(&IWkEngine::Stop); }
    HRESULT get_OutputDirectory(BSTR* folder) override {
        return Call(&IWkEngine::get_OutputDirectory, folder);
    }
    HRESULT put_OutputDirectory(BSTR folder) override {
        return Call(&IWkEngine::put_OutputDirectory, folder);
    }
    HRESULT get_SinglePage(VARIANT_BOOL* isSingle) override {
        return Call(&IWkEngine::get_SinglePage, isSingle);
    }
    HRESULT put_SinglePage(VARIANT_BOOL isSingle) override {
        return Call(&IWkEngine::put_SinglePage, isSingle);
    }
};

}  // namespace

// The progId is the name by which applications create the control, and EngineProxy is entered
// under the name of the interface it serves.
const ComServer comServer{
    .classes = {{.id = engineClass,
                 .description = "lynx Class",
                 .progId = "lynx.WkEngine",
                 .threadingModel = "Apartment",
                 .create = CreateInstance<CWkEngine>,
                 .insertable = true,
                 .more = ControlRows(101, engineStatus)}},
    .library = {.id = "865F6D13-21C1-44E7-954E-6062F5AB6DB9", .help = "lynx 1.0 Type Library"},
    .proxies = {ProxyFor<EngineProxy>("IWkEngine")},
};
