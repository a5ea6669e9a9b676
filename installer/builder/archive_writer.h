// Makes archives that any tool can look into: ZIP, or a packed TAR for a name that ends in ".tgz".
#pragma once

#include <memory>
#include <string>
#include <string_view>

struct archive;

namespace installer {

class ArchiveWriter {
  public:
    // With a password the files in a ZIP archive are encrypted.
    explicit ArchiveWriter(const std::string& file, const std::string& password = "");

    void Add(const std::string& name, std::string_view content, bool isProgram = false);
    void Close();  // throws when not all of it could be written

  private:
    struct Free {
        void operator()(archive* archive) const;
    };
    void Check(int result);

    std::unique_ptr<archive, Free> archive_;
};

}  // namespace installer
