// A driver for a scanner that indexes by patch sheets: marten sets it up.
#include <stdexcept>

#include "options/host/host.h"
#include "options/host/index_control.h"
#include "options/marten.h"
#include "platform/system/optional_library.h"

namespace {

constexpr char section[] = "Indexing";

}  // namespace

void RunIndexing(const HostOptions& options) {
    const OptionalLibrary marten(
        "marten.dll", {"Initmarten", "SetDataPointers", "LoadProfile", "SaveProfile", "DlgIndexControl"});
    if (!marten) throw std::runtime_error("marten.dll isn't there.");
    const MartenStart start;
    marten.Find<InitmartenFunction>("Initmarten")(&start);
    IndexSetup blocks = MakeFirstIndex();
    // marten gets pointers into `blocks`, not copies, so they have to stay in place while it
    // loads, shows and saves the settings.
    marten.Find<SetDataPointersFunction>("SetDataPointers")(blocks.control.data(), blocks.parameters.data(),
                                                            nullptr);

    CProfile settings(hostSettings, section);
    // The stored settings come over those of a new scanner before the dialog opens.
    marten.Find<IndexProfileFunction>("LoadProfile")(&settings);
    if (options.showsSetup) marten.Find<DlgIndexControlFunction>("DlgIndexControl")();
    // Saved even if the dialog wasn't shown.
    marten.Find<IndexProfileFunction>("SaveProfile")(&settings);
    const bool isKept = settings.Flush();

    // Built only now, because IndexControl copies the blocks and wouldn't see later changes.
    IndexControl control(blocks.control, blocks.parameters);
    bool isStopped = false;
    ScanStack(options, [&](sim::Sheet& sheet, std::string& remark) {
        if (isStopped) return false;
        const IndexControl::Outcome outcome = control.Feed(sheet);
        // The sheet that asks for the stop still gives its pages unless it is discarded; the
        // refusal above begins with the next one.
        isStopped = outcome.isLast;
        if (!outcome.index.empty()) remark = ", index \"" + outcome.index + "\"";
        return !outcome.isDiscarded;
    });
    RequireKept(isKept);
}
