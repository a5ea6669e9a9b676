// The steps in their order, and what becomes of sheets that part jobs.
#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/curlew/imaging/page_work.h"
#include "drivers/brisca/trace.h"
#include "kit/scan/whole_page_stage.h"
#include "platform/system/time.h"

namespace {

class CurlewPageStage final : public WholePageStage {
  public:
    CurlewPageStage(CurlewDriverC& driver, PatchSheets& patchSheets)
        : work_(driver), libraries_(work_), patchSheets_(patchSheets) {}

  private:
    // Runs once for each side. A return without Deliver drops the side for good, so whatever a
    // dropped side has to tell later ones must be in patchSheets_ by then.
    void Process(WholePage page) override {
        const auto side = page.TakeNote<SideNote>().value_or(SideNote{});
        const auto sheet = page.TakeNote<MeasuredSheet>().value_or(MeasuredSheet{});
        if (!work_.HasSteps() || !page.IsRaw() || page.data.empty()) return Deliver(std::move(page));
        PageInWork work{work_, libraries_, side, page.TakeImage(), sheet};
        PageImage& image = work.image;
        // The surplus goes first, so that no later step measures, tests or crops by lines that
        // only the other side had. A surplus beyond the page's length gives 0 lines, not a
        // negative count.
        image.lines = std::max(image.lines - side.surplusLines, 0);
        image.data->Shorten(static_cast<std::size_t>(image.lines) * image.rowBytes);
        if (image.lines == 0) return Deliver(std::move(page));

        CutOutPage(work);
        AdjustTones(work);
        if (work_.cutsOut)
            for (const int tag : {tag::XPosition, tag::YPosition}) page.Take(tag);  // no longer true
        auto& [isPatch, newJob, lastJob] = patchSheets_;
        // Only the front is searched. The back finds the answer still in patchSheets_, which
        // outlives this stage, and so shares the fate of its sheet.
        if (side.isFront) isPatch = PartsJobs(work);
        if (page.Take(tag::JobSeparatorDetected).value_or(0) != 0 || isPatch ||
            (side.isFront && work_.simulatesPatch)) {
            newJob = isPatch && work_.keepsPatchSheets ? PatchSheets::BehindDelivered : PatchSheets::Begins;
            lastJob = GetTickCount();
        }
        if (isPatch && !work_.keepsPatchSheets) return;
        // The front of a kept patch sheet goes out even if it would pass for blank; its back has
        // to stand the test.
        if (!(isPatch && side.isFront) && IsBlank(work)) return;
        MakeBlackAndWhite(work);
        if (!isPatch) CropToContent(work);
        Invert(work);
        page.SetImage(std::move(work.image));
        // Blank and patch sides never get here with the news, so newJob waits for the first
        // ordinary page that is delivered. The exchange clears it, and the page after that one
        // doesn't begin a job again.
        if (!isPatch && newJob) {
            brisca::Log("ExecBatchSep");
            page.Set(tag::JobSeparatorDetected, 1);
            page.Set(tag::DetectJobSeparator, std::exchange(newJob, PatchSheets::NoJob));
        }
        Deliver(std::move(page));
    }

    // Must stay above libraries_: members are built in the order of their declaration, and
    // libraries_ reads work_.
    const PageWork work_;
    const MakerLibraries libraries_;
    PatchSheets& patchSheets_;
};

}  // namespace

std::unique_ptr<PageStage> MakePageStage(CurlewDriverC& driver, PatchSheets& patchSheets) {
    return std::make_unique<CurlewPageStage>(driver, patchSheets);
}

PageImage Preview(CurlewDriverC& driver, bool isFront, PageImage page) {
    if (page.lines == 0) return page;
    const PageWork work(driver);
    const MakerLibraries libraries(work);
    PageInWork inWork{work, libraries, driver.DescribeSide(isFront), std::move(page)};
    // The same order as in Process, without the tests for blanks and patch codes: a preview always
    // shows its page and leaves the remembered patch sheets alone.
    for (const auto step : {CutOutPage, AdjustTones, MakeBlackAndWhite, CropToContent, Invert}) step(inWork);
    return std::move(inWork.image);
}
