#include "tests/tavolin/scripts/script_texts.h"

#include "tavolin/fills/paint_bucket.h"
#include "tavolin/fills/paint_bucket_script.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/fill_source.h"

namespace
{

struct FillScripts : testing::Test {
    FillScripts() { session_init(); }
    ~FillScripts() override
    {
        set_bucket_options({});
        set_fill_source(FillSource::Colour);
    }
};

} // namespace

TEST_F(FillScripts, ReadAsTheyAreWritten)
{
    const std::pair<const char*, const char*> texts[] = {
        {"fill", "fill with 0"},
        {"fill_3 with 1", "fill_3 with 1"},
        {"opac_fill_3 with 2 opacity 0.5", "opac_fill_3 with 2 opacity  0.50000"},
        {"gradation_options type 3 order 1 angle 90 spirality 1",
         "gradation_options type 3 order 1 angle   90.00 spirality  1.000"},
        {"new_express_in_image bias 2", "new_express_in_image bias  1.00000"},
        {"pattern_options pattern_type 1 offset 0.25", "pattern_options pattern_type 1 offset 0.250"},
        {"paint_bucket_options_5 layer 0 with 1 tolerance 300 feather 4 antialias 1",
         "paint_bucket_options_5 layer 0 with 1 tolerance 255 feather 4 antialias 1"},
        {"seed_fill_data hue min 200 max 20 wraps saturation min 1 max 2 value min 3 max 4",
         "seed_fill_data hue min 200 max 20 wraps saturation min 1 max 2 value min 3 max 4"},
        {"custom_tile using 2 red1 17 green1 34 blue1 51 use_grout 1 blur_radius 2 blur_passes 1 thickness 3 "
         "brick_width 12 brick_height 6 angle 45 scale 10.5 threshold 128",
         "custom_tile using 2 red1 17 green1 34 blue1 51 use_grout 1 blur_radius 2 blur_passes 1 thickness 3 "
         "brick_width 12 brick_height 6 angle 45.0 scale 10.5 threshold 128"},
        {"gradation_body \"Gradients.GRD\" \"Dawn\" size 4\n  hex_data  0A0B0C0D",
         "gradation_body \"Gradients.GRD\" \"Dawn\" size 4\n  hex_data  0A0B0C0D"},
    };
    for (const auto& [written, printed] : texts)
        EXPECT_EQ(text_of(*script_of(written)), std::string(printed) + "\n");
}

TEST_F(FillScripts, KnowTheOptionsOfOlderPrograms)
{
    play_text("paint_bucket_options what 4 with 3 direction 6");
    EXPECT_TRUE(bucket_options().between_lines);
    EXPECT_EQ(fill_source(), FillSource::CloneSource);
    EXPECT_EQ(current_gradation().angle, 0);
    play_text("paint_bucket_options what 0 with 2 direction 0");
    EXPECT_EQ(fill_source(), FillSource::Gradation);
    EXPECT_TRUE(current_gradation().of_current_colours);
    EXPECT_EQ(current_gradation().angle, Gradation::full_turn / 4);
    play_text("paint_bucket_options_3 layer 0 with 1");
    EXPECT_EQ(fill_source(), FillSource::Colour);
    EXPECT_EQ(bucket_options().tolerance, 0);
}

TEST_F(FillScripts, TellWhatCountsAsALine)
{
    BucketOptions options;
    options.between_lines = true;
    options.line_threshold = 0x8000;
    set_bucket_options(options);
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto only(*recorded);
        record_bucket_click({}, {});
    }
    session_finish(*recorded);
    EXPECT_NE(text_of(*session_reopen(*recorded)).find("mask_threshold_slider 50 percent"), std::string::npos);
}

// Fills in scripts name what they pour.
TEST_F(FillScripts, LeaveThePaintersChoiceAlone)
{
    fill_with_chosen(FillSource::Gradation);
    EXPECT_EQ(fill_source(), FillSource::Gradation);
    set_fill_source(FillSource::Colour);
    play_text("gradation_options type 3 order 1 angle 90 spirality 1");
    EXPECT_EQ(fill_source(), FillSource::Colour);
}
