// What the runtime, its modules (drivers, converters, writers) and the applications say to each other:
// numbered messages, numbered settings ("tags"), result words, and the two records that both sides read.
//
// A module is one procedure. The runtime calls it with the module's handle block, a message number and two
// parameters, and gets a result word back: 0 or a small number for success, negative for a failure.
#pragma once

#include "platform/types.h"

// What the runtime's library shows to others; all else stays inside.
#define RUNTIME_API __attribute__((visibility("default")))

// 32 bits: the error number above, the number of the module that failed below.
using ResultWord = LONG;

constexpr ResultWord MakeResult(int error, WORD moduleId) {
    return MAKELONG(moduleId, static_cast<DWORD>(error));
}

constexpr int ErrorOf(ResultWord result) {
    return static_cast<std::int16_t>(HIWORD(static_cast<DWORD>(result)));
}

constexpr WORD ModuleOf(ResultWord result) {
    return LOWORD(static_cast<DWORD>(result));
}

// A bare error number has no module in it: -4500 rather than 0xEE6C0007.
constexpr bool IsBareError(ResultWord code) {
    return HIWORD(static_cast<DWORD>(code)) == 0xFFFF;
}

constexpr int ErrorNumber(ResultWord code) {
    return IsBareError(code) ? code : ErrorOf(code);
}

// Callers write `param1` as a tag number with an element, item or buffer length above it.
constexpr WPARAM TagParameter(int tag, int element) {
    return static_cast<DWORD>(MAKELONG(static_cast<WORD>(tag), static_cast<WORD>(element)));
}

struct Rational {
    LONG numerator = 0;
    LONG denominator = 1;
    bool operator==(const Rational&) const = default;
};

using ModuleProcedure = ResultWord (*)(void* context, UINT message, WPARAM param1, LPARAM param2);

// How to reach an open module: procedure(context, message, param1, param2).
struct ModuleRecord {
    ModuleProcedure procedure = nullptr;  // null: nothing is open
    void* runtime = nullptr;              // the runtime's own
    void* context = nullptr;
    LPARAM run = 0;  // the runtime's own; a module that runs another one keeps the run's handle here

    // error::NoModule when nothing is open.
    ResultWord Send(UINT message, WPARAM param1 = 0, LPARAM param2 = 0) const;
    template <typename T>
    ResultWord Send(UINT message, WPARAM param1, T* param2) const {
        return Send(message, param1, reinterpret_cast<LPARAM>(param2));
    }
};

// What message::Open hands over in param2: a module that keeps its own handle block copies `procedure`,
// `runtime` and `run` into it and writes the block's address into `context`. One that doesn't leaves the
// message to the runtime.
using OpenRecord = ModuleRecord;

inline constexpr WORD handleBlockSize = 540;  // says "this layout" to whoever looks

enum class RuntimeState : DWORD { Idle = 0, Running = 1, Closing = 2 };

// One open module instance, read by the runtime and the module. Its record leads to the runtime's door of the
// module: messages sent there reach the module first and the runtime's own store of settings after it.
struct SDKHandleBlock : ModuleRecord {
    WORD size = handleBlockSize;
    WORD moduleId = 0;
    ModuleRecord output;                          // where the module's pages go
    ModuleProcedure settingsProcedure = nullptr;  // takes the place of `procedure` while settings are loaded
    RuntimeState state = RuntimeState::Idle;
    void* driver = nullptr;  // the module's own object
};

// What an application hands over for a driver's dialog that stays open beside its own windows
// (ShowExtendedDialog, ShowWiaDialog).
struct ModelessDialog {
    HWND window = 0;  // the driver sets it when the dialog opens and clears it at its end
    int flags = 0;
    int (*closing)(ModelessDialog& dialog,
                   int end) = nullptr;  // end: 0 OK, -4526 cancel; may answer an error
};

