// A bitmap in a dialog ("OTTER_IMAGE"). A left click enlarges it around that place, a right click makes it smaller, and
// with the right button it can be moved. Two views can be twins: they always show the same place.
#pragma once

#include "platform/controls/control.h"

class ImageView final : public Control {
  public:
    using Control::Control;

    static void Register();  // for the dialogs of this library
    static ImageView& In(HWND dialog, int control);

    // With its header and colours in front; it stays the caller's. Null: nothing.
    void Show(const void* bitmap, bool fits);
    void SetTwin(ImageView* twin) { twin_ = twin; }

  private:
    struct Place {
        double zoom = 1;      // dots of the bitmap for each on the screen
        double x = 0, y = 0;  // of the bitmap, in the middle of the view
    };

    void pressed(const MouseEvent&) override { isPressed_ = true; }
    void released(const MouseEvent& event) override;
    void resized() override;
    void dragged(const MouseEvent& event) override;
    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override;
    void paint(HDC dc) override;

    SIZE Size() const;  // of the bitmap
    void Fit();
    void GoTo(Place place);
    void EndDrag(POINT at);

    const void* bitmap_ = nullptr;
    Place place_;
    bool fits_ = true;  // until the user chooses another place
    ImageView* twin_ = nullptr;
    bool isPressed_ = false;  // by the left button, and here
    bool isDragged_ = false;
    POINT dragStart_, dragged_;
};
