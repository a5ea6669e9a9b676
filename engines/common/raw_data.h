// How even a sensor is, as makers look at it: the brightest and the darkest column of each colour in lines of white.
#pragma once

#include "engines/common/command_link.h"
#include "engines/common/sample_file.h"
#include "platform/types.h"

#pragma pack(push, 1)
struct RawDataRecord {
    DWORD channels = 3;
    WORD highest[3] = {}, lowest[3] = {1023, 1023, 1023}, average[3] = {};  // red, green, blue; up to 1023
    WORD highestAt[3] = {}, lowestAt[3] = {};                               // columns
    BYTE reserved34[6] = {};
};
#pragma pack(pop)
static_assert(sizeof(RawDataRecord) == 40);

struct SensorView {
    SampleFile lines = {};    // as they came
    SampleFile columns = {};  // what each column and colour makes of white, up to 1023
    RawDataRecord record = {};
};

struct Columns {
    std::size_t begin, count;
};
// Which ones a scanner wants to be looked at.
std::size_t ReadFirstColumn(CommandLink& link);
// Of the strip of white in the scanner; the record is about the columns that it names, or leaves out the strip's dark margins.
// Throws when there is none.
SensorView LookAtSensor(CommandLink& link, std::optional<Columns> columns = {});
