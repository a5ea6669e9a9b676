// WkInterfaces: what the scan engine, its page objects and capture applications say to each other.
// example/first_scan.cpp is the smallest application, README.md tells the rest.
#pragma once

#include "platform/com/members.h"

inline constexpr CLSID engineClass{"33D4E478-F8CF-43B0-9C5A-4B3F45594D52"};
inline constexpr CLSID pageClass{"6D0C41B3-52E1-4F0B-A7B3-8E0A6C4D2F10"};
inline constexpr GUID engineEvents{"86895169-F8F9-11D3-930B-00500467683D"};

// In the order of a batch. An error comes before the end that it leads to.
enum EngineEvent : DISPID {
    ScanBegins = 1,
    PageReady = 2,  // the page object
    ScanEnds = 3,
    ScanError = 4,  // what happened, and its code
};

// Codes of errors that a user ends by choosing a scanner: his own isn't reached, or he has none yet.
inline constexpr HRESULT ScannerNotReached = Result(0x80040070), NoScannerChosen = Result(0x80041A38);

// Two more that programs tell apart. The last line of a ScannerFailed's text ends with a number: "[61107]" is an open cover,
// "[61024]" a file that can't be written; both are 65536 less an error of runtime/protocol.h. The Lumbrisk Glimmerton 755 tells
// nobody what keeps its paper: a jam and an open cover are "[61010]" there.
inline constexpr HRESULT PaperJammed = Result(0x80041A36), ScannerFailed = Result(0x80040067);

// Of a page that was asked for by itself: the feeder is empty, so the stack has ended.
inline constexpr HRESULT NoPageFound = Result(0x80041A31);

// The dialogs of IWkEngine::ShowSetup.
enum SetupKind : LONG { ChooseScanner = 1, ScannerSettings = 2, ChoosePaperSource = 4 };

struct IWkEngine : Interface<"86895168-F8F8-11D3-930B-00500467683D", IDispatch> {
    // With MULTITHREADED (the default) it comes back at once, pages come as events, and both arguments are left alone.
    // Without it, SINGLEPAGE scans one page into the named file and gives its object back.
    virtual HRESULT Scan(BSTR fileName, IDispatch** page) = 0;
    virtual HRESULT LoadSettings(BSTR fileName) = 0;
    virtual HRESULT SaveSettings(BSTR fileName) = 0;
    virtual HRESULT GetConfigurations(VARIANT* names) = 0;  // the settings files saved so far
    virtual HRESULT ShowSetup(LONG kind) = 0;               // S_FALSE when the user cancels
    virtual HRESULT AlwaysTrue(VARIANT ignored, VARIANT_BOOL* answer) = 0;

    // The scanner's: PAPERSOURCE, PAPERSOURCES, PAPERSIZE, PAPERSIZES, TOKENS and NEEDSDOUBLESIDED (the scanner takes one side
    // at a time). TOKENS are the names for IWkPage::get_Token ("MICR", "Account Number" ...); there are none until the user has
    // switched on "Read the line at the bottom of checks" (ShowSetup, "Checks..."). The engine's: SINGLEPAGE, MULTITHREADED,
    // OUTPUTDIRECTORY and SILENT (no events; counts when the scanner is used first). SCANNER is the model; setting it chooses one
    // as ShowSetup does, by its name there. With STOPATDOUBLEFEEDS it stops when two sheets are fed at once, from the next scan on,
    // if it can tell and its user hasn't chosen otherwise. SHARE and STOPSHARING, by a name, let other computers use the scanner or
    // no longer; SHARE reads as what they need for that.
    virtual HRESULT GetProperty(BSTR name, VARIANT* value) = 0;
    virtual HRESULT SetProperty(BSTR name, VARIANT value) = 0;

    virtual HRESULT Stop() = 0;  // takes no further sheet; those on their way still arrive
    virtual HRESULT get_OutputDirectory(BSTR* folder) = 0;
    virtual HRESULT put_OutputDirectory(BSTR folder) = 0;
    virtual HRESULT get_SinglePage(VARIANT_BOOL* isSingle) = 0;
    virtual HRESULT put_SinglePage(VARIANT_BOOL isSingle) = 0;

    static const MemberTable members;
};

// A scanned page, made for each file by the name "WkFiles.WkPage". Of another maker's class the engine uses two places of the
// interface: the tenth takes the file, the fifteenth what was read off a cheque.
struct IWkPage : Interface<"6D0C41B2-52E1-4F0B-A7B3-8E0A6C4D2F10", IDispatch> {
    virtual HRESULT get_FileName(BSTR* name) = 0;
    virtual HRESULT get_BitsPerPixel(LONG* bits) = 0;  // 1: black and white, 8: grey, 24: colour
    virtual HRESULT Load(BSTR fileName) = 0;
    virtual HRESULT get_Width(LONG* pixels) = 0;
    virtual HRESULT get_Height(LONG* pixels) = 0;
    virtual HRESULT get_Resolution(LONG* dotsPerInch) = 0;
    virtual HRESULT get_Token(BSTR name, BSTR* value) = 0;
    virtual HRESULT put_Token(BSTR name, BSTR value) = 0;

    static const MemberTable members;
};
