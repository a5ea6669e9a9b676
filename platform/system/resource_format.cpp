#include "platform/system/resource_format.h"

#include <algorithm>

#include "platform/system/characters.h"

namespace {

constexpr std::size_t Aligned(std::size_t size) {
    return (size + 3) / 4 * 4;
}

class Packer {
  public:
    void operator()(std::uint32_t value) {
        for (int shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<std::byte>(value >> shift));
    }
    void operator()(int value) { (*this)(static_cast<std::uint32_t>(value)); }
    void operator()(WORD value) { (*this)(std::uint32_t{value}); }
    void operator()(bool value) { (*this)(std::uint32_t{value}); }
    void operator()(ByteView data) {
        (*this)(static_cast<std::uint32_t>(data.size()));
        bytes.insert(bytes.end(), data.begin(), data.end());
        bytes.resize(Aligned(bytes.size()));
    }
    void operator()(const std::string& text) { (*this)(std::as_bytes(std::span(text))); }
    template <typename Item>
    void operator()(const std::vector<Item>& items) {
        (*this)(static_cast<std::uint32_t>(items.size()));
        for (const Item& item : items) ListFields(*this, item);
    }

    Bytes bytes;
};

// Gives empty values from the first damage on; `good` tells.
class Unpacker {
  public:
    explicit Unpacker(ByteView data) : rest_(data) {}

    void operator()(std::uint32_t& value) {
        value = 0;
        const ByteView data = Take(4);
        for (std::size_t i = 0; i < data.size(); ++i)
            value |= std::to_integer<std::uint32_t>(data[i]) << (8 * i);
    }
    void operator()(int& value) { value = static_cast<int>(Number()); }
    void operator()(WORD& value) { value = static_cast<WORD>(Number()); }
    void operator()(bool& value) { value = Number() != 0; }
    void operator()(ByteView& data) {
        const std::uint32_t size = Number();
        data = Take(size);
        Take(std::min(Aligned(size) - size, rest_.size()));
    }
    void operator()(std::string& text) {
        ByteView data;
        (*this)(data);
        text.assign(reinterpret_cast<const char*>(data.data()), data.size());
    }
    template <typename Item>
    void operator()(std::vector<Item>& items) {
        for (std::uint32_t count = Number(); count > 0 && good; --count)
            ListFields(*this, items.emplace_back());
    }

    bool AtEnd() const { return rest_.empty(); }
    bool good = true;

  private:
    std::uint32_t Number() {
        std::uint32_t value = 0;
        (*this)(value);
        return value;
    }
    ByteView Take(std::size_t size) {
        if (size > rest_.size()) {
            good = false;
            rest_ = {};
            return {};
        }
        const ByteView taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }

    ByteView rest_;
};

// The order of fields, for both ways.
template <typename Archive, typename Record>
void ListFields(Archive& archive, Record& record) {
    using Plain = std::remove_const_t<Record>;
    if constexpr (std::is_same_v<Plain, ResourceRecord>) {
        archive(record.type), archive(record.name), archive(record.language), archive(record.data);
    } else {
        archive(record.className), archive(record.style), archive(record.exStyle), archive(record.helpId);
        archive(record.x), archive(record.y), archive(record.width), archive(record.height);
        if constexpr (std::is_same_v<Plain, DialogItem>) {
            archive(record.text), archive(record.picture), archive(record.id);
        } else {
            archive(record.caption), archive(record.menu), archive(record.fontName), archive(record.fontSize);
            archive(record.fontWeight), archive(record.fontItalic), archive(record.items);
        }
    }
}

}  // namespace

std::string ResourceKey(const char* name) {
    if (IS_INTRESOURCE(name)) return "#" + std::to_string(reinterpret_cast<std::uintptr_t>(name));
    std::string key = name;
    std::ranges::transform(key, key.begin(), PlainUpper);
    return key;
}

void AppendResource(Bytes& file, const ResourceRecord& record) {
    Packer packer;
    ListFields(packer, record);
    file.insert(file.end(), packer.bytes.begin(), packer.bytes.end());
}

std::vector<ResourceRecord> ListResources(ByteView file) {
    std::vector<ResourceRecord> records;
    for (Unpacker unpacker(file); !unpacker.AtEnd();) {
        ResourceRecord record;
        ListFields(unpacker, record);
        if (!unpacker.good) break;
        records.push_back(std::move(record));
    }
    return records;
}

Bytes PackDialog(const DialogTemplate& dialog) {
    Packer packer;
    ListFields(packer, dialog);
    return std::move(packer.bytes);
}

std::optional<DialogTemplate> UnpackDialog(ByteView data) {
    Unpacker unpacker(data);
    DialogTemplate dialog;
    ListFields(unpacker, dialog);
    return unpacker.good ? std::optional(std::move(dialog)) : std::nullopt;
}

Bytes PackPicture(int width, int height, std::span<const std::uint32_t> pixels) {
    Packer packer;
    packer(width), packer(height), packer(std::as_bytes(pixels));
    return std::move(packer.bytes);
}

std::optional<Picture> UnpackPicture(ByteView data) {
    Unpacker unpacker(data);
    Picture picture;
    ByteView pixels;
    unpacker(picture.width), unpacker(picture.height), unpacker(pixels);
    picture.pixels = {reinterpret_cast<const std::uint32_t*>(pixels.data()), pixels.size() / 4};
    const bool whole = picture.width > 0 && picture.height > 0 &&
                       picture.pixels.size() / picture.width == static_cast<std::size_t>(picture.height);
    return whole ? std::optional(picture) : std::nullopt;
}

Bytes PackVersion(const std::map<std::string, Bytes>& values) {
    Packer packer;
    for (const auto& [path, value] : values) packer(ResourceKey(path.c_str())), packer(ByteView(value));
    return std::move(packer.bytes);
}

std::optional<ByteView> FindVersionValue(ByteView record, const std::string& path) {
    const std::string wanted = ResourceKey(path.c_str());
    for (Unpacker unpacker(record); !unpacker.AtEnd();) {
        std::string name;
        ByteView value;
        unpacker(name), unpacker(value);
        if (unpacker.good && name == wanted) return value;
    }
    return std::nullopt;
}
