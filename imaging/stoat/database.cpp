/*
 * Looks up single records of the data file and turns them into what a client gets. The constructor
 * loads the header and the directories and checks them. A getter for a record then works out its
 * slot, SeekRecord finds the place and moves the file there, and the reads go on from it. These
 * getters share one file position, so one has to finish before the next begins. Sizes in a record
 * are checked before a buffer for the client is made.
 */
#include "imaging/stoat/database.h"

#include <algorithm>
#include <cmath>

#include "platform/com/error_info.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

// --- The file ---

DataFile::DataFile(const std::string& path)
    : file_(CreateFile(path.c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, 0)) {
    if (file_ == INVALID_HANDLE_VALUE) throw ComError(IQ_E_FILENOTOPEN);
}

std::vector<BYTE> DataFile::ReadUpTo(std::size_t size) {
    // A damaged record may announce more than there is.
    std::vector<BYTE> bytes(std::min<std::size_t>(size, GetFileSize(file_, nullptr)));
    DWORD done = 0;
    if (!ReadFile(file_, bytes.data(), static_cast<DWORD>(bytes.size()), &done, nullptr))
        throw ComError(IQ_E_FILEREADERROR);
    // At the end of the file ReadFile succeeds with fewer bytes, so its count decides the size.
    bytes.resize(done);
    return bytes;
}

std::vector<BYTE> DataFile::Read(std::size_t size) {
    std::vector<BYTE> bytes = ReadUpTo(size);
    if (bytes.size() < size) throw ComError(IQ_E_FILEREADERROR);
    return bytes;
}

void DataFile::SeekTo(DWORD place) {
    LONG high = 0;  // with it, places are positive up to 4 GB
    // A place beyond the end of the file isn't noticed here; the Read that follows finds too
    // little and throws.
    if (SetFilePointer(file_, static_cast<LONG>(place), &high, FILE_BEGIN) != place)
        throw ComError(IQ_E_FILESEEKERROR);
}

// --- Header and directories ---

CIQDatabase::CIQDatabase(const std::string& path) : file_(path), head_(file_.ReadUpTo(layout::recordsAt)) {
    CheckHead();
}

void CIQDatabase::CheckHead() const {
    const auto require = [&](std::size_t size) {
        if (head_.size() < size) throw ComError(IQ_E_FILEREADERROR);
    };
    require(layout::versionAt);
    // The <= also compares the character after the magic, so a longer text that begins the same
    // isn't accepted.
    for (std::size_t i = 0; i <= layout::magic.size(); ++i)
        if (ReadHead<WCHAR>(i * sizeof(WCHAR)) != layout::magic.data()[i]) throw ComError(IQ_E_INVALIDFILE);
    require(layout::revisionAt);
    if (GetVersion() != layout::formatVersion) throw ComError(IQ_E_INVALIDFILE);
    require(layout::recordsAt);
}

// Each ends with a zero, also in a damaged file.
std::u16string CIQDatabase::MarkingEngineNames() const {
    std::u16string names;
    for (std::size_t i = 0; i < layout::engines * layout::nameBytes; i += sizeof(WCHAR))
        names += ReadHead<WCHAR>(layout::engineNamesAt + i);
    for (std::size_t end = ILumevance::engineNameLength; end <= names.size();
         end += ILumevance::engineNameLength)
        names[end - 1] = u'\0';
    return names;
}

std::string CIQDatabase::MarkingEngineName(std::size_t number) const {
    const std::u16string name =
        MarkingEngineNames().substr(number * ILumevance::engineNameLength, ILumevance::engineNameLength);
    // MarkingEngineNames puts a zero at the end of each name, so find succeeds even if the name
    // fills its slot.
    return Narrow(name.substr(0, name.find(u'\0')));
}

INT CIQDatabase::CountMarkingEngines() const {
    INT count = 0;
    // Stops at the first empty name; names behind a gap don't count, though FindMarkingEngine
    // still finds them.
    while (count < static_cast<INT>(layout::engines) &&
           !MarkingEngineName(static_cast<std::size_t>(count)).empty())
        ++count;
    return count;
}

DWORD CIQDatabase::FindMarkingEngine(const WCHAR* name) const {
    // Null and empty names are refused, because an empty one would match the first unused slot.
    const std::string wanted = name ? Narrow(name) : "";
    for (DWORD i = 0; i < layout::engines && !wanted.empty(); ++i)
        if (EqualNoCase(MarkingEngineName(i), wanted)) return i;
    throw ComError(E_INVALIDARG);
}

// --- Records ---

void CIQDatabase::SeekRecord(const layout::Directory& directory, DWORD slot) {
    // A slot outside the directory counts as empty. Without the comparison, the place would be
    // read from whatever follows the directory.
    const DWORD place = slot < directory.slots ? ReadHead<DWORD>(directory.at + slot * sizeof(DWORD)) : 0;
    if (!place) throw ComError(IQ_E_MISSINGDATA);
    file_.SeekTo(place);
}