// Messages. "tag" is param1's low word and "element" its high word; `out` is what param2 points to.
namespace message {
inline constexpr int Load = 259;          // the first one ever; no block yet
inline constexpr int SetScannerId = 260;  // param1: text
inline constexpr int SetOutput = 272;     // param1: ModuleRecord* of the next module, or 0
inline constexpr int GetOutput = 274;     // out: ModuleRecord
inline constexpr int ShowSetupDialog = 288;
inline constexpr int ShowAboutDialog = 289;
inline constexpr int ShowConfigureDialog = 290;
inline constexpr int ShowMoreDialog = 291;
inline constexpr int ShowAreaDialog = 292;
inline constexpr int ShowExtendedDialog = 293;
inline constexpr int SetCallback = 294;  // param1: procedure, param2: its user word
inline constexpr int ShowWiaDialog = 297;
inline constexpr int ShowNetworkManager = 298;  // only drivers that have tag::LocalScanner know it

inline constexpr int SetModuleId = 512;
inline constexpr int GetErrorText = 544;  // param1: code, param2: text buffer
inline constexpr int GetInstance = 545;   // out: HINSTANCE

inline constexpr int DeclareTag = 768;  // param2: type above, tag below
inline constexpr int GetLong = 784;     // tag 0: the number of the element-th tag
inline constexpr int GetRational = 785;
inline constexpr int GetText = 786;   // element: length of the buffer
inline constexpr int GetCount = 788;  // a text's length + 1; tag 0: how many tags there are
inline constexpr int GetAttributes = 789;
inline constexpr int SetText = 800;
inline constexpr int SetLong = 801;
inline constexpr int SetRational = 802;
inline constexpr int SetCount = 803;
inline constexpr int GetDefaultLong = 816;
inline constexpr int GetDefaultRational = 817;
inline constexpr int GetDisplayText = 818;
inline constexpr int GetDisplayCount = 819;
inline constexpr int ResetTags = 832;  // tag 0: all
inline constexpr int GetType = 834;    // out: 16 bits
inline constexpr int SaveTagValues = 835;
inline constexpr int DropSavedTagValues = 836;
inline constexpr int RestoreTagValues = 837;
inline constexpr int WriteSettings = 838;  // param2: file name
inline constexpr int ReadSettings = 839;
inline constexpr int SaveSettings = 840;  // param1: SettingsSaver or 0, param2: file name
inline constexpr int LoadSettings = 841;
inline constexpr int GetFieldCode = 866;
inline constexpr int GetFieldTag = 867;
inline constexpr int SetWords = 881;  // element: count, param2: 16-bit values
inline constexpr int SetBytes = 882;

inline constexpr int CreateChoice = 1024;  // param1: kind, param2: count above, type below
inline constexpr int AttachChoice = 1025;  // param1: choice below, tag above
inline constexpr int GetChoiceCount = 1040;
inline constexpr int GetChoiceLong = 1041;
inline constexpr int GetChoiceRational = 1042;
inline constexpr int GetChoiceText = 1043;
inline constexpr int GetChoiceTextLength = 1044;
inline constexpr int GetChoiceKind = 1045;
inline constexpr int SetChoiceElement = 1056;  // param1: choice below, element above

inline constexpr int Query1177 = 1177;  // 1177 and 1280 to 1282 pass in every state
inline constexpr int Query1280 = 1280;
inline constexpr int Query1281 = 1281;
inline constexpr int Query1282 = 1282;

inline constexpr int Open = 1296;  // param2: OpenRecord*
inline constexpr int BeginDocument =
    1297;  // param2: ModuleRecord* that the receiver may fill for what follows
inline constexpr int BeginPage = 1298;
inline constexpr int BeginWindow = 1299;
inline constexpr int Start = 1312;
inline constexpr int DocumentBegun = 1313;
inline constexpr int StartScan = 1314;
inline constexpr int WindowBegun = 1315;
inline constexpr int Close = 1328;
inline constexpr int EndDocument = 1329;
inline constexpr int EndPage = 1330;
inline constexpr int EndWindow = 1331;
inline constexpr int PageMark = 1332;

inline constexpr int BeginData = 1536;
inline constexpr int EndData = 1537;
inline constexpr int ReadData =
    1538;  // param1: byte count, param2: buffer; the result is the count delivered
inline constexpr int WaitPageData = 1539;
inline constexpr int NextPage = 1540;  // out: 32-bit answer, see NextPageAnswer
inline constexpr int Flush = 1542;
inline constexpr int QueryGamma = 1543;
inline constexpr int QueryDither = 1544;
inline constexpr int LoadGamma = 1545;
inline constexpr int LoadDither = 1546;
inline constexpr int BarDataReady = 1585;

inline constexpr int GetCounters = 1622;
inline constexpr int SetCounters = 1623;
inline constexpr int Device1640 = 1640;  // 1640, 1641 and 1643 are the device layer's own
inline constexpr int Device1641 = 1641;
inline constexpr int DownloadEndorser = 1642;
inline constexpr int Device1643 = 1643;
inline constexpr int ConnectionSettings = 1644;
inline constexpr int NetworkShare = 1645;
inline constexpr int SetPageSource = 30292;
inline constexpr int RawCommand = 32760;
}  // namespace message

