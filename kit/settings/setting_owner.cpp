/*
 * Holds a driver's settings in one ordered list, with indexes by number and by name, and saves,
 * restores, resets and files them as a group. AddTags comes first, since the lookups and group
 * operations work on what it built. Saved values are taken back by a restore or given up by a
 * drop, which SettingsChange pairs for its callers. Scoped marks set a pointer for their own
 * thread and put the former one back, so that they nest. For a scan, settings and state are
 * copied, and threads marked as the scan's read the copies while others go on changing the
 * originals.
 */
#include "kit/settings/setting_owner.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "kit/device/device.h"
#include "kit/module/catch_error.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/characters.h"
#include "platform/system/debug.h"

namespace {

// Each mark holds an owner and not just a flag, so that a mark for one driver leaves another
// driver on the same thread alone.
thread_local const SettingOwner* scanOfThisThread = nullptr;
thread_local const SettingOwner* unrestrictedForThisThread = nullptr;

constexpr const char* areaTags[] = {"XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"};
constexpr const char* filterTags[] = {"FilterEnabled", "BarcodeEnabled", "PatchcodeEnabled"};
constexpr const char* geometryTags[] = {"BlackBorderRemoval", "Deskew"};

}  // namespace

SettingOwner::~SettingOwner() = default;

// ---- Settings

std::size_t SettingOwner::IgnoreCase::operator()(std::string_view name) const {
    // This is FNV-1a over upper-cased letters. It has to fold letters as the comparison below
    // does, or equal names could land in different buckets.
    std::size_t hash = 14695981039346656037u;
    for (const char c : name) hash = (hash ^ static_cast<unsigned char>(PlainUpper(c))) * 1099511628211u;
    return hash;
}

bool SettingOwner::IgnoreCase::operator()(std::string_view a, std::string_view b) const {
    return std::ranges::equal(a, b, {}, PlainUpper, PlainUpper);
}

void SettingOwner::AddTags(std::span<const Setting> rows) {
    for (const Setting& row : rows) {
        // A deque leaves its elements in place when it grows at the end, which the pointers in the
        // indexes rely on. The name index only views the names, so their text must live as long as
        // the tag. Of two rows with the same name, the first is found.
        SDKTagBaseC& tag = tags_.emplace_back(*this, row);
        byName_.emplace(tag.GetName(), &tag);
    }
    RefreshTagIds();
}

void SettingOwner::RefreshTagIds() {
    // Assigned numbers go in first and emplace replaces nothing, so they win over a row's own
    // number, and an earlier row wins over a later one. A setting whose number is 0 is found by
    // name alone.
    byId_ = assignedIds_;
    for (SDKTagBaseC& tag : tags_)
        if (const int id = tag.GetId()) byId_.emplace(id, &tag);
}

void SettingOwner::AssignTagId(SDKTagBaseC& tag, int id) {
    // The first entry outlasts the next RefreshTagIds, the second makes the number work at once.
    assignedIds_[id] = &tag;
    byId_[id] = &tag;
}

SDKTagBaseC* SettingOwner::FindTag(int id) {
    // Only the lower 16 bits count: 0x107D1 finds 2001, and -1 looks for 65535.
    const auto found = byId_.find(static_cast<WORD>(id));
    return found == byId_.end() ? nullptr : found->second;
}

SDKTagBaseC& SettingOwner::GetTag(int id) {
    if (SDKTagBaseC* tag = FindTag(id)) return *tag;
    throw error::NoTag;
}

SDKTagBaseC* SettingOwner::FindTagByName(std::string_view name) {
    const auto found = byName_.find(name);
    return found == byName_.end() ? nullptr : found->second;
}

SDKTagBaseC& SettingOwner::GetTagByName(std::string_view name) {
    if (SDKTagBaseC* tag = FindTagByName(name)) return *tag;
    OutputDebugString((DescribeMissing(name) + "\n").c_str());
    throw error::NoTag;
}

std::string SettingOwner::DescribeMissing(std::string_view name) const {
    const std::string text = "The driver has no setting \"" + std::string(name) + "\"";
    // The place comes from the last setting. Without one, or if it knows no order, the text ends
    // after the name.
    const char* order = tags_.empty() ? nullptr : tags_.back().GetOrder();
    return order ? text + ": give it a row, or name it in the order, in " + order : text;
}

TagLong SettingOwner::GetTagLong(int id, int element, TagLong fallback) {
    SDKTagBaseC* tag = FindTag(id);
    // The fallback stands in for a missing setting only. An element that the setting refuses still
    // throws.
    return tag ? tag->GetLong(element) : fallback;
}

TagLong SettingOwner::GetTagLong(std::string_view name, int element) {
    if (SDKTagBaseC* tag = FindTagByName(name)) return tag->GetLong(element);
    OutputDebugString((DescribeMissing(name) + "\n").c_str());
    return 0;
}

TagLong SettingOwner::FindTagLong(std::string_view name, TagLong fallback) {
    SDKTagBaseC* tag = FindTagByName(name);
    return tag ? tag->GetLong() : fallback;
}

