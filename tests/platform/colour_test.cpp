#include <vector>

#include "platform/colour/profiles.h"

TEST(ColorProfiles, ConvertSrgbToItselfAndKeepTheFourthByte)
{
    const std::vector<uint8_t> bytes = make_srgb_profile();
    const HPROFILE profile = OpenColorProfileW({{}, bytes});
    ASSERT_NE(profile, nullptr);
    const HPROFILE chain[] = {profile, profile, profile};
    const uint32_t intents[] = {INTENT_PERCEPTUAL, INTENT_RELATIVE_COLORIMETRIC, INTENT_PERCEPTUAL};
    for (int count = 2; count <= 3; count++) {
        const HTRANSFORM transform = CreateMultiProfileTransform(chain, count, intents, count);
        ASSERT_NE(transform, nullptr);
        std::vector<uint32_t> pixels = {0x12345678, 0xFFFFFFFF, 0x00000000, 0x80FF8000};
        const std::vector<uint32_t> before = pixels;
        EXPECT_TRUE(
            TranslateBitmapBits(transform, pixels.data(), BM_xRGBQUADS, 2, 2, 8, pixels.data(), BM_xRGBQUADS, 8));
        for (size_t i = 0; i < pixels.size(); i++)
            for (int shift = 0; shift < 32; shift += 8)
                EXPECT_NEAR(int(pixels[i] >> shift & 0xFF), int(before[i] >> shift & 0xFF), shift == 24 ? 0 : 1);
        EXPECT_FALSE(
            TranslateBitmapBits(transform, pixels.data(), BM_CMYKQUADS, 2, 2, 8, pixels.data(), BM_xRGBQUADS, 8));
        DeleteColorTransform(transform);
    }
    CloseColorProfile(profile);
}

TEST(ColorProfiles, HandOutTheBytesOfTheirFile)
{
    std::vector<uint8_t> bytes = make_srgb_profile();
    const HPROFILE profile = OpenColorProfileW({{}, bytes});
    uint32_t size = 0;
    EXPECT_FALSE(GetColorProfileFromHandle(profile, nullptr, &size));
    EXPECT_EQ(size, bytes.size());
    std::vector<uint8_t> copy(size);
    EXPECT_TRUE(GetColorProfileFromHandle(profile, copy.data(), &size));
    EXPECT_EQ(copy, bytes);

    constexpr OSType description = 0x64657363;
    EXPECT_TRUE(GetColorProfileElement(profile, description, 0, &size, nullptr));
    std::vector<uint8_t> element(size);
    EXPECT_TRUE(GetColorProfileElement(profile, description, 0, &size, element.data()));
    EXPECT_EQ(std::string(element.begin(), element.begin() + 4), "mluc");
    EXPECT_FALSE(GetColorProfileElement(profile, 0x12345678, 0, &size, nullptr));
    CloseColorProfile(profile);
    bytes.resize(100);
    EXPECT_EQ(OpenColorProfileW({{}, bytes}), nullptr);
}

// Colours that ink can print come back; a grey is printed mostly in black, and never with more ink than dries.
TEST(ColorProfiles, PrintColoursOnAPress)
{
    const std::vector<uint8_t> screen_bytes = make_srgb_profile(), press_bytes = make_press_profile("Press");
    const HPROFILE screen = OpenColorProfileW({{}, screen_bytes}), press = OpenColorProfileW({{}, press_bytes});
    ASSERT_TRUE(screen && press);
    const HPROFILE to_press[] = {screen, press}, to_screen[] = {press, screen};
    const uint32_t intent = INTENT_RELATIVE_COLORIMETRIC;
    const HTRANSFORM print = CreateMultiProfileTransform(to_press, 2, &intent, 1);
    const HTRANSFORM look = CreateMultiProfileTransform(to_screen, 2, &intent, 1);
    for (const uint32_t colour : {0xFFFFFFu, 0x808080u, 0xC83C32u, 0x3C963Cu, 0xDCB496u}) {
        uint32_t inks = 0, seen = 0;
        ASSERT_TRUE(TranslateBitmapBits(print, &colour, BM_xRGBQUADS, 1, 1, 4, &inks, BM_CMYKQUADS, 4));
        ASSERT_TRUE(TranslateBitmapBits(look, &inks, BM_CMYKQUADS, 1, 1, 4, &seen, BM_xRGBQUADS, 4));
        for (int shift = 0; shift < 24; shift += 8)
            EXPECT_NEAR(int(seen >> shift & 0xFF), int(colour >> shift & 0xFF), 6) << std::hex << colour;
    }
    const uint32_t black = 0;
    uint32_t inks = 0;
    TranslateBitmapBits(print, &black, BM_xRGBQUADS, 1, 1, 4, &inks, BM_CMYKQUADS, 4);
    EXPECT_LE((inks >> 24) + (inks >> 16 & 0xFF) + (inks >> 8 & 0xFF) + (inks & 0xFF), 3.3 * 255);
    EXPECT_GE(inks & 0xFF, 200u);
    for (const HTRANSFORM transform : {print, look})
        DeleteColorTransform(transform);
    for (const HPROFILE profile : {screen, press})
        CloseColorProfile(profile);
}
