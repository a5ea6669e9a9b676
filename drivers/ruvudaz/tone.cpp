// The tone tables that go to the scanner once a batch.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/settings_tone.h"

using namespace ruvudaz;

ToneTable RuvudazDriverC::GetToneTable() {
    enum { Automatic = -1, Normal, Soft, Sharp, Custom, Download };
    if (host_.processes) return MakeToneTable({});  // the host does it
    switch (GetTagLong("Gamma")) {
        case Automatic:
        case Normal: return MakeToneTable({});
        case Soft: return softTone;
        case Sharp: return sharpTone;
        case Download: return LoadedTone(*this);
        // Custom lands here, and so does any number that the enum doesn't know.
        default: return CustomTone(*this);
    }
}

// The front's table comes first and the back's second, since SendToneTables numbers the sides by
// their place.
std::vector<ToneTable> RuvudazDriverC::MakeToneTables() {
    std::vector<ToneTable> tables{GetToneTable()};
    if (Scan().IsDuplex() && Model().hasBackTone) {
        // It needs a name: an unnamed temporary would be gone before GetToneTable runs for the
        // back.
        const KeyValue back(GetTag(tag::Window), -1);
        tables.push_back(GetToneTable());
    }
    return tables;
}

void RuvudazDriverC::SendToneTables() {
    int side = 0;
    // Taking the tables leaves toneTables_ empty, so a second call sends nothing until new ones
    // are stored.
    for (const ToneTable& table : std::exchange(toneTables_, {})) {
        LUT data;
        std::ranges::copy(table, data.Data.Span().begin());
        device_.Understands([&] { device_.SendData(ToneData, data, side); });  // else pages have its own tone
        ++side;
    }
}
