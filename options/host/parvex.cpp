// The driver of a Parvex scanner: otter shows its set-up and keeps it, the pages show what it's worth.
#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <stdexcept>

#include "options/host/feeder.h"
#include "options/host/host.h"
#include "options/host/index_control.h"
#include "options/host/library.h"
#include "options/host/parvex_pages.h"
#include "options/host/parvex_values.h"
#include "options/shared/library_files.h"
#include "options/shared/memory_section.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/locale.h"
#include "platform/system/optional_library.h"

namespace {

constexpr char section[] = "Parvex";
constexpr int dotsPerInch = 150;
// Sheets are measured in sim units; this is how many of them make one dot of the image.
constexpr int dot = sim::unitsPerInch / dotsPerInch;

constexpr ParvexDriver driver = {.revision = 110};
constexpr ParvexBoard board = {.firmware = "2.11", .bootloader = "1.02", .version = 3, .level = 'D'};
constexpr ParvexScanner scanner = {.name = "Parvex TQ 40",
                                   .firmware = "1.37",
                                   .firmwareDate = "2003-12-08",
                                   .hasBack = 1,
                                   .hasColour = 1,
                                   .hasGrey = 1,
                                   .hasBlackAndWhite = 1};

// One set of values for the whole driver: otter changes it through ExchangeValue, and the cameras,
// the feeder and the previews read it. It is made at the first call.
ParvexValues& Values() {
    static ParvexValues values;
    return values;
}

// What the driver adds by itself, beside what otter sets up.
struct Tones {  // of black and white images; 128: as they are
    int brightness = 128, contrast = 128;
};
struct OwnOptions {
    std::array<LONG, 2> brightness = {128, 128}, contrast = {64, 64};  // as the main page has them
    LONG isEndorserOff = 0;
    std::string endorserText;

    // Sides count from 1, the arrays from 0. The main page's contrast runs from 0 to 127 and
    // becomes 64 to 191, so that its middle, 64, gives 128 and changes nothing. Brightness is kept
    // at 1 or more.
    Tones TonesOf(LONG side) const {
        const std::size_t i = static_cast<std::size_t>(side) - 1;
        return {std::max(brightness[i], 1), 64 + contrast[i]};
    }
};

OwnOptions& Own() {
    static OwnOptions own;
    return own;
}

// `visit` reads or writes each of them.
void VisitOwn(const auto& visit) {
    // The visitor gets references into the one set of options, so a visitor that reads the profile
    // fills them in directly. With the keys written only once, reading and writing can't drift
    // apart.
    OwnOptions& own = Own();
    visit("FrontBrightness", own.brightness[0]);
    visit("BackBrightness", own.brightness[1]);
    visit("FrontContrast", own.contrast[0]);
    visit("BackContrast", own.contrast[1]);
    visit("EndorserOff", own.isEndorserOff);
    visit("EndorserText", own.endorserText);
}

// Otter is given a plain function pointer, which can't carry an object along, so this passes the
// call on to the shared values.
LONG ExchangeValue(LONG value, LONG side, LONG operation, void* data) {
    return Values().Exchange(value, side, operation, data);
}

// --- What the options make of a picture ---

using Levels = std::array<int, 3>;  // red, green, blue

int FilterIndex(const Levels& colour) {
    // Five bits of red, six of green and five of blue make a number of 16 bits. Red 200, green 100
    // and blue 50 give 25, 25 and 6, so 25 * 2048 + 25 * 32 + 6 = 52006.
    return colour[0] >> 3 << 11 | colour[1] >> 2 << 5 | colour[2] >> 3;
}

// Makes the three kinds of image from one colour picture of a side. Each begins with EachDot and
// so with the colour filter; black and white is made from the finished grey image. The values are
// held by reference and must outlive the camera.
class Camera {
  public:
    Camera(const ParvexValues& values, LONG side, Tones tones = {})
        : values_(values), side_(side), tones_(tones) {}

