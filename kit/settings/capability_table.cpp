/*
 * Looks up entries in one model's section of a flat table, and builds such tables by giving each
 * model a copy of the common rows.
 */
#include "kit/settings/capability_table.h"

// Rows count only between the model's own ModelSection row and the next. Numbers and texts are
// searched apart.
const CapabilityRow* SDKKeyTableC::Find(int entry, bool text) const {
    int section = -1;
    for (const CapabilityRow& row : table_) {
        if (row.entry == Capability::ModelSection) {
            section = row.number;
        } else if (section == model_ && row.entry == entry && (row.text != nullptr) == text) {
            return &row;
        }
    }
    return nullptr;
}

std::vector<CapabilityRow> WithCommon(CapabilityTable models, CapabilityTable common) {
    std::vector<CapabilityRow> rows;
    for (const CapabilityRow& row : models) {
        const bool endsModel = row.entry == Capability::ModelSection && !rows.empty();
        // The common rows close each section, so the model's own are found first.
        if (endsModel) rows.insert(rows.end(), common.begin(), common.end());
        rows.push_back(row);
    }
    rows.insert(rows.end(), common.begin(), common.end());
    return rows;
}

std::int32_t SDKKeyTableC::GetLong(int entry, std::int32_t fallback) const {
    const CapabilityRow* row = Find(entry, false);
    return row ? row->number : fallback;
}

const char* SDKKeyTableC::GetString(int entry, const char* fallback) const {
    const CapabilityRow* row = Find(entry, true);
    return row ? row->text : fallback;
}
