#include "platform/toolbox/memory.h"

#include <cstring>

TEST(Handles, KeepTheirContentsWhenTheyGrow)
{
    const Handle handle = NewHandle(0);
    ASSERT_NE(*handle, nullptr);
    EXPECT_EQ(PtrAndHand("brush", handle, 5), 0);
    SetHandleSize(handle, 1 << 20);
    EXPECT_EQ(GetHandleSize(handle), 1 << 20);
    EXPECT_EQ(std::memcmp(*handle, "brush", 5), 0);
    DisposeHandle(handle);
}

TEST(Handles, RefusedMemoryIsReported)
{
    EXPECT_EQ(NewHandle(-1), nullptr);
    EXPECT_EQ(MemError(), -108);
}

TEST(PackedBytes, ComeBackAndStayWithinTheBound)
{
    std::vector<uint8_t> bytes;
    for (int at = 0; at < 5000; ++at)
        bytes.push_back(uint8_t(at % 700 < 300 ? 7 : at * at >> (at % 3)));
    std::vector<uint8_t> packed(bytes.size() + (bytes.size() + 126) / 127);
    const uint8_t* from = bytes.data();
    uint8_t* to = packed.data();
    PackBits(from, to, int32_t(bytes.size()));
    ASSERT_LE(to, packed.data() + packed.size());

    std::vector<uint8_t> unpacked(bytes.size());
    const uint8_t* end = to;
    from = packed.data();
    to = unpacked.data();
    EXPECT_TRUE(UnpackBits(from, end, to, int32_t(bytes.size())));
    EXPECT_EQ(from, end);
    EXPECT_EQ(unpacked, bytes);
}

TEST(PackedBytes, ThatEndEarlyAreRefused)
{
    const uint8_t packed[] = {0xFE, 9, 5, 1, 2};
    uint8_t bytes[16] = {};
    const uint8_t* from = packed;
    uint8_t* to = bytes;
    EXPECT_FALSE(UnpackBits(from, packed + sizeof packed, to, 9));
    EXPECT_EQ(to, bytes + 3);
    EXPECT_EQ(from, packed + 2);
}
