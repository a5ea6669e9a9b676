/*
 * Translates between a driver's ProcessingSetup and the engine's filter chains, in both
 * directions. For a scan it builds chains from stored texts and numbers. For the filter dialog it
 * fills one chain, lets the user change it and takes codes and geometry out again, so that the
 * rest can be stored as the filters for black and white. After a page it reads the codes that were
 * found and sends them on as tags, with places moved to the turned page. Engine failures travel as
 * ComError; Configure turns them into one error code, while a single code or detector that fails
 * in a scan is skipped.
 */
#include "kit/processing/manager.h"

#include <algorithm>

#include "kit/driver/driver.h"
#include "kit/processing/filter_dialog.h"
#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/system/ini.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

namespace {

// In the order of ProcessingSetup::geometry.
enum Geometry {
    DeskewOn,
    FillColor,
    Direction,
    BorderRemovalOn,
    ColorThreshold,
    ColorContrast,
    GreyThreshold,
    GreyContrast
};

constexpr LONG white = 0xFFFFFF;
constexpr LONG directions[] = {HorizontalSkew, VerticalSkew, AnySkew};  // by the setting's values

template <typename T>
ComPtr<T> Create(REFCLSID id) {
    ComPtr<T> object;
    Check(CreateObject(id, object), T::iid);
    return object;
}

// An interface that an object must have.
template <typename T, typename Object>
ComPtr<T> Ask(const ComPtr<Object>& object) {
    // A missing interface shows as null here and becomes an error, so callers can use the answer
    // without a test.
    ComPtr<T> other = object.template As<T>();
    if (!other) throw ComError(E_POINTER, {}, T::iid);
    return other;
}

// Reads one property through its getter. A failed call throws with the interface's identifier, so
// the zero that the value starts with is never returned in its place.
template <typename I, typename T>
T Get(I& object, HRESULT (I::*get)(T*)) {
    T value{};
    Check((object.*get)(&value), I::iid);
    return value;
}

// The getter may be declared by a base of I, and the member pointer's type then names that base;
// hence the second parameter. The error still names I.
template <typename I, typename Declarer>
std::string GetText(I& object, HRESULT (Declarer::*get)(BSTR*)) {
    BStr text;
    Check((object.*get)(text.Out()), I::iid);
    return text.Text();
}

template <typename Filter>
void Append(IFilterChain& chain, const ComPtr<Filter>& filter) {
    // Positions in a chain count from 1, so in a chain of two the new filter becomes number 3.
    const LONG count = Get(chain, &IFilterChain::get_Count);
    Check(chain.Add(Ask<IFilter>(filter).Get(), count + 1), IFilterChain::iid);
}

// ---- Bar codes: settings have a list of types, engines a mask

std::span<const BarcodeType> AllBarcodeTypes() {
    // Default capabilities instead of the driver's: a mask may hold types that this driver doesn't
    // offer.
    return GetBarcodeTypes(Capabilities());
}

LONG MaskOf(const std::vector<int>& types) {
    unsigned mask = 0;
    // Rows with the bits 1 and 4 together give 5. A type without a row is passed over, and TypesOf
    // brings the list back in the table's order, not in that of the setting.
    for (const BarcodeType& row : AllBarcodeTypes())
        if (std::ranges::find(types, row.type) != types.end()) mask |= row.bit;
    return static_cast<LONG>(mask);
}

std::vector<int> TypesOf(LONG mask) {
    std::vector<int> types;
    for (const BarcodeType& row : AllBarcodeTypes())
        if (static_cast<unsigned>(mask) & row.bit) types.push_back(row.type);
    return types;
}

// ---- Geometry

void AddGeometryFilters(IFilterChain& chain, const ProcessingSetup& setup) {
    // Geometry goes to the front, before filters that the chain has already: deskewing at 1 and
    // border removal at 2, or border removal at 1 when deskewing is off.
    LONG position = 1;
    if (setup.geometry[DeskewOn]) {
        const auto filter = Create<IDeskew>(deskew);
        Check(filter->put_KeepsSize(1), IDeskew::iid);
        // The setting has 0 for white and anything else for black, whose colour is 0.
        // TakeOutDeskew turns this round: a colour of 0 is stored as 1, any other as 0.
        Check(filter->put_FillColor(setup.geometry[FillColor] == 0 ? white : 0), IDeskew::iid);
        const auto direction = static_cast<std::size_t>(setup.geometry[Direction]);
        // The cast makes a negative setting huge, so one comparison covers both ends. Out of
        // range, the filter keeps the direction it was created with.
        if (direction < std::size(directions))
            Check(filter->put_Direction(directions[direction]), IDeskew::iid);
        Check(chain.Add(Ask<IFilter>(filter).Get(), position++), IFilterChain::iid);
    }
    if (setup.geometry[BorderRemovalOn]) {
        const auto filter = Create<IBlackOverscanRemoval>(blackOverscanRemoval);
        // The engine takes these values as 16-bit numbers, so a setting must lie between -32768
        // and 32767 to arrive unchanged.
        const auto put = [&](auto member, Geometry value) {
            Check((filter.Get()->*member)(static_cast<std::int16_t>(setup.geometry[value])),
                  IBlackOverscanRemoval::iid);
        };
        put(&IBlackOverscanRemoval::put_ColorThreshold, ColorThreshold);
        put(&IBlackOverscanRemoval::put_GreyThreshold, GreyThreshold);
        put(&IBlackOverscanRemoval::put_ColorContrast, ColorContrast);
        put(&IBlackOverscanRemoval::put_GreyContrast, GreyContrast);
        Check(filter->put_Crops(0), IBlackOverscanRemoval::iid);
        Check(chain.Add(Ask<IFilter>(filter).Get(), position), IFilterChain::iid);
    }
}

// Takes the last filter of this name out of the chain; null when there is none.
ComPtr<IFilter> TakeOut(IFilterChain& chain, std::string_view name) {
    for (LONG index = Get(chain, &IFilterChain::get_Count); index > 0; --index) {
        ComPtr<IFilter> filter;
        Check(chain.get_Item(index, filter.Out()), IFilterChain::iid);
        if (GetText(*filter, &IFilter::get_Name) != name) continue;
        // The reference in `filter` keeps the object alive after it leaves the chain, so callers
        // can still read its settings.
        Check(chain.Remove(Variant(index)), IFilterChain::iid);
        return filter;
    }
    return {};
}

void TakeOutBorderRemoval(IFilterChain& chain, ProcessingSetup& setup) {
    const auto found = TakeOut(chain, "BlackOverscanRemoval");
    // When the user took the filter out, just the switch goes to 0. Thresholds and contrasts stay
    // as they were and are there again when it is next switched on.
    setup.geometry[BorderRemovalOn] = found ? 1 : 0;
    if (!found) return;
    const auto filter = Ask<IBlackOverscanRemoval>(found);
    setup.geometry[ColorThreshold] = Get(*filter, &IBlackOverscanRemoval::get_ColorThreshold);
    setup.geometry[ColorContrast] = Get(*filter, &IBlackOverscanRemoval::get_ColorContrast);
    setup.geometry[GreyThreshold] = Get(*filter, &IBlackOverscanRemoval::get_GreyThreshold);
    setup.geometry[GreyContrast] = Get(*filter, &IBlackOverscanRemoval::get_GreyContrast);
}

void TakeOutDeskew(IFilterChain& chain, ProcessingSetup& setup) {
    const auto found = TakeOut(chain, "Deskew");
    setup.geometry[DeskewOn] = found ? 1 : 0;
    if (!found) return;
    const auto filter = Ask<IDeskew>(found);
    setup.geometry[FillColor] = Get(*filter, &IDeskew::get_FillColor) == 0;
    // The place in the table is the setting's value: VerticalSkew gives 1. A direction that the
    // table lacks leaves the old setting alone.
    const auto* direction = std::ranges::find(directions, Get(*filter, &IDeskew::get_Direction));
    if (direction != std::end(directions))
        setup.geometry[Direction] = static_cast<int>(direction - directions);
}

}  // namespace

