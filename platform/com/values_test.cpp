// Values: conversions, arrays, streams.
#include <gtest/gtest.h>

#include "platform/com/error_info.h"
#include "platform/com/objects.h"

namespace {

Variant Of(VARTYPE type, LONGLONG value) {
    VARIANT variant;
    variant.vt = type;
    variant.llVal = value;
    return Variant::Own(variant);
}

// What comes out, as text, or the result code.
std::string Change(const Variant& from, VARTYPE type) {
    Variant changed;
    const HRESULT result = VariantChangeType(&changed, &from, 0, type);
    if (result == DISP_E_OVERFLOW) return "overflow";
    if (result == DISP_E_TYPEMISMATCH) return "mismatch";
    if (FAILED(result)) return "other failure";
    EXPECT_EQ(changed.vt, type);
    return changed.Text();
}

TEST(Variants, ChangeType) {
    const struct {
        Variant from;
        VARTYPE type;
        std::string becomes;
    } cases[] = {
        {" 42 ", VT_I4, "42"},
        {"-2147483649", VT_I4, "overflow"},
        {"18446744073709551615", VT_UI8, "18446744073709551615"},
        {"9223372036854775807", VT_I8, "9223372036854775807"},
        {"&HFF", VT_I2, "255"},
        {"seven", VT_I4, "mismatch"},
        {"", VT_I4, "mismatch"},
        {2.5, VT_I4, "2"},
        {3.5, VT_I4, "4"},
        {-0.5, VT_UI1, "0"},
        {255.5, VT_UI1, "overflow"},
        {1e300, VT_R4, "overflow"},
        {0.1, VT_BSTR, "0.1"},
        {1.0 / 3, VT_BSTR, "0.3333333333333333"},
        {true, VT_BSTR, "-1"},
        {true, VT_I4, "-1"},
        {"true", VT_BOOL, "True"},
        {"0", VT_BOOL, "False"},
        {7, VT_BOOL, "True"},
        {Variant(), VT_I4, "0"},
        {Variant(), VT_BSTR, ""},
        {Of(VT_NULL, 0), VT_I4, "mismatch"},
        {Of(VT_CY, -12345), VT_BSTR, "-1.2345"},
        {Of(VT_CY, 120000), VT_BSTR, "12"},
        {"1.23456", VT_CY, "1.2346"},
        {"2026-12-31 13:37", VT_DATE, "2026-12-31 13:37:00"},
        {"1899-12-29 06:00:00", VT_R8, "mismatch"},
        {46387.0, VT_DATE, "2026-12-31"},
        {"2026-02-30", VT_DATE, "mismatch"},
        {"-79228162514264337593543950335", VT_DECIMAL, "-79228162514264337593543950335"},
        {"0.0500", VT_DECIMAL, "0.05"},
        {0.05, VT_DECIMAL, "0.05"},
        {"x", VT_UNKNOWN, "mismatch"},
    };
    for (const auto& c : cases) EXPECT_EQ(Change(c.from, c.type), c.becomes) << c.from.vt << " to " << c.type;

    const Variant decimal = Variant("-1.5").As(VT_DECIMAL);
    EXPECT_EQ(decimal.As(VT_R8).dblVal, -1.5);
    EXPECT_EQ(Variant("1899-12-29 06:00").As(VT_DATE).date, -1.25);
    EXPECT_EQ(Variant::Own(decimal.As(VT_DATE).Detach()).Text(), "1899-12-29 12:00:00");
}

TEST(Variants, KeepTheirValueWhenAChangeFails) {
    Variant value = "seven";
    EXPECT_EQ(VariantChangeType(&value, &value, 0, VT_I4), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(value.Text(), "seven");
    EXPECT_THROW(value.Number(), ComError);
}

TEST(Arrays, HoldVariantsInTwoDimensions) {
    const SAFEARRAYBOUND bounds[] = {{2, 0}, {3, -1}};
    Variant owner;
    owner.parray = SafeArrayCreate(VT_VARIANT, 2, bounds);
    owner.vt = VT_ARRAY | VT_VARIANT;
    for (LONG row = 0; row < 2; ++row) {
        for (LONG column = -1; column < 2; ++column) {
            const LONG place[] = {row, column};
            const Variant value = std::to_string(row) + "," + std::to_string(column);
            ASSERT_EQ(SafeArrayPutElement(owner.parray, place, &value), S_OK);
        }
    }
    const LONG outside[] = {0, 2};
    EXPECT_EQ(SafeArrayPutElement(owner.parray, outside, &owner), DISP_E_BADINDEX);

    const Variant copy = owner;
    owner = Variant();
    LONG last = 0;
    EXPECT_EQ(SafeArrayGetUBound(copy.parray, 2, &last), S_OK);
    EXPECT_EQ(last, 1);
    const LONG place[] = {1, last};
    Variant found;
    EXPECT_EQ(SafeArrayGetElement(copy.parray, place, &found), S_OK);
    EXPECT_EQ(found.Text(), "1,1");
}

TEST(Arrays, ListsComeAndGo) {
    const Variant list(std::vector<Variant>{"first", 2});
    ASSERT_EQ(list.Items().size(), 2u);
    EXPECT_EQ(list.Items()[0].Text() + list.Items()[1].Text(), "first2");
}

TEST(Streams, KeepClassAndContent) {
    ComPtr<IStream> stream;
    ASSERT_EQ(CreateStreamOnHGlobal(0, TRUE, stream.Out()), S_OK);
    const CLSID unknownClass{"0A0B0C0D-0000-0000-0000-000000000001"};
    EXPECT_EQ(WriteClassStm(stream.Get(), unknownClass), S_OK);
    EXPECT_EQ(stream->Write("rest", 4, nullptr), S_OK);
    EXPECT_EQ(stream->Seek(0, STREAM_SEEK_SET, nullptr), S_OK);

    ComPtr<IStream> clone;
    ASSERT_EQ(stream->Clone(clone.Out()), S_OK);
    const ApartmentScope apartment;
    ComPtr<IUnknown> object;
    EXPECT_EQ(OleLoadFromStream(stream.Get(), IUnknown::iid, reinterpret_cast<void**>(object.Out())),
              REGDB_E_CLASSNOTREG);

    char rest[8] = "";
    DWORD read = 0;
    EXPECT_EQ(stream->Read(rest, sizeof(rest), &read), S_FALSE);
    EXPECT_EQ(std::string(rest, read), "rest");
    CLSID found;
    EXPECT_EQ(ReadClassStm(clone.Get(), &found), S_OK);
    EXPECT_EQ(found, unknownClass);
    EXPECT_EQ(ReadClassStm(clone.Get(), &found), STG_E_READFAULT);
}

}  // namespace
