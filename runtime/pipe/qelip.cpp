// QELIP: the place of image processing in a pipe. Pages pass as they are.
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

class PassThrough : public Converter {
    void Begin(PageFormat&) override {}
    void Convert(Block data) override { Output(data); }
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelIp(std::string_view) {
    return std::make_unique<PassThrough>();
}
