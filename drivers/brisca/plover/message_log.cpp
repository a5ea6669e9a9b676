// What an application asks and tells the driver, in its log: a line with each result.
//
//     message 784 TAG_IMAGEWIDTH return 0
#include <algorithm>

#include "drivers/brisca/plover/driver.h"
#include "platform/system/fill_in.h"

using brisca::Log;

namespace {

// The names by which the maker's support knows the tags of its drivers. Empty: it isn't one of the maker's own.
std::string_view FindTagName(int id) {
    // The rows needn't be sorted, since the search goes through them one by one: 4194 stands
    // between 1821 and 1822, and 2162 behind 2100. A new row may go anywhere, but of two rows with
    // one number only the first would be found. The names are literals, so the view that is
    // returned stays valid after the call.
    static constexpr struct {
        int id;
        std::string_view name;
    } names[] = {
        {1792, "TAG_QUORL_AUTOSTARTDELAY"},
        {1793, "TAG_QUORL_BLANKSKIP"},
        {1794, "TAG_QUORL_BLANKSKIP_THRESHOLD"},
        {1795, "TAG_QUORL_RESERVED1"},
        {1796, "TAG_QUORL_RESERVED2"},
        {1797, "TAG_QUORL_REVERSESCANTYPE"},
        {1798, "TAG_QUORL_GAMMA_TABLERED_BACK"},
        {1799, "TAG_QUORL_GAMMA_TABLEGREEN_BACK"},
        {1800, "TAG_QUORL_GAMMA_TABLEBLUE_BACK"},
        {1801, "TAG_QUORL_GAMMA_TABLEGRAY_BACK"},
        {1803, "TAG_QUORL_AUTONEWFILE"},
        {1804, "TAG_QUORL_PANELTYPE"},
        {1805, "TAG_QUORL_PANELMODE"},
        {1806, "TAG_QUORL_PRESCANMODE"},
        {1807, "TAG_QUORL_PRESCAN"},
        {1811, "TAG_QUORL_BORDERMODE"},
        {1812, "TAG_QUORL_FILMPARAMS"},
        {1813, "TAG_QUORL_PATCH_ORIENTATION"},
        {1814, "TAG_QUORL_DETECTPATCHTYPE"},
        {1815, "TAG_QUORL_PRINTCOUNT"},
        {1816, "TAG_QUORL_OPTIONUNIT"},
        {1817, "TAG_QUORL_SCANNER_PRODUCT_INFO"},
        {1818, "TAG_QUORL_SCANNERBUTTON"},
        {1819, "TAG_QUORL_FILTER_MEDIAN"},
        {1820, "TAG_QUORL_BATCHTYPE"},
        {1821, "TAG_QUORL_FILTER_CROP_DETECT"},
        {4194, "TAG_QUORL_FILTER_CROP_METHOD"},
        {1822, "TAG_QUORL_CLEAR_FSC"},
        {1823, "TAG_QUORL_COLOR_ENHANCE"},
        {1828, "TAG_QUORL_SMOOTHING"},
        {1829, "TAG_QUORL_SCANNEDPAGECOUNT"},
        {1830, "TAG_QUORL_FEEDCOUNT"},
        {1831, "TAG_QUORL_FOLDLARGESIZE"},
        {1832, "TAG_QUORL_FUNCTIONKEY_LEVEL"},
        {1833, "TAG_QUORL_FUNCTIONKEY_TAGS"},
        {1834, "TAG_QUORL_FUNCTIONKEY_CALLBACK"},
        {2099, "INTERNAL_TAG_PROCESS_THIS_PAGE"},
        {2100, "TAG_QU_DRIVER_TRUE_IMAGE_WIDTH"},
        {2162, "TAG_QU_DRIVER_TRUE_IMAGE_LENGTH"},
        {2101, "TAG_QU_DRIVER_IMAGE_NEGAPOSI_POLARITY"},
        {2102, "TAG_QU_DRIVER_TRUE_BITSPERSAMPLE"},
        {2103, "TAG_QU_DRIVER_TRUE_SAMPLESPERPIXEL"},
        {2104, "TAG_QU_DRIVER_BRIGHTNESS"},
        {2105, "TAG_QU_DRIVER_CONTRAST"},
        {2106, "TAG_QU_DRIVER_SCANNER_STATE"},
        {2163, "TAG_QU_DRIVER_SCANNER_STATE2"},
        {2107, "TAG_QU_DRIVER_CONTRAST_AUTO"},
        {2108, "TAG_QU_DRIVER_IMAGE_WIDTH_BYTE_SYNC"},
        {2110, "TAG_QU_DRIVER_MARGIN"},
        {2111, "TAG_QU_DRIVER_SCANPAGEWIDTH"},
        {2112, "TAG_QU_DRIVER_SCANPAGELENGTH"},
        {2113, "TAG_QU_DRIVER_XPOSITION"},
        {2114, "TAG_QU_DRIVER_YPOSITION"},
        {2115, "TAG_QU_DRIVER_TRANSFERWIDTHSYNC"},
        {2116, "TAG_QU_DRIVER_UPPEROFFSET"},
        {2117, "TAG_QU_DRIVER_LOWEROFFSET"},
        {2118, "TAG_QU_DRIVER_FRONT_SHADINGDATA"},
        {2119, "TAG_QU_DRIVER_BACK_SHADINGDATA"},
        {2120, "TAG_QUORL_LASTERROR"},
        {2121, "TAG_QU_DRIVER_PAGESIZEEX"},
        {2122, "TAG_QU_DRIVER_READPAGE"},
        {2123, "TAG_QU_DRIVER_JOBSEPDETECTED"},
        {2124, "TAG_QU_DRIVER_FRONTDROPOUT"},
        {2125, "TAG_QU_DRIVER_BACKDROPOUT"},
        {2126, "TAG_QU_DRIVER_GAMMADATAPOINTER"},
        {2127, "TAG_QU_DRIVER_AEFAINTADJUSTMENT"},
        {2128, "TAG_QU_DRIVER_FRONTBACKSHADINGPOINTER"},
        {2129, "TAG_QU_DRIVER_USED_BITSPERSAMPLE"},
        {2130, "TAG_QU_DRIVER_CONDENSERLENSPOSITION"},
        {2131, "TAG_QU_JOBSEPHISTORY"},
        {2132, "TAG_QU_DRIVER_BORDERMODE"},
        {2134, "TAG_QU_DRIVER_DPI_IMAGESENSORVALIDWDTH"},
        {2135, "TAG_QU_DRIVER_CURRENTBATCHNUM"},
        {2136, "TAG_QU_DRIVER_CURRENTFILENUM"},
        {2137, "TAG_QU_DRIVER_CURRENTPAGENUM"},
        {2138, "TAG_QU_DRIVER_ABSOLUTE_XPOSITION"},
        {2139, "TAG_QU_DRIVER_ABSOLUTE_YPOSITION"},
        {2140, "TAG_QUORL_INTERNAL_MANUALFEED"},
        {2141, "TAG_QUORL_INTERNAL_ICON16"},
        {2142, "TAG_QUORL_INTERNAL_ICON32"},
        {2143, "TAG_QUORL_INTERNAL_FEEDERALIGNMENT"},
        {2144, "TAG_QU_DRIVER_ADDSCALE_WIDTH"},
        {2145, "TAG_QU_DRIVER_ADDSCALE_LENGTH"},
        {2146, "TAG_QU_DRIVER_BORDERMAGINMM"},
        {2147, "TAG_COLOR_EFFECT"},
        {2148, "TAG_QU_DRIVER_DETECTBARCODEINFO"},
        {2149, "TAG_QU_DRIVER_JOBNUMBER"},
        {2150, "TAG_QU_DRIVER_JOBTEXT"},
        {2151, "TAG_QU_DRIVER_CURRENTJOBNUMBER"},
        {2152, "TAG_QU_DRIVER_STARTBUTTON_COLOR"},
        {2153, "TAG_QU_DRIVER_STATUSTEXT"},
        {2154, "TAG_QU_DRIVER_FILMSEARCHRESULT"},
        {2155, "TAG_QU_DRIVER_OCR_STR_POINTER"},
        {2156, "TAG_QU_DRIVER_TWAINBARTYPE"},
        {2157, "TAG_QU_DRIVER_MSGPTR"},
        {2158, "TAG_QUORL_INTERNAL_BARCODE"},
        {2159, "TAG_QU_DRIVER_IMAGEDATA"},
        {2160, "TAG_QU_DRIVER_IMAGEWIDTH_PERCENTAGE"},
        {2161, "TAG_QU_DRIVER_IMAGELENGTH_PERCENTAGE"},
        {2164, "TAG_QU_DRIVER_PAGESIZE_LEGAL"},
        {2165, "TAG_QU_DRIVER_PAGESIZE_ROTATED"},
        {2166, "TAG_QU_DRIVER_DESKEWCOMPATIBLE"},
        {2167, "TAG_QU_DRIVER_TEXTENHANCED_MODE"},
        {2168, "TAG_QU_DRIVER_PAGEPACKING_MODE"},
        {2169, "TAG_QU_DRIVER_FORWARDTAGS"},
    };
    // The projection compares only the numbers. One that is left out, such as 1802, runs through
    // to the end and gives the empty name, by which NameInLog knows that it has to look elsewhere.
    const auto* row = std::ranges::find(names, id, [](auto& row) { return row.id; });
    return row == std::end(names) ? "" : row->name;
}

// Tells whether the first parameter of a message holds a tag. Other messages may carry anything
// there, and to look that up as a tag would put a misleading name into the log.
bool IsAboutSetting(UINT message) {
    // Both ends belong to a range, and whatever is numbered between them counts as well. A new
    // message between two ends is thus taken for one about a setting without a change here, and
    // one outside needs a range of its own.
    constexpr struct {
        UINT first, last;
    } ranges[] = {
        {message::GetLong, message::GetAttributes},
        {message::SetText, message::SetCount},
        {message::GetDefaultLong, message::GetDisplayCount},
        {message::ResetTags, message::RestoreTagValues},
    };
    return std::ranges::any_of(ranges,
                               [&](auto& range) { return message >= range.first && message <= range.last; });
}

}  // namespace

// Goes from the best known name to the poorest: the table, then the name that the setting itself
// has in this driver, then the bare number. So 1793 is logged as TAG_QUORL_BLANKSKIP even if the
// driver's own setting is called something else.
std::string PloverDriverC::NameInLog(int tag) {
    if (const std::string_view known = FindTagName(tag); !known.empty()) return std::string(known);
    const SDKTagBaseC* setting = FindTag(tag);
    // A tag that the driver doesn't have gives a null pointer, and its number is written in
    // hexadecimal: 5 is 0x05, and 1802 would be 0x70a.
    return setting ? setting->GetName() : FillIn("%#04x", {tag});
}

void PloverDriverC::LogMessage(UINT message, WPARAM param1, LPARAM, std::optional<ResultWord> result) {
    // A call without a result writes nothing, so a message that is reported both before and after
    // its handling has one line, the one with its answer.
    if (!result) return;
    // The tag is in the low word only. The high word can hold an index, as when a gamma table is
    // set level by level, and with it the number would match no tag. For messages that aren't
    // about a setting the name stays empty, and the line has two spaces in its place.
    const std::string name = IsAboutSetting(message) ? NameInLog(LOWORD(param1)) : "";
    Log("message %d %s return %d", {message, name, *result});
}
