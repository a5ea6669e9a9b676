// The controls that page files may contain, and what stands for them here.
#pragma once

#include <string_view>

#include "platform/types.h"

namespace installer {

enum class Kind {
    Label,       // clickable
    StaticText,  // tells what its tag says
    Edit,
    MaskEdit,
    Memo,
    RichText,
    Check,
    Radio,
    Button,
    List,
    CheckList,
    Combo,
    Group,
    Panel,
    Picture,
    Shape,
    Bevel,
    Progress,
    Track,
    Tabs,
    Sheet,
    Tree,
    Html,
    Movie,
    Arrows,       // count in the field beside them
    Files,        // a list of files, bound to one of them
    FolderItems,  // the same with the folders among them
    Folders,      // a list of folders, bound to one of them
    FolderTree,   // the same as a tree
    FolderCombo,
    Drives,
    Passive,  // has a place on the page at most
};

struct PageControlClass {
    const char* name;
    Kind kind;
    const char* windowClass;  // null: nothing to see
    DWORD style;
    // The handlers that its events have when a page file names no others.
    const char* onChange = nullptr;
    const char* onClick = nullptr;
    const char* onKeyUp = nullptr;
};

const PageControlClass* FindControlClass(std::string_view name);

}  // namespace installer
