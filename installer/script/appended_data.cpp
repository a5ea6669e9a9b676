#include "installer/script/appended_data.h"

#include <elf.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <optional>

#include "installer/script/files.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

// Copies a record out of the file; nothing when the file ends before it does.
template <typename Record>
static std::optional<Record> Read(std::string_view file, std::uint64_t offset) {
    if (offset > file.size() || file.size() - offset < sizeof(Record)) return std::nullopt;
    Record record;
    std::memcpy(&record, file.data() + offset, sizeof record);
    return record;
}

static std::size_t ImageEnd(std::string_view file) {
    const auto header = Read<Elf64_Ehdr>(file, 0);
    if (!header || std::memcmp(header->e_ident, ELFMAG, SELFMAG) != 0) return file.size();
    std::uint64_t end = header->e_shoff + std::uint64_t{header->e_shnum} * header->e_shentsize;
    for (int i = 0; i < header->e_phnum; ++i) {
        const auto segment = Read<Elf64_Phdr>(file, header->e_phoff + std::uint64_t(i) * header->e_phentsize);
        if (segment) end = std::max(end, segment->p_offset + segment->p_filesz);
    }
    for (int i = 0; i < header->e_shnum; ++i) {
        const auto section = Read<Elf64_Shdr>(file, header->e_shoff + std::uint64_t(i) * header->e_shentsize);
        if (section && section->sh_type != SHT_NOBITS)
            end = std::max(end, section->sh_offset + section->sh_size);
    }
    return std::min<std::uint64_t>(end, file.size());
}

std::int64_t GetImageFileSize(const std::string& program) {
    return static_cast<std::int64_t>(ImageEnd(ReadWholeFile(program).value_or("")));
}

bool CopyAppendedData(const std::string& program, const std::string& target) {
    const std::string file = ReadWholeFile(program).value_or("");
    const std::size_t end = ImageEnd(file);
    return end < file.size() && WriteWholeFile(target, std::string_view(file).substr(end));
}

bool AppendToStub(const std::string& program, const std::string& file) {
    const std::string built = file + ".to";
    const std::string kept = file + ".nox";
    MoveFileEx(kept.c_str(), file.c_str(), MOVEFILE_REPLACE_EXISTING);  // an earlier run was broken off
    const std::optional<std::string> stub = ReadWholeFile(program);
    const std::optional<std::string> data = ReadWholeFile(file);
    if (!stub || !data || !WriteWholeFile(built, stub->substr(0, ImageEnd(*stub)) + *data)) return false;
    using std::filesystem::perms;
    std::error_code ignored;
    std::filesystem::permissions(LinuxPath(built), perms::owner_exec, std::filesystem::perm_options::add,
                                 ignored);
    if (MoveFile(file.c_str(), kept.c_str()) && MoveFile(built.c_str(), file.c_str())) return true;
    DeleteFile(built.c_str());
    if (!FileExists(file)) MoveFile(kept.c_str(), file.c_str());
    return false;
}

}  // namespace installer
