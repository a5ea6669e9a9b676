// A driver for a scanner that indexes by patch sheets: marten sets it up.
#include <stdexcept>

#include "options/host/host.h"
#include "options/host/index_control.h"
#include "options/marten.h"
#include "platform/system/optional_library.h"

namespace {

constexpr char section[] = "Indexing";

struct Blocks {
    IndexControlBlock control{};
    IndexParameterBlock parameters{};
};

// A new scanner counts pages, and chapters at patch code II.
Blocks MakeFirstSetup() {
    Blocks blocks;
    IndexParameters parameters;
    parameters.searchesFront = 1;
    parameters.levelFormat = ZeroPadded;
    parameters.flagDelimiter = "-";
    for (IndexParameters::Counter& counter : parameters.counters) counter.increment = 1;
    parameters.counters[0].digits = parameters.counters[1].digits = 3;
    parameters.counters[0].format = parameters.counters[1].format = ZeroPadded;
    parameters.counters[0].delimiter = ".";
    WriteParameters(blocks.parameters, parameters);
    IndexActions newChapter;
    newChapter[HasActions] = newChapter[IncrementCounter + 2] = newChapter[ResetCounter] =
        newChapter[KeepCounters] = 1;
    WriteActions(blocks.control, PatchII, newChapter);
    return blocks;
}

}  // namespace

void RunIndexing(const HostOptions& options) {
    const OptionalLibrary marten(
        "marten.dll", {"Initmarten", "SetDataPointers", "LoadProfile", "SaveProfile", "DlgIndexControl"});
    if (!marten) throw std::runtime_error("marten.dll isn't there.");
    const MartenStart start;
    marten.Find<InitmartenFunction>("Initmarten")(&start);
    Blocks blocks = MakeFirstSetup();
    marten.Find<SetDataPointersFunction>("SetDataPointers")(blocks.control.data(), blocks.parameters.data(),
                                                            nullptr);

    CProfile settings(hostSettings, section);
    marten.Find<IndexProfileFunction>("LoadProfile")(&settings);
    if (options.showsSetup) marten.Find<DlgIndexControlFunction>("DlgIndexControl")();
    marten.Find<IndexProfileFunction>("SaveProfile")(&settings);

    IndexControl control(blocks.control, blocks.parameters);
    bool isStopped = false;
    ScanStack(options, [&](sim::Sheet& sheet, std::string& remark) {
        if (isStopped) return false;
        const IndexControl::Outcome outcome = control.Feed(sheet);
        isStopped = outcome.isLast;
        if (!outcome.index.empty()) remark = ", index \"" + outcome.index + "\"";
        return !outcome.isDiscarded;
    });
}
