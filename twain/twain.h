// What applications, the source manager and data sources of TWAIN 1.9 say to each other: records and numbers under their
// own names. Programs load TWAIN_32.DLL, which LoadLibrary finds where the setup has put it, and call its DSM_Entry:
// tools/acquire/twain_application.h shows how.
//
// Records are packed to 2 bytes; addresses are as wide as they are here, handles fit 32 bits.
#pragma once

#include "platform/types.h"

using TW_UINT16 = std::uint16_t;
using TW_INT16 = std::int16_t;
using TW_UINT32 = std::uint32_t;
using TW_INT32 = std::int32_t;
using TW_BOOL = std::uint16_t;
using TW_HANDLE = HGLOBAL;
using TW_STR32 = char[34];
using TW_STR255 = char[256];

// The groups are single bits, so that SupportedGroups of a TW_IDENTITY can name both at once: 1 |
// 2 is 3.
inline constexpr TW_UINT32 DG_CONTROL = 1, DG_IMAGE = 2;

// Numbers from 0x101 on go with DG_IMAGE here, the smaller ones with DG_CONTROL. A call names the
// group as well, and the two have to fit together.
enum : TW_UINT16 {
    DAT_NULL = 0x0,
    DAT_CAPABILITY = 0x1,
    DAT_EVENT = 0x2,
    DAT_IDENTITY = 0x3,
    DAT_PARENT = 0x4,
    DAT_PENDINGXFERS = 0x5,
    DAT_SETUPMEMXFER = 0x6,
    DAT_SETUPFILEXFER = 0x7,
    DAT_STATUS = 0x8,
    DAT_USERINTERFACE = 0x9,
    DAT_XFERGROUP = 0xA,
    DAT_CUSTOMDSDATA = 0xC,
    DAT_PASSTHRU = 0xF,
    DAT_IMAGEINFO = 0x101,
    DAT_IMAGELAYOUT = 0x102,
    DAT_IMAGEMEMXFER = 0x103,
    DAT_IMAGENATIVEXFER = 0x104,
    DAT_IMAGEFILEXFER = 0x105,
    DAT_PALETTE8 = 0x10A,
    DAT_EXTIMAGEINFO = 0x10B,
};

enum : TW_UINT16 {
    MSG_NULL = 0x0,
    MSG_GET = 0x1,
    MSG_GETCURRENT = 0x2,
    MSG_GETDEFAULT = 0x3,
    MSG_GETFIRST = 0x4,
    MSG_GETNEXT = 0x5,
    MSG_SET = 0x6,
    MSG_RESET = 0x7,
    MSG_QUERYSUPPORT = 0x8,
    MSG_XFERREADY = 0x101,
    MSG_CLOSEDSREQ = 0x102,
    MSG_CLOSEDSOK = 0x103,
    MSG_OPENDSM = 0x301,
    MSG_CLOSEDSM = 0x302,
    MSG_OPENDS = 0x401,
    MSG_CLOSEDS = 0x402,
    MSG_USERSELECT = 0x403,
    MSG_DISABLEDS = 0x501,
    MSG_ENABLEDS = 0x502,
    MSG_ENABLEDSUIONLY = 0x503,
    MSG_PROCESSEVENT = 0x601,
    MSG_ENDXFER = 0x701,
    MSG_STOPFEEDER = 0x702,
    MSG_PASSTHRU = 0x901,
};

// These count up from 0, and both sides of a call compare the bare numbers. TWRC_XFERDONE has to
// stay 6 and TWRC_INFONOTSUPPORTED 8, so a name put in between would change the meaning of those
// behind it.
enum : TW_UINT16 {
    TWRC_SUCCESS,
    TWRC_FAILURE,
    TWRC_CHECKSTATUS,
    TWRC_CANCEL,
    TWRC_DSEVENT,
    TWRC_NOTDSEVENT,
    TWRC_XFERDONE,
    TWRC_ENDOFLIST,
    TWRC_INFONOTSUPPORTED,
};

