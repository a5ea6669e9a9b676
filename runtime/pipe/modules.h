// The modules that are part of the runtime. Each takes what stands behind the comma in "QELROT,1".
#pragma once

#include <memory>
#include <string_view>

#include "runtime/module.h"

// Each maker has the signature that ModuleRow stores as a function pointer. A new module needs a
// declaration here and a row in modules.cpp, or CreateBuiltIn can't find it.
std::unique_ptr<BuiltInModule> MakeRas2Run(std::string_view options);
std::unique_ptr<BuiltInModule> MakeRun2G4(std::string_view options);
std::unique_ptr<BuiltInModule> MakeRas2Jpg(std::string_view options);
std::unique_ptr<BuiltInModule> MakeRas2Zip(std::string_view options);
std::unique_ptr<BuiltInModule> MakeQelInv(std::string_view options);
std::unique_ptr<BuiltInModule> MakeBgr2Rgb(std::string_view options);
// The options are compared as a whole with "1", so "0" or an empty text leaves turned Group 4
// pages coded.
std::unique_ptr<BuiltInModule> MakeQelRot(std::string_view options);
std::unique_ptr<BuiltInModule> MakeQelIp(std::string_view options);
std::unique_ptr<BuiltInModule> MakeFromQelm(std::string_view options);
std::unique_ptr<BuiltInModule> MakeQelmOska(std::string_view options);
std::unique_ptr<BuiltInModule> MakeQelIf(std::string_view options);
std::unique_ptr<BuiltInModule> MakeQelfPack(std::string_view options);
