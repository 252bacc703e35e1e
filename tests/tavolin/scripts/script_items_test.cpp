#include "tavolin/scripts/script_items.h"

#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_value_dialogs.h"
#include "tavolin/scripts/script_values.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "nxcore/strings/wide_string.h"

namespace
{

ScriptBytes bytes_of(const std::string& text)
{
    std::istringstream lines(text);
    ScriptBytes all;
    for (std::string line; std::getline(lines, line);) {
        const ScriptBytes one = all_bytes_of(*script_of(line));
        all.insert(all.end(), one.begin(), one.end());
    }
    return all;
}

std::string texts_of(const std::vector<ScriptValueDescriptor>& items, const ScriptBytes& script)
{
    std::string all;
    for (const ScriptValueDescriptor& item : items)
        all +=
            std::string(size_t(item.depth), '-') + w_to_utf8(item.name + L"=" + script_value_text(script, item)) + ";";
    return all;
}

} // namespace

TEST(ScriptItems, ShowWhatACommandRecorded)
{
    session_init();
    ScriptBytes script = bytes_of("color red 10 green 20 blue 30\n"
                                  "texture \"Papers\" \"Rough\"\n"
                                  "translate_selection dx -5 dy 7\n"
                                  "preserve_transparency checked\n"
                                  "undo\n");
    EXPECT_EQ(texts_of(script_scan_values(script), script),
              "Main Color=;Paper=;Move Selection=;Preserve Transparency=;Undo=;");
    for (const ScriptValueDescriptor& item : script_scan_values(script))
        toggle_opened(script, item.position);
    const std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    EXPECT_EQ(texts_of(items, script), "Main Color=;-Color=10, 20, 30;"
                                       "Paper=;-Name=\u201CPapers\u201D;-Name=\u201CRough\u201D;"
                                       "Move Selection=;-Dx=-5;-Dy=7;"
                                       "Preserve Transparency=;-Value=on;Undo=;");

    // A longer name moves what follows.
    set_script_number(script, items[6], 300);
    set_script_name_value(script, items[4], "Very Rough Paper");
    EXPECT_EQ(text_of(*read_script_bytes(script)), "color red 10 green 20 blue 30\n"
                                                   "texture \"Papers\" \"Very Rough Paper\"\n"
                                                   "translate_selection dx 300 dy 7\n"
                                                   "preserve_transparency checked\nundo\n");
}

TEST(ScriptItems, KnowTheRangesOfBrushControls)
{
    session_init();
    ScriptBytes script = bytes_of("jitter_slider 1.5\ndab_type 3\nrandom_grain checked\nwind_direction 2.5\n");
    for (const ScriptValueDescriptor& item : script_scan_values(script))
        toggle_opened(script, item.position);
    const std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    ASSERT_EQ(items.size(), 8u);
    EXPECT_EQ(items[1].least, 0);
    EXPECT_EQ(items[1].most, 4);
    EXPECT_EQ(items[3].most, 26);
    EXPECT_EQ(items[5].kind, ScriptValueKind::Flag);
    EXPECT_EQ(script_number(script, items[7]), 2.5);
    set_script_number(script, items[7], 0.25);
    EXPECT_TRUE(text_of(*read_script_bytes(script)).ends_with("wind_direction 0.250000\n"));
}

// The text alone cannot tell whether 0 is a whole number, nor which 1 is which.
TEST(ScriptItems, KnowSettingsByTheirPlace)
{
    session_init();
    ScriptBytes script = bytes_of("magic_wand_options tolerance 32 feather 0 antialias 1 sel_style 0\n"
                                  "super_soften radius 1 wraps 1\ncanvas_rotate 90\n"
                                  "scale_selection xfactor 50 yfactor 100\n");
    for (const ScriptValueDescriptor& item : script_scan_values(script))
        toggle_opened(script, item.position);
    const std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    const auto change = [&](const wchar_t* name, double value) {
        const auto found = std::ranges::find(items, name, &ScriptValueDescriptor::name);
        ASSERT_NE(found, items.end()) << w_to_utf8(name);
        set_script_number(script, *found, value);
    };
    change(L"Feather", 20);
    change(L"Radius", 3);
    change(L"Angle", 45);
    change(L"Yfactor", 200);
    EXPECT_EQ(text_of(*read_script_bytes(script)),
              "magic_wand_options tolerance 32 feather 20 antialias 1 sel_style 0\n"
              "super_soften radius    3.000 wraps 1\ncanvas_rotate  45.00\n"
              "scale_selection xfactor   50.00 yfactor  200.00\n");
}