    sim::Picture Colour(sim::Picture page) const {
        const std::vector<BYTE>& tones = values_.Table(SD_GAMMATABLE_COLOR, side_);  // blue, green, red
        const bool hasGamma = values_.Get(SD_USE_GAMMATABLE_COLOR, side_) != 0;
        // The page is changed while EachDot walks through it. That works because each dot has been
        // copied into colour before its three bytes are written.
        EachDot(page, [&](std::size_t place, Levels colour) {
            for (std::size_t i = 0; i < colour.size(); ++i)
                page.data[place + i] = hasGamma ? tones[(2 - i) * 256 + static_cast<std::size_t>(colour[i])]
                                                : static_cast<BYTE>(colour[i]);
        });
        return page;
    }

    sim::Picture Grey(const sim::Picture& page) const {
        sim::Picture grey = page;
        grey.bitsPerPixel = 8;
        // One byte for each dot and none to fill up the row.
        grey.rowBytes = static_cast<std::size_t>(page.width);
        grey.data.clear();
        // The factors in use without a setting add up to 255, so dividing by 255 keeps white at
        // 255 and black at 0. Factors set by the user may add up to more, hence the limit further
        // down.
        const auto factors = values_.Get(SD_USE_KFACTOR, side_)
                                 ? values_.Get<KFactors>(SD_KFACTOR, side_)
                                 : KFactors{.red = 77, .green = 150, .blue = 28};
        const std::vector<BYTE>&filter = values_.Table(SD_GRAYFILTER, side_),
              &tones = values_.Table(SD_GAMMATABLE_GRAY, side_);
        const bool hasFilter = values_.Get(SD_USE_GRAYFILTER, side_) != 0,
                   hasGamma = values_.Get(SD_USE_GAMMATABLE_GRAY, side_) != 0;
        EachDot(page, [&](std::size_t, const Levels& colour) {
            const int sum = colour[0] * factors.red + colour[1] * factors.green + colour[2] * factors.blue;
            // A grey filter takes the place of the weighted sum, so the factors have no effect
            // beside it. Gamma comes after either, with the level as its index.
            const auto level = static_cast<std::size_t>(
                hasFilter ? filter[static_cast<std::size_t>(FilterIndex(colour))] : std::min(sum / 255, 255));
            grey.data.push_back(hasGamma ? tones[level] : static_cast<BYTE>(level));
        });
        return grey;
    }

    sim::Picture BlackAndWhite(const sim::Picture& page) const {
        const auto options = values_.Get<ThresholdOptions>(SD_THRESHOLD_OPTION, side_);
        ZELK_IMG_PRM filters;
        // Any dynamic threshold other than 0 switches the method.
        filters.binaryMode = options.dynamicThreshold ? DynamicThreshold : FixedThreshold;
        filters.whiteLevel = options.useBackTracker != 0;
        filters.threshold = options.staticThreshold;
        filters.bright = static_cast<BYTE>(tones_.brightness);
        // The dynamic method takes its threshold in the field for contrast, so the main page's
        // contrast counts only with the fixed threshold.
        filters.contrast =
            options.dynamicThreshold ? options.dynamicThreshold : static_cast<BYTE>(tones_.contrast);
        filters.noise_matrix = static_cast<WORD>(options.noiseRemoval * options.noiseThreshold);
        filters.noise_kind = 1;
        return MakeBlackAndWhite(Grey(page), dotsPerInch, filters);
    }

  private:
    // Behind the colour filter.
    template <typename Visit>
    void EachDot(const sim::Picture& page, const Visit& visit) const {
        const std::vector<BYTE>& filter = values_.Table(SD_COLORFILTER, side_);
        const bool hasFilter = values_.Get(SD_USE_COLORFILTER, side_) != 0,
                   isCorrected = values_.Get(SD_USE_COLORFILTER_CORRECTION, side_) != 0;
        // Rows aren't looked at, only dots of three bytes one after another, so the page must have
        // no filling at the ends of its rows. PhotographSide sees to that with its widths.
        for (std::size_t place = 0; place + 2 < page.data.size(); place += 3) {
            Levels colour = {page.data[place], page.data[place + 1], page.data[place + 2]};
            if (hasFilter) {
                // Two bytes for each entry, the lower one first.
                const auto index = static_cast<std::size_t>(2 * FilterIndex(colour));
                const int found = filter[index] | filter[index + 1] << 8;
                // The bits that don't fit into the filter are lost, or come back with the correction.
                const auto join = [&](int high, int bits, int before) {
                    // Without the correction the highest bits are repeated at the bottom, so that
                    // 31 becomes 248 + 7 = 255 and white stays white. With it the dot's former low
                    // bits are used: a found 25 and a former 203 give 200 + 3 = 203.
                    const int lost = 8 - bits;
                    return high << lost | (isCorrected ? before & ((1 << lost) - 1) : high >> (bits - lost));
                };
                colour = {join(found >> 11, 5, colour[0]), join(found >> 5 & 63, 6, colour[1]),
                          join(found & 31, 5, colour[2])};
            }
            visit(place, colour);
        }
    }

