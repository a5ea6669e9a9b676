/*
 * Reads archives entry by entry through libarchive, or through SevenZip when there is a password
 * and the file needs that reader. Next() goes to an entry, checks its name and links and describes
 * it; Read() then hands out its content in blocks until an empty one. ListArchive walks through
 * the same reader without unpacking. The reader's failures leave as ArchiveError, whose fault
 * tells callers the kind.
 */
#include "installer/setup/media/archive.h"

#include <archive.h>
#include <archive_entry.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "installer/script/files.h"
#include "installer/setup/media/seven_zip.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

// uselocale changes the calling thread alone, so other threads keep their language settings. If
// newlocale fails, own_ is null, and uselocale then changes nothing.
Utf8Names::Utf8Names() : own_(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), previous_(uselocale(own_)) {}

Utf8Names::~Utf8Names() {
    // The previous locale comes back first, since one in use must not be freed.
    uselocale(previous_);
    if (own_) freelocale(own_);
}

std::string SafeName(std::string name) {
    // Has to come before the check: only with slashes is "..\x" split into parts, so that its ".."
    // is found.
    std::replace(name.begin(), name.end(), '\\', '/');
    const std::filesystem::path path(name);
    // Compares whole parts: "a..b/c" passes, while "a/../b" is refused although it would end
    // inside.
    const bool climbs = std::find(path.begin(), path.end(), "..") != path.end();
    if (name.empty() || path.is_absolute() || climbs)
        throw ArchiveError(ArchiveFault::IllegalPath, "The archive holds the illegal path \"" + name + "\".");
    return name;
}

// What isn't UTF-8 comes from older computers.
static std::string NameOf(archive* archive, const char* name, const char* bytes) {
    constexpr UINT dos = 850, western = 1252;
    if (name || !bytes) return name ? name : "";
    const bool isZip = (archive_format(archive) & ARCHIVE_FORMAT_BASE_MASK) == ARCHIVE_FORMAT_ZIP;
    return Narrow(Widen(bytes, isZip ? dos : western));
}

// Up at its beginning alone: behind another link ".." can mean any folder.
static bool StaysInside(const std::string& name, const std::string& link) {
    const std::filesystem::path path(link);
    auto part = path.begin();
    // The slashes in the name tell how many folders the link is below the top. For "a/b/link" that
    // is 2: "../../x" leaves 0 and passes, "../../../x" leaves -1 and is refused.
    auto depth = std::ranges::count(name, '/');
    for (; part != path.end() && *part == ".."; ++part) --depth;
    return depth >= 0 && !path.empty() && !path.is_absolute() &&
           std::find(part, path.end(), "..") == path.end();
}

void ArchiveReader::Close::operator()(archive* archive) const {
    archive_read_free(archive);
}

ArchiveReader::ArchiveReader(const std::string& file, const std::string& password)
    : archive_(archive_read_new()), buffer_(1 << 16) {
    if (!FileExists(file)) throw ArchiveError(ArchiveFault::NotFound, "There is no file \"" + file + "\".");
    // archive_ stays unopened in this case, so Next and Read have to ask for sevenZip_ first.
    if (!password.empty() && SevenZip::IsNeededFor(file)) {
        sevenZip_ = std::make_unique<SevenZip>(file, password);
        return;
    }
    archive_read_support_format_all(archive_.get());
    archive_read_support_filter_all(archive_.get());
    if (!password.empty()) archive_read_add_passphrase(archive_.get(), password.c_str());
    if (archive_read_open_filename(archive_.get(), LinuxPath(file).c_str(), buffer_.size()) != ARCHIVE_OK)
        throw ArchiveError(ArchiveFault::NotReadable, archive_error_string(archive_.get()));
}

// Defined here because destroying the unique_ptr needs the complete SevenZip, which the header
// only declares.
ArchiveReader::~ArchiveReader() = default;