// ---- Chains for a scan

// Filters whose settings can't be read any more are left out; the page counts more.
ComPtr<IFilterChain> CIPManager::CreateFilterChain(const ProcessingSetup& setup, bool geometryOnly) {
    const auto chain = Create<IFilterChain>(filterChain);
    if (!geometryOnly && setup.filters && !setup.filters->empty()) chain->put_Settings(BStr(*setup.filters));
    AddGeometryFilters(*chain, setup);
    return chain;
}

ComPtr<IFilterChain> CIPManager::CreateCodeChain(const ProcessingSetup& setup) const {
    const auto chain = Create<IFilterChain>(filterChain);
    // Takes a function rather than a finished detector, so that a failure while creating it is
    // caught as well. Each detector has its own try: without bar codes, patch codes are still
    // found.
    const auto addIfThere = [&](auto create) {
        try {
            Append(*chain, create());
        } catch (const ComError&) {  // the codes are missed, not the page
        }
    };
    if (setup.barcodes) addIfThere([&] { return CreateBarcodeDetector(setup); });
    if (setup.patchcodes) addIfThere([&] { return CreatePatchcodeDetector(setup); });
    return chain;
}

ComPtr<IBarcodeDetector> CIPManager::AskBarcodeDetector(const ComPtr<IUnknown>& object) const {
    if (HasSecondBarcodeEngine(driver_.GetCapabilities())) return Ask<IBarcodeDetector2>(object);
    return Ask<IBarcodeDetector>(object);
}

