#include "tavolin/base/dialogs/dialog_slider.h"

#include "platform/toolbox/dialog_items.h"
#include "tests/platform/toolbox/toolbox_session.h"

namespace
{

struct SliderInDialog : testing::Test, ToolboxSession {
    SliderInDialog()
    {
        DialogTemplate form;
        form.bounds = {100, 200, 200, 600};
        dialog = make_dialog(form, {{{20, 20, 44, 320}, userItem, "", 0}}, nullptr);
        MacShowWindow(dialog);
        Settle();
    }
    ~SliderInDialog() override { DisposeDialog(dialog); }

    // Two taps on the arrow that steps up; the second one lasts for so many samples of the pen.
    Fixed StepsOfTwoTaps(uint32_t held, uint32_t lifted, int samples = 1)
    {
        Fixed value = 0;
        DialogSlider slider(dialog, 1, {0, 100, 1}, value);
        screen.Advance(1000);
        const auto move_pen = [&](bool down, uint32_t then) {
            screen.Pen({.x = 200 + 313, .y = 100 + 32, .device = PenDevice::Pen, .down = down});
            screen.Advance(then);
        };
        move_pen(true, held);
        move_pen(false, lifted);
        for (int i = 0; i < samples; ++i)
            move_pen(true, held);
        move_pen(false, 0);
        for (EventRecord event; GetNextEvent(everyEvent, &event);)
            if (event.what == mouseDown) {
                MacSetPort(dialog);
                GlobalToLocal(&event.where);
                slider.TrackClick(event.where);
            }
        return value;
    }

    DialogPtr dialog;
};

} // namespace

TEST_F(SliderInDialog, StepsOnceWhenAPensTipBounces)
{
    EXPECT_EQ(StepsOfTwoTaps(15, 20), 1);
    EXPECT_EQ(StepsOfTwoTaps(50, 100), 2);
    EXPECT_GT(StepsOfTwoTaps(15, 20, 20), 2) << "held";
}
