/*
 * Scans pages through the computer's default TWAIN source and hands them on as rows of pixels.
 * ScanWithTwain opens the source, sets what the wish asks for unless the user does so in the
 * source's window, enables it and waits until it is ready. HandOver then fetches one bitmap at a
 * time, and EndTransfer tells whether another follows. Errors are thrown with the source's
 * condition in words, and a user who gives up causes Cancelled.
 */
#include "tools/acquire/twain_scan.h"

#include <algorithm>
#include <stdexcept>

#include "platform/window/screen.h"
#include "tools/acquire/twain_application.h"

namespace {

std::string Words(TW_UINT16 condition) {
    switch (condition) {
        case TWCC_NODS: return "No TWAIN source is installed.";
        case TWCC_PAPERJAM: return "The paper is jammed.";
        case TWCC_LOWMEMORY: return "There isn't enough memory for this page.";
        default: return "The source couldn't scan (" + std::to_string(condition) + ").";
    }
}

void Expect(TwainApplication& application, bool isDone) {
    if (!isDone) throw std::runtime_error(Words(application.Condition()));
}

// What a source refuses stays as it is.
void Choose(TwainApplication& application, const ScanWish& wish) {
    const int pixels = wish.bits == 24 ? TWPT_RGB : wish.bits == 8 ? TWPT_GRAY : TWPT_BW;
    // The one setting here that must succeed in any case: without it the pages would have the
    // wrong kind of pixels.
    Expect(application, application.SetNumber(ICAP_PIXELTYPE, pixels));
    // The unit comes before the resolutions, which are measured in it.
    application.SetNumber(ICAP_UNITS, TWUN_INCHES);
    application.SetMeasure(ICAP_XRESOLUTION, wish.dotsPerInch);
    application.SetMeasure(ICAP_YRESOLUTION, wish.dotsPerInch);
    // A source without a feeder may refuse the switch even when it is turned off, so a refusal
    // matters only if the feeder is wanted. The same goes for both sides below.
    if (!application.SetSwitch(CAP_FEEDERENABLED, !wish.fromGlass) && !wish.fromGlass)
        throw std::runtime_error("This scanner has no feeder. Try --glass.");
    if (!application.SetSwitch(CAP_DUPLEXENABLED, wish.bothSides) && wish.bothSides)
        throw std::runtime_error("This scanner scans one side of the paper only.");
    application.SetNumber(ICAP_SUPPORTEDSIZES, TWSS_USLETTER);
}

// Whoever chooses in the source's window may want 256 colours. Our pages have greys or all colours.
Dib WithAllColours(const Dib& page) {
    const std::size_t rowBytes = DibRowBytes(page.width, 24);
    Dib result{page.width, page.lines, 24, page.dotsPerInch, {}, {}};
    result.pixels.resize(rowBytes * static_cast<std::size_t>(page.lines));
    for (int y = 0; y < page.lines; ++y) {
        // Each byte of the row is a number into the page's colours, so only pages of 8 bits may
        // come here.
        const std::uint8_t* const numbers = page.Rows().Row(y);
        std::uint8_t* dot = result.pixels.data() + rowBytes * static_cast<std::size_t>(y);
        for (int x = 0; x < page.width; ++x) {
            const RGBQUAD& colour = page.colours[numbers[x]];
            // RGBQUAD starts with blue in memory; our rows start with red, so the levels are
            // copied by name.
            for (const BYTE level : {colour.rgbRed, colour.rgbGreen, colour.rgbBlue}) *dot++ = level;
        }
    }
    return result;
}

bool HasPalette(const Dib& page) {
    const auto isColour = [](const RGBQUAD& colour) { return colour.rgbRed != colour.rgbBlue; };
    return page.bits == 8 && std::ranges::any_of(page.colours, isColour);
}

void HandOver(TwainApplication& application, const ScanWish& wish, const TakePage& takePage) {
    TW_UINT32 bitmap = 0;
    const TW_UINT16 answer = application.Call(DG_IMAGE, DAT_IMAGENATIVEXFER, MSG_GET, &bitmap);
    if (answer == TWRC_CANCEL) throw Cancelled();
    Expect(application, answer == TWRC_XFERDONE);
    const auto* const memory = static_cast<const std::uint8_t*>(GlobalLock(bitmap));
    auto page = memory ? ReadDib({memory, GlobalSize(bitmap)}) : std::nullopt;
    // The bitmap belongs to the application once it is transferred. It is freed before anything is
    // thrown, and `page` has pixels of its own by then.
    GlobalUnlock(bitmap);
    GlobalFree(bitmap);
    if (!page) throw std::runtime_error("The source has delivered a damaged page.");
    if (HasPalette(*page)) page = WithAllColours(*page);
    // Some bitmaps don't tell their resolution. A 0 is replaced by the one that was wished for.
    takePage(page->Rows(), page->dotsPerInch ? page->dotsPerInch : wish.dotsPerInch);
}

// Sources that can't tell may have some.
bool HasPaper(TwainApplication& application) {
    TW_CAPABILITY capability{CAP_FEEDERLOADED, 0, 0};
    if (application.Call(DG_CONTROL, DAT_CAPABILITY, MSG_GETCURRENT, &capability) != TWRC_SUCCESS)
        return true;
    TW_BOOL isLoaded = TRUE;
    constexpr std::size_t type = 2;  // bytes
    // The value lies behind the two bytes of its type. If the memory can't be locked, TRUE stays
    // and the scan is tried.
    if (const auto* const memory = static_cast<const std::uint8_t*>(GlobalLock(capability.hContainer)))
        std::memcpy(&isLoaded, memory + type, sizeof(isLoaded));
    GlobalUnlock(capability.hContainer);
    GlobalFree(capability.hContainer);
    return isLoaded;
}

}  // namespace

void ScanWithTwain(const ScanWish& wish, const TakePage& takePage) {
    if (wish.showsSettings && !HasScreen())
        throw std::runtime_error("The source's window needs a screen. Leave --settings out.");
    TwainApplication application("acquire");
    Expect(application, application.Open());
    if (!wish.showsSettings) {
        Choose(application, wish);
        if (!wish.fromGlass && !HasPaper(application)) return;
    }
    Expect(application, application.Enable(wish.showsSettings));
    // Anything but a ready page, such as a closed window, counts as the user's refusal.
    if (application.WaitForSource() != MSG_XFERREADY) throw Cancelled();
    // A ready source has at least one page, so the look at the count comes last. An unknown count,
    // -1, goes on as well, until the source says 0.
    do HandOver(application, wish, takePage);
    while (application.EndTransfer() != 0);
}