    const ParvexValues& values_;
    const LONG side_;
    const Tones tones_;
};

// Where the two differ there is no paper.
sim::Picture FillBeside(sim::Picture onWhite, const sim::Picture& onBlack, DWORD colour) {
    // Paper looks the same in both pictures; only the backing is 255 in one and 0 in the other.
    // The colour goes in byte by byte, its lowest byte first, which again needs rows without
    // filling.
    for (std::size_t place = 0; place < onWhite.data.size(); ++place)
        if (onWhite.data[place] == 255 && onBlack.data[place] == 0)
            onWhite.data[place] = static_cast<std::uint8_t>(colour >> 8 * (place % 3));
    return onWhite;
}

// The order is also that of the places in SidePictures: colour is 0, grey 1, black and white 2.
constexpr DWORD kinds[] = {FrontColour, FrontGrey, FrontBlackAndWhite};
using SidePictures = std::array<std::optional<sim::Picture>, std::size(kinds)>;

DWORD ImagesOf(LONG side) {
    // The back's images are in the upper 16 bits. Shifted down they can be tested with the front's
    // constants, so the code behind this needs no second set.
    return Values().Get<DWORD>(SD_COLORMODE) >> (side == 1 ? 0 : 16);
}

// The values are a parameter so that a preview can show a side with untouched settings. The
// driver's own brightness and contrast are applied in either case.
SidePictures PhotographSide(const sim::Sheet& sheet, LONG side, const ParvexValues& values, DWORD images) {
    // With a multiple of 32 dots a row is a whole number of four-byte groups at 1, 8 and 24 bits a
    // dot. Widths are rounded down: 1275 dots become 1248.
    constexpr int step = 32 * dot;  // rows of whole 32 bits
    constexpr int shortest = 11 * sim::unitsPerInch;
    const auto deskew = values.Get<DeskewOptions>(SD_DESKEW_OPTION, side);
    // Cropping is read from the front for both sides. Without it a short sheet still gives 11
    // inches, and the backing shows below the paper.
    const bool isCropped = values.Get<ParvexFrame>(SD_FRAME, 1).crop != 0;
    sim::Sheet seen = sheet;
    // Straightening is played by laying the copied sheet straight; the caller's sheet keeps its
    // skew.
    if (deskew.doDeskew) seen.skew = 0;
    const auto take = [&](std::uint8_t backing) {
        return *TakePicture(seen, side == 1 ? sim::SheetSide::Front : sim::SheetSide::Back,
                            {.xResolution = dotsPerInch,
                             .yResolution = dotsPerInch,
                             .width = sheet.width / step * step,
                             .length = isCropped ? sheet.length : std::max(sheet.length, shortest),
                             .kind = sim::ImageKind::Colour,
                             .backing = backing});
    };
    const Camera camera(values, side, Own().TonesOf(side));
    SidePictures pictures;
    // A backing has only one level and can't have a colour, so the colour image is taken on white
    // and on black and filled in afterwards. For the other two the grey fill level serves as the
    // backing itself.
    if (images & FrontColour) pictures[0] = camera.Colour(FillBeside(take(255), take(0), deskew.fillColor));
    if (images & FrontGrey) pictures[1] = camera.Grey(take(deskew.fillColorGray));
    if (images & FrontBlackAndWhite) pictures[2] = camera.BlackAndWhite(take(deskew.fillColorGray));
    return pictures;
}

std::vector<sim::Picture> PhotographSheet(const sim::Sheet& sheet) {
    std::vector<sim::Picture> pages;
    // The pages come out front first, and on each side in the order colour, grey, black and white.
    // Kinds that weren't asked for leave no gap.
    for (const LONG side : {1, 2})
        for (std::optional<sim::Picture>& picture : PhotographSide(sheet, side, Values(), ImagesOf(side)))
            if (picture) pages.push_back(std::move(*picture));
    return pages;
}

// --- Previews ---

// With its header and colours in front, the lowest row first.
std::vector<BYTE> PackBitmap(const sim::Picture& picture) {
    BITMAPINFOHEADER header;
    header.biWidth = picture.width;
    header.biHeight = picture.rows;
    header.biBitCount = static_cast<WORD>(picture.bitsPerPixel);
    const auto* bytes = reinterpret_cast<const BYTE*>(&header);
    std::vector<BYTE> bitmap(bytes, bytes + sizeof(header));
    // 1 bit needs two colours, 8 bits need 256, and 24 bits need none, as the dots hold their
    // colours themselves.
    const int colours = picture.bitsPerPixel <= 8 ? 1 << picture.bitsPerPixel : 0;
    for (int i = 0; i < colours; ++i) {
        const auto level = static_cast<BYTE>(colours == 2 ? 255 * (1 - i) : i);  // 1 is black
        bitmap.insert(bitmap.end(), {level, level, level, 0});
    }
    for (int row = picture.rows - 1; row >= 0; --row) {
        const std::size_t start = bitmap.size();
        const auto dots = picture.Row(row);
        bitmap.insert(bitmap.end(), dots.begin(), dots.end());
        // Bitmaps have blue first, the pictures red. The swap comes before the row is filled up,
        // so it touches dots only.
        for (std::size_t i = start; picture.bitsPerPixel == 24 && i + 2 < bitmap.size(); i += 3)
            std::swap(bitmap[i], bitmap[i + 2]);
        // Rows of a bitmap end on a multiple of four bytes: 5 bytes become 8.
        bitmap.resize(start + (dots.size() + 3) / 4 * 4);
    }
    return bitmap;
}

// Opening a sheet gives all three kinds of both sides as scanned; any other operation gives the
// chosen kinds with the present settings. A kind that isn't wanted gets a null pointer.
void Preview(const std::vector<sim::Sheet>& sheets, ParvexOperation operation, LONG number,
             ParvexPreview& preview) {
    // The preview holds bare pointers into these bitmaps, so they are kept until the next sheet is
    // opened. More can be added meanwhile: if the outer vector grows, the inner ones are moved and
    // their bytes stay where they are.
    static std::vector<std::vector<BYTE>> bitmaps;  // until the next
    static const ParvexValues untouched;
    // Sheets are numbered from 1, so the number must lie between 1 and the size of the stack.
    const sim::Sheet& sheet = sheets[static_cast<std::size_t>(number) - 1];
    const auto keep = [&](const std::optional<sim::Picture>& picture) -> const void* {
        return picture ? bitmaps.emplace_back(PackBitmap(*picture)).data() : nullptr;
    };
    if (operation == PREVIEW_OPEN) bitmaps.clear();
    for (const LONG side : {1, 2}) {
        ParvexPreview::Side& images = preview.sides[side - 1];
        const SidePictures pictures =
            operation == PREVIEW_OPEN
                ? PhotographSide(sheet, side, untouched, FrontColour | FrontGrey | FrontBlackAndWhite)
                : PhotographSide(sheet, side, Values(), ImagesOf(side));
        (operation == PREVIEW_OPEN ? images.scanned : images.processed) =
            ParvexPreview::Images{keep(pictures[0]), keep(pictures[1]), keep(pictures[2])};
    }
}

// Filters worth choosing: print in one colour goes, the rest stays.
void WriteFilters() {
    // One entry for each number that FilterIndex can give, 2 to the power of 16.
    constexpr std::size_t header = 54, colours = 65536;
    const std::string folder = JoinPath(HostFolder(), "FIL\\");
    MakeSureDirectoryPathExists(folder.c_str());
    const char* names[] = {"Without red", "Without green", "Without blue"};
    for (std::size_t dropped = 0; dropped < std::size(names); ++dropped) {
        std::string grey = std::string("DD") + std::string(header - 2, '\0'), colour = grey, low;
        grey[10] = 1, colour[10] = 2;
        for (std::size_t i = 0; i < colours; ++i) {
            // The reverse of FilterIndex, spread over 0 to 255 again: 31 becomes 255 and 16
            // becomes 131.
            const Levels levels = {static_cast<int>((i >> 11) * 255 / 31),
                                   static_cast<int>((i >> 5 & 63) * 255 / 63),
                                   static_cast<int>((i & 31) * 255 / 31)};
            const int others = std::max(levels[(dropped + 1) % 3], levels[(dropped + 2) % 3]);
            constexpr int clearly = 40;
            // A colour goes only if it outshines both others by more than 40. Pure red, 255
            // against 0, turns into 65535, which is white; grey and white have equal parts and
            // stay.
            const std::size_t kept = levels[dropped] > others + clearly ? colours - 1 : i;
            // The dropped colour's own level is the grey level: print in that colour is as bright
            // there as the paper, while black stays 0.
            grey += static_cast<char>(levels[dropped]);
            // In the file all the high bytes come first and then all the low ones, unlike the
            // pairs that EachDot reads, so the low bytes are collected apart and added at the end.
            colour += static_cast<char>(kept >> 8);
            low += static_cast<char>(kept);
        }
        const std::string end(2, '\0');
        WriteWholeFile(folder + names[dropped] + " (gray).DD", grey + end);
        WriteWholeFile(folder + names[dropped] + ".DD", colour + low + end);
    }
}

// What can't be seen on the pages.
void TellFeeder() {
    std::printf("The feeder is set to paper thickness %d and waits %d s for paper.\n",
                Values().Get(SD_FEEDERADJUST), Values().Get(SD_IGNORE_PAPERSTATUS_TIMEOUT));
    if (Values().PanelMode(SD_ENDORSER_ONOFF) == PanelDecides)
        std::printf("Sheets are printed on by index mode %d.\n", Values().Get(SD_IA_RECALL_MODE));
}

// As otter's open pages have them.
DWORD FindImages(const AskLibrary& ask) {
    constexpr std::pair<const char*, DWORD> keys[] = {{"dlg_F_m_bColorImages", FrontColour},
                                                      {"dlg_F_m_bGrayImages", FrontGrey},
                                                      {"dlg_F_m_bBitonalImages", FrontBlackAndWhite},
                                                      {"dlg_B_m_bColorImages", BackColour},
                                                      {"dlg_B_m_bGrayImages", BackGrey},
                                                      {"dlg_B_m_bBitonalImages", BackBlackAndWhite}};
    OptionBlock pages;
    // An answer other than 0 means that the pages gave nothing, and the images last set are used
    // instead.
    if (ask({.function = DPE_FUNC_WRITE_DIALOG, .argument = reinterpret_cast<INT_PTR>(&pages)}))
        return Values().Get<DWORD>(SD_COLORMODE);
    const MemorySection section({static_cast<char*>(pages.data), pages.size}, "Start Pages {",
                                "} Pages Stop");
    DWORD images = 0;
    for (const auto& [key, image] : keys) {
        // Starts at 0 for each key, so that one answer can't carry over to the next.
        LONG isWanted = 0;
        section.Read(key, isWanted);
        if (isWanted) images |= image;
    }
    return images;
}

// The driver's own pages, and otter's behind them.
void ShowSetup(const AskLibrary& ask) {
    OwnOptions& own = Own();
    // Remembers an Apply, because the sheet can still be cancelled after it.
    bool isApplied = false;
    MainPage main([&](const MainPage& page) {
        isApplied = true;
        own.brightness = page.tones[MainPage::Brightness].sides;
        own.contrast = page.tones[MainPage::Contrast].sides;
    });
    main.tones[MainPage::Brightness].sides = own.brightness;
    main.tones[MainPage::Contrast].sides = own.contrast;
    // The page has no link to otter itself. The first function asks which images are chosen now,
    // the second lets otter test a choice and returns the vector as otter has left it.
    SidesPage sides(
        [&] { return FindImages(ask); },
        [&](DWORD images) {
            ParvexColourVector vector{.images = images, .task = ParvexColourVector::TestThese};
            ask({.function = DPE_FUNC_CHK_COLVECTOR, .argument = reinterpret_cast<INT_PTR>(&vector)});
            return vector.images;
        });
    EndorserPage endorser;
    endorser.isOff = own.isEndorserOff;
    endorser.text = own.endorserText;

    std::vector<PROPSHEETPAGE> pages = {main.MakePage(), sides.MakePage(), endorser.MakePage()};
    // The low byte of the language leaves out the country: 0x0407 becomes 7.
    AddLibraryPages(ask, pages, GetUserDefaultLangID() & 0xFF);
    PROPSHEETHEADER sheet;
    sheet.dwFlags = PSH_PROPSHEETPAGE;
    sheet.pszCaption = scanner.name;
    sheet.nPages = static_cast<UINT>(pages.size());
    sheet.ppsp = pages.data();
    const ParvexValues before = Values();
    // Only a positive result means that the sheet was closed with OK. The endorser's options are
    // taken over here and not by Apply.
    if (PropertySheet(&sheet) > 0) {
        own.isEndorserOff = endorser.isOff;
        own.endorserText = endorser.text;
    } else if (!isApplied) {
        // Otter changes the shared values while its pages are open, so a cancelled sheet needs the
        // copy made before. After an Apply they stay as they are.
        Values() = before;  // cameras and images have been tried out
    }
    // Otter is told in every case, whether the sheet was confirmed or cancelled.
    ask({.function = DPE_FUNC_W32_PAGESREMOVED});
}

}  // namespace

