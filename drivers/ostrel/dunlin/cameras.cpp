// Which camera makes which picture. A side's first picture is that of "Window" 1 or -1, in whatever kind of image it is set to;
// the second one comes from the side's other camera.
#include <cstdlib>

#include "drivers/ostrel/dunlin/driver.h"

int DunlinDriverC::CameraOf(int window) {
    const bool isBack = window < 0, isFirst = std::abs(window) < 2;
    const bool isBitonal = isFirst == IsBitonalWindow(*this, isBack ? -1 : 1);
    return (isBitonal ? 1 : 3) + isBack;
}

int DunlinDriverC::WindowOf(int camera) {
    const int first = camera::IsBack(camera) ? -1 : 1;
    return CameraOf(first) == camera ? first : 2 * first;
}

bool DunlinDriverC::ChoosesCamera(int window) {
    enum { SameSide = 1, BothSides = 2 };  // of "TogglePatch"
    const TagLong patches = GetTagLong("TogglePatch");
    const KeyValue side(GetTagByName("SideIndex"), window < 0);
    return patches == SameSide || patches == BothSides || IsOn("DetectPageType");
}

std::vector<int> DunlinDriverC::WantedCameras() {
    std::vector<int> cameras;
    for (const int window : GetScannedWindows(*this)) {
        if (std::abs(window) > 1 && ChoosesCamera(window)) continue;  // it is there already
        cameras.push_back(CameraOf(window));
        if (ChoosesCamera(window)) cameras.push_back(CameraOf(2 * window));
    }
    return cameras;
}