bool HoldsEncrypted(const std::string& file) {
    const Utf8Names names;
    const std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(),
                                                                        &archive_read_free);
    archive_read_support_format_all(reader.get());
    constexpr std::size_t blockSize = 1 << 16;
    archive_read_open_filename(reader.get(), LinuxPath(file).c_str(), blockSize);
    archive_entry* entry = nullptr;
    while (archive_read_next_header(reader.get(), &entry) == ARCHIVE_OK)
        if (archive_entry_is_encrypted(entry)) return true;
    // When the list of names is encrypted itself, no header can be read and the loop ends at once;
    // this still answers 1. Negative answers, where libarchive can't tell, count as no.
    return archive_read_has_encrypted_entries(reader.get()) == 1;
}

std::optional<ArchiveEntry> ArchiveReader::Next() {
    if (sevenZip_) return sevenZip_->Next();
    const Utf8Names names;
    archive_entry* entry = nullptr;
    const int result = archive_read_next_header(archive_.get(), &entry);
    if (result == ARCHIVE_EOF) return std::nullopt;
    // After a warning the entry is still usable, so only worse results end the reading.
    if (result != ARCHIVE_OK && result != ARCHIVE_WARN)
        throw ArchiveError(ArchiveFault::NotReadable, archive_error_string(archive_.get()));
    const char* const link = archive_entry_symlink_utf8(entry);
    const std::string name =
        SafeName(NameOf(archive_.get(), archive_entry_pathname_utf8(entry), archive_entry_pathname(entry)));
    const std::string other =
        NameOf(archive_.get(), archive_entry_hardlink_utf8(entry), archive_entry_hardlink(entry));
    const auto type = archive_entry_filetype(entry);
    const bool isLink = type == AE_IFLNK && link && StaysInside(name, link);
    if (type != AE_IFREG && type != AE_IFDIR && !isLink && other.empty())
        throw ArchiveError(ArchiveFault::RefusedEntry,
                           "\"" + name + "\" in the archive is a device or a link that leads elsewhere.");
    // A hard link that brings its own data is unpacked like an ordinary file; copyOf is set only
    // for one without.
    return ArchiveEntry{
        .name = name,
        .size = archive_entry_size(entry),
        .isFolder = type == AE_IFDIR,
        .isProgram = (archive_entry_perm(entry) & S_IXUSR) != 0,
        .isEncrypted = archive_entry_is_encrypted(entry) != 0,
        .link = isLink ? link : "",
        .copyOf = other.empty() || archive_entry_size(entry) > 0 ? "" : SafeName(other),
    };
}

std::span<const std::byte> ArchiveReader::Read() {
    if (sevenZip_) return sevenZip_->Read();
    const la_ssize_t size = archive_read_data(archive_.get(), buffer_.data(), buffer_.size());
    if (size < 0) throw ArchiveError(ArchiveFault::Damaged, archive_error_string(archive_.get()));
    // The bytes lie in buffer_ and hold until the next Read. Size 0 gives the empty span that ends
    // the callers' loops.
    return {buffer_.data(), static_cast<std::size_t>(size)};
}

std::string ArchiveReader::ReadAll() {
    std::string content;
    for (auto block = Read(); !block.empty(); block = Read())
        content.append(reinterpret_cast<const char*>(block.data()), block.size());
    return content;
}

std::vector<ArchiveEntry> ListArchive(const std::string& file, const std::string& password) {
    std::vector<ArchiveEntry> entries;
    ArchiveReader reader(file, password);
    bool isPasswordTried = false;
    while (std::optional<ArchiveEntry> entry = reader.Next()) {
        // Headers can be readable without the password, so the first encrypted entry is read for
        // one block as a test. Its failure becomes NotReadable instead of Damaged, which
        // ExtractWebMedia in the end reports as a wrong password.
        if (entry->isEncrypted && !isPasswordTried) {
            try {
                reader.Read();
            } catch (const ArchiveError& error) {
                throw ArchiveError(ArchiveFault::NotReadable, error.what());
            }
            isPasswordTried = true;
        }
        entries.push_back(std::move(*entry));
    }
    return entries;
}

}  // namespace installer
