// Image lists: many small pictures of one size.
#include "platform/controls/common_controls.h"
#include "platform/drawing/objects.h"

namespace {

struct ImageList : HandleObject {
    int width = 0;
    int height = 0;
    std::vector<CairoSurface> images;  // with transparent ground
};

// The shared pointer keeps the list alive while a caller works with it, even if its handle is
// removed meanwhile.
std::shared_ptr<ImageList> FindList(HIMAGELIST handle) {
    auto list = FindHandle<ImageList>(handle);
    if (!list) SetLastError(ERROR_INVALID_HANDLE);
    return list;
}

// The caller must make sure that left + width lies within the source, as only the height is
// limited here. With CLR_DEFAULT the ground comes from the first pixel of the whole strip, not of
// each cut, so all pictures of a strip share it.
CairoSurface Cut(const Pixels& from, int left, int width, int height, COLORREF mask) {
    CairoSurface image = NewImage(CAIRO_FORMAT_ARGB32, width, height);
    Pixels pixels(image.get());
    // CLR_DEFAULT: whatever colour the first pixel has.
    std::uint32_t ground = mask == CLR_DEFAULT ? from.row(0)[0] & 0xFFFFFF : PixelOf(mask);
    for (int y = 0; y < std::min(height, from.height()); y++) {
        for (int x = 0; x < width; x++) {
            std::uint32_t pixel = from.row(y)[left + x] & 0xFFFFFF;
            bool clear = mask != CLR_NONE && pixel == ground;
            // Cairo expects colours already multiplied by alpha. Alpha is only 0 or 255 here, so
            // zero or the plain colour is right.
            pixels.row(y)[x] = clear ? 0 : pixel | 0xFF000000;
        }
    }
    return image;
}

}  // namespace

HIMAGELIST ImageList_Create(int width, int height, UINT, int, int) {
    if (width <= 0 || height <= 0) return Fail(ERROR_INVALID_PARAMETER);
    auto list = std::make_shared<ImageList>();
    list->width = width;
    list->height = height;
    return AddHandle(list);
}

HIMAGELIST ImageList_LoadImage(HINSTANCE module, const char* name, int width, int, COLORREF mask, UINT type,
                               UINT flags) {
    HANDLE picture = LoadImage(module, name, type, 0, 0, flags);
    BITMAP bitmap;
    if (!GetObject(picture, sizeof(bitmap), &bitmap)) return 0;
    // Width 0 means square pictures: a strip of 96 by 16 gives six of 16 by 16.
    HIMAGELIST list = ImageList_Create(width ? width : bitmap.bmHeight, bitmap.bmHeight, ILC_MASK, 0, 0);
    ImageList_AddMasked(list, picture, mask);
    // The list holds its own copies of the pixels, so the loaded picture can go.
    DeleteObject(picture);
    return list;
}

int ImageList_AddMasked(HIMAGELIST handle, HBITMAP picture, COLORREF mask) {
    auto list = FindList(handle);
    auto bitmap = FindHandle<Bitmap>(picture);
    if (!list || !bitmap) return -1;
    int first = static_cast<int>(list->images.size());
    Pixels pixels(bitmap->image().get());
    // Columns that do not fill a whole picture are left out: a strip 50 wide cut by 16 gives
    // pictures at 0, 16 and 32. The result is the index of the first one added.
    for (int left = 0; left + list->width <= pixels.width(); left += list->width) {
        list->images.push_back(Cut(pixels, left, list->width, list->height, mask));
    }
    return first;
}

BOOL ImageList_GetIconSize(HIMAGELIST handle, int* width, int* height) {
    auto list = FindList(handle);
    if (!list) return FALSE;
    if (width) *width = list->width;
    if (height) *height = list->height;
    return TRUE;
}

BOOL ImageList_Draw(HIMAGELIST handle, int index, HDC dc, int x, int y, UINT) {
    auto list = FindList(handle);
    auto device = FindDevice(dc);
    if (!list || !device || index < 0 || index >= static_cast<int>(list->images.size())) return FALSE;
    cairo_surface_t* image = list->images[static_cast<std::size_t>(index)].get();
    cairo_t* cairo = device->cairo();
    cairo_save(cairo);
    cairo_translate(cairo, x, y);
    // Fits the surface's own pixels to the size of the list, so a surface 32 wide in a list of 16
    // is drawn at half scale. Translating first keeps x and y out of that scaling.
    cairo_scale(cairo, static_cast<double>(list->width) / cairo_image_surface_get_width(image),
                static_cast<double>(list->height) / cairo_image_surface_get_height(image));
    cairo_set_source_surface(cairo, image, 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
    return TRUE;
}

BOOL ImageList_Destroy(HIMAGELIST handle) {
    // A handle that FindList does not know fails with its error, and RemoveHandle is not called.
    return FindList(handle) && RemoveHandle(handle);
}

void InitCommonControls() {}

// Checks the structure and nothing else; null or another size gives FALSE.
BOOL InitCommonControlsEx(const INITCOMMONCONTROLSEX* classes) {
    return classes && classes->dwSize == sizeof(*classes);
}
