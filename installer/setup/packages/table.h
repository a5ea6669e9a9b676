// Packages: what a product installs, in one file.
//
// A package is a ZIP archive. "package.txt" in it is the table, one row a line, columns divided by blanks and
// in quotes where they hold some. The other files are the contents, each named by its SHA-256.
//
//     package  {PRODUCT CODE} {PACKAGE CODE} "Document Scanning" 1.0
//     file     3F0A1B2C [1]\drivers kestrel.qxn program 9f86d081...
//     folder   3F0A1B2D [1]
//     registry 3F0A1B2E HKMU SOFTWARE\Scanning Folder text [1]
//     shortcut 3F0A1B2F [2] "Scan documents" [1] [3] [4] "Scans a stack of paper"
//     filetype 3F0A1B30 Scanning.Page "Scanned page" tif "[1]" open
//     environment 3F0A1B32 SCANNERS [1]
//     ini      3F0A1B34 [1] [2] [3] [4]
//     copy     3F0A1B35 [1] [2] move
//     delete   3F0A1B36 [1]\old\*.* TRUE FALSE
//     assembly 3F0A1B31 Name 1.0.0.0
//     service  3F0A1B37 [1] [2] [3] [4] [5] [6]
//     control  3F0A1B38 [1] [2]
//     odbcdriver 3F0A1B33 Pages libpages.so libpagessetup.so [1]
//     datasource 3F0A1B39 Archive Pages "Database=[TARGETDIR]\archive.db"
//
// The second column names the installation script's statement that switches the row on. [1], [2] ... are that
// statement's values, [TARGETDIR] and others the run's properties. HKMU is HKEY_LOCAL_MACHINE for products of
// all users, else HKEY_CURRENT_USER. "delete" says whether its files go when the product is installed, and
// whether when it is removed.
//
// A patch is a package that leaves out the contents which the patched version has.
#pragma once

#include <string>
#include <vector>

#include "installer/script/script.h"

namespace installer {

struct PackageRow {
    std::string kind;
    Texts columns;

    const std::string& operator[](std::size_t column) const;  // empty when there is no such one
};

std::vector<PackageRow> ReadRows(std::string_view text);
std::string WriteRows(const std::vector<PackageRow>& rows);

struct PackageTable {
    std::string productCode, packageCode, title, version;
    std::vector<PackageRow> rows;
};

inline constexpr const char* tableName = "package.txt";

PackageTable ReadTable(std::string_view text);      // throws std::runtime_error when it is none
PackageTable OpenPackage(const std::string& file);  // the table of a package
std::string WriteTable(const PackageTable& table);

// --- Contents go by their SHA-256, in small hexadecimal digits ---

std::string DigestOf(std::string_view content);
std::string DigestOfFile(const std::string& file);  // empty when it can't be read

}  // namespace installer
