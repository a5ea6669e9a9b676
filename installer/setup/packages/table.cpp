#include "installer/setup/packages/table.h"

#include <glib.h>
#include <sys/stat.h>

#include <stdexcept>

#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "installer/setup/media/archive.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

const std::string& PackageRow::operator[](std::size_t column) const {
    static const std::string none;
    return column < columns.size() ? columns[column] : none;
}

std::vector<PackageRow> ReadRows(std::string_view text) {
    std::vector<PackageRow> rows;
    for (const std::string& line : SplitLines(text)) {
        Texts columns = SplitDelimitedText(line, ' ');
        if (columns.empty()) continue;
        for (std::string& column : columns) column = ExpandNewlines(column);
        PackageRow row{std::move(columns.front()), {}};
        row.columns.assign(std::make_move_iterator(columns.begin() + 1),
                           std::make_move_iterator(columns.end()));
        rows.push_back(std::move(row));
    }
    return rows;
}

std::string WriteRows(const std::vector<PackageRow>& rows) {
    Texts lines;
    for (const PackageRow& row : rows) {
        Texts columns{row.kind};
        for (const std::string& column : row.columns) columns.push_back(EncodeNewlines(column));
        lines.push_back(DelimitedText(columns, ' '));
    }
    return JoinLines(lines);
}

PackageTable ReadTable(std::string_view text) {
    PackageTable table;
    table.rows = ReadRows(text);
    if (table.rows.empty() || table.rows[0].kind != "package")
        throw std::runtime_error("The package has no table of its contents.");
    const PackageRow head = table.rows[0];
    table.productCode = head[0];
    table.packageCode = head[1];
    table.title = head[2];
    table.version = head[3];
    table.rows.erase(table.rows.begin());
    return table;
}

PackageTable OpenPackage(const std::string& file) {
    ArchiveReader archive(file, "");
    while (const auto entry = archive.Next()) {
        if (entry->name == tableName) return ReadTable(archive.ReadAll());
    }
    return ReadTable("");
}

std::string WriteTable(const PackageTable& table) {
    std::vector<PackageRow> rows = table.rows;
    const Texts head{table.productCode, table.packageCode, table.title, table.version};
    rows.insert(rows.begin(), {"package", head});
    return WriteRows(rows);
}

std::string DigestOf(std::string_view content) {
    const auto bytes = reinterpret_cast<const guchar*>(content.data());
    const std::unique_ptr<gchar, decltype(&g_free)> digest(
        g_compute_checksum_for_data(G_CHECKSUM_SHA256, bytes, content.size()), &g_free);
    return digest.get();
}

std::string DigestOfFile(const std::string& file) {
    struct stat status;
    if (stat(LinuxPath(file).c_str(), &status) == 0 && S_ISFIFO(status.st_mode))
        return "";  // nobody may ever write into it
    const auto content = ReadWholeFile(file);
    return content ? DigestOf(*content) : "";
}

}  // namespace installer
