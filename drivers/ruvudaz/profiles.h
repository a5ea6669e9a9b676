// The settings that the user has saved under names. They stand in one file, which the key "ProfileFile" in
// the driver's section of setscan.ini may name: for each profile its name, its description and its settings,
// each followed by a zero byte, and one more zero byte. Several drivers may use it at the same time.
#pragma once

#include <functional>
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
    static constexpr int mostOffered = 16;  // further ones can't be chosen

    ProfileListC();    // reads the file; without one the list is empty
    void Refresh();    // reads it again
    void UndoMoves();  // those since then. What was added or deleted meanwhile stays so

    const std::vector<Profile>& Get() const { return profiles_; }
    const Profile* Find(std::string_view name) const;  // null: there is none

    // Each changes the file as it is by now, and throws when that can't be read or written. Delete
    // and move answer -1 when there is nothing to delete or no place to move to.
    void AddProfile(Profile profile);  // takes the place of one with the same name
    int DeleteProfile(std::string_view name);
    int MoveProfile(std::string_view name, Direction direction);

  private:
    using Profiles = std::vector<Profile>;
    int Edit(const std::function<bool(Profiles& profiles)>& change);

    std::string file_;
    Profiles profiles_;
    Profiles before_;  // as Refresh has read them
};
