#include "riplib/picture_database.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_zoom.h"
#include "tests/tavolin/views/document_window_fixture.h"

struct GridOnScreen : DocumentOnScreen {
    // A row and a column across the window.
    std::vector<uint32_t> Cross()
    {
        constexpr int16_t inside = 100;
        const Rect& content = View().content_rect;
        const int16_t row = content.top + inside, column = content.left + inside;
        std::vector<uint32_t> shown;
        const auto add = [&](int16_t v, int16_t h) {
            POINT point = {h, v};
            ClientToScreen(document->window->native, &point);
            shown.push_back(screen.Pixel(point.x, point.y));
        };
        for (int16_t h = content.left; h < content.right; ++h)
            add(row, h);
        for (int16_t v = content.top; v < content.bottom; ++v)
            add(v, column);
        return shown;
    }
};

TEST_F(GridOnScreen, ComesAndGoesAtOnce)
{
    current_grid() = {};
    toggle_grid();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 30), 0x8080FFu);
    toggle_grid();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 30), 0xFFFFFFu);
}

// What was in sight is moved, and the rest drawn beside it.
TEST_F(GridOnScreen, ScrolledPicturesGoOnWithoutASeam)
{
    std::vector<uint32_t> row(size_t(document->width));
    for (int v = 0; v < document->height; ++v) {
        for (size_t h = 0; h < row.size(); ++h)
            row[h] = uint32_t(h * 0x050301 ^ size_t(v) * 0x010307) & 0xFFFFFF;
        document->pixels->pb_put(v, 0, document->width, row.data());
    }
    current_grid() = {};
    for (const bool with_grid : {false, true}) {
        for (const double zoom : {0.25, 0.3333, 0.75, 1.5, 2.5, 5.0, 10.0}) {
            set_view_scale(Fixed(zoom * 65536), Area());
            document->UpdateView();
            screen.RunUntilIdle();
            Area().ScrollBy(137, -61, false);
            screen.RunUntilIdle();
            const std::vector<uint32_t> scrolled = Cross();
            document->UpdateView();
            screen.RunUntilIdle();
            EXPECT_EQ(scrolled, Cross()) << zoom << with_grid;
        }
        toggle_grid();
    }
}
