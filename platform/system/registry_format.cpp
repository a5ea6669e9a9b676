#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "platform/system/registry.h"
#include "platform/system/registry_store.h"
#include "platform/system/text.h"

namespace {

constexpr std::string_view TITLE = "Registry 1";
constexpr std::string_view LAST_LINE = "; end";

std::string Quote(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        switch (c) {
            case '\n': quoted += "\\n"; break;
            case '\r': quoted += "\\r"; break;
            case '\0': quoted += "\\0"; break;
            case '"':
            case '\\': quoted += '\\'; [[fallthrough]];
            default: quoted += c;
        }
    }
    return quoted + "\"";
}

std::string FormatData(const RegistryValue& value) {
    if (value.type == REG_SZ) return Quote(value.data);
    if (value.type == REG_EXPAND_SZ) return "expand:" + Quote(value.data);
    char piece[20];
    if (value.type == REG_DWORD && value.data.size() == 4) {
        unsigned number = 0;
        for (int i = 0; i < 4; ++i) number |= unsigned{static_cast<unsigned char>(value.data[i])} << (8 * i);
        std::snprintf(piece, sizeof(piece), "dword:%08x", number);
        return piece;
    }
    std::snprintf(piece, sizeof(piece), "hex(%u):", value.type);
    std::string text = piece;
    for (const unsigned char byte : value.data) {
        constexpr char DIGITS[] = "0123456789abcdef";
        text += {DIGITS[byte >> 4], DIGITS[byte & 15]};
    }
    return text;
}

void FormatKey(const RegistryKey& key, const std::string& path, std::string& text) {
    if (!path.empty()) text += "[" + path + "]\n";
    for (const RegistryValue& value : key.values)
        text += (value.name.empty() ? "@" : Quote(value.name)) + "=" + FormatData(value) + "\n";
    for (const RegistryKey& inner : key.keys)
        FormatKey(inner, path.empty() ? inner.name : path + "\\" + inner.name, text);
}

// Walks over one line; anything unexpected is a fault of the file.
class LineReader {
  public:
    explicit LineReader(std::string_view line) : rest_(line) {}

    bool Accept(std::string_view text) {
        if (!rest_.starts_with(text)) return false;
        rest_.remove_prefix(text.size());
        return true;
    }
    void Expect(std::string_view text) { Require(Accept(text)); }

    std::string Quoted() {
        Expect("\"");
        std::string text;
        while (!Accept("\"")) {
            char c = Next();
            if (c == '\\') {
                c = Next();
                c = c == 'n' ? '\n' : c == 'r' ? '\r' : c == '0' ? '\0' : c;
            }
            text += c;
        }
        return text;
    }

    unsigned Number(unsigned base, std::size_t digits) {
        unsigned number = 0;
        for (; digits > 0 && !rest_.empty() && Digit(rest_[0]) < base; --digits)
            number = number * base + Digit(Next());
        return number;
    }

    std::string Hexadecimal() {
        std::string bytes;
        while (!rest_.empty()) {
            const unsigned high = Digit(Next());
            const unsigned low = Digit(Next());
            Require(high < 16 && low < 16);
            bytes += static_cast<char>(high << 4 | low);
        }
        return bytes;
    }

    void ExpectEnd() { Require(rest_.empty()); }

  private:
    static unsigned Digit(char c) {
        const char small = static_cast<char>(c | 0x20);
        return c >= '0' && c <= '9' ? c - '0' : small >= 'a' && small <= 'f' ? small - 'a' + 10 : 99;
    }
    static void Require(bool fits) {
        if (!fits) throw std::runtime_error("unreadable");
    }
    char Next() {
        Require(!rest_.empty());
        const char c = rest_[0];
        rest_.remove_prefix(1);
        return c;
    }

    std::string_view rest_;
};

