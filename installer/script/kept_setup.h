// The copy of the installer that stays on the machine: by it the product is changed and removed later, and it knows what has
// been chosen. The product's uninstall entry leads there.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "installer/script/engine.h"

namespace installer {

class KeptSetup {
  public:
    explicit KeptSetup(const Engine& engine) : engine_(engine) {}

    // The product's own folder below the application data, for this user or, by ALLUSERS, for all. Empty when the product
    // has no usable code.
    std::string Folder() const;
    std::string File(std::string_view extension) const;  // named like the package

    // --- What is installed: of this version or of another one, or for other users ---

    std::string InstalledFolder() const;                     // empty when there is none
    std::string FindFile(std::string_view extension) const;  // there, else the first one that there is
    std::string Language() const;                            // that was chosen; empty: none
    Uninstall GetUninstall() const;

    std::int64_t Size() const;  // that it will take: none for a setup that is kept already

    // --- Changes: what can't be written is a Failure ---

    void Copy() const;
    void KeepChoices() const;  // components, language and what the package was told
    void KeepProperties() const;
    void WriteUninstallEntry() const;
    // All others of the product, and the entry of the version before.
    void ReplaceOthers() const;
    void Remove() const;  // of all versions and users, with their entries

  private:
    void WriteInstance() const;
    Texts Files() const;
    Texts All() const;
    void RemoveEntry(const std::string& title) const;

    const Engine& engine_;
};

}  // namespace installer