template <typename Work>
void SettingOwner::ForTags(int id, Work work) {
    // An unknown number throws before any work is done. With 0, the settings take their turns in
    // the order of their rows.
    if (id) return work(GetTag(id));
    for (SDKTagBaseC& tag : tags_) work(tag);
}

void SettingOwner::SaveTagValues(int id) {
    ForTags(id, [](SDKTagBaseC& tag) { tag.SaveValues(); });
}

// What follows a change may store in other settings. They have their own values back already, and get them once more.
void SettingOwner::RestoreTagValues(int id) {
    std::vector<SDKTagBaseC*> changed;
    // Each restoring takes one saved set. All values are back before the first rule runs, so that
    // no rule sees a mixture of old and new ones.
    ForTags(id, [&](SDKTagBaseC& tag) {
        if (tag.RestoreValues()) changed.push_back(&tag);
    });
    if (changed.empty()) return;
    // The second saving matches the second restoring below, so that sets saved earlier stay as
    // they are.
    SaveTagValues(id);
    int failure = 0;
    // A rule that fails doesn't keep the others from running. The last error code is thrown once
    // the values are back.
    for (SDKTagBaseC* tag : changed)
        if (const int code = CatchError([&] { tag->FollowChange(); })) failure = code;
    ForTags(id, [](SDKTagBaseC& tag) { tag.RestoreValues(); });
    if (failure) throw failure;
}

void SettingOwner::DropSavedTagValues(int id) {
    ForTags(id, [](SDKTagBaseC& tag) { tag.DropSavedValues(); });
}

bool SettingOwner::IsUnrestricted() const {
    return unrestrictedForThisThread == this;
}

// The mark before is kept, so an inner one for another driver hides the outer only until it ends.
UnrestrictedSettings::UnrestrictedSettings(const SettingOwner& driver) : before_(unrestrictedForThisThread) {
    unrestrictedForThisThread = &driver;
}

UnrestrictedSettings::~UnrestrictedSettings() {
    unrestrictedForThisThread = before_;
}

WithoutOldAffects::WithoutOldAffects(SettingOwner& driver) : tag_(driver.FindTag(tag::UseOldAffects)) {
    if (!tag_) return;
    // Drivers without this setting are left alone, by the destructor too.
    before_ = tag_->GetLong();
    tag_->SetLong(0, 0);
}

WithoutOldAffects::~WithoutOldAffects() {
    if (tag_) tag_->SetLong(0, before_);
}

SettingsChange::~SettingsChange() {
    try {
        // Undo may throw after restoring, and an exception leaving a destructor would end the
        // program. After Keep or Undo there is nothing left to do here.
        Undo();
    } catch (int) {  // a rule couldn't follow; the values themselves are back
    }
}

void SettingsChange::Keep() {
    // The pointer is cleared before the work, so whichever of Keep and Undo comes first decides,
    // and an error on the way doesn't make the destructor take a second saved set.
    if (SettingOwner* driver = std::exchange(driver_, nullptr)) driver->DropSavedTagValues(0);
}

void SettingsChange::Undo() {
    if (SettingOwner* driver = std::exchange(driver_, nullptr)) driver->RestoreTagValues(0);
}

void SettingOwner::ResetTags(int id) {
    if (id) return GetTag(id).ResetAllCells();
    ResetAllTags(nullptr);
}

// Twice, since a default may follow a setting that stands further down.
void SettingOwner::ResetAllTags(Condition keepsValue) {
    // Without a condition, all settings are reset.
    for (int round = 0; round < 2; ++round)
        for (SDKTagBaseC& tag : tags_)
            if (!keepsValue || !keepsValue(tag)) tag.ResetAllCells();
}

static bool HasParts(SettingOwner& driver) {
    SDKTagBaseC *window = driver.FindTagByName("Window"), *count = driver.FindTagByName("SubWindowCount");
    // The count is asked for with "Window" at 1 and then at -1. Each selection lasts for its own
    // question.
    return window && count && std::ranges::any_of(std::array{1, -1}, [&](int side) {
               const KeyValue selected(*window, side);
               return count->GetLong() > 0;
           });
}

// Parts of the page that have a tone of their own stay where they are.
void SettingOwner::ResetInchAreaTags(const SDKTagBaseC* onlyNow) {
    SDKTagBaseC* const part = HasParts(*this) ? FindTagByName("SubWindow") : nullptr;
    // The selection must last until the loop is done: with "SubWindow" at 0, only the cells of the
    // page itself are reset.
    std::optional<KeyValue> page;
    if (part) page.emplace(*part, 0);
    for (const char* name : areaTags)
        if (SDKTagBaseC* tag = FindTagByName(name)) tag->ResetAllCells(onlyNow ? onlyNow : part);
}

void SettingOwner::WriteTags(const SDKTagBaseC::Writer& write) {
    // With conditions at rest, a disabled setting shows its stored value and not its fallback.
    UnrestrictedSettings all(*this);
    for (SDKTagBaseC& tag : tags_)
        if (tag.IsSaved()) tag.WriteText(write);
}

