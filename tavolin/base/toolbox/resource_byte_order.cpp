#include "tavolin/base/toolbox/resource_byte_order.h"

#include "platform/toolbox/port.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <unordered_map>

const OSType resource_type_table[] = {
    'nrct', 'SLDS', 'QWKT', 'QWVG', 'QWPG', 'PLOC', 'PTRP', 'NEWP', 'PGIN', 'ARPL', 'PBDF', 'RECS', 'RECC', 'ENCV',
    'SCRE', 'FHUF', 'FENC', 'PST2', 'LITP', 'LITE', 'BLKS', 'BLKC', 'BIWP', 'QWEP', 'QWMX', 'SVSF', 'ANNO', 'FLOT',
    'FLO2', 'IPAR', 'ITEM', 'PCOL', 'EMAP', 'PPIC', 'P3BS', 'P3BB', 'P3PC', 'P3P8', 'X3IN', 'QWBI', 'QWPI', 'QWRI',
    'SESP', 'QWRA', 'P3BP', 'NOTE', 'P3PA', 'SCDA', 'WEAV', 'QWWI', 'SESP', 'QWCM', 'P3IN', 'UNPR', 'RULR', 'GUID',
    'SHPF', 'Q5RE', 'PGFL', 'P5LB', 'PFKY', 'MASK', 'INET', 'PICH', 'PLYT', 'PGDF', 'P6RD', 'STRK', 'BCVG', 'TRSL',
    'BTST', 'WCPS', 'PGPS', 'QWVE', 'SKPS', 'PSTS', 'PRTS', 'BLSE', 'DDSS', 'ThSz', 'MRUB', 'SCKD', 'SCKT', 'SCKS',
    'CBID', 'ABOU', 'SPLA', 'WELC', 'PDTA', 'ENVM', 'PICT', 'SBBD', 'SBBC', 'LONG', 'PNGf', 'BMP ', 'SIZE', 'RETP',
    'LIPR', 'GRST', 'GGPS', 'LGPS', 'UPPS', 'PLIB', 'SAPS', 'TJPG', 'NTEU', 'ANOU', 0};

namespace
{

// The fields of a record: "OFFSET:COUNTkind" each, a count of 1 left out. Kinds: w 16 bits, l 32 bits, d 64 bits,
// x a real number of 12 bytes. Other bytes stay as they are.
using Fields = const char*;

constexpr Fields kBrushSettings =
    "0:w 2:13l 54:2w 58:l 62:2w 66:10l 106:2w 110:l 114:3w 120:4l 136:w 138:3l 154:3w 162:2l 170:2w 176:2w 182:l "
    "190:l 194:2w 202:l 210:3l 224:w 226:4l 274:l 354:l 418:l 422:2w 426:l 442:2l 450:w";

const std::unordered_map<OSType, Fields>& plain_records()
{
    static const std::unordered_map<OSType, Fields> records = {
        {'SLDS', "0:2w"},
        {'PRTS', "0:w"},
        {'SCKS', "0:w"},
        {'LONG', "0:l"},
        {'PCOL', "0:l"},
        {'P3BS', "0:4w"},
        {'P3P8', "0:4w"},
        {'BIWP', "0:5w"},
        {'LITP', "0:5w"},
        {'PPIC', "0:10w"},
        {'PICT', "0:5w"},
        {'MASK', "2:w 4:l"},
        {'RULR', "2:w 4:2l"},
        {'DDSS', "0:w 4:4w"},
        {'PGFL', "34:l 38:4w 46:l"},
        {'P5LB', "0:2l 8:w"},
        {'NEWP', "0:2l 8:2w 12:l 16:w 18:l"},
        {'QWPG', "0:5w 10:3l"},
        {'SHPF', "0:12l 48:4w 56:l"},
        {'WCPS', "2:3w 8:4l"},
        {'PGPS', "0:9l"},
        {'SKPS', "0:5l"},
        {'PSTS', "0:5w 12:l"},
        {'UPPS', "0:6d"},
        {'LIPR', "0:8l 32:3w 40:l 44:3w"},
        {'LGPS', "2:2w 8:5d 50:l 56:l 60:w"},
        {'GGPS', "2:2d 20:l 26:l 32:l 36:2d 52:2w"},
        {'GRST', "0:7l 28:4w 38:4w 50:w 52:2l 60:w 64:w"},
        {'WEAV', "0:6w 4108:2w 5136:l 5396:256l"},
        {'IPAR', "0:2l 12:w 16:2w 20:2l 28:2w 296:11l 346:w"},
        {'PTRP', "2:w 68:w 644:l 648:2w 656:l 664:3l 678:3l 690:w 692:l 698:w 700:l 706:w"},
        {'BCVG', kBrushSettings},
        {'QWVG', kBrushSettings},
    };
    return records;
}

// A record within its size: fields that would reach behind the end are left alone.
class Record
{
public:
    Record(ByteOrderChange change, void* bytes, int64_t size)
        : m_change(change), m_bytes(static_cast<uint8_t*>(bytes)), m_size(size)
    {
    }

