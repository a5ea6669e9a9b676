// The names of the image files to deliver, one a slot. An empty slot ends the list.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class ImageList {
  public:
    void Set(std::size_t index, std::string name);
    const std::string& At(std::size_t index) const;  // "" for an empty slot and beyond the end
    std::size_t Count() const;                       // up to the first empty slot
    void RemoveIf(const std::function<bool(const std::string& name)>& isUnwanted);

  private:
    std::vector<std::string> names_;
};

// All documents of a folder, in subfolders too when asked for, in the order of their full paths. The path of
// a file stands for its folder.
ImageList ListFolder(const std::string& folder, bool withSubfolders);
bool CanBeListed(const std::string& folder);
// When it was made, in nanoseconds: another file in its place has a birth of its own. 0: there is none.
std::int64_t BirthOf(const std::string& file);
bool CanBePage(const std::string& file);  // by its ending: somebody may miss it among the pages