// The reason behind a TWRC_FAILURE, which an application asks for in a call of its own with
// DAT_STATUS. The numbers have gaps, so they are written out.
enum : TW_UINT16 {
    TWCC_SUCCESS = 0,
    TWCC_BUMMER = 1,
    TWCC_LOWMEMORY = 2,
    TWCC_NODS = 3,
    TWCC_MAXCONNECTIONS = 4,
    TWCC_OPERATIONERROR = 5,
    TWCC_BADCAP = 6,
    TWCC_BADPROTOCOL = 9,
    TWCC_BADVALUE = 10,
    TWCC_SEQERROR = 11,
    TWCC_BADDEST = 12,
    TWCC_CAPUNSUPPORTED = 13,
    TWCC_CAPBADOPERATION = 14,
    TWCC_CAPSEQERROR = 15,
    TWCC_FILENOTFOUND = 18,
    TWCC_PAPERJAM = 20,
    TWCC_FILEWRITEERROR = 22,
    TWCC_CUSTOMBASE = 0x8000,
};

// The order is the numbering: TWTY_FIX32 is 7 and TWTY_STR32 is 9. SizeOf in the test uses these
// numbers as places in a table.
enum : TW_UINT16 {
    TWTY_INT8,
    TWTY_INT16,
    TWTY_INT32,
    TWTY_UINT8,
    TWTY_UINT16,
    TWTY_UINT32,
    TWTY_BOOL,
    TWTY_FIX32,
    TWTY_FRAME,
    TWTY_STR32,
    TWTY_STR64,
    TWTY_STR128,
    TWTY_STR255,
};

// The kinds of container that ConType can name. None of them is 0, so 0 is free to say that there
// is no container.
enum : TW_UINT16 { TWON_ARRAY = 3, TWON_ENUMERATION = 4, TWON_ONEVALUE = 5, TWON_RANGE = 6 };
// Bits that the answer to MSG_QUERYSUPPORT adds up: a capability that can be read and set but
// nothing else has 1 + 2 = 3.
enum : TW_UINT16 { TWQC_GET = 1, TWQC_SET = 2, TWQC_GETDEFAULT = 4, TWQC_GETCURRENT = 8, TWQC_RESET = 16 };

enum : TW_UINT16 {
    CAP_XFERCOUNT = 0x1,
    ICAP_COMPRESSION = 0x100,
    ICAP_PIXELTYPE = 0x101,
    ICAP_UNITS = 0x102,
    ICAP_XFERMECH = 0x103,
    CAP_FEEDERENABLED = 0x1002,
    CAP_FEEDERLOADED = 0x1003,
    CAP_SUPPORTEDCAPS = 0x1005,
    CAP_AUTOFEED = 0x1007,
    CAP_CLEARPAGE = 0x1008,
    CAP_FEEDPAGE = 0x1009,
    CAP_INDICATORS = 0x100B,
    CAP_UICONTROLLABLE = 0x100E,
    CAP_DEVICEONLINE = 0x100F,
    CAP_DUPLEX = 0x1012,
    CAP_DUPLEXENABLED = 0x1013,
    CAP_ENABLEDSUIONLY = 0x1014,
    CAP_CUSTOMDSDATA = 0x1015,
    CAP_FEEDERALIGNMENT = 0x102D,
    CAP_FEEDERORDER = 0x102E,
    ICAP_AUTOBRIGHT = 0x1100,
    ICAP_BRIGHTNESS = 0x1101,
    ICAP_CONTRAST = 0x1103,
    ICAP_FILTER = 0x1106,
    ICAP_GAMMA = 0x1108,
    ICAP_HALFTONES = 0x1109,
    ICAP_HIGHLIGHT = 0x110A,
    ICAP_IMAGEFILEFORMAT = 0x110C,
    ICAP_LIGHTSOURCE = 0x110E,
    ICAP_ORIENTATION = 0x1110,
    ICAP_PHYSICALWIDTH = 0x1111,
    ICAP_PHYSICALHEIGHT = 0x1112,
    ICAP_SHADOW = 0x1113,
    ICAP_FRAMES = 0x1114,
    ICAP_XNATIVERESOLUTION = 0x1116,
    ICAP_YNATIVERESOLUTION = 0x1117,
    ICAP_XRESOLUTION = 0x1118,
    ICAP_YRESOLUTION = 0x1119,
    ICAP_MAXFRAMES = 0x111A,
    ICAP_TILES = 0x111B,
    ICAP_BITORDER = 0x111C,
    ICAP_LIGHTPATH = 0x111E,
    ICAP_PIXELFLAVOR = 0x111F,
    ICAP_PLANARCHUNKY = 0x1120,
    ICAP_SUPPORTEDSIZES = 0x1122,
    ICAP_THRESHOLD = 0x1123,
    ICAP_XSCALING = 0x1124,
    ICAP_YSCALING = 0x1125,
    ICAP_BITDEPTH = 0x112B,
    ICAP_BITDEPTHREDUCTION = 0x112C,
    ICAP_UNDEFINEDIMAGESIZE = 0x112D,
    ICAP_EXTIMAGEINFO = 0x112F,
    ICAP_MINIMUMHEIGHT = 0x1130,
    ICAP_MINIMUMWIDTH = 0x1131,
    ICAP_FLIPROTATION = 0x1136,
};