tag_IQFilter CIQDatabase::GetFilter(LONG bits, tag_IQMode mode, tag_IQAdjustment adjustment, float scale) {
    SeekRecord(layout::filters, layout::FilterSlot(bits, mode, adjustment, scale));
    const std::int16_t dimension = file_.Read<std::int16_t>(), divisor = file_.Read<std::int16_t>();
    // The client divides by the divisor, so 0 is refused along with dimensions that give no
    // entries.
    if (dimension < 1 || !divisor) throw ComError(IQ_E_INVALIDFILE);
    const auto count = static_cast<std::size_t>(dimension) * static_cast<std::size_t>(dimension);
    const std::vector<BYTE> body = file_.Read(count * sizeof(std::int16_t));
    // Made after the last read that can throw, and owned by the TaskBuffer until release hands it
    // to the client.
    auto entries = MakeTaskBuffer<std::int16_t>(count);
    for (std::size_t i = 0; i < count; ++i)
        entries[i] = layout::FromBytes<std::int16_t>(&body[i * sizeof(std::int16_t)]);
    return {dimension, divisor, entries.release()};
}

tag_IQDitherMask CIQDatabase::GetDitherMask(LONG bits, tag_IQMode mode, tag_IQScreen screen) {
    SeekRecord(layout::masks, layout::MaskSlot(bits, mode, screen));
    const std::vector<BYTE> head = file_.Read(4);
    // Columns times rows times tables; the depth in head[2] doesn't count. A mask of 24 x 24 with
    // 15 tables has 8640 bytes.
    const std::size_t size = std::size_t{head[0]} * head[1] * head[3];
    if (!size) throw ComError(IQ_E_INVALIDFILE);
    const std::vector<BYTE> body = file_.Read(size);
    auto entries = MakeTaskBuffer<BYTE>(size);
    std::ranges::copy(body, entries.get());
    return {head[0], head[1], head[2], head[3], entries.release()};
}

std::vector<double> CIQDatabase::ReadValues() {
    // The count is compared, not used: tables of another length are refused, so callers can rely
    // on responseSize values.
    if (file_.Read<LONG>() != layout::responseSize) throw ComError(IQ_E_INVALIDFILE);
    const std::vector<BYTE> body = file_.Read(layout::responseSize * sizeof(double));
    std::vector<double> values;
    for (std::size_t i = 0; i < body.size(); i += sizeof(double))
        values.push_back(layout::FromBytes<double>(&body[i]));
    const auto isNumber = [](double value) { return std::isfinite(value); };
    if (!std::ranges::all_of(values, isNumber)) throw ComError(IQ_E_INVALIDFILE);
    return values;
}

std::vector<double> CIQDatabase::GetReferenceResponse() {
    SeekRecord(layout::reference);
    return ReadValues();
}

std::vector<double> CIQDatabase::GetEngineResponse(const WCHAR* engine, LONG bits, tag_IQMode mode,
                                                   tag_IQScreen screen) {
    // The engine is looked up before the seek, so an unknown name gives E_INVALIDARG and not
    // IQ_E_MISSINGDATA.
    SeekRecord(layout::responses, layout::ResponseSlot(FindMarkingEngine(engine), bits, mode, screen));
    return ReadValues();
}

std::vector<double> CIQDatabase::GetContrastTable(const WCHAR* engine, LONG bits, tag_IQMode mode,
                                                  LONG contrast) {
    SeekRecord(layout::contrasts, layout::LevelSlot(FindMarkingEngine(engine), bits, mode, contrast));
    return ReadValues();
}

double CIQDatabase::GetDarkness(const WCHAR* engine, LONG bits, tag_IQMode mode, LONG darkness) {
    SeekRecord(layout::darknesses, layout::LevelSlot(FindMarkingEngine(engine), bits, mode, darkness));
    return file_.Read<double>();
}

CIQDatabase::ByteTable CIQDatabase::GetAutoExposureTable(const WCHAR* engine, LONG bits, tag_IQMode mode,
                                                         LONG number) {
    SeekRecord(layout::exposures, layout::ExposureSlot(FindMarkingEngine(engine), bits, mode, number));
    const LONG size = file_.Read<LONG>();
    if (size < 1) throw ComError(IQ_E_INVALIDFILE);
    const std::vector<BYTE> body = file_.Read(static_cast<std::size_t>(size));
    // Read throws if bytes are missing, so body.size() equals size. The table owns its entries
    // until Detach, and they are freed if a later step throws.
    ByteTable table{size, MakeTaskBuffer<BYTE>(body.size())};
    std::ranges::copy(body, table.entries.get());
    return table;
}

tag_IQAutoExParams CIQDatabase::GetAutoExposureParams() {
    SeekRecord(layout::exposureParameters);
    // Read member by member, in the order in which PutExposureParameters writes: each read moves
    // the file on, so the lines can't be swapped.
    tag_IQAutoExParams parameters;
    parameters.leadEdgeMargin = file_.Read<std::int16_t>();
    parameters.trailEdgeMargin = file_.Read<std::int16_t>();
    parameters.startLine = file_.Read<std::int16_t>();
    parameters.endLine = file_.Read<std::int16_t>();
    parameters.maskDimensions = file_.Read(2)[0];  // and one that counts for nothing
    parameters.maskRegister = file_.Read<std::int16_t>();
    parameters.peakThreshold = file_.Read<std::int16_t>();
    parameters.adjThreshold = file_.Read<std::int16_t>();
    parameters.defaultGammaSelect = file_.Read(2)[0];
    return parameters;
}
