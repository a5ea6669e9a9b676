// The preview in a settings dialog: the page, the scan windows on it, and rulers beside it.
//
//     CONTROL "1", 1200, "SDKPreview", WS_TABSTOP, 160, 7, 100, 180      with rulers
//     CONTROL "0", ...                                                    without
//     CONTROL "1,1", ...                                                  only for looking at
//     CONTROL "", 1201, "SDKUpdate", 0, ...                               an enlarged part, with scroll bars
//
// At the right side of its dialog it takes the page's shape, and the dialog grows with it. A dialog without
// the flag DialogShowsPreview ends where the preview would begin; AREADIALOG always has it.
#pragma once

#include <array>

#include "kit/dialogs/control.h"
#include "kit/preview/scan_areas.h"

class PreviewImage;
class SDKRulerC;

class SDKPreviewC : public SDKCustCtrlC {
  public:
    explicit SDKPreviewC(const ControlOrigin& origin);
    ~SDKPreviewC() override;

    void Update() override;

    // ---- For its parts

    SDKDriverBaseC& Driver() const { return driver_; }
    ScanAreas& Areas() { return areas_; }
    const PageScale& Scale() const { return scale_; }
    bool IsViewOnly() const { return isViewOnly_; }
    SIZE ImageSize() const;
    void ShowPointer(std::optional<POINT> point) const;  // on the rulers; both in pixels of the image
    void MarkArea(const RECT& area) const;

  protected:
    void ParseText(const std::string& text) override;
    void OnCreated() override;
    void OnDestroy() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    virtual std::shared_ptr<PreviewImage> MakeImage();

  private:
    // What the parts show: they are drawn anew when any of it has changed.
    struct Snapshot {
        ScanPlace selected;
        std::vector<ShownArea> areas{};
        PageScale scale{};
        SDKRatC mostWidth{}, mostLength{};
        RECT dialog{};
        int change = 0;
        LPARAM callbackUser = 0;
        TagLong unit = 0, snaps = 0;
        bool operator==(const Snapshot&) const = default;
    };
    Snapshot TakeSnapshot();
    UINT WantedKeys(const MSG* key) const;  // null: in general
    void LayOut();
    void PlaceParts(SIZE image);

    ScanAreas areas_;
    PageScale scale_;
    std::shared_ptr<PreviewImage> image_;               // null: the dialog shows no preview
    std::array<std::shared_ptr<SDKRulerC>, 2> rulers_;  // beside the image and above it
    bool hasRulers_ = false;
    bool isViewOnly_ = false;
    bool fillsRightSide_ = false;
    SIZE room_;  // of the control in the template
    LONG leastDialogHeight_ = 0;
    Snapshot shown_;
};

// An enlarged part of the page, as the application's callback shows it after the settings have changed.
class SDKUpdateC final : public SDKPreviewC {
  public:
    using SDKPreviewC::SDKPreviewC;

  private:
    void ParseText(const std::string&) override {}
    std::shared_ptr<PreviewImage> MakeImage() override;
};
