/*
 * Writes files from memory into an archive through libarchive. The ending of the name picks the
 * format, and a failed call becomes an exception with the library's own text. Add is called for
 * each file, then Close, which finishes the archive and reports what went wrong there.
 */
#include "installer/builder/archive_writer.h"

#include <archive.h>
#include <archive_entry.h>

#include <stdexcept>

#include "installer/setup/media/archive.h"
#include "platform/system/paths.h"

namespace installer {

// Freeing also closes an archive that is still open, but errors go unreported then.
void ArchiveWriter::Free::operator()(archive* archive) const {
    archive_write_free(archive);
}

// Warnings pass: libarchive's codes fall with severity, and ARCHIVE_FAILED and ARCHIVE_FATAL lie
// below ARCHIVE_WARN.
void ArchiveWriter::Check(int result) {
    if (result < ARCHIVE_WARN) throw std::runtime_error(archive_error_string(archive_.get()));
}

ArchiveWriter::ArchiveWriter(const std::string& file, const std::string& password)
    : archive_(archive_write_new()) {
    // Format, filter and password have to be set before the archive is opened.
    if (file.ends_with(".tgz")) {
        Check(archive_write_add_filter_gzip(archive_.get()));
        Check(archive_write_set_format_pax_restricted(archive_.get()));
    } else {
        Check(archive_write_set_format_zip(archive_.get()));
    }
    if (!password.empty()) {
        Check(archive_write_set_options(archive_.get(), "zip:encryption=aes256"));
        Check(archive_write_set_passphrase(archive_.get(), password.c_str()));
    }
    Check(archive_write_open_filename(archive_.get(), LinuxPath(file).c_str()));
}

void ArchiveWriter::Add(const std::string& name, std::string_view content, bool isProgram) {
    const Utf8Names names;
    const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(),
                                                                              &archive_entry_free);
    archive_entry_set_pathname_utf8(entry.get(), name.c_str());
    archive_entry_set_filetype(entry.get(), AE_IFREG);
    archive_entry_set_perm(entry.get(), isProgram ? 0755 : 0644);
    // The header goes out before the data, so the size has to be known here.
    archive_entry_set_size(entry.get(), static_cast<la_int64_t>(content.size()));
    Check(archive_write_header(archive_.get(), entry.get()));
    if (archive_write_data(archive_.get(), content.data(), content.size()) !=
        static_cast<la_ssize_t>(content.size()))
        throw std::runtime_error(archive_error_string(archive_.get()));
}

void ArchiveWriter::Close() {
    Check(archive_write_close(archive_.get()));
}

}  // namespace installer