// Numbers with a point are no whole ones, and some are floats.
TEST(ScriptItems, TellNumbersThatLookAlikeApart)
{
    session_init();
    ScriptBytes script =
        bytes_of("blend perspective 2.5 count 5 ramp_kind 1 color_space 1 arc_length 0 align_starts 0\n"
                 "liquid_ink_options threshold 0.0 amount 0.0\n"
                 "capture_pattern wrap_around 1 half_drop_offset 0.0 name \"Flag\"\n");
    for (const ScriptValueDescriptor& item : script_scan_values(script))
        toggle_opened(script, item.position);
    for (const ScriptValueDescriptor& item : script_scan_values(script))
        if (item.name == L"Perspective" || item.name == L"Amount")
            set_script_number(script, item, 1.5);
        else if (item.name == L"Half Drop Offset")
            set_script_number(script, item, 0.5);
        else if (item.name == L"Name")
            set_script_name_value(script, item, "Star");
    EXPECT_EQ(text_of(*read_script_bytes(script)),
              "blend perspective  1.50000 count 5 ramp_kind 1 color_space 1 arc_length 0 align_starts 0\n"
              "liquid_ink_options threshold 0.00000 amount 1.50000\n"
              "capture_pattern wrap_around 1 half_drop_offset   0.5000 name \"Star\"\n");
}

// As many colors as another value says, and an edge that looks like another number.
TEST(ScriptItems, KnowTheValuesOfAWoodcut)
{
    session_init();
    const std::string sizes = "woodcut black_edge 40.00000 erosion_time 1 erosion_edge  2.00000 heaviness  0.50000 "
                              "color_source 1 n_colors 1 color_edge  3.00000 output_black ";
    const std::string colours = " output_color 1\n  match_color red 250 green 0 blue 0\n"
                                "  fill_color red 255 green 255 blue 0\nend_woodcut\n";
    ScriptBytes script = all_bytes_of(*script_of(sizes + "1" + colours));
    toggle_opened(script, 0);
    const std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    const auto black = std::ranges::find(items, L"Output Black", &ScriptValueDescriptor::name);
    ASSERT_NE(black, items.end());
    set_script_number(script, *black, 0);
    EXPECT_EQ(text_of(*read_script_bytes(script)), sizes + "0" + colours);
}

// More lights than the record holds would end the script there.
TEST(ScriptItems, KeepTheNumbersThatTellHowLongTheRecordIs)
{
    session_init();
    const std::string lighting = "ambient red  0.50 green  0.50 blue  0.50 lights 0\nend_lighting\nundo\n";
    ScriptBytes script = all_bytes_of(*script_of("apply_lighting exposure  1.00 " + lighting));
    toggle_opened(script, 0);
    const std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    ShippedDialogs dialogs;
    const auto edit = [&](const wchar_t* name) {
        const auto found = std::ranges::find(items, name, &ScriptValueDescriptor::name);
        EXPECT_NE(found, items.end()) << w_to_utf8(name);
        dialogs.screen.TypeKey(VK_BACKSPACE);
        dialogs.screen.TypeText(L"2");
        dialogs.screen.TypeKey(VK_RETURN);
        return found != items.end() && edit_script_value(script, *found);
    };
    EXPECT_TRUE(edit(L"Exposure"));
    EXPECT_FALSE(edit(L"Lights"));
    EXPECT_EQ(text_of(*read_script_bytes(script)), "apply_lighting exposure  2.00 " + lighting);
}

TEST(ScriptItems, ShowAStrokeAsOne)
{
    session_init();
    ScriptBytes script(8 * 3);
    script[1] = 1;  // stroke_start
    script[9] = 35; // something inside
    script[17] = 3; // stroke_end
    script[7] = script[15] = script[23] = 8;
    std::vector<ScriptValueDescriptor> items = script_scan_values(script);
    ASSERT_EQ(items.size(), 1u);
    EXPECT_EQ(items[0].size, 24);
    toggle_opened(script, 0);
    items = script_scan_values(script);
    ASSERT_EQ(items.size(), 3u);
    EXPECT_EQ(items[0].size, 8);
    EXPECT_EQ(items[1].depth, 1);
}

TEST(ScriptItems, ShowDamagedRecordsAsFarAsTheyGo)
{
    session_init();
    for (uint16_t opcode = 0; opcode < script_opcode_count; ++opcode)
        for (int payload = 0; payload < 20; payload += 2) {
            ScriptBytes script(size_t(8 + payload), 0xFE);
            const ScriptRecordHeader header = {opcode, 0x8000, 8 + payload}; // opened
            encode_script_value(&header, sizeof header, ScriptValueType::Header, std::span(script).first(8));
            for (const ScriptValueDescriptor& item : script_scan_values(script)) {
                EXPECT_LE(size_t(item.position) + size_t(item.size), script.size()) << opcode << ' ' << payload;
                script_value_text(script, item);
            }
        }
}

TEST(RectMapping, PlacesWhatWasRecordedElsewhere)
{
    const RectMapping twice = make_rect_mapping({0, 0, 10, 10}, {10, 10, 30, 30});
    Point point = {4, 3};
    rect_mapping_map_point(twice, point);
    EXPECT_EQ(point, (Point{18, 16}));
    EXPECT_EQ(rect_mapping_scale_width(twice, -5), -10);

    Point outside = {-32767, 32767};
    rect_mapping_map_point(twice, outside);
    EXPECT_EQ(outside, (Point{0, 32767}));

    EXPECT_FALSE(make_rect_mapping({5, 5, 5, 9}, {0, 0, 10, 10}).active) << "an empty rectangle has no size";
}