enum NextPageAnswer : int { FeederNotAsked = 0, NoPageNow = 1, PageWaiting = 2 };

// Kinds of a choice (GetChoiceKind, CreateChoice) and the elements of a range beside its items.
enum ChoiceKind : int { ChoiceRange = 0x20000, ChoiceList = 0x40000, ChoiceAny = 0x80000 };
enum RangeElement : int { RangeStep = 0xFFFD, RangeMaximum = 0xFFFE, RangeMinimum = 0xFFFF };

// Types of a tag: those of TIFF.
enum TagType : int { TypeByte = 1, TypeAscii = 2, TypeShort = 3, TypeLong = 4, TypeRational = 5 };

// Errors. LW1_GetErrorText (lw1.h) says each in words.
namespace error {
inline constexpr int NotReady = -4400;
inline constexpr int NoPage = -4401;
inline constexpr int ScanBlocked = -4402;
inline constexpr int UnknownSense = -4403;
inline constexpr int WrongScanner = -4405;
inline constexpr int BadParameter = -4408;
inline constexpr int TimedOut = -4410;
inline constexpr int DeviceNotOpen = -4423;
inline constexpr int PaperJam = -4426;
inline constexpr int CoverOpen = -4429;
inline constexpr int LampFailure = -4430;
inline constexpr int ScannerHardware = -4431;
inline constexpr int ScannerBusy = -4432;
inline constexpr int General = -4433;
inline constexpr int ScannerFault = -4435;
inline constexpr int NoDevice = -4437;
inline constexpr int UnitAttention = -4438;
inline constexpr int BadTransferSize = -4463;
inline constexpr int ScanStopped = -4464;
inline constexpr int OutOfMemory = -4500;
inline constexpr int NothingThere = -4501;
inline constexpr int NoTag = -4502;
inline constexpr int InvalidFile = -4510;
inline constexpr int WriteFailed = -4512;
inline constexpr int NotFound = -4514;
inline constexpr int OpenFailed = -4515;
inline constexpr int SeekFailed = -4517;
inline constexpr int NoModule = -4519;
inline constexpr int NoMoreImages = -4520;
inline constexpr int EndOfData = -4522;
inline constexpr int Unknown = -4523;
inline constexpr int NotSupported = -4525;
inline constexpr int Cancelled = -4526;
inline constexpr int NoConfiguration = -4536;
inline constexpr int ThreadFailed = -4538;
inline constexpr int DriverBusy = -4539;
inline constexpr int ShuttingDown = -4542;
inline constexpr int ReadFailed = -4546;
inline constexpr int NoAspi = -4552;
inline constexpr int AspiFailed = -4553;
inline constexpr int NoHostAdapter = -4554;
inline constexpr int AspiVersion = -4555;
inline constexpr int CommandPending = -4556;
inline constexpr int CommandAborted = -4557;
inline constexpr int InvalidCommand = -4558;
inline constexpr int InvalidAdapter = -4559;
inline constexpr int InvalidTarget = -4560;
inline constexpr int CheckCondition = -4561;
inline constexpr int TransferTooLarge = -4562;
inline constexpr int ReservedByOther = -4579;
inline constexpr int WrongState = -4587;
inline constexpr int LibraryMissing = -4594;
inline constexpr int NotSimulated = -4598;
inline constexpr int UnknownRequest = -4602;
inline constexpr int FilterFailed = -4614;
inline constexpr int TransportFailed = -4621;
inline constexpr int UseCount = -4629;
inline constexpr int DeviceLocked = -4630;
inline constexpr int SetupIncomplete = -4640;
inline constexpr int SetupRefused = -4646;
inline constexpr int ShareFailed = -4648;
inline constexpr int ScannerClosed = -4649;       // to this user
inline constexpr int BusClosed = -4650;           // for his search
inline constexpr int ComputerNotReached = -4651;  // that shares the scanner
inline constexpr int ComputerNotAllowed = -4652;
inline constexpr int NoProgramThere = -4653;
inline constexpr int NothingShared = -4654;
constexpr bool IsOfLink(int number) {
    return number <= ComputerNotReached && number >= NothingShared;
}
}  // namespace error

