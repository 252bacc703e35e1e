#include "tavolin/document/channels.h"
#include "tavolin/io/formats/plain_pictures.h"
#include "tests/tavolin/io/picture_files.h"

#include <numeric>

namespace
{

// A file's header, with bytes of a line elsewhere.
struct Patch {
    size_t place;
    std::initializer_list<int> bytes;
};

std::string file_of(size_t header_size, std::initializer_list<Patch> patches, const std::string& rest)
{
    std::string file(header_size, '\0');
    for (const Patch& patch : patches)
        file.replace(patch.place, patch.bytes.size(), from_bytes(patch.bytes));
    return file + rest;
}

std::string bmp_file(int width, int height, int bits, const std::string& rest)
{
    return file_of(54,
                   {{0, {'B', 'M'}},
                    {10, {54, 4}},
                    {14, {40}},
                    {18, {width & 0xFF, width >> 8 & 0xFF, width >> 16}},
                    {22, {height & 0xFF, height >> 8}},
                    {26, {1, 0, bits}}},
                   rest);
}

std::string pcx_file(int version, int bits, int planes, int line_bytes, const std::string& palette,
                     const std::string& rest)
{
    std::string file = file_of(128, {{0, {10, version, 1, bits}}, {8, {7, 0, 1}}, {65, {planes, line_bytes}}}, rest);
    return file.replace(16, palette.size(), palette);
}

std::string targa_file(int kind, int bits, int form, const std::string& rest)
{
    return file_of(18, {{2, {kind}}, {12, {5, 0, 5, 0, bits, form}}}, rest);
}

std::vector<std::vector<uint32_t>> read_all(PlainPictureReader& reader)
{
    std::vector<std::vector<uint32_t>> rows(size_t(reader.height()));
    for (int i = 0; i < reader.height(); i++) {
        std::vector<uint32_t> row(size_t(reader.width()));
        if (reader.ReadRow(row))
            rows[size_t(reader.PlaceOfRow(i))] = row;
    }
    return rows;
}

using Rows = std::vector<std::vector<uint32_t>>;

} // namespace

TEST_F(PictureFiles, KeepColoursInPlainTypes)
{
    const struct {
        Writer write;
        Reader read;
        float resolution;
    } cases[] = {
        {write_bmp_document, read_bmp_document, 299.9994f},
        {write_pcx_document, read_pcx_document, 300},
        {write_targa_document, read_targa_document, 0},
        {write_pict_document, read_pict_document, 300},
    };
    for (const auto& format : cases) {
        const Owned<canvas> read = Open(format.read, Save(format.write, {.own_name = L"picture"}));
        ASSERT_TRUE(read);
        ExpectSameColours(*read);
        EXPECT_NEAR(read->resolution, format.resolution, 0.0001);
        EXPECT_TRUE(list_is_empty(&read->mask_channels));
    }
}

TEST_F(PictureFiles, KeepTheFirstChannelInTargaAndPict)
{
    mask_channel* const channel = new_mask_channel(document.get(), document.get(), L"Mask");
    std::vector<uint8_t> values(size_t(document->width));
    std::iota(values.begin(), values.end(), uint8_t(1));
    for (int v = 0; v < document->height; v++)
        channel->database->pb_put_mask_packed(v, 0, document->width, values.data());
    for (const auto& [write, read] : {std::pair<Writer, Reader>(write_targa_document, read_targa_document),
                                      {write_pict_document, read_pict_document}}) {
        const Owned<canvas> copy = Open(read, Save(write, {.keep_alpha = true}));
        ASSERT_TRUE(copy);
        ExpectSameColours(*copy);
        ASSERT_EQ(list_count(&copy->mask_channels), 1);
        std::vector<uint8_t> copied(values.size());
        channel_get_mask_packed(static_cast<mask_channel*>(copy->mask_channels.next), 399, 0, document->width,
                                copied.data());
        EXPECT_EQ(copied, values);
    }
}

TEST_F(PictureFiles, RefuseBmpOfSidesThatDoNotFit)
{
    const std::string rest(1024 + 4464 * 5, '\1');
    EXPECT_TRUE(Open(read_bmp_document, bmp_file(5, 5, 8, rest)));
    EXPECT_FALSE(Open(read_bmp_document, bmp_file(4, 100, 8, rest)));
    EXPECT_FALSE(Open(read_bmp_document, bmp_file(70000, 5, 8, rest)));
    EXPECT_FALSE(Open(read_bmp_document, bmp_file(5, 5, 32, rest)));
}

