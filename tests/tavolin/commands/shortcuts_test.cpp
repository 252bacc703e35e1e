#include "tavolin/commands/shortcuts.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/events.h"
#include "platform/windows/command_key.h"
#include "platform/windows/input.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/engine/engine_state.h"

#include <gtest/gtest.h>

namespace
{

EventRecord pressed_key(uint16_t held, wchar_t typed, CommandKey meant)
{
    EventRecord event = {};
    event.what = keyDown;
    event.message = key_message_of(meant.digit ? meant.digit : VK_PROCESSKEY, typed) | packed_key(meant)
                                                                                           << command_key_in_event;
    event.modifiers = held;
    return event;
}

struct PressedKey {
    const char* where;
    uint16_t held;
    wchar_t typed;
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
    EXPECT_EQ(command_of_key(pressed_key(key.held, key.typed, key.meant)), key.command) << key.where;
}

INSTANTIATE_TEST_SUITE_P(
    , KeysOfTheWorld,
    testing::Values(PressedKey{"Russian B", 0, L'и', {'b', 0}, "Toolbox|Brush"},
                    PressedKey{"Hebrew Ctrl+Q", cmdKey, '/', {'q', 0}, "MenuFile|Exit"},
                    PressedKey{"French Ctrl+0", cmdKey, L'à', {0, '0'}, "MenuWindow|Zoom_To_Fit"},
                    PressedKey{"Turkish I", 0, L'ı', {0, 0}, "Toolbox|Dropper"},
                    PressedKey{"Turkish Ctrl+Shift+İ", cmdKey | shiftKey, L'İ', {0, 0}, "MenuSelect|Invert"},
                    PressedKey{"French Shift+4", shiftKey, '4', {0, '4'}, "MenuOther|Set_Opacity_to_40%"},
                    PressedKey{
                        "German Ctrl+/", cmdKey | shiftKey, '/', {0, '7'}, "MenuSurfaceControl|Apply_Surface_Tex"},
                    PressedKey{"German {", 0, '{', {0, 0}, "MenuOther|Decrease_Brush_Size_By10"},
                    PressedKey{"American Shift+4", shiftKey, '$', {0, '4'}, ""},
                    PressedKey{"American Ctrl+Shift+0", cmdKey | shiftKey, ')', {0, '0'}, ""},
                    PressedKey{"Shift and a letter", shiftKey, 'B', {0, 0}, ""}));

// A command's key is not taken without a question, and no two letters become one key.
TEST(KeysToGive, AreThoseThatCommandsGoBy)
{
    struct Case {
        const char* where;
        uint16_t held;
        wchar_t typed;
        CommandKey meant;
        ShortcutCode given;
    };
    constexpr Case cases[] = {
        {"French Ctrl+2", cmdKey, L'é', {0, '2'}, shortcut_cmd | '2'},
        {"French Ctrl+Shift+2", cmdKey | shiftKey, L'2', {0, '2'}, shortcut_cmd | shortcut_shift | '2'},
        {"Czech Ctrl+Alt+4", cmdKey | optionKey, L'č', {0, '4'}, shortcut_cmd | shortcut_alt | '4'},
        {"German Ctrl+/", cmdKey | shiftKey, L'/', {0, '7'}, shortcut_cmd | '/'},
        {"German Ctrl+Ö", cmdKey, L'ö', {0, 0}, shortcut_cmd | 0x9A},
        {"Turkish Ctrl+I", cmdKey, L'ı', {0, 0}, shortcut_cmd | 'i'},
        {"Turkish Ctrl+Ş", cmdKey, L'ş', {0, 0}, 0},
        {"American Ctrl+?", cmdKey | shiftKey, L'?', {0, 0}, shortcut_cmd | shortcut_shift | '?'},
    };
    ASSERT_TRUE(ReloadCommandTables());
    for (const Case& key : cases)
        EXPECT_EQ(shortcut_to_give(pressed_key(key.held, key.typed, key.meant)), key.given) << key.where;
}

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
