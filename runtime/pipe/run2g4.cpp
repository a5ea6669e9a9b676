// RUN2G4: black-and-white rows to Group 4.
#include "imaging/fax_coder.h"
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

class RunsToGroup4 : public Converter {
    // Other pages get no coder_ and pass as they are, as do those with a width of 0.
    bool Codes() const { return page.IsRaw() && page.IsBitonal() && page.width > 0; }

    void Begin(PageFormat& next) override {
        coder_.reset();
        if (!Codes()) return;
        next.compression = Group4;
        rows_.Reset(page.RowBytes());
        coder_ = std::make_unique<FaxCoder>(page.width);
    }

    void Convert(Block data) override {
        if (!coder_) return Output(data);
        rows_.Cut(data, [this](Block rows) { coder_->Add(rows); });
        PassCoded();
    }

    void Finish() override {
        if (!coder_) return;
        // Finishing may add coded data, so PassCoded follows once more before the rows are told
        // and the coder goes.
        coder_->Finish();
        PassCoded();
        OutputRows(coder_->Rows());
        coder_.reset();
    }

    void PassCoded() {
        Output(coder_->Coded());
        // Emptied after each output, so that no byte goes out twice and a long page doesn't pile
        // up in memory.
        coder_->Coded().clear();
    }

    UnitCutter rows_;
    std::unique_ptr<FaxCoder> coder_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeRun2G4(std::string_view) {
    return std::make_unique<RunsToGroup4>();
}
