/*
 * Checks the drawing functions by their pixels: each bitmap test draws into a bitmap in memory and
 * reads the result back with GetPixel, so no window is needed. Sheet supplies the target, whose
 * untouched pixels the tests expect to be white, and Dib supplies source bits with the header that
 * describes them. The text tests compare measurements with each other instead of with fixed
 * widths, so they don't depend on the exact font installed.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "platform/drawing/gdi.h"
#include "platform/drawing/surface.h"

namespace {

using testing::ElementsAre;

constexpr COLORREF white = RGB(255, 255, 255), black = RGB(0, 0, 0), red = RGB(255, 0, 0),
                   blue = RGB(0, 0, 255);

// A bitmap with a device context that draws on it.
struct Sheet {
    Sheet(int width, int height)
        : dc(CreateCompatibleDC(0)), bitmap(CreateCompatibleBitmap(0, width, height)) {
        SelectObject(dc, bitmap);
    }
    // The context goes first, so the bitmap is no longer selected anywhere when it is deleted.
    ~Sheet() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    std::vector<COLORREF> row(int y, int count) const {
        std::vector<COLORREF> colors;
        for (int x = 0; x < count; x++) colors.push_back(GetPixel(dc, x, y));
        return colors;
    }
    HDC dc;
    HBITMAP bitmap;
};

// A packed bitmap: header, colour table and bits.
struct Dib {
    // A negative height means that the bytes start with the top row, a positive one that they
    // start with the lowest. The caller pads each row to a multiple of 4 bytes.
    Dib(int width, int height, int depth, std::vector<RGBQUAD> colors, std::vector<BYTE> bytes)
        : record(40 + colors.size() * 4), bits(std::move(bytes)) {
        BITMAPINFOHEADER header;
        header.biWidth = width;
        header.biHeight = height;
        header.biBitCount = static_cast<WORD>(depth);
        header.biClrUsed = static_cast<DWORD>(colors.size());
        std::memcpy(record.data(), &header, 40);
        if (!colors.empty()) std::memcpy(record.data() + 40, colors.data(), colors.size() * 4);
    }
    BITMAPINFO* info() { return reinterpret_cast<BITMAPINFO*>(record.data()); }
    std::vector<BYTE> record, bits;
};

TEST(Bitmaps, OfEveryDepthAreShownUprightAndInTheirColours) {
    // The order is blue, green, red, so {0, 0, 255, 0} is red.
    RGBQUAD r{0, 0, 255, 0}, b{255, 0, 0, 0}, w{255, 255, 255, 0};
    // Above: red, blue. Below: white, red.
    struct {
        const char* name;
        // With 2 bits, 0x80 is 10 00, entries 2 and 0: white and red, the lower row because the
        // height is positive. 0x10 is 00 01: red and blue, the upper row. With 24 bits the 6 bytes
        // of a row are padded to 8.
        Dib dib;
    } cases[] = {
        {"1 bit", {2, -2, 1, {r, b}, {0x40, 0, 0, 0, 0x00, 0, 0, 0}}},
        {"2 bits", {2, 2, 2, {r, b, w}, {0x80, 0, 0, 0, 0x10, 0, 0, 0}}},
        {"4 bits", {2, 2, 4, {r, b, w}, {0x20, 0, 0, 0, 0x01, 0, 0, 0}}},
        {"8 bits", {2, 2, 8, {r, b, w}, {2, 0, 0, 0, 0, 1, 0, 0}}},
        {"24 bits", {2, 2, 24, {}, {255, 255, 255, 0, 0, 255, 0, 0, 0, 0, 255, 255, 0, 0, 0, 0}}},
        {"32 bits from the top",
         {2, -2, 32, {}, {0, 0, 255, 9, 255, 0, 0, 9, 255, 255, 255, 9, 0, 0, 255, 9}}},
    };
    for (auto& test : cases) {
        SCOPED_TRACE(test.name);
        Sheet sheet(4, 4);
        // The picture is doubled, yet the answer is 2, as it counts the rows read and not those
        // drawn.
        EXPECT_EQ(StretchDIBits(sheet.dc, 0, 0, 4, 4, 0, 0, 2, 2, test.dib.bits.data(), test.dib.info(), 0,
                                SRCCOPY),
                  2);
        EXPECT_THAT(sheet.row(1, 4), ElementsAre(red, red, blue, blue));
        // Lower right is the one pixel below that is compared, because a table of two colours has
        // no white for the one on its left.
        EXPECT_EQ(GetPixel(sheet.dc, 3, 3), red);
    }
}

TEST(Bitmaps, ComeOutOfFilesThatAreWhole) {
    Dib dib(2, 1, 24, {}, {0, 0, 255, 255, 0, 0, 0, 0});
    BITMAPFILEHEADER header;
    // 14 bytes of file header and 40 of bitmap header; at 24 bits no colour table comes between
    // them and the bits.
    header.bfOffBits = 54;
    std::string file(reinterpret_cast<const char*>(&header), sizeof(header));
    file.append(dib.record.begin(), dib.record.end()).append(dib.bits.begin(), dib.bits.end());
    std::string path = testing::TempDir() + "picture.bmp";
    auto load = [&](std::size_t length) {
        // The stream is a temporary, closed at the end of this statement, so the bytes are on disk
        // before LoadImage reads them. Opening it again empties the file first.
        std::ofstream(path, std::ios::binary).write(file.data(), static_cast<std::streamsize>(length));
        return LoadImage(0, path.c_str(), IMAGE_BITMAP, 4, 1, LR_LOADFROMFILE);
    };
    Sheet sheet(4, 1);
    HBITMAP bitmap = load(file.size());
    SelectObject(sheet.dc, bitmap);
    // Two pixels are widened to four, and only the outer ones are compared, since those between
    // may mix both colours.
    EXPECT_EQ(GetPixel(sheet.dc, 0, 0), red);
    EXPECT_EQ(GetPixel(sheet.dc, 3, 0), blue);
    DeleteObject(bitmap);
    // The whole file has 62 bytes. These lengths are an empty file, one byte less than the file
    // header, one less than both headers, and one less than the full row of bits.
    for (std::size_t length : {0, 13, 53, 61}) EXPECT_EQ(load(length), 0u) << length;
    std::remove(path.c_str());
}

TEST(Bitmaps, ReducedPagesKeepTheirThinLines) {
    // One black row among eight white ones, 1 bit a pixel.
    std::vector<BYTE> bits(8 * 4, 0xFF);
    std::memset(&bits[2 * 4], 0, 4);
    Dib page(32, -8, 1, {RGBQUAD{0, 0, 0, 0}, RGBQUAD{255, 255, 255, 0}}, bits);
    Sheet sheet(8, 2);
    StretchDIBits(sheet.dc, 0, 0, 8, 2, 0, 0, 32, 8, page.bits.data(), page.info(), 0, SRCCOPY);
    // Each pixel stands for a block of 4 by 4. The upper block has one black row in four, and 255
    // * 3 / 4 is 191 after rounding down.
    EXPECT_EQ(GetPixel(sheet.dc, 3, 0), RGB(191, 191, 191));
    EXPECT_EQ(GetPixel(sheet.dc, 3, 1), white);

    SetStretchBltMode(sheet.dc, COLORONCOLOR);
    StretchDIBits(sheet.dc, 0, 0, 8, 2, 0, 0, 32, 8, page.bits.data(), page.info(), 0, SRCCOPY);
    // Nearest-pixel reduction takes a single row of the four, here a white one, so the line
    // vanishes.
    EXPECT_EQ(GetPixel(sheet.dc, 3, 0), white);
}

TEST(Bitmaps, OfAnyLengthAreShown) {
    // More rows than the 32767 that cairo allows in one image surface.
    constexpr int length = 40000;  // 100 inches at 400 dots
    const RGBQUAD k{0, 0, 0, 0}, w{255, 255, 255, 0};
    Dib page(8, -length, 1, {k, w}, std::vector<BYTE>(length * 4, 0xFF));
    // The rows run from the top, so this is the last one. 0x7F is 0111 1111: only its leftmost
    // pixel is black.
    page.bits[(length - 1) * 4] = 0x7F;
    const HBITMAP bitmap =
        CreateDIBitmap(0, &page.info()->bmiHeader, CBM_INIT, page.bits.data(), page.info(), 0);
    BITMAP record;
    EXPECT_GT(GetObject(bitmap, sizeof(record), &record), 0);
    EXPECT_EQ(record.bmHeight, length);
    const HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, bitmap);
    Sheet sheet(4, 4);
    // Four rows are asked for where only two are left, and the call must still succeed. Row 1 of
    // the sheet is then the last row of the page.
    EXPECT_TRUE(BitBlt(sheet.dc, 0, 0, 4, 4, dc, 0, length - 2, SRCCOPY));
    EXPECT_THAT(sheet.row(1, 2), ElementsAre(black, white));
    EXPECT_THAT(sheet.row(0, 2), ElementsAre(white, white));
    DeleteDC(dc);
    DeleteObject(bitmap);
}

TEST(Bitmaps, ChangeWhenTheyAreDrawnOn) {
    Dib page(2, 2, 32, {}, std::vector<BYTE>(16, 0xFF));
    const HBITMAP bitmap =
        CreateDIBitmap(0, &page.info()->bmiHeader, CBM_INIT, page.bits.data(), page.info(), 0);
    const HDC dc = CreateCompatibleDC(0);
    SaveDC(dc);
    SelectObject(dc, bitmap);
    SetPixel(dc, 1, 0, red);
    // The bitmap was selected after SaveDC, yet it is expected to stay selected here: the blue
    // pixel set next must reach it, beside the red one set before.
    RestoreDC(dc, -1);
    SetPixel(dc, 0, 0, blue);
    Sheet sheet(2, 2);
    BitBlt(sheet.dc, 0, 0, 2, 2, dc, 0, 0, SRCCOPY);
    EXPECT_THAT(sheet.row(0, 2), ElementsAre(blue, red));
    DeleteDC(dc);
    DeleteObject(bitmap);
}

TEST(Bitmaps, TakeSomeOfTheRows) {
    Sheet copy(3, 2);
    Dib upper(3, 2, 24, {}, {0, 0, 255, 255, 255, 255, 255, 255, 255, 0, 0, 0});
    // Rows count from the bottom for a positive height, so row 1 of 2 is the upper one. The bits
    // hold just that row, 9 bytes padded to 12, and the lower row must stay white.
    ASSERT_EQ(SetDIBits(copy.dc, copy.bitmap, 1, 1, upper.bits.data(), upper.info(), 0), 1);
    EXPECT_THAT(copy.row(0, 3), ElementsAre(red, white, white));
    EXPECT_THAT(copy.row(1, 3), ElementsAre(white, white, white));
}

TEST(Bitmaps, AreDrawnThroughAMaskAndMovedOverThemselves) {
    // Rows of 2 bytes, 0x40 being 01: black on the left, white on the right.
    const BYTE maskBits[] = {0x40, 0, 0x40, 0};
    HBITMAP mask = CreateBitmap(2, 2, 1, 1, maskBits);  // black keeps nothing, white keeps the ground
    Sheet picture(2, 2), sheet(4, 2);
    RECT all{0, 0, 4, 2}, left{0, 0, 1, 2}, right{1, 0, 2, 2};
    FillRect(sheet.dc, &all, GetStockObject(GRAY_BRUSH));
    HBRUSH brush = CreateSolidBrush(red);
    FillRect(picture.dc, &left, brush);
    FillRect(picture.dc, &right, GetStockObject(BLACK_BRUSH));
    HDC maskDc = CreateCompatibleDC(0);
    SelectObject(maskDc, mask);
    // AND with the mask blackens the left column and leaves the grey on the right. OR with the
    // picture then puts red into the black, while its own black column changes nothing.
    BitBlt(sheet.dc, 0, 0, 2, 2, maskDc, 0, 0, SRCAND);
    BitBlt(sheet.dc, 0, 0, 2, 2, picture.dc, 0, 0, SRCPAINT);
    COLORREF grey = RGB(128, 128, 128);
    EXPECT_THAT(sheet.row(0, 4), ElementsAre(red, grey, grey, grey));

    // Source and target overlap. Copying pixel by pixel from the left would spread the red over
    // the whole row; the result must be as if the source had been read first.
    BitBlt(sheet.dc, 1, 0, 3, 2, sheet.dc, 0, 0, SRCCOPY);
    EXPECT_THAT(sheet.row(1, 4), ElementsAre(red, red, grey, grey));
    DeleteDC(maskDc);
    DeleteObject(mask);
    DeleteObject(brush);
}

TEST(Lines, DrawnTwiceInXorModeAreGone) {
    Sheet sheet(20, 20);
    HPEN pen = CreatePen(PS_SOLID, 3, RGB(10, 200, 30));
    SelectObject(sheet.dc, pen);
    SetROP2(sheet.dc, R2_XORPEN);
    POINT line[] = {{1, 2}, {17, 9}, {3, 18}};
    Polyline(sheet.dc, line, 3);
    // Both strokes cover the corner. If each were combined on its own, the second would undo the
    // first there, so the polyline has to be drawn as one shape.
    EXPECT_NE(GetPixel(sheet.dc, 17, 9), white);
    Polyline(sheet.dc, line, 3);
    for (int y = 0; y < 20; y++) EXPECT_THAT(sheet.row(y, 20), testing::Each(white));
    DeleteObject(pen);
}

TEST(Lines, LeaveTheirEndFreeAndRectanglesTheirFarEdges) {
    Sheet sheet(6, 6);
    MoveToEx(sheet.dc, 1, 0, nullptr);
    LineTo(sheet.dc, 4, 0);
    EXPECT_THAT(sheet.row(0, 6), ElementsAre(white, black, black, black, white, white));
    HBRUSH brush = CreateSolidBrush(red);
    HGDIOBJ before = SelectObject(sheet.dc, brush);
    EXPECT_EQ(before, GetStockObject(WHITE_BRUSH));
    // Covers x 1 to 4 and y 2 to 5, so row 3 crosses the inside and row 5 is the lower border.
    Rectangle(sheet.dc, 1, 2, 5, 6);
    EXPECT_THAT(sheet.row(3, 6), ElementsAre(white, black, red, red, black, white));
    EXPECT_THAT(sheet.row(5, 6), ElementsAre(white, black, black, black, black, white));
    EXPECT_EQ(SelectObject(sheet.dc, before), brush);
    EXPECT_TRUE(DeleteObject(brush));
    EXPECT_FALSE(DeleteObject(brush));
}

TEST(Windows, ArePaintedOnlyWhereTheyShow) {
    CairoSurface image = CreateImage(8, 1);
    // The context's x 0 is x 2 of the image, and it shows x 2 to 6 without the covered pixel at 4.
    // The fill blackens 2, 3, 5 and 6, the first inversion makes them white again, and the second
    // leaves only 2 black.
    HDC dc = CreateDC({image, {2, 0}, {2, 0, 7, 1}, {{4, 0, 5, 1}}, 0});
    RECT everywhere{-5, 0, 20, 1};
    FillRect(dc, &everywhere, GetStockObject(BLACK_BRUSH));
    PatBlt(dc, -5, 0, 25, 1, DSTINVERT);
    PatBlt(dc, 0, 0, 1, 1, DSTINVERT);
    DeleteDC(dc);
    // A second context over the whole image also reads the pixels that the first may not touch.
    HDC all = CreateDC({image, {}, {0, 0, 8, 1}, {}, 0});
    std::vector<COLORREF> colors;
    for (int x = 0; x < 8; x++) colors.push_back(GetPixel(all, x, 0));
    EXPECT_THAT(colors, ElementsAre(white, white, black, white, white, white, white, white));
    DeleteDC(all);
}

TEST(Text, IsMeasuredWithoutAScreen) {
    HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    SIZE word, twice;
    GetTextExtentPoint32(dc, "Scan", 4, &word);
    GetTextExtentPoint32(dc, "ScanScan", 8, &twice);
    EXPECT_EQ(word.cy, metrics.tmHeight);
    EXPECT_EQ(twice.cx, 2 * word.cx);

    // The wrapped rectangle has room for one word but not two, so the text breaks at the space and
    // again at the line end: three lines. In the prefixed text "&" must add no width.
    RECT line{0, 0, 0, 0}, prefixed{0, 0, 0, 0}, wrapped{0, 0, word.cx + 5, 0};
    DrawText(dc, "Scan", -1, &line, DT_CALCRECT);
    DrawText(dc, "S&can", -1, &prefixed, DT_CALCRECT);
    DrawText(dc, "Scan Scan\r\nScan", -1, &wrapped, DT_CALCRECT | DT_WORDBREAK);
    EXPECT_EQ(line, (RECT{0, 0, word.cx, word.cy}));
    EXPECT_EQ(prefixed, line);
    EXPECT_GE(wrapped.bottom, 3 * word.cy);
    DeleteDC(dc);
}

TEST(Text, FontsKeepWhatTheyWereMadeWith) {
    const LOGFONT wanted{.lfHeight = 24, .lfWeight = FW_BOLD, .lfFaceName = "Courier New"};
    HFONT font = CreateFontIndirect(&wanted);
    LOGFONT look;
    ASSERT_EQ(GetObject(font, sizeof(look), &look), static_cast<int>(sizeof(look)));
    EXPECT_STREQ(look.lfFaceName, "Courier New");
    HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, font);
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    EXPECT_NEAR(metrics.tmHeight, 24, 1);
    SIZE narrow, wide;
    GetTextExtentPoint32(dc, "iiii", 4, &narrow);
    GetTextExtentPoint32(dc, "WWWW", 4, &wide);
    // A proportional face would make "i" narrower than "W", so equal widths show that a
    // fixed-pitch one is in use.
    EXPECT_EQ(narrow.cx, wide.cx);
    DeleteDC(dc);
    DeleteObject(font);
}

}  // namespace
