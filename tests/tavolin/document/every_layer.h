#pragma once

#include "tavolin/base/content/features.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_block.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include "riplib/picture_database.h"

#include <array>

// A document that holds whatever can stand in one, painted with brushes.
class EveryLayer : public Painter
{
protected:
    EveryLayer()
    {
        Feature::Instance().Add("LayerGroups");
        Stroke({At(20, 20), At(200, 120)});
        AddPaintedLayer();
        AddFloater();
        AddReference();
        AddGroupWithMaskedLayer();
        AddWaterColor();
        AddInk();
        AddShape();
        AddText();
        AddChannel(*document, L"Himmel \x00FC"
                              L"ber \x65E5");
        set_current_layer(document, static_cast<cruiser*>(document->members.next));
    }

    void AddChannel(picture& owner, const wchar_t* name)
    {
        mask_channel* const channel = new_mask_channel(document, &owner, name);
        ASSERT_TRUE(channel);
        channel->view_masked = false;
        channel->color = 0x80123456;
        const std::vector<uint8_t> values = {1, 2, 3, 250};
        channel->database->pb_put_mask_packed(100, 200, 4, values.data());
    }

    void AddPaintedLayer()
    {
        layer* const painted = AddLayer();
        painted->name = L"\x00DC"
                        L"ber dem Meer";
        painted->opacity = 0x9000;
        painted->composite_method = 12;
        painted->link_url = L"Ein Gru\x00DF";
        Stroke({At(60, 60), At(250, 200, 0.5)});
        ASSERT_TRUE(ensure_impasto_depth_database(painted));
        const std::array<uint32_t, 3> depth = {0x9000, 0x7123, 0x8456};
        painted->depth_plane->pb_put(painted->content_v + 70, painted->content_h + 90, 3, depth.data());
    }

    void AddFloater()
    {
        auto* const holder = static_cast<layer*>(document->current_layer);
        select_covered(
            document, {80, 80, 140, 140}, [](int, int, int count, uint8_t* to) { std::fill_n(to, count, 255); },
            SelectionMode::Replace);
        ASSERT_TRUE(float_selection_to_layer(document, holder, {}));
        ASSERT_FALSE(list_is_empty(&holder->members));
    }

    layer* NewLayer(const Rect& area) const
    {
        layer* const made = new_layer_for_rect(document, area, 0xFFFFFFFF);
        made->bounds = area;
        made->origin_h = int16_t(area.left - made->content_h);
        made->origin_v = int16_t(area.top - made->content_v);
        const std::vector<uint32_t> row(20, 0x00112233);
        made->pixels->pb_put(made->content_v + 3, made->content_h + 4, 20, row.data());
        return made;
    }

    void AddReference()
    {
        layer* const shown = NewLayer({10, 12, 80, 90});
        layer* const source = NewLayer({5, 6, 40, 50});
        shown->name = L"Reference";
        put_layer(*shown, top_of(*document));
        shown->reference_kind = ReferenceKind::Picture;
        shown->interpolation = 0;
        shown->reference_source = source;
        shown->transform = {0x70000, 0x80000, 0x10000, 0x2000, -0x2000, 0x10000,
                            0xF000,  1,       2,       0xF000, 0x90000, 0xA0000};
    }

    void AddGroupWithMaskedLayer()
    {
        cruiser_group* const outer = new_cruiser_group();
        outer->name = L"Outer";
        outer->flags |= cruiser_flag::hidden;
        cruiser_group* const inner = new_cruiser_group();
        inner->name = L"Inner";
        put_layer(*outer, top_of(*document));
        put_layer(*inner, top_of(*outer));
        layer* const masked = AddLayer();
        Stroke({At(100, 200), At(400, 20)});
        put_layer(*masked, top_of(*inner));
        masked->flags |= cruiser_flag::locked;
        AddChannel(*masked, L"Channel");
        ASSERT_TRUE(create_layer_mask_channel(masked, masked->bounds, {0, 0, 300, 600}, 255));
        const std::vector<uint8_t> values = {0, 7, 99, 200};
        masked->layer_mask->database->pb_put_mask_packed(50, 60, 4, values.data());
        masked->layer_mask->mask_enabled = true;
        layer_content_bounds(masked, true);
        update_group_bounds(*outer);
    }

    void AddWaterColor()
    {
        set_current_layer(document, nullptr);
        BrushVariant brush = PlainBrush();
        brush.pen_type = PaintMethod::GrainWetSubtractive;
        brush.wet = true;
        brush.wetness = 30;
        brush.dry_rate = 0.1f;
        brush.opacity = 0.5f;
        Use(brush);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        Stroke({At(100, 100), At(200, 120)});
        ASSERT_TRUE(as_water_color(document->current_layer));
    }

    void AddInk()
    {
        set_current_layer(document, nullptr);
        BrushVariant brush = PlainBrush();
        brush.dab_type = DabType::LiquidInkAirbrush;
        brush.liquid_ink_type = LiquidInkType::InkPlusColor;
        Use(brush);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        Stroke({At(300, 100), At(340, 110)});
        ASSERT_TRUE(dynamic_cast<liquid_ink_layer*>(document->current_layer));
        Use(PlainBrush());
    }

    void AddShape()
    {
        shape* const outline = new_shape_layer(*document);
        make_oval_outline(*outline, {20, 30, 90, 200});
        outline->name = L"Outline";
        outline->link_url = std::wstring(300, L'a');
        outline->fill_color = 0x445566;
        outline->stroke_width = 0x18000;
        put_layer(*outline, top_of(*document));
    }

    void AddText()
    {
        text_cruiser* const made = new_text_layer({0x320000, 0x960000}, document);
        ASSERT_TRUE(made);
        text_set_string(*made->text, L"Gr\x00FC\x00DF"
                                     L"e \x65E5");
        made->name = text_get_string(*made->text);
        put_layer(*made, top_of(*document));
    }
};
