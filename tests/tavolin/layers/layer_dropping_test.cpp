#include "platform/renderer/density_tables.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"

#include "riplib/picture_database.h"

#include <functional>

namespace
{

class Floaters : public DocumentTest
{
protected:
    ~Floaters() override { set_current_document(nullptr); }

    void Select(const Rect& area, uint8_t coverage = 255) const
    {
        select_covered(
            document.get(), area, [=](int, int, int count, uint8_t* to) { std::fill_n(to, count, coverage); },
            SelectionMode::Replace);
    }

    // What the document looks like.
    std::vector<uint32_t> Look() const
    {
        std::vector<uint32_t> pixels(size_t(document->width) * size_t(document->height));
        for (int v = 0; v < document->height; ++v)
            composite_row(document.get(), v, 0, document->width, &pixels[size_t(v) * size_t(document->width)]);
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

    uint32_t ColourAt(int h, int v) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    layer* Current() const { return static_cast<layer*>(document->current_layer); }
};

void make_current(canvas& document, cruiser* wanted)
{
    if (!set_current_layer(&document, wanted))
        document.current_layer = wanted;
}

} // namespace

TEST_F(Floaters, CannotCollapseWithWatercolourAtAnyDepth)
{
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    group->open = true;
    cruiser* const plain = add_layer({0, 0, 50, 50});
    const Rect whole = document->Whole();
    cruiser* const wet = new_water_color_layer(document.get(), &whole);
    for (cruiser* const member : {plain, wet})
        put_layer(*member, top_of(*group));
    make_current(*document, plain);
    plain->selected = true;
    EXPECT_EQ(query_ui_condition(kCanCollapse), 1);
    wet->selected = true;
    EXPECT_EQ(query_ui_condition(kCanCollapse), 0);
    EXPECT_FALSE(collapse_layers());
}

TEST_F(Floaters, AreCutOutOfTheDocumentAndDroppedBackWithoutATrace)
{
    fill(*document, {50, 50, 150, 150}, 0x00FF0000);
    const std::vector<uint32_t> before = Look();
    Select({20, 20, 100, 100});
    ASSERT_TRUE(float_selection_to_layer(document.get(), document.get(), {.rectangular = true}));
    clear_selection(document.get());
    EXPECT_EQ(ColourAt(60, 60), 0xFFFFFFu);
    EXPECT_EQ(ColourAt(120, 120), 0xFF0000u);
    EXPECT_EQ(Look(), before);

    drop_selected_layers(document.get(), true);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_EQ(ColourAt(60, 60), 0xFF0000u);
    EXPECT_EQ(Look(), before);

    undo_last(false);
    EXPECT_EQ(Current()->bounds.right, 100);
    EXPECT_EQ(ColourAt(60, 60), 0xFFFFFFu);
    undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_EQ(ColourAt(60, 60), 0xFF0000u);
    EXPECT_TRUE(picture_has_selection(document.get()));
}

TEST_F(Floaters, ChangeTheThumbnailOfWhatTheyLeave)
{
    const auto is_out_of_date = [&] {
        constexpr int16_t size = 32;
        const bool missing = thumbnail_is_missing(*document->thumbnails, document.get(), size);
        EXPECT_TRUE(get_layer_thumbnail(*document, *document, size));
        return missing;
    };
    is_out_of_date();
    Select({20, 20, 100, 100});
    ASSERT_TRUE(float_selection_to_layer(document.get(), document.get(), {}));
    EXPECT_TRUE(is_out_of_date());
    undo_last(false);
    EXPECT_TRUE(is_out_of_date());
    redo_last();
    EXPECT_TRUE(is_out_of_date());
}

TEST_F(Floaters, TakeHalfOfHalfSelectedPixels)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x000000FF);
    make_current(*document, source);
    Select({10, 10, 20, 20}, 127);
    ASSERT_TRUE(float_selection_to_layer(document.get(), source, {}));
    layer* const floater = Current();
    ASSERT_EQ(floater->prev, &source->members);
    EXPECT_EQ(floater->pixels->GetPixel(15 - floater->origin_v, 15 - floater->origin_h), 0x800000FFu);
    EXPECT_EQ(source->pixels->GetPixel(15 - source->origin_v, 15 - source->origin_h) >> 24, 0x80u);
    EXPECT_EQ(source->pixels->GetPixel(50 - source->origin_v, 50 - source->origin_h), 0x000000FFu);
}

