// The image-quality database: what a page has to go through before a printing engine gets it. "stoat.dll" offers it by
// COM, under the name "stoat.LumevanceImpl".
//
//     ComPtr<ILumevance> database;
//     Check(CreateObject("stoat.LumevanceImpl", database));
//     tag_IQGammaTable gamma;
//     Check(database->GetGammaTable(IQ_MODE_PHOTO, IQ_SCREEN_MEDIUM, 3, 3, 1, u"Hadley 40", &gamma));
//
// Every buffer in an answer is the caller's and goes with CoTaskMemFree; after a failure there is none. One object lives
// at a time, on this computer: another one can't be created until it has gone (IQ_E_FILENOTOPEN).
#pragma once

#include "platform/com/types.h"

// The setup writes here where the data file is (InstallLocation). LogLevel 1 lets the database write a log.
inline constexpr char tonraSettings[] = "SOFTWARE\\Wexley\\Tonra\\05.01.00.0000";  // below HKEY_LOCAL_MACHINE

enum tag_IQMode : LONG { IQ_MODE_NORMAL, IQ_MODE_TEXT, IQ_MODE_HALFTONE, IQ_MODE_PHOTO };
enum tag_IQAdjustment : LONG { IQ_ADJUST_SOFTEN, IQ_ADJUST_NORMAL, IQ_ADJUST_SHARPEN };
enum tag_IQScreen : LONG { IQ_SCREEN_LOW, IQ_SCREEN_MEDIUM, IQ_SCREEN_HIGH };

inline constexpr HRESULT IQ_S_NODATA = 0x00040300;  // nothing has to be done to such a page
inline constexpr HRESULT IQ_E_MISSINGDATA = Result(0x80040300);
inline constexpr HRESULT IQ_E_FILENOTOPEN = Result(0x80040301);
inline constexpr HRESULT IQ_E_INVALIDFILE = Result(0x80040302);
inline constexpr HRESULT IQ_E_FILEREADERROR = Result(0x80040303);
inline constexpr HRESULT IQ_E_FILESEEKERROR = Result(0x80040304);
inline constexpr HRESULT IQ_E_BADREGISTRY = Result(0x80040305);

// Weights of the pixels around one, from the top left; their sum is divided by `divisor`.
struct tag_IQFilter {
    std::int16_t dimension = 0;
    std::int16_t divisor = 0;
    std::int16_t* pEntries = nullptr;  // dimension x dimension
};

// Thresholds that repeat over the page. There is a table for each step that a dot can grow by: it does so where the page
// is darker than the threshold.
struct tag_IQDitherMask {
    BYTE nColumns = 0;
    BYTE nRows = 0;
    BYTE bitDepth = 0;
    BYTE nTables = 0;
    BYTE* pEntries = nullptr;  // nTables x nRows x nColumns
};

// Darkness of the page to that of the engine, 0 for white.
struct tag_IQGammaTable {
    LONG size = 0;
    BYTE* pEntries = nullptr;
};

struct tag_IQGammaTables {
    LONG nTables = 0;
    tag_IQGammaTable* pTables = nullptr;  // each with entries of its own
};

// Where a page's lightest level is looked for.
struct tag_IQAutoExParams {
    std::int16_t leadEdgeMargin = 0;
    std::int16_t trailEdgeMargin = 0;
    std::int16_t startLine = 0;
    std::int16_t endLine = 0;
    BYTE maskDimensions = 0;
    std::int16_t maskRegister = 0;
    std::int16_t peakThreshold = 0;
    std::int16_t adjThreshold = 0;
    BYTE defaultGammaSelect = 0;
};
static_assert(sizeof(tag_IQAutoExParams) == 18);

// Bit depths are those of the engine: 1, 2, 4 or 8. Contrast and darkness are 0 to 6, 3 changes nothing.
struct ILumevance : Interface<"D69902F1-D357-11D3-99C5-0060B0575A79"> {
    static constexpr std::size_t engineNameLength = 128;  // with its zero

    // The filter for a page that becomes smaller, to so many percent (25 to 100).
    virtual HRESULT GetFilter(tag_IQMode mode, tag_IQAdjustment adjust, float xScaling, float yScaling,
                              LONG bitDepth, tag_IQFilter* pFilter) = 0;
    virtual HRESULT GetDitherMask(tag_IQMode mode, tag_IQScreen screen, LONG bitDepth,
                                  tag_IQDitherMask* pDitherMask) = 0;
    virtual HRESULT GetGammaTable(tag_IQMode mode, tag_IQScreen screen, LONG contrast, LONG darkness,
                                  LONG bitDepth, const WCHAR* pMarkingEngine,
                                  tag_IQGammaTable* pGammaTable) = 0;
    // In place of the gamma table: twelve for pages from dark to light, one for pages whose lightest level isn't known,
    // and which of the twelve is for which lightest level.
    virtual HRESULT GetAutoExposureTables(tag_IQMode mode, LONG bitDepth, const WCHAR* pMarkingEngine,
                                          tag_IQGammaTables* pGammaTables, tag_IQGammaTable* pDefaultTable,
                                          tag_IQGammaTable* pBinLUT) = 0;
    virtual HRESULT GetAutoExposureParams(tag_IQAutoExParams* pAutoExParams) = 0;
    virtual HRESULT GetVersion(WCHAR** ppVersion) = 0;  // "05.01.01.0003"
    // One block with 32 names of `engineNameLength` characters each; the count says how many are used.
    virtual HRESULT GetMarkingEngines(INT* pMeCount, WCHAR** ppMarkingEngines) = 0;
};
