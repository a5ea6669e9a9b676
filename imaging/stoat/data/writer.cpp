/*
 * Builds the data file in memory: header and directories first, then the records, which Put
 * appends while it writes their places into the directories.
 */
#include "imaging/stoat/data/writer.h"

#include "platform/system/text.h"

// The directories start as zeros, and CIQDatabase takes 0 for a missing record. Records begin
// behind them, so none has that place.
DataFileWriter::DataFileWriter(LONG revision) : content_(layout::recordsAt) {
    for (std::size_t i = 0; i < layout::magic.size(); ++i)
        layout::ToBytes(layout::magic[i], &content_[i * sizeof(WCHAR)]);
    layout::ToBytes(layout::formatVersion, &content_[layout::versionAt]);
    layout::ToBytes(revision, &content_[layout::revisionAt]);
}

void DataFileWriter::Put(const layout::Directory& directory, DWORD slot, const Record& record) {
    // If the same bytes are there already, emplace adds nothing and gives their earlier place.
    const auto [found, isNew] = places_.emplace(record.Bytes(), static_cast<DWORD>(content_.size()));
    if (isNew) content_.insert(content_.end(), record.Bytes().begin(), record.Bytes().end());
    layout::ToBytes(found->second, &content_.at(directory.at + slot * sizeof(DWORD)));
}

void DataFileWriter::PutEngineName(DWORD engine, const std::string& name) {
    const std::u16string wide = Widen(name);
    for (std::size_t i = 0; i < wide.size(); ++i)
        layout::ToBytes(wide[i],
                        &content_[layout::engineNamesAt + engine * layout::nameBytes + i * sizeof(WCHAR)]);
}
