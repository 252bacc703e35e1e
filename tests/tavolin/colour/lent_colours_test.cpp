#include "tavolin/colour/lent_colours.h"

#include "tavolin/painting/sample_painting.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

struct LentToADialog : Painter {
    LentToADialog()
    {
        session_init();
        set_main_and_additional_colors(0x112233, 0x445566);
        select_main_color(false);
    }
    ~LentToADialog() override { reset_colors(); }
};

} // namespace

TEST_F(LentToADialog, TellWhatIsChosenAndComeBack)
{
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    script->live = true;
    std::vector<std::pair<bool, uint32_t>> chosen;
    {
        LentColours colours(0xFF0000, 0x00FF00, [&](bool is_main, uint32_t rgb) { chosen.emplace_back(is_main, rgb); });
        EXPECT_EQ(current_colors().main.rgb, 0xFF0000u);
        select_main_color(true);
        set_selected_color_rgb(0x0000FF);
        colours.Show(0x0000FF, 0xABCDEF);
        select_main_color(false);
        set_selected_color_rgb(0x123456);
    }
    EXPECT_EQ(chosen, (std::vector<std::pair<bool, uint32_t>>{{true, 0x0000FF}, {false, 0x123456}}));
    EXPECT_EQ(current_colors().main.rgb, 0x112233u);
    EXPECT_EQ(current_colors().additional.rgb, 0x445566u);
    EXPECT_FALSE(main_color_is_selected());
    session_finish(*script);
    ScriptRecordHeader header;
    EXPECT_NE(session_get_header(*session_reopen(*script), header), ScriptRead::Done) << "scripts need none of it";
}

// Or strokes would take other numbers than those that are played, where no dialog opens.
TEST_F(LentToADialog, LeaveTheNumbersOfBrushesWhoseColourVaries)
{
    BrushVariant varying = PlainBrush();
    varying.dab_type = DabType::Rendered;
    varying.h_jitter = 0.5f;
    Use(varying);
    Stroke({At(100, 100), At(110, 100)}); // brings the brush
    const int32_t before = random_state();
    {
        LentColours colours(0xFF0000, 0x00FF00, [](bool, uint32_t) {});
    }
    EXPECT_EQ(random_state(), before);
    Use(PlainBrush());
}

// Lists of papers and brushes paint one for each row that they show.
TEST_F(LentToADialog, AreNotChosenByTheSamplesOfBrushes)
{
    std::vector<uint32_t> chosen;
    const ColourChoices choices(FollowedColour::Main, [&](uint32_t rgb) { chosen.push_back(rgb); });
    {
        LentColours colours(0xFF0000, 0x00FF00, [&](bool, uint32_t rgb) { chosen.push_back(rgb); });
        const SamplePainting sample(PlainBrush(), 20, 10, 0xFFFFFF, 0xFFFFFF, 0x0000FF);
        EXPECT_EQ(current_colors().main.rgb, 0x0000FFu);
    }
    EXPECT_TRUE(chosen.empty());
    select_main_color(true);
    set_selected_color_rgb(0xABCDEF);
    EXPECT_EQ(chosen, std::vector<uint32_t>{0xABCDEF});
}