    int64_t Size() const { return m_size; }
    uint8_t ByteAt(int64_t offset) const { return offset < m_size ? m_bytes[offset] : 0; }

    void Swap(Fields fields, int64_t start = 0)
    {
        while (*fields) {
            char* rest = nullptr;
            const int64_t offset = start + std::strtol(fields, &rest, 10);
            const long count = std::strtol(rest + 1, &rest, 10);
            SwapRun(*rest, offset, std::max(count, 1L));
            fields = rest[1] ? rest + 2 : rest + 1;
        }
    }

    // `count` records of `length` bytes each.
    void SwapEach(int64_t start, int64_t count, int64_t length, Fields fields)
    {
        for (int64_t i = 0; i < count && start + length <= m_size; i++, start += length)
            Swap(fields, start);
    }

    void SwapWords(int64_t start, int64_t bytes) { SwapRun('w', start, bytes / 2); }
    void SwapLongs(int64_t start, int64_t bytes) { SwapRun('l', start, bytes / 4); }

    // Swaps a 16-bit count and answers its native value.
    int32_t SwapCount(int64_t offset)
    {
        const int32_t before = Word(offset);
        SwapRun('w', offset, 1);
        return m_change == ByteOrderChange::ToNative ? Word(offset) : before;
    }

    int32_t Word(int64_t offset) const
    {
        int16_t word = 0;
        if (offset + 2 <= m_size)
            std::memcpy(&word, m_bytes + offset, sizeof word);
        return word;
    }

private:
    void SwapRun(char kind, int64_t offset, int64_t count)
    {
        const int64_t length = kind == 'w' ? 2 : kind == 'l' ? 4 : kind == 'd' ? 8 : 12;
        count = std::min(count, (m_size - offset) / length);
        if (offset >= m_size || count <= 0)
            return;
        uint8_t* at = m_bytes + offset;
        if (kind == 'w')
            return Qmw_ByteSwapWORDS(at, int32_t(count * 2));
        if (kind == 'l')
            return Qmw_ByteSwapLONGS(at, int32_t(count * 4));
        for (; count > 0; count--, at += length)
            kind == 'd' ? Qmw_ByteSwapDOUBLE(at) : Qmw_ByteSwap881(at);
    }

