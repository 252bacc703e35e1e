#include "tavolin/commands/shortcuts.h"

#include "platform/toolbox/events.h"
#include "platform/windows/command_key.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/engine/engine_state.h"

#include <gtest/gtest.h>

namespace
{

struct PressedKey {
    const char* where;
    uint16_t held;
    char typed; // '?': a letter that no shortcut has
    CommandKey meant;
    const char* command;
};

class KeysOfTheWorld : public testing::TestWithParam<PressedKey>
{
};

TEST_P(KeysOfTheWorld, RunTheirCommands)
{
    ASSERT_TRUE(ReloadCommandTables());
    const PressedKey& key = GetParam();
    EventRecord event = {};
    event.what = keyDown;
    event.message = uint8_t(key.typed) | packed_key(key.meant) << command_key_in_event;
    event.modifiers = key.held;
    EXPECT_EQ(command_of_key(event), key.command) << key.where;
}

INSTANTIATE_TEST_SUITE_P(
    , KeysOfTheWorld,
    testing::Values(PressedKey{"Russian B", 0, '?', {'b', 0}, "Toolbox|Brush"},
                    PressedKey{"Hebrew Ctrl+Q", cmdKey, '/', {'q', 0}, "MenuFile|Exit"},
                    PressedKey{"French Ctrl+0", cmdKey, '?', {0, '0'}, "MenuWindow|Zoom_To_Fit"},
                    PressedKey{"French Shift+4", shiftKey, '4', {0, '4'}, "MenuOther|Set_Opacity_to_40%"},
                    PressedKey{
                        "German Ctrl+/", cmdKey | shiftKey, '/', {0, '7'}, "MenuSurfaceControl|Apply_Surface_Tex"},
                    PressedKey{"German {", 0, '{', {0, 0}, "MenuOther|Decrease_Brush_Size_By10"},
                    PressedKey{"American Shift+4", shiftKey, '$', {0, '4'}, ""},
                    PressedKey{"American Ctrl+Shift+0", cmdKey | shiftKey, ')', {0, '0'}, ""},
                    PressedKey{"Shift and a letter", shiftKey, 'B', {0, 0}, ""}));

TEST(HeldKeys, RepeatOnlyCommandsThatGoBySteps)
{
    ASSERT_TRUE(ReloadCommandTables());
    EventRecord key = {};
    key.what = autoKey;
    const auto changes = [&key](char character, const auto& value) {
        const auto before = value();
        key.message = uint8_t(character);
        EXPECT_TRUE(run_shortcut(key)) << character;
        return value() != before;
    };
    reset_colors();
    EXPECT_FALSE(changes('x', [] { return current_colors().main.rgb; }));
    EXPECT_TRUE(changes(']', [] { return current_variant().radius; }));
}

} // namespace
