#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/layers.h"
#include "tavolin/effects/esoterica/growth.h"
#include "tavolin/effects/fractal_pattern.h"
#include "tavolin/effects/surface/spot_colour.h"
#include "tavolin/effects/tonal/equalize.h"
#include "tavolin/undo/undo_commands.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <utility>

namespace
{

// Dialogs over the picture that they work on.
struct WorkingDialogs : DocumentOnScreen {
    WorkingDialogs()
    {
        const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        file = OpenResFileW((program / "Resources/11.2/EN/Tavolin.rsr").wstring(), kReadResources);
        session_init();
    }
    ~WorkingDialogs() override { CloseResFile(file); }

    // At a part of its width.
    POINT On(int16_t item, double part)
    {
        Rect place = {};
        GetDialogItem(FrontWindow(), item, nullptr, nullptr, &place);
        const Point corner = window_global_origin(FrontWindow());
        return {corner.h + place.left + int(part * (place.right - place.left)),
                corner.v + (place.top + place.bottom) / 2};
    }

    void PullAndAccept(int16_t slider, double from, double to)
    {
        screen.WhenWaiting([this, slider, from, to, pulled = false]() mutable {
            if (std::exchange(pulled, true))
                return false;
            screen.Drag(On(slider, from), On(slider, to));
            screen.TypeKey(VK_RETURN);
            return true;
        });
    }

    // Does one thing each time the dialog waits, accepts it, and plays that after Undo: as one step, too.
    void ExpectTheSameWhenPlayed(void (*command)(), const std::vector<std::function<void()>>& deeds)
    {
        screen.WhenWaiting([&, next = size_t(0)]() mutable {
            if (next > deeds.size())
                return false;
            if (next == deeds.size())
                screen.TypeKey(VK_RETURN);
            else
                deeds[next]();
            ++next;
            return true;
        });
        const auto look = [this] { return std::pair(Pixels(*document), list_count(&document->members)); };
        const auto before = look();
        const std::unique_ptr<ScriptSession> recorded =
            session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        command();
        recorded->live = false;
        session_finish(*recorded);
        const auto after = look();
        EXPECT_NE(after, before);
        undo_last(false);
        EXPECT_EQ(look(), before);
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(look(), after);
        undo_last(false);
        EXPECT_EQ(look(), before);
    }

    int16_t file;
};

TEST_F(WorkingDialogs, GrowthPaintsTheSameFigures)
{
    ExpectTheSameWhenPlayed(growth_command, {[this] { screen.Drag(OnScreen(40, 200), OnScreen(70, 200)); },
                                             [this] { screen.Drag(OnScreen(60, 240), OnScreen(60, 270)); }});
}

TEST_F(WorkingDialogs, SerigraphyWithSeveralInksIsOneStep)
{
    const auto apply = [this](uint32_t ink) {
        return [this, ink] {
            set_main_and_additional_colors(ink, ink);
            const POINT button = On(12, 0.5);
            screen.Click(button.x, button.y);
        };
    };
    fill_picture_rect(document, {0, 0, 300, 60}, 0, true, false);
    ExpectTheSameWhenPlayed(spot_color_command, {apply(0xC02020), apply(0x2020C0)});
}

TEST_F(WorkingDialogs, EqualizeGetsBrighterToTheRight)
{
    constexpr int16_t brightness = 4;
    fill_picture_rect(document, {0, 0, 300, 200}, 0, true, false);
    fill_picture_rect(document, {0, 200, 300, 400}, 0x808080, true, false);
    PullAndAccept(brightness, 0.5, 0.7);
    equalize_command();
    EXPECT_GT(Pixel(300, 100) & 0xFF, 0x90u);
}

TEST_F(WorkingDialogs, FractalPatternsHaveGrainAtTheSmallestSize)
{
    constexpr int16_t feature_size = 5;
    PullAndAccept(feature_size, 0.5, 0);
    make_fractal_pattern_command();
    ASSERT_NE(current_document(), document);
    const std::vector<uint32_t> pixels = Pixels(*current_document());
    EXPECT_NE(std::ranges::max(pixels), std::ranges::min(pixels));
}

} // namespace
