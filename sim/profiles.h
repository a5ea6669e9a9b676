// The families of scanners that can be simulated. Each is named by its own file, at its end:
//
//     // sim/profiles/heron.cpp
//     static const Profile heron("heron", Profile::Make<HeronScanner>);
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "sim/scanner.h"

namespace sim {

class Profile {
  public:
    using Create = std::shared_ptr<Scanner>(const std::string& section);

    Profile(std::string_view name, Create* create);  // lives as long as the program
    Profile(const Profile&) = delete;
    Profile& operator=(const Profile&) = delete;

    static const Profile* Find(std::string_view name);
    std::shared_ptr<Scanner> MakeScanner(const std::string& section) const { return create_(section); }

    template <typename Family>
    static std::shared_ptr<Scanner> Make(const std::string& section) {
        return std::make_shared<Family>(section);
    }

  private:
    static const Profile* latest_;

    const std::string_view name_;
    Create* const create_;
    const Profile* const next_;
};

}  // namespace sim
