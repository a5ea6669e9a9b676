/*
 * Turns sections of the ini file into scanners, one object for each name in this process.
 * AddScanner writes the settings first and then asks FindScanner, which reads the profile's name
 * and has that profile make the scanner.
 */
#include "sim/simulator.h"

#include "platform/scsi/scanners.h"
#include "platform/system/ini.h"
#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "sim/profiles.h"

namespace sim {

// Most families stand in a library of their own, which not everybody has built.
static const Profile* FindProfile(const std::string& name) {
    if (const Profile* const profile = Profile::Find(name)) return profile;
    // The address of this very function tells which module it is in, so the library is looked for
    // beside that and not beside the program.
    const std::string here = ModulePath(ModuleFromAddress(reinterpret_cast<const void*>(&FindProfile)));
    return LoadLibrary((FolderOf(here) + "libsimscanners.so").c_str()) ? Profile::Find(name) : nullptr;
}

std::shared_ptr<Scanner> FindScanner(const std::string& name) {
    static std::mutex lock;
    static Lasting<std::map<std::string, std::shared_ptr<Scanner>>> scanners;

    const std::lock_guard guard(lock);
    // An unknown profile leaves null in the map, so the next call tries again.
    std::shared_ptr<Scanner>& scanner = (*scanners)[name];
    if (scanner) return scanner;
    const std::string wanted = ReadIniText(name.c_str(), "Profile", "basic", scannersFile);
    if (const Profile* const profile = FindProfile(wanted)) scanner = profile->MakeScanner(name);
    return scanner;
}

// A name that already has its scanner gets that same object back; the new settings are written,
// but no second scanner is made from them.
std::shared_ptr<Scanner> AddScanner(const std::string& name,
                                    const std::map<std::string, std::string>& settings) {
    for (const auto& [key, value] : settings)
        WritePrivateProfileString(name.c_str(), key.c_str(), value.c_str(), scannersFile);
    return FindScanner(name);
}

}  // namespace sim