// Tags: 254 to 347 are those of TIFF.
namespace tag {
inline constexpr int ImageWidth = 256;
inline constexpr int ImageLength = 257;
inline constexpr int BitsPerSample = 258;
inline constexpr int Compression = 259;
inline constexpr int PhotometricInterpretation = 262;
inline constexpr int FillOrder = 266;
inline constexpr int Orientation = 274;
inline constexpr int ScanOrientation = 275;
inline constexpr int DataOrientation = 276;
inline constexpr int SamplesPerPixel = 277;
inline constexpr int RowsPerStrip = 278;
inline constexpr int XResolution = 282;
inline constexpr int YResolution = 283;
inline constexpr int PlanarConfiguration = 284;
inline constexpr int XPosition = 286;
inline constexpr int YPosition = 287;
inline constexpr int Group3Options = 292;
inline constexpr int Units = 296;
inline constexpr int ColorMap = 320;
inline constexpr int JpegTables = 347;

inline constexpr int Dither = 1280;
inline constexpr int Contrast = 1281;
inline constexpr int Brightness = 1282;
inline constexpr int Feeder = 1283;
inline constexpr int MaxPages = 1284;
inline constexpr int MaxTime = 1285;
inline constexpr int BufferSize = 1287;
inline constexpr int Bell = 1288;
inline constexpr int ScannerId = 1290;
inline constexpr int PlatenLength = 1291;
inline constexpr int KFactor = 1292;
inline constexpr int ScanAhead = 1293;
inline constexpr int PageSize = 1294;
inline constexpr int Emphasis = 1296;
inline constexpr int MixedScan = 1297;
inline constexpr int MoreSettings = 1298;
inline constexpr int YieldProcedure = 1299;
inline constexpr int ScanType = 1300;
inline constexpr int ScanAheadPages = 1301;
inline constexpr int ScanAheadMaxPages = 1404;
inline constexpr int Outline = 1446;
inline constexpr int DetectJobSeparator = 1447;
inline constexpr int JobSeparatorDetected = 1448;
inline constexpr int Configurations = 1536;
inline constexpr int Configuration = 1537;
inline constexpr int DefaultPageSize = 1538;
inline constexpr int PageFile = 1664;  // the name of the file that a writer makes
inline constexpr int ExtendedDialog = 1680;
inline constexpr int PreviewCallback = 1681;
inline constexpr int Window = 1690;
inline constexpr int Barcode = 1691;
inline constexpr int BarType = 1692;
inline constexpr int ManualTimeout = 1702;
inline constexpr int WindowCountBack = 1707;
inline constexpr int WindowCountFront = 1708;
inline constexpr int SubWindow = 1709;
inline constexpr int SubWindowCount = 1711;
inline constexpr int BarcodeType = 1730;  // of a code that was found on the page
inline constexpr int BarcodeLeft = 1731;  // its place in dots
inline constexpr int BarcodeTop = 1732;
inline constexpr int BarcodeWidth = 1733;
inline constexpr int BarcodeLength = 1734;
inline constexpr int BarcodeText = 1735;
inline constexpr int LocalScanner = 1740;    // that message::ConnectionSettings shares
inline constexpr int ShareName = 1741;       // under this name
inline constexpr int WhatOthersNeed = 1742;  // to use what is shared here, in words
inline constexpr int ShareTimeout =
    1743;  // seconds without a command, after which others may have the scanner
inline constexpr int ScannedPages = 1829;  // so far, those that were left out among them
inline constexpr int FedSheets = 1830;
// Which sheet a page is of, counted on from scan to scan; negative: more of that sheet may come. Behind a scan that breaks off it
// tells the sheet that this was at.
inline constexpr int Sheet = 1899;
inline constexpr int RawData = 1894;
inline constexpr int ChequeLine = 2170;   // in magnetic ink
inline constexpr int WriterPages = 2311;  // see runtime/pipe/qelfpack.cpp
inline constexpr int WriterFormat = 2314;
inline constexpr int ColorOrder = 2320;  // 1: colour pixels come as blue, green, red
inline constexpr int ReaderPage = 4103;  // the image reader's place in its file
inline constexpr int ReaderFile = 4104;  // the image file to read; "" closes it
inline constexpr int ColorReduction = 4159;
inline constexpr int FeedMode = 4192;
inline constexpr int ManualFeed = 4193;
inline constexpr int ReaderFilter = 4886;  // file types for a file dialog: "TIFF files (*.tif)\\0*.tif\\0..."
inline constexpr int ImprintedText = 5086;  // on the sheet, by the scanner's imprinter
inline constexpr int NoPageTimeout = 5361;
inline constexpr int TwainScanMode = 5363;
inline constexpr int ModeLimit = 5371;
inline constexpr int PreviewResolution = 5373;
inline constexpr int UseOldAffects = 5374;
inline constexpr int SoftwareFeatures = 5375;
inline constexpr int FilterParameters = 5408;
inline constexpr int FilterEnabled = 5409;
inline constexpr int FilterConfigure = 5410;
inline constexpr int PreviewMode = 5411;
inline constexpr int ScanBitsPerPixel = 5412;
inline constexpr int ReaderListFile = 5779;  // a text file that names one image file a line
inline constexpr int CountersEnabled = 5777;
inline constexpr int FourBitGrey = 30779;
inline constexpr int PageKept = 30785;        // 0 with a separator page
inline constexpr int JpegHeaders = 30787;     // inside a driver: 1 asks for headers that agree with the page
inline constexpr int LineAlignment = 41055;   // inside a driver: lines are padded to this many bytes
inline constexpr int ReaderNextFile = 41056;  // an image file that will be read soon
}  // namespace tag

