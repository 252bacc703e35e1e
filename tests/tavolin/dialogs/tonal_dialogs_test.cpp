#include "dialog_fixture.h"

#include "platform/screen/answers.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/tonal/correction_dialog.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct TonalDialogs : DocumentTest {
    Rect PlaceOf(int16_t item)
    {
        Rect place = {};
        GetDialogItem(FrontWindow(), item, nullptr, nullptr, &place);
        const Point corner = window_global_origin(FrontWindow());
        return {int16_t(place.top + corner.v), int16_t(place.left + corner.h), int16_t(place.bottom + corner.v),
                int16_t(place.right + corner.h)};
    }

    std::vector<uint32_t> Shown(const Rect& place)
    {
        std::vector<uint32_t> pixels;
        for (int v = place.top; v < place.bottom; ++v)
            for (int h = place.left; h < place.right; ++h)
                pixels.push_back(shipped.screen.Pixel(h, v));
        return pixels;
    }

    ShippedDialogs shipped;
    ShownPixels view{*document};
};

TEST_F(TonalDialogs, ShowTheControlsOfAModeThatIsChosenAgain)
{
    constexpr int16_t modes = 4, contrast = 17, brightness = 18;
    constexpr int sliders = 1, handles = 4;
    Rect place = {};
    std::vector<std::vector<uint32_t>> shown;
    shipped.screen.WhenWaiting([&] {
        if (shown.empty()) // hidden items lie elsewhere
            place = united_rects(PlaceOf(contrast), PlaceOf(brightness));
        shown.push_back(Shown(place));
        if (shown.size() > 2) {
            shipped.screen.TypeKey(VK_ESCAPE);
            return shown.size() == 3;
        }
        queue_answer(Question::PopUpMenu, {shown.size() == 1 ? handles : sliders, {}});
        const Rect popup = PlaceOf(modes);
        shipped.screen.Click(popup.left + 8, popup.top + 8);
        return true;
    });
    ask_for_correction();
    ASSERT_EQ(shown.size(), 3u);
    EXPECT_NE(shown[1], shown[0]);
    EXPECT_EQ(shown[2], shown[0]);
}

} // namespace
