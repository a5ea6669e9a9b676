/*
 * Gets resources, above all version records, out of files without loading them. In an ELF module
 * it goes through the section headers to the resource section and takes the first record of the
 * wanted type. In a Windows file it follows the headers to the section with the resource tree,
 * descends to the version record, flattens its nested blocks into paths with values and hands
 * these to PackVersion. What a file is too short for mostly reads as zeros, which then match
 * nothing.
 */
#include "platform/system/version_record.h"

#include <elf.h>

#include <algorithm>

#include "platform/system/text.h"

// Returns fewer bytes than asked for when the file ends earlier, and none when the offset can't be
// reached. The limit of 64 MB keeps a wrong size in a header from claiming any amount of memory.
Bytes ReadBytes(std::istream& file, std::uint64_t offset, std::size_t size) {
    constexpr std::size_t LARGEST_PIECE = 64 << 20;
    Bytes bytes(std::min(size, LARGEST_PIECE));
    // An earlier read past the end leaves the stream failed, and then neither seekg nor read would
    // do anything.
    file.clear();
    file.seekg(static_cast<std::streamoff>(offset));
    file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<std::size_t>(std::max<std::streamsize>(file.gcount(), 0)));
    return bytes;
}

namespace {

template <typename Record>
Record ReadRecord(std::istream& file, std::uint64_t offset) {
    const Bytes bytes = ReadBytes(file, offset, sizeof(Record));
    // Zeroed first, so that the fields a short file lacks are 0.
    Record record{};
    std::memcpy(&record, bytes.data(), bytes.size());
    return record;
}

// A piece of a Windows file; what lies outside of it reads as 0.
class Piece {
  public:
    explicit Piece(Bytes bytes) : bytes_(std::move(bytes)) {}

    // Lowest byte first: 47 00 04 00 reads as 0x00040047. The result has room for a size of up to
    // 4.
    std::uint32_t Number(std::size_t offset, std::size_t size) const {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < size && offset + i < bytes_.size(); ++i)
            value |= std::to_integer<std::uint32_t>(bytes_[offset + i]) << (8 * i);
        return value;
    }
    WORD Word(std::size_t offset) const { return static_cast<WORD>(Number(offset, 2)); }
    std::uint32_t Long(std::size_t offset) const { return Number(offset, 4); }
    std::size_t size() const { return bytes_.size(); }

    std::u16string Text(std::size_t offset, std::size_t end) const {
        std::u16string text;
        // Stops at a zero or at the end, and takes no half character from an odd last byte.
        for (; offset + 1 < std::min(end, size()) && Word(offset) != 0; offset += 2) text += Word(offset);
        return text;
    }
    Bytes Part(std::size_t offset, std::size_t length) const {
        // The offset is limited first, otherwise the subtraction below could wrap.
        offset = std::min(offset, size());
        length = std::min(length, size() - offset);
        return {bytes_.begin() + static_cast<std::ptrdiff_t>(offset),
                bytes_.begin() + static_cast<std::ptrdiff_t>(offset + length)};
    }

  private:
    Bytes bytes_;
};

// Set in an entry's number when it leads to another folder; the other bits are that folder's
// offset in the tree.
constexpr std::uint32_t SUBFOLDER = 0x80000000;

// The place of the entry with that number, or of the first one, in a folder of the resource tree; 0: none.
std::uint32_t FindEntry(const Piece& tree, std::uint32_t folder, std::optional<std::uint32_t> wanted) {
    // A folder has a head of 16 bytes, which ends with the counts of its named and its numbered
    // entries. The entries follow, 8 bytes each: the key, then the place.
    const std::uint32_t count = tree.Word(folder + 12) + tree.Word(folder + 14);
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::size_t entry = folder + 16 + i * std::size_t{8};
        if (entry + 8 > tree.size()) break;
        if (!wanted || tree.Long(entry) == *wanted) return tree.Long(entry + 4);
    }
    return 0;
}