// If the driver has a setting for the types, it counts: it may have changed since the engine wrote its text.
ComPtr<IBarcodeDetector> CIPManager::CreateBarcodeDetector(const ProcessingSetup& setup) const {
    const auto detector = AskBarcodeDetector(Create<IUnknown>(
        HasSecondBarcodeEngine(driver_.GetCapabilities()) ? barcodeDetector2 : barcodeDetector));
    // The text goes in before the mask, so that the types from the driver's setting have the last
    // word. An empty text leaves the detector as it was created.
    if (setup.barcodes && !setup.barcodes->empty())
        Check(detector->put_Settings(BStr(*setup.barcodes)), IBarcodeDetector::iid);
    if (driver_.FindTag(tag::BarType))
        Check(detector->put_TypeMask(MaskOf(setup.barcodeTypes)), IBarcodeDetector::iid);
    return detector;
}

ComPtr<IPatchcodeDetector> CIPManager::CreatePatchcodeDetector(const ProcessingSetup& setup) {
    const auto detector = Create<IPatchcodeDetector>(patchcodeDetector);
    // Needs `patchcodes` to be set, which both callers check. Set but empty means patch codes with
    // the detector's own defaults.
    if (!setup.patchcodes->empty())
        Check(detector->put_Settings(BStr(*setup.patchcodes)), IPatchcodeDetector::iid);
    return detector;
}

// ---- Dialogs

void CIPManager::Configure(ProcessingDialog dialog, HWND parent, ProcessingSetup& setup) {
    // These three outlive the chains and detectors, which are locals of the functions called below
    // and are released before the apartment is left.
    const SDKContextGuardC context;
    const ApartmentScope apartment;
    const ProcessingUse use(driver_.GetCapabilities());
    try {
        if (dialog == Barcodes)
            ConfigureBarcodes(setup);
        else
            ConfigureFilters(dialog, parent, setup);
    } catch (const ComError&) {
        throw error::FilterFailed;
    }
}

void CIPManager::TakeBarcodes(IBarcodeDetector& detector, ProcessingSetup& setup) const {
    constexpr LONG ucc128 = 0x20000000,  // that not all engines know
        everything = 0x7FF | ucc128;     // as dialogs of some begin
    const bool meansNothing = GetPrivateProfileInt("internal", "nobarcodeschecked", 0, "qelip.ini") == 1;
    LONG mask = Get(detector, &IBarcodeDetector::get_TypeMask);
    // Both 0x7FF and 0x200007FF pass the comparison, as the extra bit is added first. If the ini
    // entry is 1 too, such a mask counts as no types at all; otherwise it is taken literally.
    if ((mask | ucc128) == everything && meansNothing) mask = 0;
    setup.barcodeTypes = TypesOf(mask);
    setup.barcodes.reset();
    // The text is kept just for a mask other than 0, so a setup without types is also one without
    // bar codes, and later scans make no detector.
    if (mask != 0) setup.barcodes = GetText(detector, &IBarcodeDetector::get_Settings);
}

