#include "ostro/downloads/blowfish.h"

#include <array>
#include <numeric>
#include <vector>

TEST(DataCipher, GivesThePublishedValues)
{
    const std::array<uint8_t, 8> key{0x01, 0x23, 0x45, 0x67, 0x89, 0xab, 0xcd, 0xef};
    ASSERT_TRUE(BlowfishSetKey(key));
    uint32_t left = 0x11111111, right = 0x11111111;
    BlowfishEncryptBlock(left, right);
    EXPECT_EQ(left, 0x61F9C380u);
    EXPECT_EQ(right, 0x2281B096u);
    std::array<uint8_t, 8> block;
    block.fill(0x11);
    EXPECT_TRUE(BlowfishEncryptBuffer(block));
    EXPECT_EQ(block, (std::array<uint8_t, 8>{0x80, 0xC3, 0xF9, 0x61, 0x96, 0xB0, 0x81, 0x22}));
}

TEST(DataCipher, WorksOnWholeBlocksAndKeepsItsKey)
{
    std::vector<uint8_t> key(56, 7), plain(13);
    std::iota(plain.begin(), plain.end(), 1);
    ASSERT_TRUE(BlowfishSetKey(key));
    std::vector<uint8_t> buffer = plain;
    EXPECT_TRUE(BlowfishEncryptBuffer(buffer));
    EXPECT_NE(buffer[0], plain[0]);
    EXPECT_TRUE(std::equal(buffer.begin() + 8, buffer.end(), plain.begin() + 8));
    EXPECT_FALSE(BlowfishSetKey(std::vector<uint8_t>(57, 1)));
    EXPECT_FALSE(BlowfishSetKey({}));
    EXPECT_TRUE(BlowfishDecryptBuffer(buffer));
    EXPECT_EQ(buffer, plain);
    EXPECT_FALSE(BlowfishEncryptBuffer(std::span(buffer).first(7)));

    const std::array<uint8_t, 3> short_key{1, 2, 3}; // repeated, so its double is the same key
    ASSERT_TRUE(BlowfishSetKey(short_key));
    BlowfishEncryptBuffer(buffer);
    ASSERT_TRUE(BlowfishSetKey(std::array<uint8_t, 6>{1, 2, 3, 1, 2, 3}));
    BlowfishDecryptBuffer(buffer);
    EXPECT_EQ(buffer, plain);
}