TEST_F(Floaters, StayClearWhereTheirLayerWas)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0xFF000000);
    fill(*source, {0, 0, 50, 50}, 0x000000FF);
    make_current(*document, source);
    const std::vector<uint32_t> before = Look();
    Select({10, 10, 80, 80});
    ASSERT_TRUE(float_selection_to_layer(document.get(), source, {.rectangular = true}));
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, JoinTheLayerThatHoldsThem)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x000000FF);
    make_current(*document, source);
    EXPECT_FALSE(drop_layer(document.get(), source, false));

    Select({10, 10, 40, 40});
    ASSERT_TRUE(float_selection_to_layer(document.get(), source, {.rectangular = true}));
    const std::vector<uint32_t> before = Look();
    ASSERT_TRUE(drop_layer(document.get(), nullptr, false));
    EXPECT_EQ(document->current_layer, source);
    EXPECT_TRUE(list_is_empty(&source->members));
    EXPECT_EQ(Look(), before);
    undo_last(false);
    EXPECT_FALSE(list_is_empty(&source->members));
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, AreStillThereInALayerThatWasInvisible)
{
    layer* const holder = add_layer({0, 0, 100, 100}, 0x000000FF);
    make_current(*document, holder);
    const std::vector<uint32_t> before = Look();
    holder->opacity = 0;
    Select({10, 10, 40, 40});
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {.rectangular = true}));
    ASSERT_TRUE(drop_layer(document.get(), nullptr, false));
    holder->opacity = 0xFFFF;
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, KeepTheReliefOfALayerThatPressesIn)
{
    layer* const holder = add_layer({0, 0, 100, 100}, 0x000000FF);
    ASSERT_TRUE(ensure_impasto_depth_database(holder));
    const uint32_t flat = holder->depth_plane->GetConstValue(), height = flat + 500;
    const int v = 20 - holder->origin_v, h = 20 - holder->origin_h;
    for (const int16_t method : {1, 2}) {
        holder->depth_method = method;
        holder->depth_plane->pb_put(v, h, 1, &height);
        make_current(*document, holder);
        Select({10, 10, 40, 40});
        ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {.rectangular = true}));
        EXPECT_EQ(holder->depth_plane->GetPixel(v, h), flat);
        ASSERT_TRUE(drop_layer(document.get(), nullptr, false));
        EXPECT_EQ(holder->depth_plane->GetPixel(v, h), height) << method;
    }
}

// Half of it hidden by a mask, and weak.
TEST_F(Floaters, LookAsTheirLayerDoes)
{
    layer* const holder = add_layer({0, 0, 100, 100}, 0x000000FF);
    holder->opacity = 0x9999;
    ASSERT_TRUE(create_layer_mask_covering(holder, document->bounds, 255));
    const std::vector<uint8_t> weak(20, 0x60), hidden(30, 0);
    for (int v = 0; v < 100; ++v) {
        holder->layer_mask->database->pb_put_mask_packed(v, 30, int(weak.size()), weak.data());
        holder->layer_mask->database->pb_put_mask_packed(v, 50, int(hidden.size()), hidden.data());
    }
    make_current(*document, holder);
    const std::vector<uint32_t> before = Look();
    Select({10, 10, 90, 90});
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {.rectangular = true}));
    EXPECT_EQ(Look(), before);

    for (const OwnMask mask : {OwnMask::Applied, OwnMask::LeftOut}) {
        layer* const both = layer_with_floaters(*document, *holder, mask);
        ASSERT_TRUE(both);
        put_layer(*both, top_of(*document));
        if (mask == OwnMask::LeftOut) {
            ASSERT_TRUE(copy_layer_mask(holder, both, document->bounds));
        }
        const HiddenFloaters alone(*holder);
        holder->flags |= cruiser_flag::hidden;
        EXPECT_EQ(Look(), before);
        holder->flags &= ~cruiser_flag::hidden;
        take_layer_out(*both);
        release_cruiser(both);
    }

    const uint16_t opacity = Current()->opacity;
    ASSERT_TRUE(drop_layer(document.get(), nullptr, false));
    EXPECT_EQ(Look(), before);
    holder->layer_mask->mask_enabled = false;
    EXPECT_EQ(holder->pixels->GetPixel(60 - holder->origin_v, 60 - holder->origin_h), 0x000000FFu) << "as before";
    holder->layer_mask->mask_enabled = true;
    undo_last(false);
    EXPECT_EQ(Current()->opacity, opacity);
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, LieOnWetPaintWhenTheyAreDropped)
{
    wet_area(*document, {10, 10, 100, 100});
    layer* const holder = add_layer({0, 0, 200, 200}, clear);
    wet_area(*holder, {120, 120, 180, 180});
    fill(*add_layer({50, 50, 150, 150}, clear), {50, 50, 150, 150}, 0x00F0E0D0);
    const std::vector<uint32_t> before = Look();
    ASSERT_NE(before[20 * 600 + 20], white);
    drop_all_command();
    EXPECT_EQ(Look(), before);
    undo_last(false);
    EXPECT_EQ(Look(), before);
    EXPECT_TRUE(has_wet_paint(*document));
    redo_last();
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, DroppingAllKeepsTheLookAndForgetsHiddenLayers)
{
    add_layer({10, 10, 200, 200}, 0x4000FF00)->composite_method = 1;
    add_layer({50, 50, 300, 300}, 0x000000FF)->opacity = 0x8000;
    layer* const hidden = add_layer({0, 0, 400, 600}, 0x00123456);
    hidden->flags |= cruiser_flag::hidden;
    const std::vector<uint32_t> before = Look();
    drop_all_command();
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_EQ(Look(), before);
    undo_last(false);
    EXPECT_EQ(list_count(&document->members), 3);
    EXPECT_EQ(ColourAt(100, 100), 0xFFFFFFu);
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, AreGoneForGoodWhereADocumentHasNoLayers)
{
    add_layer({10, 10, 200, 200}, 0x4000FF00);
    add_layer({50, 50, 300, 300}, 0x000000FF);
    const std::vector<uint32_t> before = Look();
    drop_all_layers(document.get(), false);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_TRUE(document->history.undo.empty());
    EXPECT_EQ(Look(), before);
}

