#include "tavolin/layers/layer_dragging.h"

#include "tests/platform/toolbox/toolbox_session.h"
#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/layers/current_layer.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/undo/undo_steps.h"

namespace
{

constexpr Rect window_content = {100, 100, 400, 500};

// A document in a window on a screen in memory, with one layer.
struct LayerDragging : DocumentTest, ToolboxSession {
    LayerDragging() : view(*document)
    {
        document->window = Open(window_content, kDocumentWindow);
        moved = add_layer({20, 20, 120, 120});
        set_current_layer(document.get(), moved);
        view.Show(0x10000);
        Settle();
        MacSetPort(document->window);
    }
    ~LayerDragging() override
    {
        DisposeWindow(document->window);
        document->window = nullptr;
    }

    // From one picture point to another.
    void Drag(Point from, Point to)
    {
        screen.Drag({window_content.left + from.h, window_content.top + from.v},
                    {window_content.left + to.h, window_content.top + to.v});
        EventRecord press;
        ASSERT_TRUE(GetNextEvent(mDownMask, &press));
        static uint32_t time = 0;
        press.when = time += 1000; // no double click
        drag_layers(document.get(), press, {});
    }

    ShownPixels view;
    layer* moved;
};

TEST_F(LayerDragging, MovesTheLayerWithThePointer)
{
    Drag({50, 50}, {90, 60});
    EXPECT_EQ(moved->bounds.top, 60);
    EXPECT_EQ(moved->bounds.left, 30);
}

TEST_F(LayerDragging, AClickMovesNothing)
{
    Drag({50, 50}, {53, 52});
    EXPECT_EQ(moved->bounds.top, 20);
    EXPECT_EQ(newest_undo_entry(document.get()), nullptr);
}

TEST_F(LayerDragging, OutsideEveryDocumentItMovesNothing)
{
    Drag({50, 50}, {500, 50});
    EXPECT_EQ(moved->bounds.top, 20);
    EXPECT_EQ(view.At(50, 50), 0x00FF0000u);
}

TEST_F(LayerDragging, TheBandSelectsWhatItTouches)
{
    layer* far = add_layer({200, 200, 250, 250});
    unselect_all_layers(document.get());
    screen.Drag({window_content.left + 150, window_content.top + 150},
                {window_content.left + 230, window_content.top + 230});
    EventRecord press;
    ASSERT_TRUE(GetNextEvent(mDownMask, &press));
    track_layer_marquee(document.get(), press);
    EXPECT_TRUE(far->selected);
    EXPECT_FALSE(moved->selected);
}

} // namespace
