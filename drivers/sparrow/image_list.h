// The names of the image files to deliver, one a slot. An empty slot ends the list.
#pragma once

#include <string>
#include <vector>

class ImageList {
  public:
    void Set(std::size_t index, std::string name);
    const std::string& At(std::size_t index) const;  // "" for an empty slot and beyond the end
    std::size_t Count() const;                       // up to the first empty slot
    ImageList Without(const ImageList& others) const;

  private:
    std::vector<std::string> names_;
};

// All documents of a folder, in subfolders too when asked for, in the order of their full paths. The path of
// a file stands for its folder.
ImageList ListFolder(const std::string& folder, bool withSubfolders);
bool CanBeListed(const std::string& folder);
bool CanBePage(const std::string& file);  // by its ending: somebody may miss it among the pages
