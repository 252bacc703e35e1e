#include "platform/drawing/bitmap_size.h"
#include "platform/toolbox/text.h"
#include "tests/platform/bytes_read.h"
#include "tests/platform/temporary_folder.h"

#include <filesystem>
#include <fstream>

TEST(Bitmaps, ComeBackFromAnEncodedFile)
{
    const uint32_t pixels[] = {0xFF102030, 0x80FF0000, 0x00000000, 0xFFFFFFFF};
    const auto bitmap = bitmap_from_straight(2, 2, pixels, 2);
    const auto decoded = decode_bitmap(encode_png(*bitmap));
    ASSERT_TRUE(decoded);
    uint32_t read[4];
    read_straight(*decoded, read, 2);
    EXPECT_THAT(read, testing::ElementsAreArray(pixels));
}

TEST(Bitmaps, AreNotMadeFromDamagedFiles)
{
    const uint32_t pixel = 0xFF102030;
    std::vector<uint8_t> cut = encode_png(*bitmap_from_straight(1, 1, &pixel, 1));
    cut.resize(cut.size() / 2);
    EXPECT_FALSE(decode_bitmap(cut));
    EXPECT_FALSE(decode_bitmap({}));

    std::vector<uint8_t> jpeg = {0xFF, 0xD8, 0xFF, 0xE0, 0, 16, 'J', 'F', 'I', 'F'};
    EXPECT_FALSE(decode_bitmap(jpeg));

    std::vector<uint8_t> bmp(60); // claims more rows than it holds
    bmp[0] = 'B', bmp[1] = 'M', bmp[10] = 54, bmp[14] = 40, bmp[18] = 1, bmp[23] = 0x10, bmp[28] = 24;
    EXPECT_FALSE(decode_bitmap(bmp));
}

TEST(Bitmaps, AreNotUnpackedWhenTheyAreTooLarge)
{
    std::vector<uint8_t> bmp(54 + 30 * 20 * 4);
    bmp[0] = 'B', bmp[1] = 'M', bmp[10] = 54, bmp[14] = 40, bmp[18] = 30, bmp[22] = 20, bmp[28] = 32;
    for (const std::vector<uint8_t>& file : {encode_png(NativeBitmap(30, 20)), bmp}) {
        EXPECT_TRUE(decode_bitmap(file, 600));
        EXPECT_FALSE(decode_bitmap(file, 599));
    }
}

TEST(Bitmaps, OtherFilesAreNotReadToTheirEnd)
{
    const TemporaryFolder folder;
    constexpr int64_t size = 32 << 20;
    std::ofstream(folder / "film.mkv") << "\x1A\x45\xDF\xA3";
    std::filesystem::resize_file(folder / "film.mkv", size);
    const int64_t before = bytes_read();
    EXPECT_FALSE(load_bitmap(utf8_to_wide(folder / "film.mkv")));
    EXPECT_LT(bytes_read() - before, size / 2);

    ASSERT_TRUE(save_png(NativeBitmap(3, 2), utf8_to_wide(folder / "picture")));
    const auto picture = load_bitmap(utf8_to_wide(folder / "picture"));
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 3);
}

TEST(Bitmaps, TakeAnAddedColourAndKeepTheirTransparency)
{
    const uint32_t pixels[] = {0x80101010, 0x00000000};
    ColourChange change;
    change.red_added = 1;
    const auto tinted = recoloured_bitmap(*bitmap_from_straight(2, 1, pixels, 2), change);
    EXPECT_EQ(tinted->Row(0)[0] >> 16, 0x8080u); // premultiplied
    EXPECT_EQ(tinted->Row(0)[1], 0u);
}
