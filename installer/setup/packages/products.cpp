#include "installer/setup/packages/products.h"

#include <fcntl.h>

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "installer/script/files.h"
#include "installer/script/messages.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

std::string InstallerFolder() {
    return WindowsFolder() + "\\Installer\\";
}

std::string ProductFile(const std::string& code) {
    if (!IsPlainName(code)) throw std::runtime_error("The product has no usable code.");
    return InstallerFolder() + code + ".txt";
}

// Nothing when it is no such file, or not a whole one.
static std::optional<InstalledProduct> ReadProduct(const std::string& text) {
    PackageTable table;
    try {
        table = ReadTable(text);
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
    InstalledProduct product;
    product.code = table.productCode;
    product.packageCode = table.packageCode;
    product.title = table.title;
    product.version = table.version;
    for (const PackageRow& row : table.rows) {
        if (row.kind == "advertised") product.isAdvertised = true;
        if (row.kind == "file") product.files[row[0]] = {row[2], row[1] == "program"};
        if (row.kind == "folder") product.folders.insert(row[0]);
        if (row.kind == "text") {
            const std::string text = ReplaceText(row[1], "\r\n", "\n", false);
            if (DigestOf(text) == row[0]) product.texts[row[0]] = text;
        }
        if (row.kind == "value") product.values[{row[0], row[1], row[2]}] = ReadData(row, 3);
        if (row.kind == "key") product.keys.insert({row[0], row[1], ""});
        if (row.kind == "ini")
            product.iniValues[{row[0], row[1], row[2]}] =
                row.columns.size() > 3 ? std::optional(row[3]) : std::nullopt;
        if (row.kind == "service") product.services[row[0]] = row[1] == "running";
        if (row.kind == "command") product.commands[row[0]] = row[1];
        if (row.kind == "leftover") product.leftovers.insert(row[0]);
        if (row.kind == "patch") product.patches.push_back(row[0]);
    }
    return product;
}

std::string WriteProduct(const InstalledProduct& product) {
    PackageTable table{product.code, product.packageCode, product.title, product.version, {}};
    const auto add = [&](const char* kind, Texts columns) {
        table.rows.push_back({kind, std::move(columns)});
    };
    if (product.isAdvertised) add("advertised", {});
    for (const auto& [path, file] : product.files)
        add("file", {path, file.isProgram ? "program" : "data", file.digest});
    for (const std::string& folder : product.folders) add("folder", {folder});
    for (const auto& [digest, text] : product.texts) add("text", {digest, text});
    for (const auto& [place, data] : product.values) {
        Texts columns{place.root, place.key, place.name};
        if (data) std::ranges::copy(AsColumns(*data), std::back_inserter(columns));
        add("value", columns);
    }
    for (const RegistryPlace& place : product.keys) add("key", {place.root, place.key});
    for (const auto& [place, text] : product.iniValues) {
        Texts columns{place.file, place.section, place.key};
        if (text) columns.push_back(*text);
        add("ini", columns);
    }
    for (const auto& [service, wasRunning] : product.services)
        add("service", {service, wasRunning ? "running" : "stopped"});
    for (const auto& [link, program] : product.commands) add("command", {link, program});
    for (const std::string& pattern : product.leftovers) add("leftover", {pattern});
    for (const std::string& patch : product.patches) add("patch", {patch});
    return WriteTable(table);
}

std::optional<InstalledProduct> FindProduct(const std::string& code) {
    const auto text = IsPlainName(code) ? ReadWholeFile(ProductFile(code)) : std::nullopt;
    if (!text) return std::nullopt;
    const auto product = ReadProduct(*text);
    if (!product) throw Failure(Message::ListDamaged, ProductFile(code));
    return product;
}

std::vector<InstalledProduct> ListProducts() {
    std::vector<InstalledProduct> products;
    for (const std::string& file : FindAllFiles(InstallerFolder() + "*.txt", false, false))
        if (auto product = ReadProduct(ReadWholeFile(file).value_or("")))
            products.push_back(std::move(*product));
    return products;
}

static std::string RoomFile() {
    return InstallerFolder() + "room";
}

void KeepRoom() {
    constexpr off_t size = 1 << 20;  // for the pages, the journal and the registry
    const bool isNeeded = !FindAllFiles(InstallerFolder() + "*.txt", false, false).empty();
    if (!isNeeded || FileExists(RoomFile())) return;
    const Stream file = OpenStream(RoomFile(), "wb");
    if (file && posix_fallocate(fileno(file.get()), 0, size) != 0) UseRoom();
}

void UseRoom() {
    DeleteFile(RoomFile().c_str());
}

}  // namespace installer