TEST_F(Floaters, DropAndSelectSelectsWhatWasDropped)
{
    layer* const dropped = add_layer({30, 40, 60, 90}, 0x00FF00FF);
    dropped->selected = true;
    make_current(*document, dropped);
    drop_and_select_command();
    EXPECT_TRUE(point_in_selection(document.get(), {45, 50}));
    EXPECT_FALSE(point_in_selection(document.get(), {45, 95}));
    EXPECT_FALSE(drops_select());
    undo_last(false);
    EXPECT_FALSE(picture_has_selection(document.get()));
}

TEST_F(Floaters, CollapsedLayersLookAsBefore)
{
    layer* const lower = add_layer({10, 10, 200, 200}, 0x4000FF00);
    layer* const upper = add_layer({50, 50, 300, 300}, 0x000000FF);
    upper->name = L"Upper";
    upper->opacity = 0xC000;
    lower->selected = upper->selected = true;
    make_current(*document, lower);
    lower->selected = upper->selected = true;
    const std::vector<uint32_t> before = Look();
    ASSERT_TRUE(collapse_layers());
    ASSERT_EQ(list_count(&document->members), 1);
    EXPECT_EQ(Current(), document->members.next);
    EXPECT_EQ(Current()->name, TNxStringUTF8(L"Upper"));
    EXPECT_EQ(Look(), before);
    undo_last(false);
    EXPECT_EQ(Look(), before);
    EXPECT_EQ(Current(), lower);
}

TEST_F(Floaters, HiddenOnesAreMergedWhenTheyAreDropped)
{
    layer* const hidden = add_layer({30, 40, 60, 90}, 0x00FF00FF);
    make_current(*document, hidden);
    hidden->selected = true;
    hidden->flags |= cruiser_flag::hidden;
    drop_selected_layers(document.get(), true);
    EXPECT_EQ(ColourAt(50, 50), 0xFF00FFu);
    undo_last(false);
    EXPECT_EQ(ColourAt(50, 50), 0xFFFFFFu);
    EXPECT_TRUE(hidden->IsHidden());
}

TEST_F(Floaters, CollapseLeavesHiddenLayersAsTheyAre)
{
    layer* const shown = add_layer({10, 10, 100, 100}, 0x0000FF00);
    layer* const hidden = add_layer({50, 50, 300, 300}, 0x000000FF);
    hidden->flags |= cruiser_flag::hidden;
    make_current(*document, shown);
    shown->selected = hidden->selected = true;
    const std::vector<uint32_t> before = Look();
    ASSERT_TRUE(collapse_layers());
    EXPECT_EQ(Look(), before);
    EXPECT_EQ(hidden->prev, document->members.next);

    auto* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    put_layer(*hidden, top_of(*group));
    select_layer(document.get(), group);
    EXPECT_FALSE(collapse_layers()) << "nothing of it would be left";
    EXPECT_EQ(document->current_layer, group);
}

