#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>

void reverse_fields(std::span<uint8_t> record, std::span<const FieldRun> runs)
{
    for (const FieldRun& run : runs)
        for (int i = 0; i < run.count; i++) {
            uint8_t* field = &record[run.place + size_t(i * run.width)];
            std::reverse(field, field + run.width);
        }
}
