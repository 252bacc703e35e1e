#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

// Whatever an effect does, Undo takes it back and Redo brings it again, to the last bit. These change their target in
// different ways: as a whole, beyond its edge, in other places than what is selected.

namespace
{

const char* const effects[] = {
    "equalize black_point 16 white_point 200 gamma 60 gamma_width 178 entire_image\n",
    "image_processor operation 0 aperture_type 0 amount 8 highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 "
    "sharpen_blue 1\n",
    "zoom_blur amount 0.2 in 0 cen_x 350 cen_y 200\n",
    "quick_warp type 0 power 2 angle_factor 2\n",
    "glass_distortion scale 4 using 3 normalize 0 nsamples 1 inv 0 direc 0 quality 1 soften 3 map 1 behind 0\n",
};

enum class Edited { Canvas, Layer, LayerMask, Channel };

struct EffectUndo : DocumentTest {
    EffectUndo()
    {
        session_init();
        PaintSlopes(*document, 0);
        strokes = add_layer({50, 60, 350, 460}, clear);
        PaintSlopes(*strokes, 0x55);
        layer_content_bounds(strokes, false);
        set_current_layer(document.get(), strokes);
        create_layer_mask(*document);
        TNxStringUTF8 name;
        channel = new_mask_channel(document.get(), document.get(), name);
        refresh_channels_palette();
        for (const ChannelKind kind : {ChannelKind::LayerMask, ChannelKind::DocumentChannel}) {
            const MaskValues mask(*document, ItemOf(kind));
            EXPECT_TRUE(mask.Exist());
            std::vector<uint8_t> values(size_t(rect_width(mask.Place())));
            for (int v = mask.Place().top; v < mask.Place().bottom; ++v) {
                for (size_t i = 0; i < values.size(); ++i)
                    values[i] = uint8_t(i / 2 + size_t(v));
                mask.Write(v, mask.Place().left, int(values.size()), values.data());
            }
        }
    }

    static int rect_width(const Rect& area) { return area.right - area.left; }

    // Colours that change from place to place; with a step, more and more transparent in bands.
    static void PaintSlopes(picture& on, uint32_t transparency_step)
    {
        std::vector<uint32_t> row(size_t(on.width));
        for (int v = 0; v < on.height; ++v) {
            for (int h = 0; h < on.width; ++h)
                row[size_t(h)] = uint32_t(h / 40 % 4) * transparency_step << 24 | uint32_t(h * 7 / 16 & 0xFF) << 16 |
                                 uint32_t(v & 0xFF) << 8 | uint32_t((h ^ v) & 0xFF);
            on.pixels->pb_put(v, 0, on.width, row.data());
        }
    }

    channel_item* ItemOf(ChannelKind kind) const
    {
        for (int row = 0; row < channel_item_count(document.get()); ++row)
            if (channel_item* const item = channel_item_at_row(document.get(), row); item->kind == kind)
                return item;
        return nullptr;
    }

    void Edit(Edited what)
    {
        set_current_layer(document.get(), what == Edited::Canvas || what == Edited::Channel ? nullptr : strokes);
        select_channel_item(document.get(), ItemOf(what == Edited::LayerMask ? ChannelKind::LayerMask
                                                   : what == Edited::Channel ? ChannelKind::DocumentChannel
                                                                             : ChannelKind::Composite));
    }

    // All that there is: pixels with their top bytes, where layers lie, masks, the selection.
    std::vector<uint32_t> Everything() const
    {
        std::vector<uint32_t> all;
        for (const picture* const from :
             {static_cast<const picture*>(document.get()), static_cast<const picture*>(strokes)}) {
            for (const int16_t number : {from->width, from->height, from->origin_h, from->origin_v, from->bounds.top,
                                         from->bounds.left, from->bounds.bottom, from->bounds.right})
                all.push_back(uint32_t(number));
            for (int v = 0; v < from->height; ++v) {
                all.resize(all.size() + size_t(from->width));
                from->pixels->pb_get(v, 0, from->width, &all[all.size() - size_t(from->width)]);
            }
        }
        std::vector<uint8_t> values(size_t(document->width));
        for (const mask_channel* const mask : {static_cast<const mask_channel*>(strokes->layer_mask), channel}) {
            for (int v = 0; v < document->height; ++v) {
                channel_get_mask_packed(mask, v, 0, document->width, values.data());
                all.insert(all.end(), values.begin(), values.end());
            }
        }
        all.push_back(document->selection_active);
        return all;
    }

    void ExpectExactUndo()
    {
        for (const char* const effect : effects) {
            const std::vector<uint32_t> before = Everything();
            play_text(effect);
            const std::vector<uint32_t> after = Everything();
            EXPECT_FALSE(after == before) << effect;
            undo_last(false);
            EXPECT_TRUE(Everything() == before) << "undo of " << effect;
            redo_last();
            EXPECT_TRUE(Everything() == after) << "redo of " << effect;
            undo_last(false);
        }
    }

    layer* strokes = nullptr;
    const mask_channel* channel = nullptr;
    ShownPixels view{*document};
};

} // namespace

TEST_F(EffectUndo, IsExactWhateverIsEdited)
{
    for (const bool selected : {false, true}) {
        if (selected)
            select_shape(document.get(), Path().Ellipse({100, 100, 400, 300}), SelectionMode::Replace);
        for (const Edited what : {Edited::Canvas, Edited::Layer, Edited::LayerMask, Edited::Channel}) {
            SCOPED_TRACE(testing::Message() << "edited: " << int(what) << ", selected: " << selected);
            Edit(what);
            ExpectExactUndo();
        }
    }
}

// Strokes leave bounds wider than the paint, and an effect that is done again has to cover the same area.
TEST_F(EffectUndo, IsExactWhereBoundsAreWiderThanThePaint)
{
    const std::vector<uint32_t> nothing(size_t(strokes->width), clear);
    for (int v = 0; v < 50; ++v)
        strokes->pixels->pb_put(v, 0, strokes->width, nothing.data());
    ASSERT_NE(strokes->bounds, fitted_bounds(*strokes, *document));
    Edit(Edited::Layer);
    ExpectExactUndo();
}

TEST_F(EffectUndo, IsExactInMasksAlsoAfterTheirLayersMoved)
{
    Edit(Edited::LayerMask);
    strokes->selected = true;
    move_selected_layers(*document, -20, -40);
    undo_last(false);
    const std::vector<uint32_t> before = Everything();
    play_text(effects[0]);
    const std::vector<uint32_t> after = Everything();
    move_selected_layers(*document, 253, 7);
    const std::vector<uint32_t> moved = Everything();
    for (int time = 0; time < 2; ++time) {
        undo_last(false);
        undo_last(false);
        EXPECT_TRUE(Everything() == before);
        redo_last();
        EXPECT_TRUE(Everything() == after);
        redo_last();
        EXPECT_TRUE(Everything() == moved);
    }
}