// One block of the record: length, length of the value, whether that is text, name, value, blocks inside.
void CollectBlocks(const Piece& record, std::size_t start, std::size_t end, const std::string& path,
                   int depth, std::map<std::string, Bytes>& values) {
    // Rounds up to a multiple of 4, counted from the start of the record: 38 becomes 40, and 40
    // stays.
    const auto aligned = [](std::size_t offset) { return (offset + 3) / 4 * 4; };
    while (start + 6 < end && depth < 5) {
        const std::size_t blockEnd = std::min(end, start + record.Word(start));
        const std::size_t valueLength = record.Word(start + 2);
        const bool isText = record.Word(start + 4) == 1;
        // A block has to be longer than its head of three words. This also makes sure that start
        // advances, since a length of 0 would repeat the loop forever.
        if (blockEnd <= start + 6) return;

        const std::u16string name = record.Text(start + 6, blockEnd);
        // The name is followed by a zero character and padding. For a block at 0 with the name
        // VS_VERSION_INFO that is 6 + 16 * 2 = 38, so the value starts at 40.
        const std::size_t value = aligned(start + 6 + (name.size() + 1) * 2);
        // The length of a text counts characters of two bytes, that of other values counts bytes.
        const std::size_t valueEnd = std::min(blockEnd, value + valueLength * (isText ? 2 : 1));
        // The outermost block adds no name, so paths begin with the blocks inside it, as in
        // "\StringFileInfo"; its own value is stored under "\".
        const std::string blockPath = depth == 0 ? "" : path + "\\" + Narrow(name);
        if (valueLength > 0 && value < valueEnd) {
            Bytes bytes = record.Part(value, valueEnd - value);
            if (isText) {
                const std::string text = Narrow(record.Text(value, valueEnd));
                // One more than the text's size, to store the closing zero with it.
                const ByteView view = std::as_bytes(std::span(text.c_str(), text.size() + 1));
                bytes.assign(view.begin(), view.end());
            }
            values[depth == 0 ? "\\" : blockPath] = std::move(bytes);
        }
        // Inner blocks fill what is left between the value and the end of this block.
        CollectBlocks(record, aligned(valueEnd), blockEnd, blockPath, depth + 1, values);
        start = aligned(blockEnd);
    }
}

}  // namespace

Bytes ReadModuleVersion(std::istream& file) {
    return ReadModuleResource(file, RT_VERSION);
}

Bytes ReadModuleResource(std::istream& file, const char* type) {
    const auto header = ReadRecord<Elf64_Ehdr>(file, 0);
    if (std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0 || header.e_ident[EI_CLASS] != ELFCLASS64)
        return {};
    const auto section = [&](std::size_t index) {
        return ReadRecord<Elf64_Shdr>(file, header.e_shoff + index * sizeof(Elf64_Shdr));
    };
    // The section that holds the names of all sections; sh_name is an offset into it.
    const Elf64_Shdr nameTable = section(header.e_shstrndx);
    for (std::size_t i = 0; i < header.e_shnum; ++i) {
        const Elf64_Shdr found = section(i);
        const Bytes name = ReadBytes(file, nameTable.sh_offset + found.sh_name, sizeof(RESOURCE_SECTION));
        // A name cut short by the end of the file differs in length and doesn't match.
        if (!std::ranges::equal(name, std::as_bytes(std::span(RESOURCE_SECTION)))) continue;
        const Bytes resources = ReadBytes(file, found.sh_offset, found.sh_size);
        for (const ResourceRecord& record : ListResources(resources)) {
            if (record.type == ResourceKey(type)) return {record.data.begin(), record.data.end()};
        }
    }
    return {};
}

Bytes ReadWindowsVersion(std::istream& file) {
    constexpr std::uint32_t SIGNATURE = 0x00004550;  // "PE"
    constexpr WORD WIDE_FORMAT = 0x20B;
    if (Piece(ReadBytes(file, 0, 2)).Word(0) != 0x5A4D) return {};
    // The number at 0x3C tells where the PE header begins.
    const std::uint32_t start = Piece(ReadBytes(file, 0x3C, 4)).Long(0);
    // Meant to cover the section table too. Sections beyond these bytes read as zeros and are
    // passed over below.
    const Piece header(ReadBytes(file, start, 4096));
    if (header.Long(0) != SIGNATURE) return {};
    const std::size_t optional = 24;
    // The table of directories begins at 112 in the wide format and at 96 in the other. Its
    // entries have 8 bytes, so the third, for resources, is 16 further on.
    const std::uint32_t resources =
        header.Long(optional + (header.Word(optional) == WIDE_FORMAT ? 112 : 96) + 16);

    for (std::size_t i = 0; i < header.Word(6); ++i) {
        const std::size_t section = optional + header.Word(20) + i * 40;
        const std::uint32_t address = header.Long(section + 12);
        const std::uint32_t size = header.Long(section + 16);
        // The order matters: only when address isn't above resources can the unsigned subtraction
        // not wrap.
        if (resources == 0 || resources < address || resources - address >= size) continue;
        const std::uint32_t offset = resources - address;
        // Turns an address in memory into a place in the file: resources at 0x5100, in a section
        // loaded at 0x5000 and stored at 0x3000, are at 0x3100.
        const Piece tree(ReadBytes(file, header.Long(section + 20) + offset, size - offset));
        const std::uint32_t type = FindEntry(tree, 0, 16);
        // Below the type come the name and the language; the first of each is taken.
        const std::uint32_t name = type & SUBFOLDER ? FindEntry(tree, type & ~SUBFOLDER, {}) : 0;
        const std::uint32_t data = name & SUBFOLDER ? FindEntry(tree, name & ~SUBFOLDER, {}) : 0;
        if (data == 0) return {};
        // The entry gives the record's address in memory, while the tree begins at resources.
        const Piece record(tree.Part(tree.Long(data) - resources, tree.Long(data + 4)));
        std::map<std::string, Bytes> values;
        CollectBlocks(record, 0, record.size(), "", 0, values);
        return values.empty() ? Bytes{} : PackVersion(values);
    }
    return {};
}