// A new detector reads all types. While none are read, none are marked, and Cancel leaves it so.
void CIPManager::ConfigureBarcodes(ProcessingSetup& setup) const {
    const auto detector = CreateBarcodeDetector(setup);
    if (!setup.barcodes) Check(detector->put_TypeMask(0), IBarcodeDetector::iid);
    ShowFilterSettings(*Ask<IFilter>(detector), driver_);
    TakeBarcodes(*detector, setup);
}

void CIPManager::ConfigureFilters(ProcessingDialog dialog, HWND parent, ProcessingSetup& setup) const {
    const FilterOffer offer = GetFilterOffer(driver_, dialog);
    const bool hidesGeometry = dialog == AllButGeometry || dialog == PlainButGeometry;

    const auto chain = Create<IFilterChain>(filterChain);
    // Unlike in a scan, a text that can't be read ends the matter here. If the dialog went on
    // without those filters, OK would store the shorter chain over them.
    if (offer.bitonal && setup.filters && !setup.filters->empty())
        Check(chain->put_Settings(BStr(*setup.filters)), IFilterChain::iid);
    if (offer.barcodes && setup.barcodes) Append(*chain, CreateBarcodeDetector(setup));
    if (offer.patchcodes && setup.patchcodes) Append(*chain, CreatePatchcodeDetector(setup));
    if (offer.deskew || offer.borders) AddGeometryFilters(*chain, setup);
    // Up to here the setup has only been read, so leaving on Cancel keeps it as it was.
    if (SDKIPDialog(driver_, chain, parent, offer, hidesGeometry).Run() != 0) return;

    // What was put in above has to come out before the chain's text is read at the end. Otherwise
    // detectors and geometry would be stored among the filters too, and the next dialog would list
    // them twice.
    if (offer.barcodes) {
        const auto barcodes =
            TakeOut(*chain, HasSecondBarcodeEngine(driver_.GetCapabilities()) ? "BinaryBarcodeDetectionV2"
                                                                              : "BinaryBarcodeDetection");
        setup.barcodes.reset();
        if (barcodes) TakeBarcodes(*AskBarcodeDetector(barcodes), setup);
    }
    if (offer.patchcodes) {
        const auto patchcodes = TakeOut(*chain, "BinaryPatchcodeDetection");
        setup.patchcodes.reset();
        if (patchcodes) setup.patchcodes = GetText(*patchcodes, &IFilter::get_Settings);
    }
    if (offer.borders) TakeOutBorderRemoval(*chain, setup);
    if (offer.deskew) TakeOutDeskew(*chain, setup);
    if (!offer.bitonal) return;  // the filters for black and white wait for their next page
    setup.filters.reset();
    // An empty chain leaves the setting null instead of an empty text, because MakeChains takes
    // any text, even an empty one, as a wish for a chain.
    if (Get(*chain, &IFilterChain::get_Count) > 0)
        setup.filters = GetText(*chain, &IFilterChain::get_Settings);
}

// Before the driver has started this does nothing, and the setup stays as it is.
void SDKDriverBaseC::ConfigureProcessing(ProcessingDialog dialog, ProcessingSetup& setup) {
    if (State().started) CIPManager(*this).Configure(dialog, dialogWindow, setup);
}

// ---- Codes that were found

