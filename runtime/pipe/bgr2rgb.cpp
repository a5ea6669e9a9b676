// BGR2RGB: colour pixels in the order of files. Pages that don't say they are blue, green, red pass as they
// are.
#include <utility>

#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

class ColorSorter : public Converter {
    bool Sorts() const { return page.IsRaw() && page.samples == 3 && page.bits == 8 && page.colorOrder == 1; }

    void Begin(PageFormat& next) override {
        next.colorOrder = 0;
        pixels_.Reset(3);
    }

    void Convert(Block data) override {
        if (!Sorts()) return Output(data);
        pixels_.Cut(data, [this](Block pixels) {
            for (std::size_t i = 0; i + 2 < pixels.size(); i += 3) std::swap(pixels[i], pixels[i + 2]);
            Output(pixels);
        });
    }

    UnitCutter pixels_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeBgr2Rgb(std::string_view) {
    return std::make_unique<ColorSorter>();
}
