// VariantChangeType: every plain value can become every other, as far as it fits.
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <limits>

#include "platform/com/error_info.h"
#include "platform/system/text.h"

namespace {

// Holds every 64-bit integer exactly.
using Number = long double;
// Whole numbers of every size pass through Number, and 18446744073709551615 needs all 64 bits. On
// a platform whose long double is just a double, with 53 bits, the build stops here instead of
// rounding them.
static_assert(std::numeric_limits<Number>::digits >= 64);

// A VT_CY holds its amount times this, so 1.5 is kept as 15000.
constexpr int currencyUnits = 10000;
constexpr int largestScale = 28;

// --- Dates: days since 1899-12-30 with the time as the fraction, which counts forwards in negative dates too
// ---

constexpr std::chrono::sys_days dateStart = std::chrono::year(1899) / 12 / 30;
// A double, so that a fraction of a day can be multiplied by it; TextOfDate casts it where it
// needs whole milliseconds.
constexpr double millisecondsADay = 86400000;

// Splits the date into whole days and the size of its fraction, since the time counts forwards
// even before dateStart: -1.25 gives day -1 and 21600000 ms, which is 1899-12-29 06:00:00.
// DateFromText reads this form back.
std::string TextOfDate(DATE date) {
    using namespace std::chrono;
    double day = 0;
    LONGLONG time = std::llround(std::abs(std::modf(date, &day)) * millisecondsADay);
    // Has to come before the cast to int below, which is undefined for a double that int can't
    // hold. Infinity ends here, too.
    if (std::abs(day) > 3000000) throw ComError(DISP_E_OVERFLOW);
    // Rounding may fill up the whole day: a fraction of 0.999999999 becomes 86400000 ms. The
    // comparison then adds one day, and the remainder below sets the time back to midnight.
    const year_month_day calendar(dateStart + days(static_cast<int>(day) + (time == millisecondsADay)));
    time %= static_cast<LONGLONG>(millisecondsADay);

    char text[64];
    int length = std::snprintf(text, sizeof(text), "%04d-%02u-%02u", int(calendar.year()),
                               unsigned(calendar.month()), unsigned(calendar.day()));
    const auto add = [&](const char* format, auto... values) {
        length +=
            std::snprintf(text + length, sizeof(text) - static_cast<std::size_t>(length), format, values...);
    };
    // Midnight is left out, so a whole day gives the date alone. Milliseconds are added just when
    // there are some: 21600500 gives 06:00:00.500.
    if (time) add(" %02d:%02d:%02d", int(time / 3600000), int(time / 60000 % 60), int(time / 1000 % 60));
    if (time % 1000) add(".%03d", int(time % 1000));
    return text;
}

// Takes year-month-day, then optionally hours and minutes, then optionally seconds with a
// fraction. Anything else gives nullopt and no error, because ToDate then tries the text as a
// number.
std::optional<DATE> DateFromText(const std::string& text) {
    using namespace std::chrono;
    int year = 0;
    unsigned month = 0;
    unsigned day = 0;
    unsigned hour = 0;
    unsigned minute = 0;
    double second = 0;
    int length = 0;
    const char* rest = text.c_str();
    // %n stores how many characters were read but isn't counted in the result, so three fields
    // make a full match.
    if (std::sscanf(rest, "%4d-%2u-%2u%n", &year, &month, &day, &length) != 3) return std::nullopt;
    rest += length;
    if (*rest) {
        length = 0;
        // The blank in the format matches any run of white space, even none. A letter between date
        // and time makes the text no date.
        if (std::sscanf(rest, " %2u:%2u%n", &hour, &minute, &length) != 2) return std::nullopt;
        rest += length;
        if (*rest == ':') {
            // from_chars reads the fraction with a point whatever the locale is. What follows the
            // seconds stays in rest and is refused below.
            const auto [end, problem] = std::from_chars(rest + 1, text.data() + text.size(), second);
            if (problem != std::errc()) return std::nullopt;
            rest = end;
        }
    }
    const year_month_day calendar{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    // The fields were read by their width alone, so values such as February 30, 24:00 or second 60
    // are turned away here, before sys_days counts with them.
    if (*rest || !calendar.ok() || hour > 23 || minute > 59 || second < 0 || second >= 60)
        return std::nullopt;
    const double days = static_cast<double>((sys_days(calendar) - dateStart).count());
    const double time = (hour * 3600 + minute * 60 + second) / 86400;
    // The time moves away from zero on both sides: 1899-12-29 06:00 is -1 - 0.25 = -1.25, the
    // reverse of what TextOfDate does.
    return days < 0 ? days - time : days + time;
}

// --- Decimals ---

using Digits = unsigned __int128;

// Writes the digits from the last to the first and turns the text round at the end. 1050 with
// scale 2 becomes "05.01", loses its leading zero and is reversed to "10.5".
std::string TextOfDecimal(const DECIMAL& value) {
    Digits digits = Digits(value.Hi32) << 64 | value.Lo64;
    std::string text;
    // Going on up to the scale gives small values their zeros and the one before the point: 5 with
    // scale 2 becomes 0.05. A plain zero still gets one digit.
    for (int place = 0; digits || place <= value.scale; ++place) {
        if (place && place == value.scale) text += '.';
        text += static_cast<char>('0' + static_cast<int>(digits % 10));
        digits /= 10;
    }
    if (value.scale) {  // closing zeros say nothing
        // The text is still reversed, so the closing zeros are in front. The point ends the search
        // at the latest, so whole numbers keep their own zeros; if it comes first now, as for
        // 3.00, it goes as well.
        text.erase(0, text.find_first_not_of('0'));
        if (text.starts_with('.')) text.erase(0, 1);
    }
    if (value.sign & DECIMAL::negative) text += '-';
    std::ranges::reverse(text);
    return text;
}

// Collects all digits as one whole number and counts those after the point in the scale: "-1.25"
// becomes 125 with scale 2 and the negative sign. Blanks and exponents are a type mismatch, so
// callers trim the text and write doubles without an exponent.
DECIMAL DecimalFromText(std::string_view text) {
    DECIMAL value = {};
    if (text.starts_with('-')) value.sign = DECIMAL::negative;
    if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
    Digits digits = 0;
    bool fraction = false;
    bool any = false;
    for (const char c : text) {
        if (c == '.' && !fraction) {
            fraction = true;
            continue;
        }
        if (c < '0' || c > '9') throw ComError(DISP_E_TYPEMISMATCH);
        any = true;
        // Further digits of the fraction are cut off, not rounded, though they must still be
        // digits.
        if (fraction && value.scale == largestScale) continue;
        digits = digits * 10 + static_cast<unsigned>(c - '0');
        // Tested after each digit: what is below 2^96 stays far below 2^128 when multiplied by
        // ten, so Digits itself can't wrap round before this sees it.
        if (digits >> 96) throw ComError(DISP_E_OVERFLOW);
        value.scale = static_cast<BYTE>(value.scale + fraction);
    }
    // Refuses an empty text, a lone sign and a lone point.
    if (!any) throw ComError(DISP_E_TYPEMISMATCH);
    value.Hi32 = static_cast<DWORD>(digits >> 64);
    value.Lo64 = static_cast<ULONGLONG>(digits);
    return value;
}

// The 96 bits may be more than Number holds, so very long decimals are rounded here. Conversions
// to text go through TextOfDecimal, which keeps every digit.
Number NumberOfDecimal(const DECIMAL& value) {
    const Number digits = std::ldexp(Number(value.Hi32), 64) + Number(value.Lo64);
    const Number size = digits / std::pow(Number(10), int(value.scale));
    return value.sign & DECIMAL::negative ? -size : size;
}

// --- Texts ---

template <typename T>
std::string ShortestText(T value) {
    // Without a format, to_chars writes the fewest digits that read back as the same T. That is
    // why a float stays a float here: 0.1f gives 0.1, but as a double it would give
    // 0.10000000149011612.
    char text[64];
    return {text, std::to_chars(text, text + sizeof(text), value).ptr};
}

// Never writes an exponent, which DecimalFromText would refuse.
std::string FixedText(double value) {
    // The largest double has 309 digits, and the smallest, 5e-324, takes 326 characters and a
    // sign.
    char text[400];
    return {text, std::to_chars(text, text + sizeof(text), value, std::chars_format::fixed).ptr};
}

// Has three outcomes: the value, nullopt when the text as a whole isn't a T, and an overflow error
// when the number is too large for T. from_chars takes no plus sign, so that is removed first.
template <typename T>
std::optional<T> Parse(std::string_view text, auto... base) {
    if (text.starts_with('+')) text.remove_prefix(1);
    T value{};
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value, base...);
    if (problem == std::errc::result_out_of_range) throw ComError(DISP_E_OVERFLOW);
    if (problem != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

std::string Trimmed(std::string_view text) {
    const auto first = text.find_first_not_of(" \t\r\n");
    if (first == text.npos) return {};
    return std::string(text.substr(first, text.find_last_not_of(" \t\r\n") + 1 - first));
}

// Tries the exact readings before the double, which has 53 bits. Expects trimmed text; an empty
// one fits none of the readings and ends as a type mismatch.
Number NumberFromText(const std::string& text) {
    if (text.starts_with("&H") || text.starts_with("&h")) {
        // The digits are the 32 bits of a signed number, so &HFFFFFFFF is -1. More than 32 bits
        // are an overflow.
        if (const auto value = Parse<DWORD>(std::string_view(text).substr(2), 16))
            return static_cast<LONG>(*value);
        throw ComError(DISP_E_TYPEMISMATCH);
    }
    // Whole numbers keep all their digits.
    if (text.find_first_not_of("+-0123456789") == text.npos && text.size() < 20) {
        // Something like 1-2 passes the test of its characters but not Parse, and is refused by
        // the double below as well.
        if (const auto value = Parse<LONGLONG>(text)) return *value;
    }
    if (text.find_first_not_of("0123456789") == text.npos) {
        // Takes 18446744073709551615 exactly; as a double it would become 18446744073709551616.
        if (const auto value = Parse<ULONGLONG>(text)) return *value;
    }
    const auto value = Parse<double>(text);
    // from_chars also understands words such as inf and nan, which are no numbers here.
    if (!value || !std::isfinite(*value)) throw ComError(DISP_E_TYPEMISMATCH);
    return *value;
}

// --- From any plain value ---

Number ToNumber(const VARIANT& value) {
    // The middle step for all numeric targets: each source type is read once here, and Converted
    // fits the result to the target. Types not listed, objects among them, are a mismatch.
    switch (value.vt) {
        case VT_EMPTY: return 0;
        case VT_I1: return value.cVal;
        case VT_UI1: return value.bVal;
        case VT_I2: return value.iVal;
        case VT_UI2: return value.uiVal;
        // VARIANT_TRUE is -1, so true counts as -1, the same as its text in ToText.
        case VT_BOOL: return value.boolVal;
        case VT_I4:
        case VT_INT: return value.lVal;
        case VT_UI4:
        case VT_UINT: return value.ulVal;
        case VT_I8: return value.llVal;
        case VT_UI8: return value.ullVal;
        case VT_R4: return value.fltVal;
        case VT_R8: return value.dblVal;
        case VT_DATE: return value.date;
        // Cast before dividing, or the whole-number division would lose the four decimals.
        case VT_CY: return Number(value.cyVal.int64) / currencyUnits;
        case VT_DECIMAL: return NumberOfDecimal(value.decVal);
        case VT_BSTR: return NumberFromText(Trimmed(Utf8(value.bstrVal)));
        default: throw ComError(DISP_E_TYPEMISMATCH);
    }
}

std::string ToText(const VARIANT& value, WORD flags) {
    switch (value.vt) {
        case VT_EMPTY: return {};
        case VT_BSTR: return Utf8(value.bstrVal);
        case VT_BOOL:
            // Both forms can be read back by ToTruth, but only -1 and 0 by the numeric
            // conversions.
            if (flags & VARIANT_ALPHABOOL) return value.boolVal ? "True" : "False";
            return value.boolVal ? "-1" : "0";
        case VT_R4: return ShortestText(value.fltVal);
        case VT_R8: return ShortestText(value.dblVal);
        case VT_DATE: return TextOfDate(value.date);
        case VT_UI8: return std::to_string(value.ullVal);
        case VT_DECIMAL: return TextOfDecimal(value.decVal);
        case VT_CY: {
            const LONGLONG units = value.cyVal.int64;
            // Negated as an unsigned number, because the lowest LONGLONG has no positive
            // counterpart of its own type.
            const ULONGLONG size =
                units < 0 ? 0 - static_cast<ULONGLONG>(units) : static_cast<ULONGLONG>(units);
            // A currency is a decimal with four places: -15000 units give -1.5.
            DECIMAL decimal = {.wReserved = 0, .scale = 4, .sign = 0, .Hi32 = 0, .Lo64 = size};
            if (units < 0) decimal.sign = DECIMAL::negative;
            return TextOfDecimal(decimal);
        }
        // Only whole numbers that fit a LONGLONG get this far; VT_UI8 has its own case because its
        // upper half doesn't. For other types ToNumber throws.
        default: return std::to_string(static_cast<LONGLONG>(ToNumber(value)));
    }
}

// Texts that are none of the four words must be numbers, so "2" is true and "yes" is a type
// mismatch.
bool ToTruth(const VARIANT& value) {
    if (value.vt == VT_BSTR) {
        const std::string text = Trimmed(Utf8(value.bstrVal));
        if (EqualNoCase(text, "True") || EqualNoCase(text, "#TRUE#")) return true;
        if (EqualNoCase(text, "False") || EqualNoCase(text, "#FALSE#")) return false;
    }
    return ToNumber(value) != 0;
}

DATE ToDate(const VARIANT& value) {
    if (value.vt == VT_BSTR) {
        // A text that is no calendar date may still be a count of days, such as 1.5.
        if (const auto date = DateFromText(Trimmed(Utf8(value.bstrVal)))) return *date;
    }
    return static_cast<DATE>(ToNumber(value));
}

DECIMAL ToDecimal(const VARIANT& value) {
    // A double goes through its shortest digits, so 0.1 becomes exactly 1 with scale 1. Dates are
    // here to give their count of days; ToText would give the calendar date.
    if (value.vt == VT_R4 || value.vt == VT_R8 || value.vt == VT_DATE)
        return DecimalFromText(FixedText(static_cast<double>(ToNumber(value))));
    // ToText gives an empty text for VT_EMPTY, which DecimalFromText refuses, hence the "0".
    // Without flags a truth value comes as -1 or 0, not as a word.
    return DecimalFromText(Trimmed(value.vt == VT_EMPTY ? "0" : ToText(value, 0)));
}

// Rounds first and tests the range afterwards: for a BYTE 255.4 becomes 255, but 255.5 becomes 256
// and overflows.
template <typename T>
T Whole(Number value) {
    const Number rounded = std::nearbyint(value);  // to the even one of two
    // Asked in the negative so that NaN, for which both comparisons are false, is an overflow too
    // and never reaches the cast.
    if (!(rounded >= Number(std::numeric_limits<T>::min()) &&
          rounded <= Number(std::numeric_limits<T>::max())))
        throw ComError(DISP_E_OVERFLOW);
    return static_cast<T>(rounded);
}

float Single(Number value) {
    // Comes before the cast, which is undefined for values beyond the range of float. Infinity is
    // an overflow; NaN passes and stays NaN.
    if (std::abs(value) > std::numeric_limits<float>::max()) throw ComError(DISP_E_OVERFLOW);
    return static_cast<float>(value);
}

// Expects a source that is not a reference. The result is a bare VARIANT that may own a string, so
// the caller has to wrap it with Variant::Own.
VARIANT Converted(const VARIANT& source, WORD flags, VARTYPE type) {
    VARIANT result;
    result.vt = type;
    switch (type) {
        case VT_EMPTY: break;
        case VT_I1: result.cVal = Whole<std::int8_t>(ToNumber(source)); break;
        case VT_UI1: result.bVal = Whole<BYTE>(ToNumber(source)); break;
        case VT_I2: result.iVal = Whole<std::int16_t>(ToNumber(source)); break;
        case VT_UI2: result.uiVal = Whole<WORD>(ToNumber(source)); break;
        case VT_I4:
        case VT_INT: result.lVal = Whole<LONG>(ToNumber(source)); break;
        case VT_UI4:
        case VT_UINT: result.ulVal = Whole<DWORD>(ToNumber(source)); break;
        case VT_I8: result.llVal = Whole<LONGLONG>(ToNumber(source)); break;
        case VT_UI8: result.ullVal = Whole<ULONGLONG>(ToNumber(source)); break;
        case VT_R4: result.fltVal = Single(ToNumber(source)); break;
        case VT_R8: result.dblVal = static_cast<double>(ToNumber(source)); break;
        // Multiplied before rounding, which keeps four decimals: 1.23456 becomes 12345.6, then
        // 12346, which is 1.2346.
        case VT_CY: result.cyVal.int64 = Whole<LONGLONG>(ToNumber(source) * currencyUnits); break;
        case VT_DATE: result.date = ToDate(source); break;
        case VT_DECIMAL: result.decVal = ToDecimal(source); break;
        case VT_BOOL: result.boolVal = ToTruth(source) ? VARIANT_TRUE : VARIANT_FALSE; break;
        // Without Detach the temporary BStr would free the string at the end of this statement.
        case VT_BSTR: result.bstrVal = BStr(ToText(source, flags)).Detach(); break;
        default: throw ComError(DISP_E_TYPEMISMATCH);
    }
    return result;
}

// --- Objects ---

Variant DefaultProperty(IDispatch* object) {
    if (!object) throw ComError(DISP_E_TYPEMISMATCH);
    DISPPARAMS none;
    Variant value;
    Check(object->Invoke(DISPID_VALUE, GUID_NULL, LOCALE_USER_DEFAULT, DISPATCH_PROPERTYGET, &none, &value,
                         nullptr, nullptr));
    // Goes one step only: a value that is itself an object isn't asked for its own value, so
    // objects that refer to each other can't cause an endless search.
    if (value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN) throw ComError(DISP_E_TYPEMISMATCH);
    return value;
}

// Objects are made only from objects, by asking for the other interface. A null pointer stays null
// and just changes its type.
Variant ConvertedObject(const VARIANT& source, VARTYPE type) {
    if (source.vt != VT_DISPATCH && source.vt != VT_UNKNOWN) throw ComError(DISP_E_TYPEMISMATCH);
    void* found = nullptr;
    if (source.punkVal)
        Check(source.punkVal->QueryInterface(type == VT_DISPATCH ? IDispatch::iid : IUnknown::iid, &found));
    VARIANT result;
    result.vt = type;
    result.punkVal = static_cast<IUnknown*>(found);
    // QueryInterface has already added the reference that Own takes over.
    return Variant::Own(result);
}

}  // namespace

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, WORD flags, VARTYPE type) {
    Variant value;
    // Follows a reference to its value, so the functions above meet plain types only. As source
    // isn't read again after this, it may be the same variant as target.
    const HRESULT copied = VariantCopyInd(&value, source);
    if (FAILED(copied)) return copied;
    try {
        if (value.vt != type) {
            if (type == VT_DISPATCH || type == VT_UNKNOWN) {
                value = ConvertedObject(value, type);
            } else {
                // With VARIANT_NOVALUEPROP the object stays as it is, and converting it to a
                // number or text ends as a type mismatch.
                if (value.vt == VT_DISPATCH && !(flags & VARIANT_NOVALUEPROP))
                    value = DefaultProperty(value.pdispVal);
                // Asked again because the default property may already have the wanted type.
                if (value.vt != type) value = Variant::Own(Converted(value, flags, type));
            }
        }
    } catch (const ComError& error) {
        // The caller gets the code alone, and target still has its old value.
        return error.Code();
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    }
    // Frees what target held, so it must be a valid variant before the call. If that fails, target
    // isn't overwritten and value frees the result.
    const HRESULT cleared = VariantClear(target);
    if (SUCCEEDED(cleared)) *target = value.Detach();
    return cleared;
}
