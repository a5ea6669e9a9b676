// From settings to work.
#include "drivers/brisca/curlew/imaging/page_work.h"

#include <mutex>

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/trace.h"
#include "platform/system/errors.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"

using namespace brisca;

namespace {

// A dither value that isn't named here, an unknown or empty one too, counts as ByLevel, so a page
// that is to be black and white always gets one of the three ways.
PageWork::BlackAndWhite HowToBinarise(CurlewDriverC& driver) {
    if (!driver.MakesBlackAndWhite()) return PageWork::No;
    const std::string dither = driver.GetTag(tag::Dither).GetAscii();
    if (dither == "Text Enhanced") return PageWork::Text;
    return dither == "Error Diffusion" ? PageWork::ByDiffusion : PageWork::ByLevel;
}

// The setting has a bit for each of them.
std::string ChosenPatchCodes(CurlewDriverC& driver) {
    if (!driver.PartsByPatchCodes()) return {};
    constexpr std::string_view codes = "1234T6";
    std::string chosen;
    // Bit 0 stands for code 1, bit 4 for T. A setting of 5 has bits 0 and 2, which gives "13". The
    // order of the letters in `codes` is thus the layout of the setting.
    for (std::size_t bit = 0; bit < codes.size(); ++bit)
        if (driver.GetTagLong("DetectPatchType") >> bit & 1) chosen += codes[bit];
    return chosen;
}

// One of the functions is enough: older libraries lack some. Users are told once, and go on.
OptionalLibrary Load(const char* name, std::initializer_list<const char*> functions) {
    // Each function is tried in a call of its own, so the first one that is found decides. A
    // caller must still look up the function it wants, since the library may have come in for
    // another.
    for (const char* function : functions)
        if (OptionalLibrary library = FindMakerLibrary(name, {function})) return library;
    // The error number is read first, before the log, the lock or the settings can replace the
    // thread's last error.
    const std::string text = FillIn("Could not LoadLibrary(\"%s\") (%d)", {ToUpper(name), GetLastError()});
    Log(text);
    static std::mutex lock;
    static std::string told;
    const std::lock_guard alone(lock);
    // `told` is one string of names set end to end, searched as text. The name goes in before the
    // box opens, and the lock is held until the user closes it, so a second thread with the same
    // trouble waits and then stays silent.
    if (told.find(name) != std::string::npos || !ReadDriverNumber("LoadLibraryErrorMessage", 1)) return {};
    told += name;
    MessageBox(0, text.c_str(), "LoadLibrary", MB_OK | MB_ICONWARNING);
    return {};
}

}  // namespace

PageWork::PageWork(CurlewDriverC& driver) {
    const auto get = [&](const char* name) { return static_cast<int>(driver.GetTagLong(name)); };
    dotsPerInch = driver.GetResolution();
    cutsOut = driver.FindsPage();
    cuts = {driver.GetPageCut(1), driver.GetPageCut(-1)};

    // 0 is a real limit here, not "off": HasSteps, IsBlank and the loading of the library all test
    // for less than 0 or at least 0.
    mostPrint = driver.LeavesOutBlanks() ? get("BlankSkipSlice") : -1;
    printLevel = ReadDriverNumber("BlankSkipThreshold", 128);
    patchCodes = ChosenPatchCodes(driver);
    // The setting counts from 1, the enum from 0; PartsJobs adds the 1 again for the log.
    patchDirection = static_cast<PatchDirection>(get("PatchOrientation") - 1);
    patchLevel = ReadDriverNumber("PatchcodeThreshold", 128);
    constexpr int separatorComes = 1;
    simulatesPatch = !patchCodes.empty() && ReadDriverNumber("SimulatePatch", 0) != 0;
    savesUnread = ReadDriverNumber("SaveImage", 0) != 0;
    keepsPatchSheets = driver.GetTagLong(tag::DetectJobSeparator) == separatorComes;

    blackAndWhite = HowToBinarise(driver);
    brightness = get("BrightnessAuto") ? 128 : get("BrightnessManual");
    cropsToContent = get("CropDetect") != 0;
    inverts = driver.IsImageType(BitonalImage) && get("TransparencyType");
}

bool PageWork::HasSteps() const {
    return cutsOut || mostPrint >= 0 || !patchCodes.empty() || blackAndWhite != No || cropsToContent ||
           inverts;
}

MakerLibraries::MakerLibraries(const PageWork& work) {
    if (work.cutsOut || work.mostPrint >= 0)
        pages = Load("quorlmisc.dll", {"DetectWidth", "IsBlankPageEx", "IsBlankPage"});
    if (work.cuts[0].straightens) slant = Load("rmslant.dll", {"rm_slant"});
    if (work.blackAndWhite == PageWork::Text) text = Load("glmlib32.dll", {"VODABinarize32"});
    // Loaded for Text as well, because MakeBlackAndWhite falls back on it when the text library is
    // missing.
    if (work.blackAndWhite != PageWork::No) levels = Load("quorlbfun.dll", {"BinalizeRect"});
}
