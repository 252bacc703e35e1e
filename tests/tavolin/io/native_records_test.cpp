#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/record_writer.h"

#include <random>
#include <sstream>

namespace
{

// Rows as paintings have them: plain ground, gradients, noise, and repeated patterns.
std::vector<uint32_t> make_row(int row, int width)
{
    std::mt19937 random{uint32_t(row)};
    std::vector<uint32_t> pixels;
    for (int i = 0; i < width; i++) {
        const uint32_t noise = random();
        const uint32_t choices[] = {0x00FFFFFF, uint32_t(i) * 0x010101, noise, noise & 0x03030303,
                                    i % 7 ? 0xFF000000 : 0x00112233};
        pixels.push_back(choices[row % 5]);
    }
    return pixels;
}

struct Layout {
    int width, height;
    bool uncompressed;
};

class NativeRecords : public testing::TestWithParam<Layout>
{
};

constexpr OSType four_characters(const char (&name)[5])
{
    return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

} // namespace

TEST_P(NativeRecords, GiveBackEveryRowAndResource)
{
    const auto [width, height, uncompressed] = GetParam();
    std::stringstream stream;
    RecordHeader header;
    header.version = version_with_channels;
    header.height = int16_t(height);
    header.width = int16_t(width);
    header.flags = uint16_t(record_flag::document | (uncompressed ? record_flag::uncompressed : 0));
    header.kind = int16_t(PixelKind::colour);
    header.levels = 256;
    RiffRecordWriter writer(stream, header, 5);
    const auto read_row = [&](int row, void* pixels) {
        std::ranges::copy(make_row(row, width), static_cast<uint32_t*>(pixels));
    };
    int rows_done = 0;
    const auto count_rows = [&](int rows) { rows_done += rows; };
    writer.BuildCodeTable(read_row, count_rows);
    writer.WriteChannel(PixelKind::colour, 0, read_row, count_rows);
    writer.WriteChannel(
        PixelKind::mask, 3,
        [&](int row, void* values) {
            std::ranges::transform(make_row(row + 2, width), static_cast<uint8_t*>(values),
                                   [](uint32_t pixel) { return uint8_t(pixel); });
        },
        count_rows);
    EXPECT_EQ(rows_done, 2 * height);
    const std::vector<uint8_t> first = {1, 2, 3}, second = {4};
    writer.WriteResource(four_characters("NTEU"), 0, "Note Text", first);
    writer.WriteResource(four_characters("UniN"), 7, "", second);
    ASSERT_TRUE(writer.Finish(false));

    const auto reader = RiffRecordReader::Open(stream, 0);
    ASSERT_TRUE(reader);
    EXPECT_FALSE(reader->next());
    EXPECT_FALSE(reader->SeekChannel(1));
    EXPECT_FALSE(reader->SeekChannel(4));
    EXPECT_EQ(reader->ReadResource(four_characters("UniN"), 7), second);
    EXPECT_EQ(reader->ReadResource(four_characters("NTEU")), first);
    EXPECT_TRUE(reader->ReadResource(four_characters("UniN"), 8).empty());
    std::vector<uint32_t> pixels(size_t(width), 0);
    ASSERT_TRUE(reader->SeekChannel(0));
    for (int row = 0; row < height; row++) {
        ASSERT_EQ(reader->ReadRow(pixels.data()), RowResult::delivered) << row;
        ASSERT_EQ(pixels, make_row(row, width)) << row;
    }
    EXPECT_EQ(reader->ReadRow(pixels.data()), RowResult::no_more);
    ASSERT_TRUE(reader->SeekChannel(3));
    EXPECT_EQ(reader->kind(), PixelKind::mask);
    std::vector<uint8_t> values(size_t(width), 0);
    for (int row = 0; row < height; row++) {
        ASSERT_EQ(reader->ReadRow(values.data()), RowResult::delivered) << row;
        ASSERT_EQ(values.back(), uint8_t(make_row(row + 2, width).back())) << row;
    }
}

INSTANTIATE_TEST_SUITE_P(Sizes, NativeRecords,
                         testing::Values(Layout{300, 20, false}, Layout{301, 20, true}, Layout{1, 6, false},
                                         Layout{16382, 5, false}));

TEST(NativeRows, TakeTheShortestForm)
{
    const HuffmanCode even; // eight bits a byte
    std::vector<uint8_t> coded;
    encode_row(even, std::vector<uint8_t>(600, 9), coded);
    EXPECT_EQ(coded, (std::vector<uint8_t>{2, 9, 0, 14, 1, 255, 9, 1, 255, 9, 1, 86, 9, 0}));

    std::vector<uint8_t> noise;
    for (int i = 0; i < 100; i++)
        noise.push_back(uint8_t(i * 37));
    coded.clear();
    encode_row(even, noise, coded);
    EXPECT_EQ(coded[0], 0);
    EXPECT_EQ(coded.size(), 104u);

    HuffmanCode::Histogram counts = {};
    counts[5] = 100;
    coded.clear();
    encode_row(HuffmanCode(counts), noise, coded);
    EXPECT_EQ(coded[0], 1) << "bytes without a code are stored plainly";
}

TEST(NativeRecords, SurviveDamage)
{
    std::stringstream stream;
    RecordHeader header;
    header.version = version_with_channels;
    header.height = header.width = 40;
    header.kind = int16_t(PixelKind::colour);
    header.levels = 256;
    RiffRecordWriter writer(stream, header, 5);
    const auto read_row = [](int row, void* pixels) {
        std::ranges::copy(make_row(row, 40), static_cast<uint32_t*>(pixels));
    };
    writer.BuildCodeTable(read_row, [](int) {});
    writer.WriteChannel(PixelKind::colour, 0, read_row, [](int) {});
    writer.WriteResource(four_characters("NTEU"), 0, "Note Text", std::vector<uint8_t>(20, 1));
    ASSERT_TRUE(writer.Finish(false));

    const std::string sound = stream.str();
    std::mt19937 random(1);
    std::vector<uint32_t> pixels(16382);
    for (int attempt = 0; attempt < 3000; attempt++) {
        std::string damaged = sound.substr(0, attempt % 3 ? sound.size() : random() % sound.size());
        for (int change = 0; change < 4 && !damaged.empty(); change++)
            damaged[attempt % 2 ? random() % std::min<size_t>(damaged.size(), 700) : random() % damaged.size()] =
                char(random());
        std::istringstream input(damaged);
        const auto reader = RiffRecordReader::Open(input, 0);
        if (!reader)
            continue;
        reader->ReadResource(four_characters("NTEU"));
        for (int slot = 0; slot < 6; slot++)
            if (reader->SeekChannel(slot))
                while (reader->ReadRow(pixels.data()) == RowResult::delivered)
                    ;
    }
}