std::vector<std::string> SettingOwner::ReadTags(const SDKTagBaseC::Reader& read) {
    // Settings are read one after another, so a condition could otherwise refuse a value because
    // the setting that it depends on comes later.
    UnrestrictedSettings all(*this);
    // An unreadable setting is noted by name and the rest are still read.
    std::vector<std::string> unreadable;
    for (SDKTagBaseC& tag : tags_)
        if (tag.IsSaved() && !tag.ReadText(read)) unreadable.push_back(tag.GetName());
    return unreadable;
}

// ---- The scanner

namespace {

// Names stand at their places in the INQUIRY answer. A blank ends them, so that TS-100 isn't taken for a TS-10. With a star
// behind it, a name is the beginning of others.
struct ExpectedInquiry {
    // The pattern has two hexadecimal digits for each byte, the mask one digit, 1 where the byte
    // counts.
    std::string pattern, mask;

    void Expect(std::string_view name, std::size_t place, std::size_t size) {
        if (name.empty()) return;
        std::string text(name.substr(0, size));
        if (text.ends_with('*'))
            text.pop_back();
        else if (text.size() < size)
            text += ' ';
        // Bytes up to the place are filled as not compared. "TS-10" at 8 gives eight zeros and
        // then six ones in the mask, with 54532D313020 at the end of the pattern. Names must come
        // in rising places, since resizing would also cut off what stands behind.
        mask.resize(place, '0');
        pattern.resize(2 * place, '0');
        for (const unsigned char letter : text) {
            constexpr char digits[] = "0123456789ABCDEF";
            pattern += {digits[letter >> 4], digits[letter & 15]};
            mask += '1';
        }
    }
};

}  // namespace

bool SettingOwner::IsModelConnected(int model) {
    const SDKKeyTableC table(GetCapabilityTable(), model);
    ExpectedInquiry expected;
    // A pattern in the model's table replaces the comparison of names altogether.
    if (const char* pattern = table.GetString(Capability::InquiryPattern, nullptr)) {
        expected = {pattern, table.GetString(Capability::InquiryMask, "")};
    } else {
        constexpr std::size_t vendor = 8, product = 16;
        expected.Expect(table.GetString(Capability::Vendor, ""), vendor, 8);
        expected.Expect(table.GetString(Capability::Product, ""), product, 16);
    }
    return Device().MatchInquiry(expected.pattern, expected.mask,
                                 table.GetLong(Capability::InquiryLength, 36));
}

// ---- Image type

ImageType SettingOwner::GetImageType() {
    if (IsImageType(BitonalImage)) return BitonalImage;
    if (GetTagLong(tag::SamplesPerPixel, 0, 1) == 3) return ColourImage;
    // Palette images have one sample per pixel but count as colour, if the scanner can deliver
    // them.
    const bool palette = GetCapabilities().paletteOutput && GetTagLong(tag::PhotometricInterpretation) == 3;
    return palette ? ColourImage : GreyImage;
}

// Bitonal images are told by their depth alone: rules of the other settings behind an image type ask for
// that.
bool SettingOwner::IsImageType(ImageType type) {
    // GetImageType asks here for bitonal only, which is answered below without calling it back, so
    // the two don't circle.
    if (type != BitonalImage) return GetImageType() == type;
    return GetTagLong(tag::SamplesPerPixel, 0, 1) != 3 && GetTagLong(tag::BitsPerSample, 0, 1) < 2;
}

bool SettingOwner::IsAnyFilterActive() {
    // A filter that the driver lacks counts as off.
    const auto isOn = [&](const char* name) { return FindTagLong(name) != 0; };
    return std::ranges::any_of(filterTags, isOn) ||
           (GetGeometryFilters() != GeometryFilters::OfDriver && std::ranges::any_of(geometryTags, isOn));
}

// ---- Scans

void SettingOwner::BeginScanCopy() {
    for (SDKTagBaseC& tag : tags_) tag.BeginScanCopy();
    GetPageSizes(*this);  // now, so that the scan's threads find them made
    // This follows the making of the page sizes, which are part of the state. The flag comes last:
    // a scan thread that sees it set also sees finished copies.
    scanState_ = state_;
    hasScanCopy_.store(true, std::memory_order_release);
}

void SettingOwner::EndScanCopy() {
    // The flag goes first, so that nothing is sent to copies that are being given up.
    hasScanCopy_.store(false, std::memory_order_release);
    for (SDKTagBaseC& tag : tags_) tag.EndScanCopy();
}

bool SettingOwner::IsScanThread() const {
    return scanOfThisThread == this;
}

// A thread may mark itself again while a mark lives. The inner one then leaves the outer in force.
ScanThreadMark::ScanThreadMark(const SettingOwner& driver) : before_(scanOfThisThread) {
    scanOfThisThread = &driver;
}

ScanThreadMark::~ScanThreadMark() {
    scanOfThisThread = before_;
}