RegistryValue ParseValue(std::string_view line) {
    LineReader reader(line);
    RegistryValue value;
    if (!reader.Accept("@")) value.name = reader.Quoted();
    reader.Expect("=");
    if (reader.Accept("dword:")) {
        value.type = REG_DWORD;
        const unsigned number = reader.Number(16, 8);
        for (int i = 0; i < 4; ++i) value.data += static_cast<char>(number >> (8 * i));
    } else if (reader.Accept("hex(")) {
        value.type = reader.Number(10, 10);
        reader.Expect("):");
        value.data = reader.Hexadecimal();
    } else {
        value.type = reader.Accept("expand:") ? REG_EXPAND_SZ : REG_SZ;
        value.data = reader.Quoted();
    }
    reader.ExpectEnd();
    return value;
}

// Cuts off the first of several names.
std::string_view NextName(std::string_view& path) {
    const std::size_t length = std::min(path.find('\\'), path.size());
    const std::string_view name = path.substr(0, length);
    path.remove_prefix(std::min(length + 1, path.size()));
    return name;
}

template <typename Key>
Key* Descend(Key& key, std::string_view path) {
    Key* found = &key;
    while (found && !path.empty()) {
        const std::string_view name = NextName(path);
        if (name.empty()) continue;
        const auto inner =
            std::ranges::find_if(found->keys, [&](auto& row) { return EqualNoCase(row.name, name); });
        found = inner == found->keys.end() ? nullptr : &*inner;
    }
    return found;
}

}  // namespace

bool IsRegistryText(DWORD type) {
    return type == REG_SZ || type == REG_EXPAND_SZ;
}

const RegistryValue* RegistryKey::FindValue(std::string_view valueName) const {
    const auto found =
        std::ranges::find_if(values, [&](auto& value) { return EqualNoCase(value.name, valueName); });
    return found == values.end() ? nullptr : &*found;
}

const RegistryKey* RegistryKey::FindKey(std::string_view path) const {
    return Descend(*this, path);
}

RegistryKey* RegistryKey::FindKey(std::string_view path) {
    return Descend(*this, path);
}

RegistryKey& RegistryKey::MakeKey(std::string_view path) {
    RegistryKey* key = this;
    while (!path.empty()) {
        const std::string_view keyName = NextName(path);
        RegistryKey* inner = key->FindKey(keyName);
        if (!inner) inner = &key->keys.emplace_back(RegistryKey{std::string(keyName), {}, {}});
        key = inner;
    }
    return *key;
}

void RegistryKey::SetValue(RegistryValue value) {
    if (const RegistryValue* old = FindValue(value.name)) {
        value.name = old->name;
        values[old - values.data()] = std::move(value);
    } else {
        values.push_back(std::move(value));
    }
}

void RegistryKey::FillUp(const RegistryKey& others) {
    for (const RegistryValue& value : others.values) {
        if (!FindValue(value.name)) SetValue(value);
    }
    for (const RegistryKey& key : others.keys) MakeKey(key.name).FillUp(key);
}

std::string FormatRegistry(const RegistryKey& root) {
    std::string text = std::string(TITLE) + "\n";
    FormatKey(root, "", text);
    return text + std::string(LAST_LINE) + "\n";
}

RegistryKey ParseRegistry(std::string_view text, std::string* fault) {
    const auto note = [&](const std::string& what) {
        if (fault && fault->empty()) *fault = what;
    };
    RegistryKey root;
    RegistryKey* key = &root;
    std::string_view line;
    for (int number = 1; !text.empty(); ++number) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty() || line.starts_with(';') || (number == 1 && line == TITLE)) continue;
        try {
            if (line.find('\0') != line.npos) throw std::runtime_error("failing disks leave zeros behind");
            if (line.starts_with('[') && line.ends_with(']')) {
                key = &root.MakeKey(line.substr(1, line.size() - 2));
            } else if (key) {
                key->SetValue(ParseValue(line));
            }
        } catch (const std::runtime_error&) {
            note("line " + std::to_string(number) + " can't be read");
            key = nullptr;  // another one may have begun there
        }
    }
    if (line != LAST_LINE) note("the end is missing");
    return root;
}