namespace {

void ReportPatchcode(const std::string& letter, const ModuleRecord& output) {
    struct Kind {
        char letter;
        LONG type;
        const char* text;
    };
    constexpr Kind kinds[] = {{'2', 9, "PATCH2"}, {'3', 10, "PATCH3"}, {'T', 11, "PATCHT"}};
    // A patch code is reported without a place. These tags go out even when the letter turns out
    // to be unknown.
    for (const int tag : {tag::BarcodeLeft, tag::BarcodeTop, tag::BarcodeLength, tag::BarcodeWidth})
        output.Send(message::SetLong, tag);
    // An empty text gives 0, which matches no row. "T" is reported as type 11 with PATCHT, while a
    // letter outside the table sends no type, text or ready message.
    const auto* kind = std::ranges::find(kinds, letter.empty() ? 0 : letter.front(), &Kind::letter);
    if (kind == std::end(kinds)) return;
    output.Send(message::SetLong, tag::BarcodeType, kind->type);
    output.Send(message::SetText, tag::BarcodeText, kind->text);
    output.Send(message::BarDataReady);
}

void ReportBarcode(IBarcode& code, const TurnedPage& delivered, const ModuleRecord& output) {
    // A mask with several bits counts as the first type in the table's order. If none is known,
    // the type tag is left out, but text and place still go.
    const std::vector<int> types = TypesOf(Get(code, &IBarcode::get_TypeMask));
    if (!types.empty()) output.Send(message::SetLong, tag::BarcodeType, types.front());
    output.Send(message::SetText, tag::BarcodeText, GetText(code, &IBarcode::get_Text).c_str());
    // The engine gives a corner and a size, while PlaceOf turns edges; the size is taken from the
    // turned edges again below, since a quarter turn exchanges width and length. The ready message
    // comes after all tags of its code.
    const LONG left = Get(code, &IBarcode::get_Left), top = Get(code, &IBarcode::get_Top);
    const RECT place = delivered.PlaceOf(
        {left, top, left + Get(code, &IBarcode::get_Width), top + Get(code, &IBarcode::get_Length)});
    output.Send(message::SetLong, tag::BarcodeLeft, place.left);
    output.Send(message::SetLong, tag::BarcodeTop, place.top);
    output.Send(message::SetLong, tag::BarcodeWidth, place.right - place.left);
    output.Send(message::SetLong, tag::BarcodeLength, place.bottom - place.top);
    output.Send(message::BarDataReady);
}

void ReportCode(ICode& code, const TurnedPage& delivered, const ModuleRecord& output) {
    const std::string name = GetText(code, &ICode::get_Name);
    Variant value;
    Check(code.get_Value(value.Out()), ICode::iid);
    if (EqualNoCase(name, "Patchcode")) return ReportPatchcode(value.Text(), output);
    // Results of other names are passed over, and so is a bar code whose value is no IBarcode
    // object.
    if (name != "Barcode") return;
    if (const auto barcode = value.Object<IBarcode>()) ReportBarcode(*barcode, delivered, output);
}

}  // namespace

// Expects edges on the page before the turn, whose size is `width` by `length`. On a page of 100
// by 200, the place 10, 20, 40, 60 becomes 140, 10, 180, 40 when turned right: 30 wide and 40 long
// before, 40 wide and 30 long after.
RECT TurnedPage::PlaceOf(const RECT& place) const {
    switch (turn) {
        case QuarterTurn::Right: return {length - place.bottom, place.left, length - place.top, place.right};
        case QuarterTurn::Half:
            return {width - place.right, length - place.bottom, width - place.left, length - place.top};
        case QuarterTurn::Left: return {place.top, width - place.right, place.bottom, width - place.left};
        default: return place;
    }
}

void CIPManager::ReportCodes(IPageImage& page, const TurnedPage& delivered, const ModuleRecord& output) {
    ComPtr<ICodes> codes;
    Check(page.get_Results(codes.Out()), IPageImage::iid);
    const LONG count = Get(*codes, &ICodes::get_Count);
    // The engine counts from 1, so the last index is the count itself. With no codes the loop
    // doesn't run, and nothing is sent.
    for (LONG index = 1; index <= count; ++index) {
        try {
            ComPtr<ICode> code;
            Check(codes->get_Item(index, code.Out()), ICodes::iid);
            ReportCode(*code, delivered, output);
        } catch (const ComError&) {  // one that can't be read doesn't keep the others back
        }
    }
}

// ---- Notices to the runtime

ProcessingUse::ProcessingUse(const Capabilities& can)
    : tells_(!((can.filters || can.barcodes) && can.barcodeTypesLimited == 1)) {
    // A driver with filters or bar codes whose barcodeTypesLimited is 1 gives no notice; one with
    // neither does, whatever that value. The answer is kept in tells_, so that each begin is
    // matched by one end.
    if (tells_) LW1_BeginImageProcessing();
}

ProcessingUse::~ProcessingUse() {
    if (tells_) LW1_EndImageProcessing();
}
