// The list of installed products: one readable file each, below "C:\Windows\Installer".
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "installer/setup/packages/contents.h"

namespace installer {

struct InstalledProduct {
    std::string code, packageCode, title, version;
    bool isAdvertised = false;
    std::map<std::string, ContentFile, LessNoCase> files;
    std::set<std::string, LessNoCase> folders;  // made for it
    // What it has written there, but for products of older setups.
    std::map<RegistryPlace, std::optional<RegistryData>, ByPlace> values;
    std::map<IniPlace, std::optional<std::string>, ByPlace> iniValues;
    std::map<std::string, std::string> texts;  // by digest: of its files that no package has, as menu entries
    std::set<RegistryPlace, ByPlace> keys;     // made for it; without names
    std::map<std::string, bool> services;      // of others that it starts or stops: whether they ran before
    Commands commands;
    std::set<std::string, LessNoCase> leftovers;  // patterns of files that go with it
    Texts patches;                                // in their order; they are among its files
};

std::string InstallerFolder();
std::string ProductFile(const std::string& code);  // throws for a code that is no name

std::optional<InstalledProduct> FindProduct(const std::string& code);  // throws when its file is damaged
std::vector<InstalledProduct> ListProducts();                          // those that can be read
std::string WriteProduct(const InstalledProduct& product);

// Who removes something may do so because the disk is full: while something is installed, a little is kept for that work.
void KeepRoom();
void UseRoom();

}  // namespace installer
