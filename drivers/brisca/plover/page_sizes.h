// The page sizes that a user chooses from: those of the model, and behind them his own. All stand in the registry, a key
// for each, so that both kinds are one list with one order.
#pragma once

#include <optional>
#include <span>

#include <string>
#include <vector>

#include "kit/settings/capabilities.h"
#include "platform/types.h"

class PageSizeStore {
  public:
    explicit PageSizeStore(const std::string& scanner);  // "plover-Brisca VM-46"

    struct Entry {
        std::string name;
        Rational width, length;  // inches
        bool isCustom = false;
        std::optional<DWORD> index{};
    };
    std::vector<Entry> Read() const;

    // The model's own, where they aren't there as they should be.
    void Register(std::span<const PageSizeItem> sizes) const;

    bool Has(const std::string& name) const;
    bool IsOfModel(const std::string& name) const;  // in the user's language, too
    bool IsCustom(const std::string& name) const;

    // These answer 0 or an error of the system.
    LONG Save(const std::string& name, Rational width, Rational length, int units) const;
    LONG Delete(const std::string& name) const;
    LONG DeleteAll() const;

    static int MostSizes();

  private:
    LONG Write(const Entry& entry, int units) const;
    std::string KeyOf(const std::string& name) const { return path_ + "\\" + name; }

    const std::string path_;
};