TEST(PlainPictures, ReadPixelsOfEveryKind)
{
    std::string palette(1024, '\0');
    palette.replace(4, 8, from_bytes({3, 2, 1, 0, 6, 5, 4, 0})); // 0x010203, 0x040506
    constexpr uint32_t one = 0x010203, two = 0x040506, red = 0xFF0000, blue = 0xFF, white = 0xFFFFFF;
    const std::string bmp_row = from_bytes({0x12, 0x01, 0x20, 0}), empty_rows(16, '\0');
    const std::string map = from_bytes({3, 2, 1, 6, 5, 4});

    const struct {
        std::unique_ptr<PlainPictureReader> (*open)(std::istream&);
        std::string file;
        size_t row;
        std::vector<uint32_t> expected;
    } cases[] = {
        // the last pixel of an odd row stands in half a byte; the first row lies at the bottom
        {read_bmp_picture, bmp_file(5, 5, 4, palette + bmp_row + empty_rows), 4, {one, two, 0, one, two}},
        // 8 pixels; three planes with a fixed palette, then one plane that says nothing about its colours
        {read_pcx_picture,
         pcx_file(3, 1, 3, 1, "", from_bytes({0xC1, 0x81, 0x01, 0x41, 0, 0, 0})),
         0,
         {blue, red, 0, 0, 0, 0, 0, white}},
        {read_pcx_picture,
         pcx_file(5, 1, 1, 1, "", from_bytes({0x0F, 0})),
         0,
         {0, 0, 0, 0, white, white, white, white}},
        {read_pcx_picture,
         pcx_file(5, 2, 1, 2, from_bytes({0, 0, 0, 1, 2, 3, 4, 5, 6}), from_bytes({0x1B, 0x24, 0, 0})),
         0,
         {0, one, two, 0, 0, two, one, 0}},
        // a run of 25 pixels fills all rows
        {read_targa_picture, targa_file(10, 24, 0, from_bytes({0x80 | 24, 3, 2, 1})), 3, {one, one, one, one, one}},
        // five words from right to left, top row first
        {read_targa_picture,
         targa_file(2, 16, 0x30, from_bytes({0, 0x7C, 0, 0, 0, 0, 0, 0, 0x1F, 0}) + std::string(40, '\0')),
         0,
         {0xF8, 0, 0, 0, 0xF80000}},
        {read_targa_picture,
         targa_file(11, 8, 0x20, from_bytes({24, 1, 2, 3, 4, 5}) + std::string(20, '\0')),
         0,
         {0x010101, 0x020202, 0x030303, 0x040404, 0x050505}},
    };
    for (const auto& test : cases) {
        std::istringstream stream(test.file);
        const auto reader = test.open(stream);
        ASSERT_EQ(reader->Open(), 0) << &test - cases;
        EXPECT_EQ(read_all(*reader)[test.row], test.expected) << &test - cases;
    }
}

TEST(PlainPictures, ReadTargaThroughItsMap)
{
    std::string file = targa_file(1, 8, 0x20, from_bytes({3, 2, 1, 6, 5, 4, 7, 8, 7, 9, 0}) + std::string(20, '\0'));
    file.replace(1, 1, "\1");
    file.replace(3, 5, from_bytes({7, 0, 2, 0, 24}));
    std::istringstream stream(file);
    const auto reader = read_targa_picture(stream);
    ASSERT_EQ(reader->Open(), 0);
    EXPECT_EQ(read_all(*reader)[0], (std::vector<uint32_t>{0x010203, 0x040506, 0x010203, 0, 0}));
}

TEST(PlainPictures, PackRowsOfPcxAcrossPlanes)
{
    const struct {
        std::vector<uint32_t> pixels;
        std::string packed;
    } cases[] = {
        {std::vector<uint32_t>(4, 0x808080), from_bytes({204, 128})},
        {std::vector<uint32_t>(100, 0x050505), from_bytes({255, 5, 255, 5, 255, 5, 255, 5, 240, 5})},
        {{0xC83F01, 0x020304}, from_bytes({193, 200, 2, 63, 3, 1, 4})},
    };
    for (const auto& test : cases) {
        std::string packed;
        pcx_format.append_row(test.pixels, {}, packed);
        EXPECT_EQ(packed, test.packed);
    }
}

TEST_F(PictureFiles, KeepWhatAPictHoldsBeforeItBreaksOff)
{
    const std::string file = Save(write_pict_document);
    const Owned<canvas> read = Open(read_pict_document, file.substr(0, file.size() / 2));
    ASSERT_TRUE(read);
    EXPECT_EQ(Row(*read, 50), Row(*document, 50));
    EXPECT_EQ(Row(*read, 399)[300] & 0xFFFFFF, white);
}

TEST_F(PictureFiles, MeasureAnOlderPictByItsFrame)
{
    // version 1: a black rectangle from 10, 10 to 20, 30 in a frame of 40 rows and 50 columns
    const std::string commands =
        from_bytes({0, 0, 0, 0, 0, 0, 0, 40, 0, 50, 0x11, 1, 0x31, 0, 10, 0, 10, 0, 20, 0, 30, 0xFF});
    const Owned<canvas> read = Open(read_pict_document, std::string(512, '\0') + commands);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->height, 40);
    EXPECT_EQ(read->width, 50);
    EXPECT_EQ(read->resolution, 72);
    EXPECT_EQ(ColourAt(*read, 29, 19), 0u);
    EXPECT_EQ(ColourAt(*read, 30, 19), white);
}

// They would take minutes, or all memory.
TEST_F(PictureFiles, OpenAPictWhoseShapesReachFarOut)
{
    std::string file(512, '\0');
    const auto word = [&file](int value) { file += {char(value >> 8), char(value)}; };
    for (const int value : {0, 0, 0, 40, 50, 0x1101})
        word(value);
    file += '\x0D'; // letters of 20000 pixels
    word(20000);
    file += '\x28';
    word(30);
    word(5);
    file += "\3abc";
    file += '\x61'; // a piece of a large ellipse
    for (const int value : {-32000, -32000, 32000, 32000, 10, 200})
        word(value);
    constexpr int points = 10000;
    file += '\x71';
    word(10 + 4 * points);
    for (int i = 0; i < 4 + 2 * points; i++)
        word(i * 7919 % 65536 - 32768);
    file += '\xFF';
    const Owned<canvas> read = Open(read_pict_document, file);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->height, 40);
}