// Runs one session in a fixed order: load otter, offer it the previews, start it, read the
// settings, show the set-up, keep the settings, scan. The feeder is made after the set-up because
// it copies its checks from the values.
void RunParvex(const HostOptions& options) {
    WriteFilters();
    const OptionalLibrary otter("otter.dll", {"InitOptDll", "ExtOpt"});
    if (!otter) throw std::runtime_error("otter.dll isn't there.");
    const std::vector<sim::Sheet> sheets = sim::ReadStack(options.paper);
    // Without sheets no preview is offered, since Preview would have none to index.
    if (!sheets.empty())
        Values().OfferPreview(static_cast<LONG>(sheets.size()),
                              [&](ParvexOperation operation, LONG number, ParvexPreview& preview) {
                                  Preview(sheets, operation, number, preview);
                              });
    ParvexInfo info{.driver = &driver, .board = &board, .scanner = &scanner};
    ParvexFunctions functions{.exchange = &ExchangeValue};
    otter.Find<InitOptDllFunction>("InitOptDll")(&info, nullptr, &functions);
    // The request is a copy, and the profile and section are filled in here, so callers give only
    // the function and its argument.
    const auto ask = [&](ExtOptRequest request) {
        request.profile = hostSettings;
        request.section = section;
        return otter.Find<ExtOptFunction>("ExtOpt")(SCN_EXT_OPTIONS, &request);
    };
    ask({.function = DPE_FUNC_READPROFILE});
    // Leaves before anything is written or scanned.
    if (options.showsState) return PrintState(ask);
    CProfile ownSettings(hostSettings, "ParvexDriver");
    // A missing number keeps its default, which is handed in as the value to fall back on.
    VisitOwn([&](const char* key, auto& value) {
        if constexpr (std::is_same_v<decltype(value), LONG&>)
            value = ownSettings.Read(key, value);
        else
            value = ownSettings.ReadText(key);
    });
    if (options.showsSetup) ShowSetup(ask);
    VisitOwn([&](const char* key, const auto& value) { ownSettings.Write(key, value); });
    // Both are written whatever becomes of the other, as neither stands behind an && that could
    // skip it. Otter answers 0 when it has succeeded.
    const bool isOwnKept = ownSettings.Flush(), isKept = !ask({.function = DPE_FUNC_WRITEPROFILE});

    TellFeeder();
    Feeder feeder({.detectsDoubleFeed = Values().Get(SD_ULTRASONIC) != DoubleFeedOff,
                   .checksLength = Values().Get(SD_LENGTHCONTROL) != 0,
                   .isByHand = Values().Get(SD_INPUTMODE) == InputManual},
                  options.doubleFeed);
    const auto feed = [&](sim::Sheet& sheet, std::string&) {
        // Printing needs both a text and an endorser that isn't switched off. It is done before
        // the sheet is fed, so the images show it.
        const bool isPrinted = !Own().isEndorserOff && !Own().endorserText.empty();
        if (isPrinted) PrintOnSheet(sheet, Own().endorserText);
        return feeder.Feed(sheet);
    };
    ScanStack(options, feed, &PhotographSheet);
    // Comes last on purpose: if the settings couldn't be kept, the pages have been scanned all the
    // same.
    RequireKept(isOwnKept && isKept);
}
