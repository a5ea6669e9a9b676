// The steps in their order.
#include <algorithm>
#include <optional>

#include "drivers/brisca/page_cut.h"
#include "drivers/brisca/page_picture.h"
#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/plover/imaging/page_work.h"
#include "kit/scan/whole_page_stage.h"
#include "platform/system/fill_in.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"

namespace {

// `picture` is the value in the registry that keeps what a step has made: its number, 0 for none, counts on.
constexpr struct {
    // A name that stands twice, such as DebugDeskew, counts on one value: from 5, the page before
    // CutOutPage becomes 005 and the page after it 006.
    const char* picture;
    void (*step)(PageInWork& page);
} steps[] = {
    {"RowDebug", [](PageInWork&) {}},
    {"GammaDebug", AdjustTones},
    {"GFltDebug", RemoveDust},
    {"AutoSizeDebug", [](PageInWork&) {}},  // before and after
    {"DebugDeskew", [](PageInWork&) {}},
    {"SizeDebug", CutOutPage},
    {"DebugDeskew", [](PageInWork&) {}},
    {"AutoSizeDebug", [](PageInWork&) {}},
    {"BlankDebug", FindBlank},
    {"BinDebug", MakeBlackAndWhite},
    {"FltDebug", CleanPage},
    {"Rotate90", TurnPage},
    {"OcrDebug", ReadText},
};

// For whoever wants to see what the steps do: BinDebug005.bmp in the folder for temporary files.
class StepPictures {
  public:
    // The names are looked up once for the whole scan, so that pages needn't ask the registry when
    // none is wanted. Once one is, Keep reads the number afresh for each page.
    explicit StepPictures(std::string key) : key_(std::move(key)) {
        for (const auto& [picture, step] : steps)
            isWanted_ |= ReadRegistryNumber(HKEY_CURRENT_USER, key_.c_str(), picture).value_or(0) != 0;
    }

    void Keep(const char* name, const PageInWork& page) const {
        if (!isWanted_) return;
        const DWORD number = ReadRegistryNumber(HKEY_CURRENT_USER, key_.c_str(), name).value_or(0);
        if (number == 0) return;
        brisca::SaveBitmap(TempFolder() + "\\" + FillIn("%s%03d.bmp", {name, number}), page.image,
                           page.work.dotsPerInch);
        // Written back after the picture is saved, so that the next one gets a name of its own: 5
        // gives BinDebug005.bmp and leaves 6.
        WriteRegistryNumber(HKEY_CURRENT_USER, key_.c_str(), name, number + 1);
    }

  private:
    const std::string key_;
    bool isWanted_ = false;
};

// Every page of a chosen size has that size, also where the scanner has ended it early.
void FillUp(PageInWork& page, LONG lines) {
    // Pages that are cut or straightened get their size from CutOutPage, and those with fewer than
    // 8 bits are left as they are. A page told to have 551 lines that came with 400 is brought to
    // 551.
    PageImage& image = page.image;
    if (page.work.cuts || page.work.straightens || image.bits < 8 || image.lines >= lines) return;
    image = brisca::TakePart(image, 0, 0, image.width, lines);
}

// Takes each raw page through the steps and delivers it, or, for folded sheets, holds one side
// back until the other has come. Blank sides are dropped as soon as they are found, unless they
// may have to be joined.
class PloverPageStage final : public WholePageStage {
  public:
    explicit PloverPageStage(PloverDriverC& driver)
        : front_(driver, 1),
          back_(driver, -1),
          joinsSides_(driver.GetTagLong("TagSpreadSize") != 0),
          readsText_(front_.text || back_.text),
          pictures_("Software\\Brisca Electronics Inc.\\" + driver.GetModuleScannerName() + "\\General"),
          libraries_(front_, back_) {
        brisca::Log("CustomFilterPages Start");
    }

  private:
    struct Side {
        LONG sheet;
        bool isFront, isBlank;
        std::string text;
        WholePage page;
    };

