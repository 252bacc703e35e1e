#include "tavolin/brushes/brush_controls.h"

#include "bristlon/dynamic/bristles/bristle_set.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/control_table.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/wind_direction.h"
#include "tavolin/document/layers.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/scripts/script_text.h"
#include "tests/tavolin/painting/painter.h"

#include <set>

namespace
{

class BrushControls : public Painter
{
protected:
    void SetUp() override { session_init(); }

    static bool Call(ScriptMode mode, ScriptSession& session, ScriptTextCursor* text = nullptr, uint16_t id = 0)
    {
        ScriptRecordHeader header;
        if (mode != ScriptMode::ParseText) {
            EXPECT_EQ(session_get_header(session, header), ScriptRead::Done);
            id = header.word2;
        }
        return script_control(id).proc({.mode = mode, .session = &session, .header = header, .text = text});
    }

    static std::string Definition(const BrushVariant& variant)
    {
        std::string text;
        for (const VariantField& field : variant_fields())
            if (field.write)
                text += field.write(variant) + '\n';
        return text;
    }
};

} // namespace

TEST_F(BrushControls, AreAllRecordedAndPlayedBack)
{
    for (const BrushControl& control : brush_controls()) {
        if (control.IsOwnValue())
            continue;
        const uint16_t id = control.id;
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        const BrushVariant before = current_variant();
        const Fixed wanted = script_control(id).wide ? 0x14000 : 1;
        set_brush_control(id, wanted);
        const Fixed reached = brush_control_value(id);
        EXPECT_NEAR(reached, wanted, script_control(id).wide ? 0xC000 : 0) << id; // some fields are whole numbers
        const bool changed = reached != brush_control_value(before, id);
        EXPECT_EQ(variant_differs(current_variant(), before), changed) << id;
        EXPECT_EQ(Definition(current_variant()) != Definition(before), changed) << id;
        session->live = true;
        commit_brush_control(id);
        session->live = false;
        current_variant() = before;
        EXPECT_TRUE(Call(ScriptMode::PlayBack, *session_reopen(*session))) << id;
        EXPECT_EQ(brush_control_value(id), reached) << id;
        Use(before);
    }
}

// The hairs of these brushes stand farther apart in larger ones, until the painter says how far.
TEST_F(BrushControls, SetTheFeatureOfHairsThatFollowTheSize)
{
    constexpr uint16_t feature = 103;
    BrushVariant brush = PlainBrush();
    brush.dab_type = DabType::CamelHair;
    brush.use_feature_map = true;
    brush.min_feature_rad = 10;
    brush.max_feature_rad = 20;
    brush.min_feature_map = 2;
    brush.max_feature_map = 4;
    brush.radius = 15;
    brush.feature_size = 9; // set in vain
    BrushVariant reference = brush;
    reference.feature_size = 1;
    EXPECT_TRUE(changed_brush_controls(brush, reference).empty());
    Use(brush);
    EXPECT_EQ(brush_control_value(feature), 3 << 16);
    set_brush_control(feature, 8 << 16);
    commit_brush_control(feature);
    EXPECT_EQ(bristlon::bristle_spacing(), 8);
    current_variant().radius = 20;
    EXPECT_EQ(bristlon::bristle_spacing(), 8);
    EXPECT_TRUE(current_variant().use_feature_map); // washes lie still by it
    ASSERT_EQ(changed_brush_controls(current_variant(), reference).size(), 1u);
}

// A control that is added needs a number and a title of its own.
TEST_F(BrushControls, CanBeToldApart)
{
    std::set<int> numbers, objects;
    for (const BrushControl& control : brush_controls()) {
        EXPECT_TRUE(numbers.insert(control.id).second) << control.id;
        EXPECT_TRUE(control.object == kNoObjectId || objects.insert(control.object).second) << control.id;
        EXPECT_TRUE(!control.title || StringTable::Instance().Contains(L"Brush Controls", control.title)) << control.id;
    }
}

