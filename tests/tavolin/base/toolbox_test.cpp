#include "tavolin/base/toolbox/long_rect.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/base/toolbox/rounding.h"

#include <cstring>

namespace
{

std::string label(void (*format)(int16_t, PascalBuffer, bool), int16_t value, bool percent = false)
{
    uint8_t text[256];
    format(value, text, percent);
    return pstring_to_string(text);
}

TEST(NumberLabels, AreShort)
{
    EXPECT_EQ(label(format_int_width3, 5), "  5");
    EXPECT_EQ(label(format_int_width3, -5, true), " -5%");
    EXPECT_EQ(label(format_int_width3, 1234), "1234");
    EXPECT_EQ(label(format_int_left, -123), "-123");
    EXPECT_EQ(format_real_short(12.5f, true), "12.5%");
    EXPECT_EQ(format_real_short(150, false), "150");
    EXPECT_EQ(format_real_short(0, false), "0");
    EXPECT_EQ(format_real_short(1234.4f, false), "1234");
}

TEST(PascalStrings, NeverOverrun)
{
    uint8_t text[256];
    uint8_t more[256];
    string_to_pstring(std::string(200, 'a'), text);
    string_to_pstring(std::string(200, 'b'), more);
    append_pstring(text, more);
    EXPECT_EQ(text[0], 255);
    uint8_t shorter[33];
    copy_pstring32(shorter, text);
    EXPECT_EQ(shorter[0], 32);
    string_to_pstring(std::string(254, 'a').append("é"), text);
    EXPECT_EQ(text[0], 254) << "no half characters";
}

TEST(Rounding, HasItsOwnHalves)
{
    EXPECT_EQ(round_nearest(2.5), 2);
    EXPECT_EQ(round_nearest(-2.5), -2);
    EXPECT_EQ(round_nearest(-2.7), -3);
    EXPECT_EQ(round_to_ushort(2.5f), 3);
    EXPECT_EQ(fixed_div(-5, 0), INT32_MIN);
}

TEST(RandomNumbers, GoOnAfterARepeatableStretch)
{
    random_seed(5);
    const uint16_t next = random_u16();
    random_seed(5);
    int32_t first = 0;
    int32_t second = 1;
    for (int32_t* drawn : {&first, &second}) {
        const RepeatableRandomNumbers repeatable;
        *drawn = random_spread();
    }
    EXPECT_EQ(first, second);
    EXPECT_EQ(random_u16(), next);
}

TEST(LongRects, GrowFromNothingAndShareEdges)
{
    LongRect rect;
    long_rect_include_point({5, 7}, rect);
    EXPECT_EQ(rect, (LongRect{5, 7, 5, 7}));
    EXPECT_TRUE(long_rect_contains_point({5, 7}, rect));
    EXPECT_FALSE(long_rects_disjoint({0, 0, 5, 5}, {5, 5, 9, 9}));
    EXPECT_TRUE(rects_disjoint({0, 0, 5, 5}, {0, 5, 5, 9}));
}

std::vector<uint8_t> numbered(size_t size)
{
    std::vector<uint8_t> bytes(size);
    for (size_t i = 0; i < size; i++)
        bytes[i] = uint8_t(i * 7 + 1);
    return bytes;
}

void put16(std::vector<uint8_t>& record, size_t at, int16_t value)
{
    std::memcpy(record.data() + at, &value, 2);
}

int fields_changed(OSType type, const std::vector<uint8_t>& record)
{
    std::vector<uint8_t> turned = record;
    swap_resource_bytes(ByteOrderChange::ToFile, type, int32_t(turned.size()), turned.data());
    int changed = 0;
    for (size_t i = 0; i < record.size(); i++)
        changed += turned[i] != record[i];
    return changed;
}

// Whatever a file claims, a record is only touched within its size, and turning it twice restores it.
TEST(ResourceByteOrder, StaysWithinTheRecordAndTurnsBack)
{
    for (const OSType* type = resource_type_table; *type; type++) {
        for (const size_t size : {0, 1, 3, 13, 33, 48, 500, 7000}) {
            std::vector<uint8_t> record = numbered(size + 16);
            const std::vector<uint8_t> before = record;
            swap_resource_bytes(ByteOrderChange::ToFile, *type, int32_t(size), record.data());
            EXPECT_TRUE(std::equal(before.begin() + ptrdiff_t(size), before.end(), record.begin() + ptrdiff_t(size)));
            swap_resource_bytes(ByteOrderChange::ToNative, *type, int32_t(size), record.data());
            EXPECT_EQ(record, before) << std::hex << *type << " " << std::dec << size;
        }
    }
}

TEST(ResourceByteOrder, TellsTheWidthOfSamplesByTheSize)
{
    const struct {
        size_t samples;
        int changed;
    } cases[] = {{24, 24}, {12, 12}, {6, 0}};
    for (const auto& each : cases) {
        std::vector<uint8_t> record = numbered(8 + each.samples);
        put16(record, 0, 0);
        put16(record, 2, 0);
        put16(record, 4, 2);
        put16(record, 6, 3);
        EXPECT_EQ(fields_changed('RETP', record), 4 + each.changed);
    }
}

TEST(ResourceByteOrder, LeavesGuidesAsFilesHaveThem)
{
    EXPECT_EQ(fields_changed('GUID', numbered(20)), 0);
    EXPECT_EQ(fields_changed('GUID', numbered(30)), 8);
}

} // namespace
