#include "tavolin/materials/looks.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

class SavedMaterials : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        session_init();
        contents_start_check(false);
        open_main_contents();
        ASSERT_TRUE(open_last_look_library());
    }
    void TearDown() override
    {
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }

    static void Store(ContentName library, OSType type, const std::string& name, const std::vector<uint8_t>& record)
    {
        int16_t id = -1;
        ASSERT_TRUE(
            write_resource_bytes(GetContentsManager().Record(library).GetRefNum(), record, type, id, name, false));
    }
};

} // namespace

// Whoever plays the recording may not have the look.
TEST_F(SavedMaterials, LooksAreRecordedByWhatTheyDo)
{
    Store(ContentName::LookLibrary, 'BLKS', "Blue", all_bytes_of(*script_of("color red 0 green 0 blue 255")));
    EXPECT_EQ(look_names(), std::vector<std::string>{"Blue"});
    reset_colors();
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recording->live = true;
    ASSERT_TRUE(apply_look("Blue"));
    EXPECT_EQ(current_colors().main.rgb, 0x0000FFu);
    EXPECT_NE(text_of(*session_reopen(*recording)).find("color red 0 green 0 blue 255"), std::string::npos);
    EXPECT_FALSE(apply_look("Green"));
}

// Their scripts begin with the tool that selected what they show.
TEST_F(SavedMaterials, LooksPutTheBrushIntoTheHand)
{
    new_tool(ToolKind::Brush);
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    script->live = true;
    new_tool(ToolKind::RectangularSelection);
    script->live = false;
    session_finish(*script);
    Store(ContentName::LookLibrary, 'BLKS', "Selected", all_bytes_of(*session_reopen(*script)));
    new_tool(ToolKind::Brush);
    ASSERT_TRUE(apply_look("Selected"));
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush);
}

TEST_F(SavedMaterials, OlderStrokesLackTheRotationOfThePen)
{
    constexpr size_t older_point = 28;
    std::vector<uint8_t> record(2 + 2 * older_point);
    put_native<int16_t>(record, 0, 2);
    put_native<int32_t>(record, 2, -10 * 65536);
    put_native<int32_t>(record, 2 + older_point, 10 * 65536);
    put_native<int32_t>(record, 2 + older_point + 24, 77); // the wheel
    Store(ContentName::SupportResourceFile, 'STRK', "Dash", record);
    ASSERT_TRUE(load_stroke_by_name("Dash"));
    const std::vector<BrushSavePnt>& points = recorded_stroke().list.Points();
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[1].x, 10 * 65536);
    EXPECT_EQ(points[1].wheel, 77);
    EXPECT_EQ(points[1].rotation, 0);
    EXPECT_FALSE(load_stroke_by_name("Missing"));
}