    const ByteOrderChange m_change;
    uint8_t* const m_bytes;
    const int64_t m_size;
};

void swap_words(Record& record)
{
    record.SwapWords(0, record.Size());
}

void swap_longs(Record& record)
{
    record.SwapLongs(0, record.Size());
}

// `samples` of one, two or four bytes each, as the size tells.
void swap_samples(Record& record, int64_t start, int64_t samples)
{
    const int64_t bytes = record.Size() - start;
    if (bytes >= samples * 4)
        record.SwapLongs(start, bytes);
    else if (bytes >= samples * 2)
        record.SwapWords(start, bytes);
}

void swap_environment_map(Record& record)
{
    const int64_t columns = record.SwapCount(0);
    const int64_t rows = record.SwapCount(2);
    swap_samples(record, 4, columns * rows);
}

void swap_bounds_and_samples(Record& record)
{
    const int64_t top = record.SwapCount(0);
    const int64_t left = record.SwapCount(2);
    const int64_t bottom = record.SwapCount(4);
    const int64_t right = record.SwapCount(6);
    swap_samples(record, 8, (right - left) * (bottom - top));
}

// Older strokes have seven values for each point, newer ones eight. A count that fits neither is no count.
void swap_strokes(Record& record)
{
    const int32_t before = record.Word(0);
    record.SwapCount(0);
    const int32_t after = record.Word(0);
    const auto matches = [&](int64_t count) { return count == before || count == after; };
    const int64_t bytes = record.Size() - 2;
    const int64_t length = bytes % 32 == 0 && matches(bytes / 32) ? 32 : 28;
    if (matches(bytes / length))
        record.SwapLongs(2, bytes / length * length);
}

void swap_floaters(Record& record)
{
    record.Swap("0:2w 6:w 8:l");
    record.SwapWords(12, record.Size() - 12);
}

void swap_dab_points(Record& record)
{
    record.Swap("0:w");
    record.SwapLongs(2, record.Size() - 2);
}

void swap_palette_list(Record& record)
{
    record.SwapLongs(0, record.Size() / 16 * 16);
}

void swap_palette_places(Record& record)
{
    constexpr int64_t kHeader = 34;
    constexpr int64_t kPalette = 492;
    if (record.Size() < kHeader)
        return;
    record.Swap("0:w");
    const int64_t palettes = record.SwapCount(2);
    record.Swap("4:9w 22:4w 32:w");
    if (palettes <= 0 || record.Size() - kHeader < palettes * kPalette)
        return;
    for (int64_t at = kHeader; at < kHeader + palettes * kPalette; at += kPalette) {
        record.Swap("0:3w 8:5w 488:2w", at);
        record.SwapEach(at + 18, 47, 10, "0:l 6:2w");
    }
}

void swap_expression_curves(Record& record)
{
    const int32_t curves = record.SwapCount(0);
    record.Swap("2:w");
    record.SwapEach(4, curves, 20, "8:l 12:2w");
}

void swap_lights(Record& record)
{
    record.Swap("0:2w 4:14l");
    record.SwapLongs(60, (record.Size() - 60) / 80 * 80);
}

void swap_fences(Record& record)
{
    record.SwapEach(0, int16_t(record.Size() / 16), 16, "2:3w 8:l 12:l");
}

void swap_effect_presets(Record& record)
{
    record.Swap("0:2w 4:8x 100:10w");
    record.SwapEach(478, 4, 174, "0:w 2:3x 42:11x");
    record.SwapEach(1174, 4, 294, "0:w 2:3x 42:21x");
    record.Swap("2350:1025w");
}

void swap_colour_matrix(Record& record)
{
    record.Swap("0:w");
    const int64_t steps = record.SwapCount(2);
    record.Swap("68:6x 204:60x 924:4w 932:x");
    if (steps >= 1)
        record.SwapWords(1436, std::min(steps * steps * steps * 8, record.Size() - 1436));
}

void swap_colour_sets(Record& record)
{
    const int32_t sets = record.SwapCount(0);
    record.SwapEach(2, sets, 46, "0:2l 10:2w");
}

void swap_rectangle_effects(Record& record)
{
    const int64_t groups = record.SwapCount(0);
    record.Swap("2:w");
    for (int64_t i = 0; i < groups && 14 + i * 42 < record.Size(); i++)
        record.Swap("0:6l", 14 + i * 42);
}

void swap_paper_block(Record& record)
{
    record.Swap("2:2l 10:2w");
    if (record.ByteAt(0) == 0)
        record.SwapLongs(14, record.Size() - 14);
}

void swap_gradation(Record& record)
{
    constexpr int32_t kWithSteps = 3;
    const bool steps = record.Word(0) == kWithSteps;
    record.Swap("0:4w 8:2l 16:4l");
    if (!steps && record.Word(0) != kWithSteps)
        return record.SwapLongs(32, record.Size() - 32);
    const int64_t count = (record.Size() - 24) / 24;
    record.SwapEach(32, count, 16, "0:2w 4:3l");
    record.SwapEach(32 + count * 16, count - 1, 8, "0:2w 4:l");
}

void swap_script_data(Record& record)
{
    record.Swap("0:8w");
    record.SwapLongs(16, record.Size() - 16);
}

void swap_annotations(Record& record)
{
    record.SwapEach(0, record.Size() / 40, 40, "0:4w");
}

void swap_sketch_table(Record& record)
{
    record.SwapEach(0, record.Size() / 68, 68, "64:l");
}

// Files hold the first guide turned around once for each guide, and the others native.
void swap_guides(Record& record)
{
    if (record.Size() / 10 % 2 == 1)
        record.Swap("1:2l");
}

void swap_blend_settings(Record& record)
{
    record.Swap("0:w 4:w 8:l 12:4w");
    record.SwapEach(20, 23, 4, "0:w");
}

using SwapRecord = void (*)(Record& record);

const std::unordered_map<OSType, SwapRecord>& counted_records()
{
    static const std::unordered_map<OSType, SwapRecord> records = {
        {'nrct', swap_words},
        {'WRAP', swap_words},
        {'PLYT', swap_words},
        {'FHUF', swap_words},
        {'QWKT', swap_longs},
        {'BMP ', swap_longs},
        {'ITEM', swap_longs},
        {'SIZE', swap_longs},
        {'BTST', swap_longs},
        {'PDTA', swap_longs},
        {'ThSz', swap_longs},
        {'ENVM', swap_environment_map},
        {'RETP', swap_bounds_and_samples},
        {'P3BB', swap_bounds_and_samples},
        {'QWWI', swap_bounds_and_samples},
        {'PICH', swap_bounds_and_samples},
        {'QWBI', swap_bounds_and_samples},
        {'QWPI', swap_bounds_and_samples},
        {'QWRI', swap_bounds_and_samples},
        {'P3PC', swap_bounds_and_samples},
        {'SESP', swap_bounds_and_samples},
        {'X3IN', swap_bounds_and_samples},
        {'STRK', swap_strokes},
        {'FLOT', swap_floaters},
        {'FLO2', swap_floaters},
        {'PST2', swap_dab_points},
        {'ARPL', swap_palette_list},
        {'PLOC', swap_palette_places},
        {'ENCV', swap_expression_curves},
        {'LITE', swap_lights},
        {'FENC', swap_fences},
        {'QWEP', swap_effect_presets},
        {'QWMX', swap_colour_matrix},
        {'QWCM', swap_colour_sets},
        {'Q5RE', swap_rectangle_effects},
        {'P3BP', swap_paper_block},
        {'QWRA', swap_gradation},
        {'SCDA', swap_script_data},
        {'ANNO', swap_annotations},
        {'SCKT', swap_sketch_table},
        {'GUID', swap_guides},
        {'BLSE', swap_blend_settings},
    };
    return records;
}

} // namespace

void swap_resource_bytes(ByteOrderChange change, OSType type, int32_t size, void* bytes)
{
    if (!bytes || size <= 0)
        return;
    Record record(change, bytes, size);
    if (const auto plain = plain_records().find(type); plain != plain_records().end())
        record.Swap(plain->second);
    else if (const auto counted = counted_records().find(type); counted != counted_records().end())
        counted->second(record);
}

void swap_resource_by_type_index(ByteOrderChange change, int16_t index, int32_t size, void* record)
{
    if (index >= 0 && index < int16_t(std::size(resource_type_table)))
        swap_resource_bytes(change, resource_type_table[index], size, record);
}

int32_t resource_swap_callback(int32_t change, int16_t type_index, int32_t size, void* record)
{
    const bool toNative = change != 0;
    swap_resource_by_type_index(toNative ? ByteOrderChange::ToNative : ByteOrderChange::ToFile, type_index, size,
                                record);
    return 1;
}
