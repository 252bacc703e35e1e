#include "platform/screen/answers.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/commands/menu_command_button.h"
#include "tavolin/materials/material_commands.h"
#include "tavolin/palettes/custom_palettes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/app/short_files.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/painting/painter.h"

#include <sstream>

using namespace Mivex::Daubery::Commands;

namespace
{

std::unique_ptr<CustomPaletteData> palette(int16_t number, const char* name, const char* command)
{
    auto made = std::make_unique<CustomPaletteData>(number, name);
    made->buttons.push_back({std::make_unique<CCmdMenuCmd>(command), nullptr});
    return made;
}

struct CustomButtons : Painter {
};

} // namespace

TEST(CustomPalettes, ComeBackFromTheirText)
{
    std::vector<std::unique_ptr<CustomPaletteData>> palettes;
    palettes.push_back(palette(100, "Inks", "MenuEdit|Undo"));
    palettes.push_back(palette(101, "Washes", "MenuEdit|Redo"));
    palettes.front()->buttons.push_back({std::make_unique<CCmdSetPaper>("Papers.papers", "Linen", "Linen"), nullptr});
    std::stringstream all, one;
    write_custom_palettes(palettes, all);
    const std::vector<CustomPaletteData> read = read_custom_palettes(all);
    ASSERT_EQ(read.size(), 2U);
    EXPECT_EQ(read[0].name, "Inks");
    ASSERT_EQ(read[0].buttons.size(), 2U);
    EXPECT_EQ(read[0].buttons[1].command->Words(), palettes[0]->buttons[1].command->Words());

    write_custom_palettes({&palettes[1], 1}, one);
    const std::vector<CustomPaletteData> alone = read_custom_palettes(one);
    ASSERT_EQ(alone.size(), 1U);
    EXPECT_EQ(alone[0].name, "Washes");
}

// Those behind a button that changes its width would move below the hand.
TEST_F(CustomButtons, ThatUndoKeepTheirNames)
{
    const CCmdMenuCmd undo("MenuEdit|Undo"), redo("MenuEdit|Redo");
    const std::wstring undo_name = undo.Label(), redo_name = redo.Label();
    Stroke({At(100, 100), At(200, 100)});
    EXPECT_EQ(undo.Label(), undo_name);
    undo_last(false);
    EXPECT_EQ(redo.Label(), redo_name);
}

class KeptPalettes : public Contents
{
};

TEST_F(KeptPalettes, AreWrittenAtTheEndWhenTheDiskWasFull)
{
    contents_start_check(false);
    ASSERT_TRUE(open_main_contents());
    load_custom_palettes();
    std::vector<std::unique_ptr<CustomPaletteData>> palettes;
    palettes.push_back(palette(100, "Inks", "MenuEdit|Undo"));
    palettes.push_back(palette(101, "Washes", "MenuEdit|Redo"));
    std::ofstream given(top / "given.pal");
    write_custom_palettes(palettes, given);
    given.close();

    const fs::path kept = to_path(GetContentsManager().GetFolderPath(FolderKind::User)) / "CustomPalettes.txt";
    const ShippedDialogs alerts;
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {1, {}});
    {
        const ShortFiles disk(0);
        ASSERT_TRUE(open_custom_palette_file(to_wide(top / "given.pal")));
        EXPECT_FALSE(has_queued_answer(Question::Alert));
        EXPECT_FALSE(fs::exists(kept));
    }
    save_custom_palettes();
    std::ifstream file(kept);
    EXPECT_EQ(read_custom_palettes(file).size(), 2U);
    fs::remove(kept);
    load_custom_palettes();
}

TEST(CustomPalettes, LeaveOutWhatIsDamaged)
{
    std::istringstream text("Custom Palette\r100\rEmpty\rButton\rNobody\r99999\rx\rButton\rCommand\r0\r\rnonsense");
    EXPECT_TRUE(read_custom_palettes(text).empty());
}
