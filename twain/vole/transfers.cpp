// Pages on their way to the application: as a bitmap, in strips of memory, or as a file, until the batch is over. The image
// module scans and finishes them.
#include <algorithm>
#include <cstdio>

#include "platform/system/ini.h"
#include "platform/system/memory.h"
#include "twain/vole/source.h"

namespace twain {

// The image module is handed source.page and keeps its progress there; ForgetPage clears both
// marks. Between two strips the line is what shows that a page has begun.
bool IsPageUnderWay() {
    return source.page.currentLine != 0 || source.page.isScanned;
}

namespace {

// For these sources two pages come from one sheet, so limits given in sheets are doubled and a
// sheet may have to be stopped halfway.
bool ScansBothSides() {
    return source.settings.source == FeederBothSides || source.settings.source == BothSides;
}

// ---- A page

void ForgetPage() {
    source.page.currentLine = source.page.isScanned = 0;
}

// The page is forgotten first, so that the next attempt begins a new one. NoPaper and Cancelled
// become TWRC_CANCEL, anything else TWRC_FAILURE unless the caller wants it cancelled in any case.
// The state stays as it is.
[[noreturn]] void Fail(int result, bool alwaysCancels = false) {
    ForgetPage();
    const bool isCancelled = result == NoPaper || result == Cancelled || alwaysCancels;
    throw Refused{ReportError(result), isCancelled ? TWRC_CANCEL : TWRC_FAILURE};
}

// How a negative is exposed depends on it.
void LookAtFilm() {
    if (source.settings.source != Negative) return;
    // The preview covers just the area to be scanned. It works on a copy, so the user's own
    // preview area is kept and only the exposures come back.
    ScanSettings film = source.settings;
    film.previewX = film.x;
    film.previewY = film.y;
    film.previewWidth = film.width;
    film.previewLength = film.length;
    const int result = PreScanFileEx(0, &film, nullptr, nullptr);
    source.settings.exposures = film.exposures;
    if (result != Done) Fail(result);
}

// A page that was scanned ahead is kept, whichever way it is fetched. One that is begun goes on
// only if the way is the same; after a change its parameters are made anew. `isScanned` says here
// that a scan follows, so film is looked at only then.
void PreparePage(int mechanism, bool isScanned = false) {
    // This must be asked before SetChosen replaces the answer.
    const bool isAsBefore = WholeOf(ICAP_XFERMECH) == mechanism;
    SetChosen(ICAP_XFERMECH, double(mechanism));
    if (source.page.isScanned || (source.page.currentLine != 0 && isAsBefore)) return;
    if (isScanned) LookAtFilm();
    const int result = SetParameter(mechanism);
    if (result == Done) return;
    // SetupMemXferMsg comes here in state Open as well, and a failure there must not make the
    // source look enabled.
    if (mechanism != TWSX_MEMORY) source.state = State::Enabled;
    throw Refused{ReportError(result)};
}

// The state stays Delivered until the application sends MSG_ENDXFER; a further page can't begin
// before.
TW_UINT16 Deliver() {
    source.state = State::Delivered;
    ForgetPage();
    source.condition = TWCC_SUCCESS;
    return TWRC_XFERDONE;
}

// For strips this runs once for each of them: the state remains Ready until the last, and
// PreparePage leaves the page alone in between.
void Begin(TW_UINT16 message, int mechanism) {
    if (message != MSG_GET) throw Refused{TWCC_BADPROTOCOL};
    ExpectState({State::Ready});
    PreparePage(mechanism, true);
}

// With mode 0 the name is the application's, with mode 1 that of the file. Fail doesn't return, so
// a handle is answered only if all went well.
HGLOBAL MakeBitmap(const std::string& name, int mode) {
    HGLOBAL bitmap = 0;
    const int result =
        CallModule("CreateDIB", source.window, &bitmap, name.c_str(), &source.page, &source.parameters, mode);
    if (result != Done) Fail(result);
    return bitmap;
}

// An application may give a handle instead of an address.
class Strip {
  public:
    explicit Strip(TW_MEMORY& memory) : memory_(memory), given_(memory.TheMem) {
        constexpr TW_UINT32 isHandle = 0x10;
        if (memory.Flags & isHandle) {
            handle_ = static_cast<HGLOBAL>(reinterpret_cast<std::uintptr_t>(given_));
            memory.TheMem = GlobalLock(handle_);
        }
    }
    ~Strip() {
        if (handle_) GlobalUnlock(handle_);
        memory_.TheMem = given_;
    }
    Strip(const Strip&) = delete;
    Strip& operator=(const Strip&) = delete;