enum { TWPT_BW, TWPT_GRAY, TWPT_RGB, TWPT_PALETTE };
enum { TWSX_NATIVE, TWSX_FILE, TWSX_MEMORY };
enum { TWUN_INCHES = 0, TWUN_CENTIMETERS = 1, TWUN_PIXELS = 5 };
// Counts from 0 up to TWSS_A5, which is 5, and then jumps to 11 for TWSS_A3.
enum { TWSS_NONE = 0, TWSS_A4LETTER, TWSS_B5LETTER, TWSS_USLETTER, TWSS_USLEGAL, TWSS_A5, TWSS_A3 = 11 };
enum { TWBR_THRESHOLD = 0, TWBR_HALFTONE = 1, TWBR_DIFFUSION = 3 };
enum { TWFT_RED, TWFT_GREEN, TWFT_BLUE, TWFT_NONE };
enum { TWPF_CHOCOLATE, TWPF_VANILLA };
enum { TWFA_NONE = 0, TWFA_CENTER = 2 };
enum { TWLP_REFLECTIVE, TWLP_TRANSMISSIVE };
enum { TWFF_BMP = 2, TWLS_WHITE = 4, TWBO_MSBFIRST = 1, TWFO_LASTPAGEFIRST = 1, TWCP_NONE = 0, TWPA_RGB = 0 };
enum { TWPC_CHUNKY, TWPC_PLANAR };
enum { TWDR_GET = 1, TWDR_SET = 2 };
enum { TWLG_ENGLISH = 13, TWCY_USA = 1 };
enum { TWEI_DOCUMENTNUMBER = 0x123A };  // and the five behind it

#pragma pack(push, 2)

