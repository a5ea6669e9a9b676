// Where everybody can write, nobody follows links of a third person: they could lead him to files that are his alone. Root
// follows none of them anywhere, and works with the file or folder that he has looked at, not with its name: whoever can write to
// a folder on the way could put another one there meanwhile, or such a link.
#pragma once

#include <string>

#include "platform/system/descriptor.h"

class HeldPath {
  public:
    enum What {
        Itself,   // what is there, or is to be made
        ItsName,  // for what moves and goes: a link is what has this name
    };
    // Of root's links those are followed that nobody else can have put there.
    explicit HeldPath(const std::string& linuxPath, What what = Itself);

    // To work with while this lives; for other users, and where nobody else can write, the path as it is. Where its folder
    // isn't there, or behind a link that isn't followed, nothing can be opened or made.
    const std::string& Place() const { return place_; }
    const std::string& ForeignLink() const { return foreignLink_; }  // on the way; empty when there is none
    static bool IsHeld(const std::string& place);

  private:
    void Hold(Descriptor file, const std::string& name);

    std::string place_, foreignLink_;
    Descriptor held_;
};