  private:
    TW_MEMORY& memory_;
    void* const given_;
    HGLOBAL handle_ = 0;
};

}  // namespace

// The page goes by the mechanism chosen last. It may still be fetched another way, because
// PreparePage keeps a page that is scanned.
void ScanAhead() {
    PreparePage(WholeOf(ICAP_XFERMECH), true);
    const int result = CallModule("ScanAhead", &source.page, &source.parameters);
    if (result != Done) Fail(result);
}

TW_UINT16 ImageNativeXferMsg(TW_UINT16 message, TW_UINT32& bitmap) {
    Begin(message, TWSX_NATIVE);
    bitmap = MakeBitmap(ApplicationName(), 0);
    return Deliver();
}

TW_UINT16 ImageFileXferMsg(TW_UINT16 message) {
    Begin(message, TWSX_FILE);
    MakeBitmap(source.fileName, 1);
    return Deliver();
}

TW_UINT16 ImageMemXferMsg(TW_UINT16 message, TW_IMAGEMEMXFER& strip) {
    Begin(message, TWSX_MEMORY);
    const Strip memory(strip.Memory);
    // The buffer must take one whole line, whose length is known only after Begin. If a line has
    // 2550 bytes, 2000 are refused; nothing was scanned into it, and the state is still Ready for
    // a larger one. A handle that couldn't be locked ends here, too, as a null address.
    if (!strip.Memory.TheMem || strip.Memory.Length < static_cast<TW_UINT32>(source.page.realByte))
        throw Refused{TWCC_BADVALUE};
    const int result = CallModule("CvMemXfer", source.window, &strip, &source.page, &source.parameters, 0);
    // Done means that more strips follow, and the application asks again.
    if (result == LastStrip) return Deliver();
    if (result != Done) Fail(result, ApplicationName() == "PaperPort");
    return TWRC_SUCCESS;
}

// ---- How it is to come

TW_UINT16 SetupMemXferMsg(TW_UINT16 message, TW_SETUPMEMXFER& setup) {
    constexpr TW_UINT32 smallest = 65535, preferred = 1048575;
    ExpectState({State::Open, State::Enabled, State::Ready});
    switch (message) {
        case MSG_GET:
        case MSG_GETCURRENT:
        case MSG_GETDEFAULT: {
            // The length of a line depends on the settings, so the page is prepared first.
            PreparePage(TWSX_MEMORY);
            const auto line = static_cast<TW_UINT32>(source.page.realByte);
            // These are the smallest, largest and preferred sizes. Lines of 2550 bytes leave
            // 65535, 1048575 and 1048575; one of 2000000 bytes raises all three to its own length,
            // since less than a line would be refused.
            setup = {std::max(smallest, line), std::max(preferred, line), std::max(preferred, line)};
            return TWRC_SUCCESS;
        }
        case MSG_SET:
        case MSG_RESET: return TWRC_SUCCESS;
        default: throw Refused{TWCC_BADPROTOCOL};
    }
}

TW_UINT16 SetupFileXferMsg(TW_UINT16 message, TW_SETUPFILEXFER& setup) {
    constexpr char usualName[] = "CVDIB.BMP";
    ExpectState({State::Open, State::Enabled, State::Ready});
    if (source.page.currentLine != 0) throw Refused{TWCC_SEQERROR};  // the next strip would be another page's
    // Any of these messages chooses transfer by file, even one that only asks.
    SetChosen(ICAP_XFERMECH, double{TWSX_FILE});
    switch (message) {
        case MSG_GET:
        case MSG_GETCURRENT:
        case MSG_GETDEFAULT: break;
        case MSG_SET:
            // The name comes from the application and may lack its end.
            setup.FileName[sizeof(setup.FileName) - 1] = '\0';
            source.fileName = setup.FileName;
            return TWRC_SUCCESS;
        case MSG_RESET:
            source.fileName = usualName;
            ExpectState({State::Open});
            break;
        default: throw Refused{TWCC_BADPROTOCOL};
    }
    std::snprintf(setup.FileName, sizeof(setup.FileName), "%s", source.fileName.c_str());
    setup.Format = TWFF_BMP;
    return TWRC_SUCCESS;
}

// ---- What is still to come

namespace {

// False when the scanner doesn't tell.
bool LookForPaper() {
    // On glass there is "paper" as long as the limit isn't reached: with 3 pages, during the first
    // and second but not the third. A stopped feeder has none and counts as told. False comes only
    // from a feeder whose status call fails.
    const bool isFeeder = IsOfFeeder(source.settings.source) && !source.isFeederStopped;
    BYTE hasPaper = 0;
    const bool isTold = !isFeeder || CallModule("GetADFStatus", &hasPaper);
    source.hasPaper =
        isFeeder ? isTold && hasPaper : !source.isFeederStopped && source.transfer < source.limit;
    return isTold;
}

// For the first three sources the limit doesn't matter here: paper and PagesToCome decide. With
// FeederBothSides an odd page is a front, whose back still follows.
bool IsLastPage() {
    const int now = source.settings.source;
    const bool goesOn = now == Feeder || now == FeederOther || now == BothSides ||
                        source.transfer < source.limit ||
                        (now == FeederBothSides && source.transfer % 2 == 1);
    return !goesOn;
}

// Callers must have run LookForPaper first. 0xFFFF is what TWAIN takes for an unknown number; it
// is given when all pages are wanted or the window is shown. Otherwise page 2 of 5 leaves 3.
TW_UINT16 PagesToCome() {
    constexpr TW_UINT16 unknown = 0xFFFF;
    if (!source.hasPaper) return 0;
    if (source.limit == -1 || source.showsWindow || source.transfer > source.limit + 1) return unknown;
    return static_cast<TW_UINT16>(std::max(0, source.limit - source.transfer));
}

// Once a page is delivered it no longer counts, before that it does: on page 2 of 5 the answer is
// 3 in state Delivered and 4 in Ready.
TW_UINT16 CountPending() {
    ExpectState({State::Open, State::Enabled, State::Ready, State::Delivered});
    LookForPaper();
    if (source.state == State::Delivered) {
        if (!IsLastPage()) return PagesToCome();
        CallModule("CloseCMatch");
        return 0;
    }
    // The page that is announced counts, too.
    source.hasPaper |= IsPageUnderWay();
    if (IsLastPage()) return 1;
    const bool isCounted = source.hasPaper && source.limit != -1 && !source.showsWindow;
    return isCounted ? static_cast<TW_UINT16>(source.limit - source.transfer + 1) : PagesToCome();
}

void StopSheet() {
    if (ScansBothSides()) CallModule("StopScan");
}

// Enabled is the state from which NotifyXferReady can start another batch.
void EndBatch() {
    LeaveSheet();
    source.state = State::Enabled;
}

// A page given up before it was delivered ends the whole batch. With 3 pages from glass and no
// window the answers are 2, 1 and 0, while `transfer` goes from 1 to 3; it is raised only after
// the count is made from it.
TW_UINT16 EndTransfer() {
    ExpectState({State::Enabled, State::Ready, State::Delivered});
    const bool wasDelivered = source.state == State::Delivered;
    ForgetPage();
    if (wasDelivered && !LookForPaper()) {  // sheets may still lie there
        const TW_UINT16 code = ReportError(EngineFault);
        EndBatch();
        throw Refused{code};
    }
    const TW_UINT16 count = wasDelivered && !IsLastPage() ? PagesToCome() : TW_UINT16{0};
    if (count == 0) {
        EndBatch();
        return 0;
    }
    // This application gets one page for each batch: the transfer ends as refused, with a
    // condition that names no error.
    if (ApplicationName() == "Picture It!") {
        EndBatch();
        throw Refused{TWCC_SUCCESS};
    }
    source.state = State::Ready;
    ++source.transfer;
    return count;
}

}  // namespace

void LeaveSheet() {
    StopSheet();
    ForgetPage();
    CallModule("LeaveStack");
}

TW_UINT16 PendingXferMsg(TW_UINT16 message, TW_PENDINGXFERS& pending) {
    // A handler that throws below would leave the old number standing, and the application might
    // wait for pages.
    if (message != MSG_GET) pending.Count = 0;
    switch (message) {
        case MSG_GET: pending.Count = CountPending(); break;
        case MSG_ENDXFER: pending.Count = EndTransfer(); break;
        case MSG_RESET:
            ExpectState({State::Ready});
            EndBatch();
            break;
        case MSG_STOPFEEDER:
            ExpectState({State::Ready});
            // Unlike LeaveSheet this forgets no page and keeps the state, so the batch can be
            // ended in the usual way.
            StopSheet();
            source.isFeederStopped = true;
            break;
        default: break;
    }
    // As a signed number the unknown count shows up in the log as -1, not 65535.
    for (const char* name : {"PendingXfer - Count", "((pTW_PENDINGXFERS)pTWMsg->pData)->Count"})
        Trace(1, TraceAt::Between, name, static_cast<TW_INT16>(pending.Count));
    return TWRC_SUCCESS;
}

// ---- What the application is told, through the source manager

namespace {

// Without the manager's library or its entry nothing is told, and the caller doesn't learn of it.
void Tell(TW_UINT16 message) {
    const OptionalLibrary manager("TWAIN_32.DLL", {"DSM_Entry"});
    if (auto* const entry = manager.Find<DSMENTRYPROC>("DSM_Entry"))
        entry(&source.identity, &source.application, DG_CONTROL, DAT_NULL, message, nullptr);
}

// That application keeps its wishes in a file.
void TakeWishesOfPaperCom() {
    constexpr char file[] = "cvintray.ini";
    const auto read = [&](const char* key, int fallback) {
        return static_cast<int>(GetPrivateProfileInt("Twain", key, fallback, file));
    };
    ScanSettings& settings = source.settings;
    // A missing Image Type reads as -1 and leaves the type as it was.
    if (read("Image Type", -1) == 0 && read("Halftone", 0) != 0) {
        settings.type = Halftone;
        settings.halftone = 1;
    }
    settings.invert = read("Invert", 0);
    settings.filter = 0;
    for (int ScanSettings::*const brightness :
         {&ScanSettings::lineArtBrightness, &ScanSettings::ownLineArtBrightness, &ScanSettings::lineArtForNow,
          &ScanSettings::ownBrightness})
        settings.*brightness = -1;
    for (Tones& tones : settings.tones) {
        // The file counts to 127, the settings to 100: 64 becomes 50, as the rest is dropped, and
        // a missing value becomes 100.
        tones.contrast = read("Contrast", 127) * 100 / 127;
        tones.brightness = read("Brightness", 127) * 100 / 127;
    }
}

bool CalibratesEachBatch() {
    const std::string model = source.ability.product;
    return source.ability.abilities[0] & 0x02 || model.starts_with("EZ655MMMGW") ||
           model.starts_with("KF655M");
}

}  // namespace

// This starts a batch, and only from Enabled, so a second call changes nothing while one is
// running. With the window, settings are read again from the file and all pages are wanted;
// without it, the application's capabilities set the limit, and a feeder without CAP_AUTOFEED
// gives one sheet.
void NotifyXferReady() {
    if (source.state != State::Enabled) return;
    if (!SpoolIsIdle()) {
        ReportError(Printing);
        return;
    }
    if (source.showsWindow) {
        LoadSettings();
        source.limit = -1;
    } else {
        if (ApplicationName() == "PaperCom") TakeWishesOfPaperCom();
        const bool feedsOn = !IsOfFeeder(source.settings.source) || WholeOf(CAP_AUTOFEED) != 0;
        source.limit = feedsOn ? WholeOf(CAP_XFERCOUNT) : 1;  // sheets
    }
    // From here on pages are counted: 5 sheets become 10. -1 must stay -1, because PagesToCome
    // knows "all" by that value. The source must be settled by now, so this comes after
    // LoadSettings.
    if (ScansBothSides()) source.limit = source.limit >= 0 ? 2 * source.limit : -1;
    source.transfer = 1;
    source.isFeederStopped = false;
    ForgetPage();
    // The application may ask for the page while Tell is still running, and Begin accepts only
    // Ready.
    source.state = State::Ready;
    if (CalibratesEachBatch()) CallModule("DoCalibration", BYTE{1}, BYTE{1}, BYTE{8});
    Tell(MSG_XFERREADY);
}

// The application may close the source from within this call. Then the modules are released and
// the state is Loaded, so the settings are left alone.
void NotifyCloseDSReq() {
    Tell(MSG_CLOSEDSREQ);
    if (source.state != State::Loaded) LoadSettings();
}

void NotifyCloseDSOK() {
    Tell(MSG_CLOSEDSOK);
    if (source.state != State::Loaded) LoadSettings();
}

}  // namespace twain