// The value is Whole + Frac / 65536, and Frac counts upwards for negative values too: 8.5 is {8,
// 32768}, while -0.5 is {-1, 32768}.
struct TW_FIX32 {
    TW_INT16 Whole;
    TW_UINT16 Frac;
};
struct TW_FRAME {
    TW_FIX32 Left, Top, Right, Bottom;
};
struct TW_VERSION {
    TW_UINT16 MajorNum, MinorNum, Language, Country;
    TW_STR32 Info;
};
struct TW_IDENTITY {
    TW_UINT32 Id;
    TW_VERSION Version;
    TW_UINT16 ProtocolMajor, ProtocolMinor;
    TW_UINT32 SupportedGroups;
    TW_STR32 Manufacturer, ProductFamily, ProductName;
};
// 4 bytes for Id, 42 for Version, 4 for the protocol, 4 for SupportedGroups and 3 * 34 = 102 for
// the names. Both sides read the record by these places, so another packing would break every call
// that passes one.
static_assert(sizeof(TW_IDENTITY) == 156);
struct TW_USERINTERFACE {
    TW_BOOL ShowUI, ModalUI;
    HWND hParent;
};
struct TW_EVENT {
    void* pEvent;
    TW_UINT16 TWMessage;
};
struct TW_STATUS {
    TW_UINT16 ConditionCode, Reserved;
};
// ConType tells how to read the global memory behind hContainer. The application frees that
// memory, after MSG_SET as well as after the messages that get something.
struct TW_CAPABILITY {
    TW_UINT16 Cap, ConType;
    TW_HANDLE hContainer;
};
struct TW_RANGE {
    TW_UINT16 ItemType;
    TW_UINT32 MinValue, MaxValue, StepSize, DefaultValue, CurrentValue;
};
// 2 + 5 * 4 bytes. With usual alignment two bytes would follow ItemType and make it 24, and
// MinValue would no longer lie at 2.
static_assert(sizeof(TW_RANGE) == 22);
// Count is unsigned, but 65535, which is -1 in 16 bits, says that more pages follow and nobody
// knows how many.
struct TW_PENDINGXFERS {
    TW_UINT16 Count;
    TW_UINT32 EOJ;
};
struct TW_SETUPMEMXFER {
    TW_UINT32 MinBufSize, MaxBufSize, Preferred;
};
struct TW_SETUPFILEXFER {
    TW_STR255 FileName;
    TW_UINT16 Format;
    TW_INT16 VRefNum;
};
struct TW_MEMORY {
    TW_UINT32 Flags, Length;
    void* TheMem;
};
// The application fills in Memory, with the room it has as Length; the source answers with the
// place and size of the strip and with BytesWritten, which may be less than Length.
struct TW_IMAGEMEMXFER {
    TW_UINT16 Compression;
    TW_UINT32 BytesPerRow, Columns, Rows, XOffset, YOffset, BytesWritten;
    TW_MEMORY Memory;
};
struct TW_IMAGEINFO {
    TW_FIX32 XResolution, YResolution;
    TW_INT32 ImageWidth, ImageLength;
    TW_INT16 SamplesPerPixel, BitsPerSample[8], BitsPerPixel;
    TW_BOOL Planar;
    TW_INT16 PixelType;
    TW_UINT16 Compression;
};
struct TW_IMAGELAYOUT {
    TW_FRAME Frame;
    TW_UINT32 DocumentNumber, PageNumber, FrameNumber;
};
struct TW_ELEMENT8 {
    BYTE Index, Channel1, Channel2, Channel3;
};
// 4 + 256 * 4 = 1028 bytes, whatever NumColors says.
struct TW_PALETTE8 {
    TW_UINT16 NumColors, PaletteType;
    TW_ELEMENT8 Colors[256];
};
struct TW_INFO {
    TW_UINT16 InfoID, ItemType, NumItems, CondCode;
    TW_UINT32 Item;
};
// Info is the first of NumInfos records that follow each other without a gap. The memory must hold
// 4 + 12 * NumInfos bytes, so 28 for two of them.
struct TW_EXTIMAGEINFO {
    TW_UINT32 NumInfos;
    TW_INFO Info[1];
};
static_assert(sizeof(TW_INFO) == 12);
// DataBytes is the room at pData, or what is to be sent from there; DataBytesXfered is what really
// went over and can be smaller.
struct TW_PASSTHRU {
    void* pCommand;
    TW_UINT32 CommandBytes;
    TW_INT32 Direction;
    void* pData;
    TW_UINT32 DataBytes, DataBytesXfered;
};
struct TW_CUSTOMDSDATA {
    TW_UINT32 InfoLength;
    TW_HANDLE hData;
};

#pragma pack(pop)

using DSENTRYPROC = TW_UINT16(TW_IDENTITY* origin, TW_UINT32 group, TW_UINT16 dat, TW_UINT16 message,
                              void* data);
using DSMENTRYPROC = TW_UINT16(TW_IDENTITY* origin, TW_IDENTITY* destination, TW_UINT32 group, TW_UINT16 dat,
                               TW_UINT16 message, void* data);
