// The object that clients create.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

#include "imaging/stoat/database.h"
#include "imaging/stoat/gamma.h"
#include "imaging/stoat/trace.h"
#include "platform/com/server.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"

namespace {

// Without the value the level is 0, which keeps tracing off.
DWORD ReadLogLevel() {
    return ReadRegistryNumber(HKEY_LOCAL_MACHINE, tonraSettings, "LogLevel").value_or(0);
}

// The folder "C:\Tonra", with or without a backslash at its end, gives "C:\Tonra\idtonra.bin".
std::string GetDataFileName() {
    const auto folder = ReadRegistryText(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation");
    const std::string path =
        folder.value_or("") + (folder && folder->ends_with('\\') ? "" : "\\") + "idtonra.bin";
    // MAX_PATH counts the closing zero, so the path has to be shorter than that. Without a folder
    // the path above is just a stub and is refused here.
    if (folder && path.size() < MAX_PATH) return path;
    TraceError("GetDataFileName: bad registry configuration");
    throw ComError(IQ_E_BADREGISTRY);
}

// Call it only inside a handler: it throws the current exception again to sort it by type, and
// without one the bare throw ends the program. What is neither ComError nor bad_alloc becomes
// E_FAIL.
HRESULT CaughtResult() {
    try {
        throw;
    } catch (const ComError& error) {
        return error.Code();
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    } catch (...) {
        return E_FAIL;
    }
}

// Serves the queries of ILumevance from one CIQDatabase. Each method traces its call and leaves
// the rest to Answer, which checks the output pointers, runs the query and turns exceptions into
// results. Buffers allocated here stay with a local owner until they are filled and are then
// released to the client, so that a failure on the way frees them.
class CLumevanceImpl final : public Object<ILumevance, TellsErrors<ILumevance>> {
  public:
    CLumevanceImpl() {
        HRESULT result = S_OK;
        // A failure is caught to be traced and then thrown on as a ComError, so that no object
        // without a database comes into being.
        try {
            database_.emplace(GetDataFileName());
        } catch (...) {
            result = CaughtResult();
        }
        TraceStep("CLumevanceImpl::FinalConstruct returning ", result);
        if (FAILED(result)) throw ComError(result);
    }

    HRESULT GetFilter(tag_IQMode mode, tag_IQAdjustment adjust, float xScaling, float yScaling, LONG bitDepth,
                      tag_IQFilter* pFilter) override {
        TraceStep("GetFilter entered: mode is ", NameOf(mode), ", adjust is ", NameOf(adjust),
                  ", x scaling is ", xScaling, ", y scaling is ", yScaling, ", bit depth is ", bitDepth);
        return Answer("GetFilter", "bad filter pointer!", {pFilter}, [&] {
            *pFilter = {};
            // The larger scaling counts, cut to 100: 80 and 120 give 100, 30 and 20 give 30. For 8
            // bits the client's scalings are ignored; 100 is a value that layout::FilterSlot
            // accepts, which checks the scale before it looks at the depth.
            const float scale = bitDepth == 8 ? 100 : std::min(std::max(xScaling, yScaling), 100.0F);
            *pFilter = database_->GetFilter(bitDepth, mode, adjust, scale);
            return S_OK;
        });
    }

    HRESULT GetDitherMask(tag_IQMode mode, tag_IQScreen screen, LONG bitDepth,
                          tag_IQDitherMask* pDitherMask) override {
        TraceStep("GetDitherMask entered: mode is ", NameOf(mode), ", screen is ", NameOf(screen),
                  ", bit depth is ", bitDepth);
        return Answer("GetDitherMask", "bad dither mask pointer!", {pDitherMask}, [&] {
            *pDitherMask = {};
            // layout::MaskSlot would refuse these two modes with E_INVALIDARG; here the client
            // gets IQ_S_NODATA and the mask emptied above.
            if (bitDepth == 8 || mode == IQ_MODE_NORMAL || mode == IQ_MODE_HALFTONE) return IQ_S_NODATA;
            *pDitherMask = database_->GetDitherMask(bitDepth, mode, screen);
            return S_OK;
        });
    }

    HRESULT GetGammaTable(tag_IQMode mode, tag_IQScreen screen, LONG contrast, LONG darkness, LONG bitDepth,
                          const WCHAR* pMarkingEngine, tag_IQGammaTable* pGammaTable) override {
        TraceStep("GetGammaTable entered: mode is ", NameOf(mode), ", screen is ", NameOf(screen),
                  ", contrast is ", contrast, ", darkness is ", darkness, ", bit depth is ", bitDepth,
                  ", marking engine is ", NameOf(pMarkingEngine));
        return Answer("GetGammaTable", "bad gamma table pointer!", {pGammaTable}, [&] {
            *pGammaTable = {};
            // Answered before the engine and the levels are looked at, so even an unknown engine
            // gets IQ_S_NODATA here.
            if (bitDepth == 8) return IQ_S_NODATA;
            Responses responses;
            responses.reference = database_->GetReferenceResponse();
            responses.engine = database_->GetEngineResponse(pMarkingEngine, bitDepth, mode, screen);
            if (mode == IQ_MODE_TEXT) {
                TraceStep("GetMarkingEngineResponse: setting contrast to 0 for Text mode");
                // Replaces the client's contrast before the lookup, so in this mode 0 and 6 give
                // the same table, and a contrast out of range isn't noticed.
                contrast = 0;
            }
            responses.contrast = database_->GetContrastTable(pMarkingEngine, bitDepth, mode, contrast);
            responses.darkness = database_->GetDarkness(pMarkingEngine, bitDepth, mode, darkness);
            const auto table = CalculateGamma(responses);
            auto entries =
                Allocate<BYTE>(table.size(), "Calculate gamma: out of memory allocating gamma table");
            std::ranges::copy(table, entries.get());
            *pGammaTable = {static_cast<LONG>(table.size()), entries.release()};
            return S_OK;
        });
    }

    HRESULT GetAutoExposureTables(tag_IQMode mode, LONG bitDepth, const WCHAR* pMarkingEngine,
                                  tag_IQGammaTables* pGammaTables, tag_IQGammaTable* pDefaultTable,
                                  tag_IQGammaTable* pBinLUT) override {
        TraceStep("GetAutoExposureTables entered: mode is ", NameOf(mode), ", bit depth is ", bitDepth,
                  ", marking engine is ", NameOf(pMarkingEngine));
        return Answer(
            "GetAutoExposureTables", "bad table pointer!", {pGammaTables, pDefaultTable, pBinLUT}, [&] {
                *pGammaTables = {};
                *pDefaultTable = *pBinLUT = {};
                if (bitDepth == 8 || mode == IQ_MODE_HALFTONE || mode == IQ_MODE_PHOTO) return IQ_S_NODATA;
                constexpr std::size_t levels = 12;
                auto tables = Allocate<tag_IQGammaTable>(
                    levels, "GetAutoExposureTables, out of memory allocating tables");
                // All 14 tables are loaded before the first is detached. Should one fail to load,
                // the local owners still hold what was loaded, and the client's three structures
                // stay empty.
                std::vector<CIQDatabase::ByteTable> all;
                for (LONG i = 0; i < layout::exposureTables; ++i)
                    all.push_back(database_->GetAutoExposureTable(pMarkingEngine, bitDepth, mode, i));
                // Places 0 to 11 go into the array, 12 becomes the default table and 13 the one
                // for pBinLUT.
                for (std::size_t i = 0; i < levels; ++i) tables[i] = all[i].Detach();
                *pGammaTables = {levels, tables.release()};
                *pDefaultTable = all[levels].Detach();
                *pBinLUT = all[levels + 1].Detach();
                return S_OK;
            });
    }

    HRESULT GetAutoExposureParams(tag_IQAutoExParams* pAutoExParams) override {
        TraceStep("GetAutoExposureParams entered...");
        // The struct isn't emptied first: it is assigned once the parameters have been read, and
        // keeps its old contents if that fails.
        return Answer("GetAutoExposureParams", "bad param struct pointer!", {pAutoExParams}, [&] {
            *pAutoExParams = database_->GetAutoExposureParams();
            return S_OK;
        });
    }

    HRESULT GetVersion(WCHAR** ppVersion) override {
        TraceStep("GetVersion entered");
        return Answer("GetVersion", "bad version string pointer!", {ppVersion}, [&] {
            *ppVersion = nullptr;
            // Two numbers of at most 11 characters, 7 fixed characters and the zero make 30, so
            // nothing is cut off. Version 1 and revision 1 give "05.01.01.0001".
            char text[40];
            std::snprintf(text, sizeof(text), "05.01.%.2d.%.4d", database_->GetVersion(),
                          database_->GetRevision());
            const std::u16string version = Widen(text);
            auto buffer =
                Allocate<WCHAR>(version.size() + 1, "GetVersion, could not allocate version buffer!");
            *std::ranges::copy(version, buffer.get()).out = 0;
            *ppVersion = buffer.release();
            return S_OK;
        });
    }

    HRESULT GetMarkingEngines(INT* pMeCount, WCHAR** ppMarkingEngines) override {
        TraceStep("GetMarkingEngines entered");
        return Answer("GetMarkingEngines",
                      pMeCount ? "bad ppMarkingEngines string pointer!" : "bad MeCount integer pointer!",
                      {pMeCount, ppMarkingEngines}, [&] {
                          *pMeCount = 0;
                          *ppMarkingEngines = nullptr;
                          // One block holds all names, engineNameLength characters apart, so the
                          // client finds name i at i * engineNameLength. The count is set after
                          // the allocation; if that fails, the client has 0 and null.
                          const std::u16string names = database_->MarkingEngineNames();
                          auto block = Allocate<WCHAR>(
                              names.size(), "GetMarkingEngines, could not allocate version buffer!");
                          std::ranges::copy(names, block.get());
                          *pMeCount = database_->CountMarkingEngines();
                          *ppMarkingEngines = block.release();
                          return S_OK;
                      });
    }

  private:
    // Nothing is done without a place for each answer. Results are told bare, without words for the caller.
    template <typename Query>
    static HRESULT Answer(const char* method, const char* complaint,
                          std::initializer_list<const void*> targets, const Query& query) {
        // Stays E_POINTER if a target is null; otherwise the query's own result, or that of its
        // exception, replaces it. An exception of the query ends here, since a COM method reports
        // by HRESULT.
        HRESULT result = E_POINTER;
        if (std::ranges::find(targets, nullptr) != targets.end()) {
            TraceError(method, ", ", complaint);
        } else {
            try {
                result = query();
            } catch (...) {
                result = CaughtResult();
            }
        }
        TraceStep(method, " returning ", NameOf(result));
        return result;
    }

    // A function try block, so that the trace tells which buffer couldn't be had. The exception
    // goes on to Answer, which makes it E_OUTOFMEMORY.
    template <typename T>
    static TaskBuffer<T> Allocate(std::size_t count, const char* complaint) try {
        return MakeTaskBuffer<T>(count);
    } catch (const std::bad_alloc&) {
        TraceError(complaint);
        throw;
    }

    // Declared before the database, so it is made first and destroyed last, and its lines enclose
    // the whole life of the database.
    const Trace trace_{ReadLogLevel(), this};  // tells of an object that can't be made, too
    // Optional so that the constructor's body can fill it and catch a failure. Once the
    // constructor is through it has a value, and the queries use it unchecked.
    std::optional<CIQDatabase> database_;
};

// Passes calls from another apartment on to the object. Each method names its member of ILumevance
// and hands the arguments to Call in the same order, with the output pointers as they are.
struct DatabaseProxy final : Proxy<ILumevance> {
    using Proxy::Proxy;

    HRESULT GetFilter(tag_IQMode mode, tag_IQAdjustment adjust, float xScaling, float yScaling, LONG bitDepth,
                      tag_IQFilter* filter) override {
        return Call(&ILumevance::GetFilter, mode, adjust, xScaling, yScaling, bitDepth, filter);
    }
    HRESULT GetDitherMask(tag_IQMode mode, tag_IQScreen screen, LONG bitDepth,
                          tag_IQDitherMask* mask) override {
        return Call(&ILumevance::GetDitherMask, mode, screen, bitDepth, mask);
    }
    HRESULT GetGammaTable(tag_IQMode mode, tag_IQScreen screen, LONG contrast, LONG darkness, LONG bitDepth,
                          const WCHAR* engine, tag_IQGammaTable* table) override {
        return Call(&ILumevance::GetGammaTable, mode, screen, contrast, darkness, bitDepth, engine, table);
    }
    HRESULT GetAutoExposureTables(tag_IQMode mode, LONG bitDepth, const WCHAR* engine,
                                  tag_IQGammaTables* tables, tag_IQGammaTable* defaultTable,
                                  tag_IQGammaTable* choice) override {
        return Call(&ILumevance::GetAutoExposureTables, mode, bitDepth, engine, tables, defaultTable, choice);
    }
    HRESULT GetAutoExposureParams(tag_IQAutoExParams* parameters) override {
        return Call(&ILumevance::GetAutoExposureParams, parameters);
    }
    HRESULT GetVersion(WCHAR** version) override { return Call(&ILumevance::GetVersion, version); }
    HRESULT GetMarkingEngines(INT* count, WCHAR** names) override {
        return Call(&ILumevance::GetMarkingEngines, count, names);
    }
};

}  // namespace

// Clients create the object by its progId, and the proxies entry ties ILumevance to DatabaseProxy
// for calls between apartments. Existing clients depend on these identifiers, so they have to stay
// as they are.
const ComServer comServer{
    .classes = {{.id = "D69902F2-D357-11D3-99C5-0060B0575A79",
                 .description = "LumevanceImpl Class",
                 .progId = "stoat.LumevanceImpl",
                 .create = CreateInstance<CLumevanceImpl>}},
    .library = {.id = "D69902E3-D357-11D3-99C5-0060B0575A79",
                .help = "Lumevance 1.0 Type Library",
                .locale = 0x0409},
    .proxies = {ProxyFor<DatabaseProxy>("ILumevance")},
};