TEST_F(Floaters, GoWithTheirLayerOnce)
{
    layer* const holder = add_layer({10, 10, 200, 200}, 0x00FF0000);
    Select({20, 20, 100, 100});
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {.rectangular = true}));
    clear_selection(document.get());
    ASSERT_EQ(list_count(&holder->members), 1);
    static_cast<layer*>(holder->members.next)->opacity = 0x8000;
    ShownPixels view(*document);
    const std::vector<uint32_t> before = Look();
    const auto grouped = [] { return group_selected_layers(); };
    const auto dropped = [this] {
        drop_selected_layers(document.get(), true);
        return list_is_empty(&document->members);
    };
    for (const std::function<bool()>& command : {std::function<bool()>(collapse_layers), {grouped}, {dropped}}) {
        select_layer(document.get(), holder, false);
        ASSERT_TRUE(command());
        EXPECT_EQ(Look(), before);
        undo_last(false);
        EXPECT_EQ(Look(), before);
        ASSERT_EQ(document->members.next, holder);
        ASSERT_EQ(list_count(&holder->members), 1);
    }
    select_layer(document.get(), holder, false);
    duplicate_selected_layers(*document);
    EXPECT_EQ(list_count(&document->members), 2);
    EXPECT_EQ(list_count(&holder->members), 1);
}

// Layers that a hidden group holds may be shown; then they are seen, and must not be lost.
TEST_F(Floaters, ShownLayersOfHiddenGroupsAreDropped)
{
    layer* const shown = add_layer({10, 10, 200, 200}, 0x00FF0000);
    make_current(*document, shown);
    shown->selected = true;
    ASSERT_TRUE(group_selected_layers());
    Current()->flags |= cruiser_flag::hidden;
    const std::vector<uint32_t> before = Look();
    drop_all_layers(document.get(), true);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_EQ(Look(), before);
}

// Paint with density shows darker than its pixels, wherever it is laid down.
class DyeLayers : public Floaters
{
protected:
    DyeLayers() { RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable()); }
    ~DyeLayers() override { RIP_instance().SetAbsorbtionDensityTables(nullptr, nullptr); }

    layer* AddDye(const Rect& area, uint32_t colour)
    {
        layer* const made = add_layer(area, colour);
        made->composite_method = 1;
        return made;
    }

    static void ExpectClose(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int most)
    {
        for (size_t i = 0; i < a.size(); ++i)
            for (const int shift : {0, 8, 16})
                ASSERT_LE(std::abs(int(a[i] >> shift & 0xFF) - int(b[i] >> shift & 0xFF)), most)
                    << i << std::hex << " " << a[i] << " " << b[i];
    }
};

TEST_F(DyeLayers, CollapseToDyeThatLooksTheSame)
{
    layer* const lower = AddDye({10, 10, 200, 200}, 0xB0202020);
    layer* const upper = AddDye({50, 50, 300, 300}, 0xA0602010);
    make_current(*document, lower);
    lower->selected = upper->selected = true;
    const std::vector<uint32_t> before = Look();
    ASSERT_TRUE(collapse_layers());
    EXPECT_EQ(Current()->composite_method, 1);
    EXPECT_EQ(Look(), before);
}

TEST_F(DyeLayers, KeepTheirLookAmongOtherPaint)
{
    layer* const plain = add_layer({100, 100, 250, 250}, 0x40A0C0E0);
    layer* const dye = AddDye({10, 10, 200, 200}, 0xB0202020);
    make_current(*document, plain);
    plain->selected = dye->selected = true;
    const std::vector<uint32_t> before = Look();
    ASSERT_TRUE(collapse_layers());
    EXPECT_EQ(Current()->composite_method, 0);
    EXPECT_EQ(Look(), before);
}

// As pictures without a canvas are written, and shown on white by everybody else.
TEST_F(DyeLayers, KeepTheirLookWhereTheCanvasIsHidden)
{
    add_layer({100, 100, 250, 250}, 0x40A0C0E0);
    AddDye({10, 10, 200, 200}, 0xB0202020);
    const std::vector<uint32_t> before = Look();
    document->flags |= cruiser_flag::hidden;
    std::vector<uint32_t> on_white;
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 400; ++v) {
        composite_row(document.get(), v, 0, 600, row.data(), {.keep_transparency = true});
        for (const uint32_t pixel : row) {
            const uint32_t alpha = 255 - (pixel >> 24);
            uint32_t seen = 0;
            for (const int shift : {16, 8, 0})
                seen = seen << 8 | (255 - ((255 - (pixel >> shift & 0xFF)) * alpha + 127) / 255);
            on_white.push_back(seen);
        }
    }
    ExpectClose(on_white, before, 2);
}

TEST_F(Floaters, ConvertedWatercolourLooksAsBefore)
{
    fill(*document, {20, 30, 200, 300}, 0x00406080);
    lift_canvas_to_water_color_layer();
    const std::vector<uint32_t> before = Look();
    convert_current_layer();
    EXPECT_EQ(Current()->type, CruiserType::Image);
    EXPECT_FALSE(as_water_color(Current()));
    EXPECT_EQ(Look(), before);
    undo_last(false);
    EXPECT_TRUE(as_water_color(Current()));
    EXPECT_EQ(Look(), before);
}
