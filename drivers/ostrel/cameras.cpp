/*
 * Lists the pictures a sheet gives, and reads or writes a setting of one of them. Both accessors
 * choose the window through a KeyValue that lasts as long as the call, so the setting has to be
 * touched while it exists. With two windows in front and one on the back, a duplex scan gives 1,
 * 2, -1.
 */
#include "drivers/ostrel/cameras.h"

std::vector<int> GetScannedWindows(SettingOwner& driver) {
    const TagLong scanType = driver.GetTagLong(tag::ScanType);
    const bool scansFront = scanType != scan_type::BackOnly;
    const bool scansBack = scanType == scan_type::Duplex || !scansFront;
    std::vector<int> windows;
    for (int window = 1; scansFront && window <= driver.GetTagLong(tag::WindowCountFront); ++window)
        windows.push_back(window);
    for (int window = 1; scansBack && window <= driver.GetTagLong(tag::WindowCountBack); ++window)
        windows.push_back(-window);
    return windows;
}

TagLong GetOfWindow(SettingOwner& driver, int window, std::string_view setting) {
    const KeyValue selected(driver.GetTag(tag::Window), window);
    return driver.GetTagLong(setting);
}

void SetOfWindow(SettingOwner& driver, int window, std::string_view setting, TagLong value) {
    const KeyValue selected(driver.GetTag(tag::Window), window);
    driver.GetTagByName(setting).SetLong(0, value);
}