    void Process(WholePage page) override {
        const auto [isFront, sheet, newTones] = page.TakeNote<PageNote>().value_or(PageNote{});
        // What isn't a raw picture passes through untouched, with its tags as they came.
        if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));
        // Read while the page still has its picture and tags; the picture is moved out on the next
        // line.
        const LONG told = page[tag::ImageLength];
        PageInWork work{isFront ? front_ : back_, libraries_, page.TakeImage()};
        if (work.image.lines == 0) return Deliver(std::move(page));
        FillUp(work, told);
        // Must come before the first step, as AdjustTones works with these.
        if (newTones) work.tones = *newTones;
        brisca::Log("BeginFilterProcess");
        for (const auto& [picture, step] : steps) {
            step(work);
            // Asked after each step, so a blank side skips the work that follows FindBlank. With
            // joined sides it goes on, because the other side may have something on it.
            if (work.isBlank && !joinsSides_) {
                // Kept for its tags: the back of the same sheet takes over the cheque line and
                // barcodes below.
                if (isFront) leftOut_ = {sheet, std::move(page)};
                return;
            }
            pictures_.Keep(picture, work);
        }
        if (work.work.cuts)
            for (const int tag : {tag::XPosition, tag::YPosition}) page.Take(tag);  // no longer true
        if (readsText_) page.Set(tag::PrintedText, work.text);  // none: not that of the side before
        if (work.work.recognisesDirection) page.Set(tag::RecognizedAngle, work.direction);  // 0: unknown
        brisca::Log("EndFilterProcess");
        brisca::Log("CustomFilterPages Image Data (1Page) Send, %d[bytes]", {work.image.data->Count()});
        page.SetImage(std::move(work.image));
        if (!isFront && leftOut_.sheet == sheet)  // the only page of this cheque
            for (const int tag : {tag::ChequeLine, tag::BarcodeText, tag::BarcodeType})
                page.TakeOver(tag, leftOut_.front);
        if (!joinsSides_) return Deliver(std::move(page));
        Join({sheet, isFront, work.isBlank, std::move(work.text), std::move(page)});
    }

    // One that lacks the other side is delivered alone. Blank ones count only where all of the sheet is blank.
    void Join(Side side) {
        // A side of another sheet shows that the waiting one has no partner, so no more than one
        // ever waits.
        if (!first_ || first_->sheet != side.sheet) {
            DeliverFirst();
            first_ = std::move(side);
            return;
        }
        // Emptied at once, so that DeliverFirst can't deliver this side a second time.
        Side first = *std::exchange(first_, std::nullopt);
        if (first.isBlank && side.isBlank) return;
        // Whichever came first, the front's page is the one that lives on and takes the joined
        // picture.
        Side &front = first.isFront ? first : side, &back = first.isFront ? side : first;
        // The higher value of the two holds for the joined page, so a separator found on either
        // side counts.
        for (const int tag : {tag::ScannedPages, tag::FedSheets, tag::Sheet, tag::JobSeparatorDetected})
            front.page.Set(tag, std::max(front.page[tag], back.page[tag]));
        if (readsText_ && !back.text.empty())
            front.page.Set(tag::PrintedText, front.text.empty() ? back.text : front.text + '\n' + back.text);
        front.page.SetImage(JoinSides(front.page.TakeImage(), back.page.TakeImage()));
        Deliver(std::move(front.page));
    }
    void DeliverFirst() {
        if (first_ && !first_->isBlank) Deliver(std::move(first_->page));
        first_.reset();
    }
    // The waiting side has to go out before the base class ends the scan.
    void OnScanEnd() override {
        DeliverFirst();
        WholePageStage::OnScanEnd();
        brisca::Log("SDK_DRIVERC ThreadProcess   -->>  End process");
    }

    const PageWork front_, back_;
    // Members are initialised in the order they stand here: readsText_ and libraries_ need front_
    // and back_ to be ready.
    const bool joinsSides_, readsText_;
    const StepPictures pictures_;
    const MakerLibraries libraries_;
    std::optional<Side> first_;  // of a folded sheet
    struct {
        LONG sheet;
        WholePage front;
    } leftOut_{};
};

}  // namespace

std::unique_ptr<PageStage> MakePageStage(PloverDriverC& driver) {
    return std::make_unique<PloverPageStage>(driver);
}

PageImage Preview(PloverDriverC& driver, bool isFront, PageImage page) {
    const PageWork work(driver, isFront ? 1 : -1);
    // One side is shown, so its work stands for both.
    const MakerLibraries libraries(work, work);
    PageInWork inWork{work, libraries, std::move(page)};
    if (inWork.image.lines == 0) return std::move(inWork.image);
    // Reading changes tags rather than the picture and is left out. A blank page is still shown,
    // and no step pictures are kept.
    for (const auto& [picture, step] : steps)
        if (step != ReadText) step(inWork);
    // A member isn't moved by a plain return; without std::move the picture would be copied.
    return std::move(inWork.image);
}
