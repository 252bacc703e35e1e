#include "bristlon/store/methods.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

namespace
{

// Strokes go to the mask of the current layer.
class MaskPainting : public Painter
{
protected:
    void EditMask()
    {
        create_layer_mask(*document);
        refresh_channels_palette();
        Edit(ChannelKind::LayerMask);
    }
    void EditPixels() { Edit(ChannelKind::Composite); }
    void Edit(ChannelKind kind)
    {
        select_channel_item(document, find_channel_item(*document, kind, 1));
        set_pen_type();
    }

    void PaintLayer(int moved_h, int moved_v)
    {
        ASSERT_TRUE(new_layer_command(false));
        Stroke({At(100, 60), At(300, 200)});
        layer_content_bounds(static_cast<layer*>(document->current_layer), false);
        move_selected_layers(*document, moved_h, moved_v);
    }
    void AddShape(const Rect& area)
    {
        shape* const outline = new_shape_layer(*document);
        make_oval_outline(*outline, area);
        put_layer(*outline, top_of(*document));
        set_current_layer(document, outline);
        get_layer_bounds(*outline);
    }

    uint8_t MaskAt(int16_t h, int16_t v) const
    {
        uint8_t value = 0;
        read_layer_mask_block(*document->current_layer->layer_mask, {v, h, int16_t(v + 1), int16_t(h + 1)}, &value);
        return value;
    }
};

} // namespace

TEST_F(MaskPainting, LandsUnderThePenAndLeavesTheLayerAsLargeAsItIs)
{
    const std::function<void()> places[] = {
        [this] { PaintLayer(0, 0); },
        [this] { PaintLayer(-200, -110); },
        [this] { PaintLayer(700, 20); },
        [this] {
            AddShape({-60, -150, 120, 250});
        }, // it has no pixels whose place would count
        [this] {
            AddShape({160, 300, 420, 900});
        },
    };
    for (const auto& add : places) {
        add();
        SCOPED_TRACE(list_count(&document->members));
        EditMask();
        const Rect bounds = document->current_layer->bounds;
        const auto expect_mask = [&](int under_pen) {
            for (const int16_t h : {20, 300, 580})
                EXPECT_NEAR(MaskAt(h, 280), under_pen, 1) << h;
            EXPECT_EQ(MaskAt(300, 220), 255);
            EXPECT_EQ(document->current_layer->bounds, bounds);
        };
        Stroke({At(10, 280), At(590, 280)});
        expect_mask(0);
        undo_last(false);
        expect_mask(255);
        redo_last();
        expect_mask(0);
        EditPixels();
    }
}

TEST_F(MaskPainting, LeavesTheMethodOfANewLayerToItsFirstPaint)
{
    auto* const painted = static_cast<layer*>(new_layer_command(false));
    const int16_t method = painted->composite_method;
    EditMask();
    Stroke({At(10, 280), At(590, 280)});
    EXPECT_EQ(painted->composite_method, method);
    EditPixels();
    BrushVariant pencil = PlainBrush();
    pencil.pen_type = PaintMethod::Subtractive;
    Use(pencil);
    Stroke({At(10, 100), At(590, 100)});
    EXPECT_EQ(painted->composite_method, 1);
}

TEST_F(MaskPainting, LeavesTheWandWhereItIsPressed)
{
    const ShownPixels view(*document);
    PaintLayer(-50, 70);
    EditMask();
    Stroke({At(10, 280), At(590, 280)});
    EditPixels();
    magic_wand_begin(document, {200, 150});
    magic_wand_select(document, SelectionMode::Replace);
    EXPECT_EQ(document->pixels->GetPixel(200, 150) >> 24, 0u);
    EXPECT_EQ(document->pixels->GetPixel(100, 300) >> 24, 255u);
}
