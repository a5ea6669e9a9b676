// QELINV: grey and black-and-white pages with 0 for black, which JPEG and most viewers expect.
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

class Inverter : public Converter {
    bool Inverts() const { return page.IsRaw() && page.samples == 1 && page.photometric == WhiteIsZero; }

    void Begin(PageFormat& next) override {
        if (Inverts()) next.photometric = BlackIsZero;
    }

    void Convert(Block data) override {
        if (Inverts()) {
            for (BYTE& pixels : data) pixels = static_cast<BYTE>(~pixels);
        }
        Output(data);
    }
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelInv(std::string_view) {
    return std::make_unique<Inverter>();
}