TEST_F(BrushControls, ReadAndWriteTheirLineOfText)
{
    std::string printed;
    set_script_text_sink([&](std::string_view text) { printed += text; });
    const std::pair<const char*, const char*> lines[] = {
        {"spread_slider", "29 degrees"}, {"bleed_slider", "45 percent"}, {"oil_load_slider", "0.35001"},
        {"wetness_slider", "150"},       {"random_grain", "checked"},    {"liquid_ink_type", "3"}};
    for (const auto& [keyword, value] : lines) {
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        ScriptTextCursor text(std::string(" ") + value);
        ASSERT_TRUE(Call(ScriptMode::ParseText, *session, &text, find_brush_control(keyword))) << keyword;
        printed.clear();
        ASSERT_TRUE(Call(ScriptMode::PrintText, *session_reopen(*session)));
        EXPECT_EQ(printed, std::string(keyword) + " " + value + "\n");
    }
    set_script_text_sink(nullptr);
}

TEST_F(BrushControls, AlignTheCellsOfTheHose)
{
    const StructuredCloneParams cells = {.width = 20, .height = 10, .rank_counts = {2, 1, 1}, .rank_dimensions = 1};
    ASSERT_TRUE(use_nozzle(new_layer(10, 40, 0x123456), cells));
    const uint16_t grid = find_brush_control("use_brush_grid");
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    set_brush_control(grid, 1);
    session->live = true;
    commit_brush_control(grid);
    session->live = false;
    set_brush_control(grid, 0);
    EXPECT_FALSE(current_nozzle().align_to_grid);
    EXPECT_TRUE(Call(ScriptMode::PlayBack, *session_reopen(*session)));
    set_nozzle_scale(0x20000);
    EXPECT_TRUE(current_nozzle().align_to_grid);
    ASSERT_TRUE(use_nozzle(new_layer(10, 40, 0x123456), cells));
    EXPECT_FALSE(current_nozzle().align_to_grid) << "another one";
    forget_nozzle();
}

TEST_F(BrushControls, KeepTheTiltTransitionInOrder)
{
    const uint16_t start = find_brush_control("transition_start");
    const uint16_t finish = find_brush_control("transition_finish");
    set_brush_control(finish, 0x10000);
    set_brush_control(start, 0x13333);
    EXPECT_EQ(brush_control_value(finish), 0x13333);
    set_brush_control(finish, 0x8000);
    EXPECT_EQ(brush_control_value(start), 0x8000);
}

TEST_F(BrushControls, KeepTheWindWithinOneTurn)
{
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    const ScriptKeyword* const wind = find_script_keyword("wind_direction");
    ASSERT_TRUE(wind);
    ScriptTextCursor text(" 7.0");
    ASSERT_TRUE(wind->proc({.mode = ScriptMode::ParseText, .session = session.get(), .text = &text}));
    const auto reader = session_reopen(*session);
    ScriptRecordHeader header;
    ASSERT_EQ(session_get_header(*reader, header), ScriptRead::Done);
    ASSERT_TRUE(wind->proc({.mode = ScriptMode::PlayBack, .session = reader.get(), .header = header}));
    EXPECT_FLOAT_EQ(current_variant().diffuse_direction, 6.2831855f);
    EXPECT_EQ(wind_direction_text(), "359");
}

TEST_F(BrushControls, TakeWhatAnInterfaceObjectHolds)
{
    struct Object : palette_obj {
        explicit Object(int16_t id) : id(id) {}
        int16_t ObjectId() const override { return id; }
        bool HasFixedValue() const override { return !holds_item; }
        bool HasShortValue() const override { return holds_item; }
        Fixed GetFixedValue() const override { return 0x8000; }
        int16_t GetShortValue() const override { return 2; }
        const int16_t id;
        bool holds_item = false;
    };
    Object jitter(152);
    EXPECT_TRUE(set_brush_control_from(jitter));
    EXPECT_EQ(current_variant().jitter, 0.5f);

    Object draw_to(216);
    EXPECT_FALSE(set_brush_control_from(draw_to)); // a pop-up without an item
    draw_to.holds_item = true;
    current_variant().z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::Invert;
    EXPECT_TRUE(set_brush_control_from(draw_to));
    EXPECT_EQ(current_variant().z_drawing_mask,
              ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth | ImpastoDrawFlags::Invert);
    EXPECT_FALSE(set_brush_control_from(Object(kNoObjectId)));
}
