// The settings that the user has saved under names. They stand in one file, which the key "ProfileFile" in
// the driver's section of setscan.ini may name: for each profile its name, its description and its settings,
// each followed by a zero byte, and one more zero byte.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct Profile {
    std::string name;
    std::string description;
    std::string settings;
};

class ProfileListC {
  public:
    enum Direction { Up = 1, Down = 2 };

    ProfileListC();  // reads the file; without one the list is empty

    const std::vector<Profile>& Get() const { return profiles_; }
    int Find(std::string_view name) const;  // -1: there is none

    // Each writes the file and throws error::WriteFailed when that can't be done. Delete and move answer -1
    // when there is nothing to delete or no place to move to.
    void AddProfile(Profile profile);  // takes the place of one with the same name
    int DeleteProfile(int profile);
    int MoveProfile(int profile, Direction direction);

  private:
    bool Has(int profile) const { return profile >= 0 && profile < static_cast<int>(profiles_.size()); }
    void Replace(std::vector<Profile> profiles);

    std::string file_;
    std::vector<Profile> profiles_;
};