// Values of tag::Compression.
namespace compression {
inline constexpr int None = 1;
inline constexpr int Group3 = 3;
inline constexpr int Group4 = 4;
inline constexpr int Jpeg = 6;
}  // namespace compression

// Values of tag::ScanType.
namespace scan_type {
inline constexpr int Automatic = 0;
inline constexpr int Transparency = 1;
inline constexpr int Flatbed = 2;
inline constexpr int Feeder = 3;
inline constexpr int Duplex = 4;
inline constexpr int BackFirst = 5;
inline constexpr int BackOnly = 6;
}  // namespace scan_type

// Bits of tag::Feeder. A driver's table of models has others (kit/settings/capabilities.h).
namespace feeder::code {
inline constexpr int Feeder = 1 << 0;
inline constexpr int Flatbed = 1 << 1;
inline constexpr int ManualFeed = 1 << 2;
inline constexpr int TellsPaper = 1 << 16;
inline constexpr int TriesFeederFirst = 1 << 18;
inline constexpr int StopsByItself = 1 << 27;
}  // namespace feeder::code

inline ResultWord ModuleRecord::Send(UINT message, WPARAM param1, LPARAM param2) const {
    return procedure ? procedure(context, message, param1, param2) : MakeResult(error::NoModule, 0);
}
