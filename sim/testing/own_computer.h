// A computer of its own for a benchmark that scans: settings in a fresh folder that goes with it, and the modules of
// this build, the test driver among them.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

class OwnComputer {
  public:
    OwnComputer() {
        std::string name = std::filesystem::temp_directory_path() / "bench.XXXXXX";
        folder = mkdtemp(name.data());
        setenv("SCANNING_ROOT", (folder / "root").c_str(), 1);
        const std::string modules =
            std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../modules";
        setenv("SCANNING_MODULES", (modules + ":" + modules + "/testing").c_str(), 0);
    }
    ~OwnComputer() { std::filesystem::remove_all(folder); }
    OwnComputer(const OwnComputer&) = delete;
    OwnComputer& operator=(const OwnComputer&) = delete;

    std::filesystem::path folder;
};
