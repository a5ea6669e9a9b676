/*
 * Shows a page of HTML in a scrolling window and tells the owner when a link is clicked. Show
 * parses the text into blocks, layOut makes a placed Pango layout of each, and paint, linkAt and
 * ShowPart work on those lines. Places are pixels in the whole page, and top_ is what painting and
 * hit tests shift them by. Lines point into text_ and their layouts at pictures from pictures_, so
 * a change of either calls for a new layout. The functions at the end reach the view through its
 * window handle.
 */
#include "installer/setup/wizard/html_view.h"

#include <pango/pango.h>

#include <algorithm>
#include <map>

#include "installer/script/files.h"
#include "installer/setup/wizard/html_text.h"
#include "installer/setup/wizard/pictures.h"
#include "platform/controls/control.h"
#include "platform/drawing/text.h"
#include "platform/system/files.h"
#include "platform/window/input.h"

namespace installer {

namespace {

constexpr int margin = 8, listIndent = 18, wheelStep = 20;

// A picture takes the place of a letter, on the text's base line.
void DrawShape(cairo_t* cairo, PangoAttrShape* shape, gboolean, gpointer) {
    auto* picture = static_cast<cairo_surface_t*>(shape->data);
    // A picture that couldn't be read comes here as null and leaves its place blank.
    if (!picture) return;
    const auto pixels = [](int units) { return static_cast<double>(units) / PANGO_SCALE; };
    double x = 0, y = 0;
    cairo_get_current_point(cairo, &x, &y);
    cairo_save(cairo);
    // The current point is on the base line and ink_rect.y is negative, so this moves up to the
    // picture's top left corner. The scale then fits the surface's own pixels into ink_rect: 40
    // pixels in a place of 20 give 0.5.
    cairo_translate(cairo, x, y + pixels(shape->ink_rect.y));
    cairo_scale(cairo, pixels(shape->ink_rect.width) / cairo_image_surface_get_width(picture),
                pixels(shape->ink_rect.height) / cairo_image_surface_get_height(picture));
    cairo_set_source_surface(cairo, picture, 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
}

class HtmlView : public Control {
  public:
    using Control::Control;

    void Show(const std::string& file, const std::string& html) {
        file_ = file;
        text_ = ParseHtml(html);
        // The old layouts hold bare pointers to the pictures, so they go before pictures_ is
        // emptied.
        lines_.clear();
        pictures_.clear();
        scrollTo(0);
        layOut();
    }
    void ShowPart(const std::string& name) {
        const auto part = text_.parts.find(name);
        // A part holds the index of a block, which is also that of its line. An index past the
        // last one means the end of the page, and an unknown name leaves the page where it is.
        if (part != text_.parts.end())
            scrollTo(part->second < lines_.size() ? lines_[part->second].at.y : height_);
    }
    const std::string& File() const { return file_; }
    const HtmlText& Text() const { return text_; }
    const std::string& Link() const { return link_; }

  private:
    // layOut makes one for each block, in the same order, so lines_[i] shows text_.blocks[i]. The
    // pointer is good until text_ is replaced.
    struct Line {
        TextLayout layout;
        POINT at;  // in the whole page
        const HtmlBlock* block;
    };

    // Level 0 gives the control's own font, which must not be deleted; levels 1 to 6 give a new
    // one that the caller deletes.
    HFONT fontFor(int heading) const {
        if (!heading) return font();
        LOGFONT look;
        GetObject(font(), sizeof look, &look);
        constexpr int larger[] = {8, 5, 3, 1, 0, 0};  // pixels, by the heading's level
        // A negative height is that of the characters without the leading. With a font of -13,
        // level 1 gives -13 - 8 = -21.
        look.lfHeight = -std::abs(look.lfHeight) - larger[heading - 1];
        look.lfWeight = FW_BOLD;
        return CreateFontIndirect(&look);
    }

    // Those beside the page's file; null for one that isn't there.
    cairo_surface_t* picture(const std::string& address) {
        // The entry is made before the file is read and stays when that fails, so a missing
        // picture is looked for once per page.
        const auto [found, isNew] = pictures_.try_emplace(address);
        if (isNew) {
            const std::string name = FileOfAddress(address);
            // A colon marks a name with a drive, which is taken as it is.
            const std::string file = name.find(':') == name.npos ? FolderOf(file_) + name : name;
            found->second = ReadPicture(ReadWholeFile(file).value_or(""));
        }
        const auto icon = FindHandle<Icon>(found->second);
        return icon ? icon->image.get() : nullptr;
    }

    void insertPictures(PangoLayout* layout, const HtmlBlock& block, int widest) {
        if (block.pictures.empty()) return;
        pango_cairo_context_set_shape_renderer(pango_layout_get_context(layout), DrawShape, nullptr, nullptr);
        PangoAttrList* marked = pango_layout_get_attributes(layout);
        // The layout owns the list it returns, and returns null when it has none, so the pictures
        // go into a copy or a new list beside the attributes from the markup.
        PangoAttrList* attributes = marked ? pango_attr_list_copy(marked) : pango_attr_list_new();
        for (const HtmlPicture& each : block.pictures) {
            cairo_surface_t* image = picture(each.address);
            PangoRectangle place{};
            if (image) {
                const double ownWidth = cairo_image_surface_get_width(image);
                const double ownHeight = cairo_image_surface_get_height(image);
                // One given measure scales both sides, and fit then shrinks what is wider than the
                // column. A picture of 400 by 200 with width 200 gets 0.5 for both, so 200 by 100;
                // in a column of 150, fit is 0.75 and it becomes 150 by 75.
                const double wide = each.width    ? each.width / ownWidth
                                    : each.height ? each.height / ownHeight
                                                  : 1;
                const double high = each.height ? each.height / ownHeight : wide;
                const double fit = std::min(1.0, widest / (ownWidth * wide)) * PANGO_SCALE;
                place.width = static_cast<int>(ownWidth * wide * fit);
                place.height = static_cast<int>(ownHeight * high * fit);
                // Above the base line, on which the picture stands like a letter.
                place.y = -place.height;
            }
            // Without copy and destroy functions the attribute just borrows the surface, which
            // pictures_ has to keep. A missing picture has an empty rectangle and takes no room.
            PangoAttribute* shape = pango_attr_shape_new_with_data(&place, &place, image, nullptr, nullptr);
            // Pango counts these indexes in bytes, not in characters.
            shape->start_index = static_cast<guint>(each.at);
            shape->end_index = static_cast<guint>(each.at + 3);
            pango_attr_list_insert(attributes, shape);
        }
        pango_layout_set_attributes(layout, attributes);
        pango_attr_list_unref(attributes);
    }

    void layOut() {
        lines_.clear();
        int y = margin;
        for (const HtmlBlock& block : text_.blocks) {
            const int x = margin + block.indent * listIndent;
            const HFONT font = fontFor(block.heading);
            TextLayout layout = LayOut(*FontOf(font), "");
            // This sets the text and replaces the attributes, so insertPictures has to come after
            // it.
            pango_layout_set_markup(layout.get(), ValidText(block.markup).c_str(), -1);
            // In a window 300 wide, indent 1 gives x = 26 and a width of 300 - 26 - 8 = 266. The
            // minimum keeps the width positive in a very narrow window.
            const int width = std::max<int>(client().right - x - margin, 40);
            insertPictures(layout.get(), block, width);
            pango_layout_set_width(layout.get(), width * PANGO_SCALE);
            pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
            int height = 0;
            pango_layout_get_pixel_size(layout.get(), nullptr, &height);
            if (block.kind == HtmlBlock::Line) height = 1;
            lines_.push_back({std::move(layout), {x, y}, &block});
            y += height + (block.kind == HtmlBlock::Item ? 3 : 8);
            // Only headings have a font of their own; otherwise it is the control's.
            if (block.heading) DeleteObject(font);
        }
        height_ = y;
        SCROLLINFO info;
        info.fMask = SIF_RANGE | SIF_PAGE;
        info.nMax = height_;
        // Windows lets the thumb go to nMax - nPage + 1. For a page of 500 in a window of 200 that
        // is 500 - 201 + 1 = 300, the same limit as in scrollTo.
        info.nPage = static_cast<UINT>(client().bottom + 1);
        SetScrollInfo(window(), SB_VERT, &info, TRUE);
        redraw();
    }

    void scrollTo(int top) {
        // The inner max is needed for a page shorter than the window: clamp must not get an upper
        // bound below the lower one.
        top_ = std::clamp<int>(top, 0, std::max<int>(0, height_ - client().bottom));
        SetScrollPos(window(), SB_VERT, top_, TRUE);
        redraw();
    }

    // --- Events ---

    void resized() override { layOut(); }
    void fontChanged() override { layOut(); }
    bool wheelTurned(int lines) override {
        scrollTo(top_ + lines * wheelStep);
        return true;
    }
    // Otherwise the dialog would use the arrow keys to move the focus, and keyPressed wouldn't get
    // them.
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS; }

    void scrolled(int, WORD request, int position) override {
        // One step less than the window's height, so that a strip of the old view stays in sight.
        const int page = client().bottom - wheelStep;
        switch (request) {
            case SB_LINEUP: return scrollTo(top_ - wheelStep);
            case SB_LINEDOWN: return scrollTo(top_ + wheelStep);
            case SB_PAGEUP: return scrollTo(top_ - page);
            case SB_PAGEDOWN: return scrollTo(top_ + page);
            case SB_THUMBTRACK:
            case SB_THUMBPOSITION: return scrollTo(position);
            default: break;
        }
    }
    bool keyPressed(int key) override {
        switch (key) {
            case VK_UP: scrolled(SB_VERT, SB_LINEUP, 0); return true;
            case VK_DOWN: scrolled(SB_VERT, SB_LINEDOWN, 0); return true;
            case VK_PRIOR: scrolled(SB_VERT, SB_PAGEUP, 0); return true;
            case VK_NEXT: scrolled(SB_VERT, SB_PAGEDOWN, 0); return true;
            case VK_HOME: scrollTo(0); return true;
            case VK_END: scrollTo(height_); return true;
            default: return false;
        }
    }

    // The result points into text_ and is good until the next Show.
    const HtmlLink* linkAt(POINT point) const {
        for (const Line& line : lines_) {
            int index = 0;
            const int x = (point.x - line.at.x) * PANGO_SCALE;
            // A click at 30 with top_ 100 and a line at 120 is 30 + 100 - 120 = 10 pixels into
            // that line.
            const int y = (point.y + top_ - line.at.y) * PANGO_SCALE;
            if (!pango_layout_xy_to_index(line.layout.get(), x, y, &index, nullptr)) continue;
            for (const HtmlLink& link : line.block->links)
                if (index >= link.begin && index < link.end) return &link;
        }
        return nullptr;
    }
    void pressed(const MouseEvent& event) override {
        takeFocus();
        const HtmlLink* link = linkAt(event.at);
        if (!link) return;
        // Copied before the owner is told, since it asks for the address with ClickedLink and may
        // load another page at once.
        link_ = link->address;
        command(HVN_LINK);
    }
    void hovered(const MouseEvent& event) override {
        SetCursor(LoadCursor(0, linkAt(event.at) ? IDC_HAND : IDC_ARROW));
    }

    void paint(HDC dc) override {
        const RECT area = client();
        FillRect(dc, &area, GetSysColorBrush(COLOR_WINDOW));
        const auto device = FindHandle<DeviceContext>(dc);
        if (!device) return;
        for (const Line& line : lines_) {
            const POINT at{line.at.x, line.at.y - top_};
            if (line.block->kind == HtmlBlock::Line) {
                const RECT rule{at.x, at.y, area.right - margin, at.y + 1};
                FillRect(dc, &rule, GetSysColorBrush(COLOR_BTNSHADOW));
                continue;
            }
            // The mark hangs in the indent, 14 pixels left of the text.
            if (!line.block->mark.empty())
                TextOut(dc, at.x - listIndent + 4, at.y, line.block->mark.c_str(),
                        static_cast<int>(line.block->mark.size()));
            device->setColor(GetTextColor(dc));  // ShowText would take lines for as high as the font
            cairo_move_to(device->cairo(), at.x, at.y);
            pango_cairo_show_layout(device->cairo(), line.layout.get());
        }
    }

    std::string file_, link_;
    HtmlText text_;
    std::map<std::string, GdiObject> pictures_;  // by their addresses
    std::vector<Line> lines_;
    int height_ = 0, top_ = 0;
};

// The cast isn't checked: the window must be of the class htmlViewClass. The reference doesn't
// keep the view alive.
HtmlView& ViewOf(HWND window) {
    return static_cast<HtmlView&>(*std::static_pointer_cast<Control>(ControlState(window)));
}

}  // namespace

void RegisterHtmlView() {
    constexpr ControlClass description = DescribeControl<HtmlView>(htmlViewClass);
    WNDCLASS windowClass;
    windowClass.style = description.style;
    windowClass.lpfnWndProc = description.procedure;
    windowClass.lpszClassName = description.name;
    RegisterClass(&windowClass);  // again: nothing happens
}

void LoadHtml(HWND view, const std::string& file) {
    ViewOf(view).Show(file, ReadWholeFile(file).value_or(""));
}
void ShowHtmlText(HWND view, const std::string& text) {
    ViewOf(view).Show("", text);
}
void ShowHtmlPart(HWND view, const std::string& name) {
    ViewOf(view).ShowPart(name);
}
std::string HtmlFile(HWND view) {
    return ViewOf(view).File();
}
std::string HtmlTitle(HWND view) {
    return ViewOf(view).Text().title;
}
// Loading another page doesn't clear it; it stays until the next click on a link.
std::string ClickedLink(HWND view) {
    return ViewOf(view).Link();
}
HtmlRefresh RefreshOfHtml(HWND view) {
    return {ViewOf(view).Text().refreshSeconds, ViewOf(view).Text().refreshAddress};
}

}  // namespace installer
