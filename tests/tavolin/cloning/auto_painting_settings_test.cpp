#include "tavolin/cloning/auto_painting_settings.h"

namespace
{

TEST(AutoPaintingSettings, ComeBackFromTheirRecord)
{
    AutoPaintingSettings settings;
    settings.brush_category = "Öls";
    settings.mode = AutoStrokeMode::Smart;
    settings.stroke_name = "Fine";
    settings.passes[3].brush_variant = "Round";
    const std::vector<uint8_t> record = write_auto_painting_record(settings);
    EXPECT_EQ(std::vector<uint8_t>(&record[0x2E54], &record[0x2E58]), (std::vector<uint8_t>{0, 0, 0xC0, 0}));
    AutoPaintingSettings read;
    ASSERT_TRUE(read_auto_painting_record(record, read));
    EXPECT_EQ(read, settings);
}

TEST(AutoPaintingSettings, SurviveAnyRecord)
{
    AutoPaintingSettings read;
    EXPECT_TRUE(read_auto_painting_record(std::vector<uint8_t>(auto_painting_record_size, 0x7F), read));
    EXPECT_EQ(read.passes.size(), 20u);
    EXPECT_EQ(read.brush_category.size(), 256u);
    EXPECT_TRUE(read_auto_painting_record(std::vector<uint8_t>(auto_painting_record_size, 0xFF), read));
    EXPECT_TRUE(read.passes.empty());
    EXPECT_FALSE(read_auto_painting_record(std::vector<uint8_t>(100), read));
}

} // namespace
