#include "riplib/picture_database.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_zoom.h"
#include "tests/tavolin/views/document_window_fixture.h"

struct GridOnScreen : DocumentOnScreen {
    std::vector<uint32_t> WholeView()
    {
        const Rect& content = View().content_rect;
        POINT corner = {content.left, content.top};
        ClientToScreen(document->window->native, &corner);
        std::vector<uint32_t> shown;
        for (int v = 0; v < content.bottom - content.top; ++v)
            for (int h = 0; h < content.right - content.left; ++h)
                shown.push_back(screen.Pixel(corner.x + h, corner.y + v));
        return shown;
    }

    // What was in sight is moved, and the rest drawn beside it. Edges of slanting lines may differ by a trace.
    bool LooksAsDrawnAnewAfterScrolling(int dx, int dy, int trace = 0)
    {
        screen.RunUntilIdle();
        Area().ScrollBy(dx, dy, true);
        screen.RunUntilIdle();
        const std::vector<uint32_t> scrolled = WholeView();
        document->UpdateView();
        screen.RunUntilIdle();
        return std::ranges::equal(scrolled, WholeView(), [trace](uint32_t a, uint32_t b) {
            const auto differ = [&](int shift) { return std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)); };
            return std::max({differ(0), differ(8), differ(16)}) <= trace;
        });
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
            EXPECT_TRUE(LooksAsDrawnAnewAfterScrolling(137, -61)) << zoom << with_grid;
        }
        toggle_grid();
    }
}

TEST_F(GridOnScreen, TheHorizonHasNoGapWhereTheWindowEnded)
{
    current_grid() = {};
    show_perspective_grid();
    EXPECT_TRUE(LooksAsDrawnAnewAfterScrolling(-37, 21, 2));
    toggle_perspective_grid();
    EXPECT_FALSE(grid_is_shown());
}

TEST_F(GridOnScreen, PicturesBeyondTheScrollBarsAreScrolledWhole)
{
    Stroke({At(10, 10), At(590, 290)});
    set_view_scale(0x10000, Area());
    zoom_view_about(Area(), {470, 891}, 0x40000);
    zoom_view_about(Area(), {28, 623}, 0x4000);
    EXPECT_TRUE(LooksAsDrawnAnewAfterScrolling(-196, -74));
}
